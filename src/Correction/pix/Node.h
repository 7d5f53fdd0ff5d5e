#pragma once

#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "pix/Batch.h"
#include "pix/Region.h"

namespace Pix::Detail {

// Every source node has these members; all but links (Link.h) are resolved at compile time:
//
//   void Init(const Request&)                     before the first row: a consumer says what it will read
//   void PreferredInputRegion(const Region&)      only for asking which input an output needs (Ruler.h)
//   auto Rows<Before, After>(const RowRequest&)   a window (Window.h) with places for so many rows around one
//   void Dump(consumer, out)                      the node and its inputs as Graphviz lines
//
// The last node of a graph need not keep its rows. Kernels write them straight into the destination, and so does any
// node with these members:
//
//   Result                                        what it computes for a batch, for each plane
//   void InitInput(const Region&, run)            in place of `Init`: what will be written. Inputs are asked for it
//                                                 with input->Init({region, Widen(region, B::kPixels), run, this})
//   void ProcessRow(x0, x1, y, target)            computes a row and stores it (Store.h)
//   bool IsRead()                                 only beside a sink (Run.h): whether other nodes read its rows

// A run of a graph, from its registration to its last row.
struct Run {
  std::int64_t row;                                 // the one that it produces now
  std::shared_ptr<const void> call;                 // the same for all runs of a call, which share what they keep
  std::vector<std::function<void()>> computeFirst;  // what is kept (Keep.h), but not there yet
};

// A node computes a row when a consumer asks for it, and keeps it as long as one of them may read it again. This tells,
// at any time of a run, the first row that a consumer may still read.
using FirstRow = std::function<std::int64_t()>;

// What a consumer will read of a node: `region` in all, `height` rows at a time, from top to bottom.
struct Request {
  Region region;
  Region loaded;  // wider where the region is narrower than a batch; what it gets there does not matter
  std::shared_ptr<Run> run;
  const void* consumer;
  FirstRow firstRow = [&row = run->row] { return row; };  // of a consumer that ends the graph
  std::int64_t height = 1;
};
// What a request for pixels of nx by ny samples means for the samples, and the other way round.
Request ScaleUp(Request request, std::int64_t nx, std::int64_t ny);
Request ScaleDown(Request request, std::int64_t nx, std::int64_t ny);
// The same pixels where (x, y) is called (x + dx, y + dy).
Request Move(Request request, std::int64_t dx, std::int64_t dy);

// The rows y - before ... y + after, now: as many as the consumer's margin has at run time, and never more than the
// `Before` and `After` that it is compiled for.
struct RowRequest {
  std::int64_t y = 0;
  std::int64_t before = 0, after = 0;
  const void* consumer = nullptr;
};

// Of a sample type, as graph dumps show it.
template <class T>
constexpr const char* TypeName() {
  if (std::is_same_v<T, float>) return "float";
  if (std::is_same_v<T, std::int16_t>) return "int16";
  if (std::is_same_v<T, std::uint16_t>) return "uint16";
  if (std::is_same_v<T, std::uint8_t>) return "uint8";
  return std::is_same_v<T, std::int32_t> ? "int32" : "?";
}
std::string DescribeGroup(const char* kind, int columns, int rows);

// Writes a graph as Graphviz statements: an edge for each connection, in the direction the pixels flow, and
// each node once.
class Dumpable {
 protected:
  // Writes the edge to the consumer and, the first time, the node itself and its inputs.
  template <class... Inputs>
  void DumpNode(const std::string& consumer, std::ostream& out, const std::string& attributes, Inputs&... inputs) {
    const std::string id = DumpNodeAlone(consumer, out, attributes);
    if (id.empty()) return;
    (inputs.Dump(id, out), ...);
    dumped_ = true;
  }
  // Returns the node's name if its inputs are still to be written.
  std::string DumpNodeAlone(const std::string& consumer, std::ostream& out, const std::string& attributes);

  bool dumped_ = false;  // with all its inputs
};

}  // namespace Pix::Detail
