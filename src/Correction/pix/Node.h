#pragma once

#include <functional>
#include <iosfwd>
#include <memory>
#include <string>

#include "pix/Batch.h"
#include "pix/Region.h"

namespace Pix::Detail {

// Every source node has these members; all but links (Link.h) are resolved at compile time:
//
//   void Init(const Request&)                     before the first row: a consumer says what it will read
//   void PreferredInputRegion(const Region&)      only for asking which input an output needs (Ruler.h)
//   auto Rows<Before, After>(const RowRequest&)   a window of rows (Window.h)
//   void Dump(consumer, out)                      the node and its inputs as Graphviz lines

// What a consumer will read of a node: while the graph produces its row y, the rows
// y + first ... y + end - 1, and of them the columns of `region`.
struct Request {
  Region region;
  std::int64_t first = 0, end = 1;
  const void* consumer = nullptr;
};

// The rows y - before ... y + after, now.
struct RowRequest {
  std::int64_t y = 0;
  std::int64_t before = 0, after = 0;
  const void* consumer = nullptr;
};

// Type texts of graph dumps.
template <class T>
struct TypeNameOf {
  static std::string Get() { return sizeof(T) == 2 ? "uint16" : "?"; }
};
template <>
struct TypeNameOf<float> {
  static std::string Get() { return "float"; }
};
template <>
struct TypeNameOf<std::int16_t> {
  static std::string Get() { return "int16"; }
};
template <>
struct TypeNameOf<std::uint8_t> {
  static std::string Get() { return "uint8"; }
};
template <>
struct TypeNameOf<std::int32_t> {
  static std::string Get() { return "int32"; }
};
template <class T, int R, int L>
struct TypeNameOf<Batch<T, R, L>> {
  static std::string Get() {
    return "Batch<" + TypeNameOf<T>::Get() + "," + std::to_string(R) + "," + std::to_string(L) + ">";
  }
};
template <class T>
std::string TypeName() {
  return TypeNameOf<T>::Get();
}

// Writes a graph as Graphviz statements: an edge for each connection, in the direction the pixels flow, and
// each node once.
class Dumpable {
 protected:
  // Writes the edge to the consumer and, the first time, the node itself and its inputs.
  void DumpNode(const std::string& consumer, std::ostream& out, const std::string& attributes,
                const std::function<void(const std::string& id)>& dumpInputs);

 private:
  bool dumped_ = false;
};

}  // namespace Pix::Detail
