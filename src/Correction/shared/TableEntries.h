#pragma once

#include "OrvFramework/Lut.h"
#include "pix/Check.h"

namespace Orv {

// The entries of a host's table, which must have so many of type T. Throws std::runtime_error otherwise, so ask for
// them before anything is written.
template <class T, class Table>
auto* GetEntries(Table& table, unsigned count) {
  auto* const entries = table.template BufferAs<T>();
  PRECONDITION(table.Size() >= count && "The table is too short.");
  return entries;
}

}  // namespace Orv
