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

// A run of a graph, from its registration to its last row. All nodes keep step with the row y that the graph produces:
// so each makes its rows in order, each row once, and needs to keep few. To let them all begin with their first row, a
// run begins above its region, at `firstRow`.
struct Run {
  std::int64_t firstRow;
};

// What a consumer will read of a node: `region` in all, `height` rows at a time. While the graph produces its row y,
// these lie between y * scale + first and y * scale + last; those before y * scale + fresh have been read before.
struct Request {
  Region region;
  std::shared_ptr<Run> run;
  const void* consumer;
  std::int64_t height = 1;
  double first = 0, fresh = 0, last = 0;
  double scale = 1;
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
