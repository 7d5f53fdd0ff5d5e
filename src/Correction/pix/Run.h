#pragma once

#include "pix/Combinators.h"
#include "pix/Destination.h"
#include "pix/Kernel.h"

namespace Pix {
namespace Detail {
template <class T, int P>
class LinkSourceExpr;

template <class Source>
concept WritesRows = requires(Source& source, const Region& region) { source.InitInput(region, nullptr); };

template <class Value, class Target>
inline constexpr bool kHasPlacesFor = false;
template <class Value, class T, int Nc, int Nr>
inline constexpr bool kHasPlacesFor<Value, RowTarget<T, Nc, Nr>> = [] {
  if constexpr (IsTuple<Value>)
    return int(std::tuple_size_v<Value>) == Nc * Nr;
  else
    return Nc * Nr == 1;
}();
template <IsTuple Value, class... Targets>
inline constexpr bool kHasPlacesFor<Value, std::tuple<Targets...>> = std::tuple_size_v<Value> == sizeof...(Targets);

// As many planes or components as the source computes.
template <class Destination, class Source>
concept HasPlacesFor = !WritesRows<Source> || !HasRows<Destination> ||
                       kHasPlacesFor<typename Source::Result, decltype(std::declval<Destination&>().Row(0))>;

// The two halves of a run: every node learns what is asked of it, then a row is produced. What can't write it straight
// into the destination (Node.h) is copied.
template <class Source, class Destination>
void InitRows(Source& source, const Destination& destination, const std::shared_ptr<Run>& run) {
  if constexpr (WritesRows<Source> && HasRows<Destination>)
    source.InitInput(destination.GetRegion(), run);
  else
    source.Init({destination.GetRegion(), Widen(destination.GetRegion(), F16::kPixels), run, &destination});
}
template <class Source, class Destination>
void CopyRow(Source& source, const Destination& destination, std::int64_t y) {
  const Region region = destination.GetRegion();
  const auto window = source.template Rows<0, 0>({y, 0, 0, &destination});
  const auto load = [&](std::int64_t x) { return LoadExactly(window, x); };
  if constexpr (HasRows<Destination>)
    ProcessPixels<F16::kPixels>(region.x0, region.x1, load, destination.Row(y));
  else
    destination.Take(window, region.x0, region.x1, y);
}
template <class Source, class Destination>
void ProduceRow(Source& source, const Destination& destination, std::int64_t y) {
  if constexpr (WritesRows<Source> && HasRows<Destination>) {
    const Region region = destination.GetRegion();
    source.ProcessRow(region.x0, region.x1, y, destination.Row(y));
  } else {
    CopyRow(source, destination, y);
  }
}

// A picture and what is counted on the way: each source goes to its own destination. The sink looks first, since the
// output may be the input.
template <class Picture, class Counted, class Output, class Sink>
  requires(HasRows<Output> && !HasRows<Sink>)
void InitRows(ZipSourceExpr<Picture, Counted>& source, const ZipDestinationExpr<Output, Sink>& destination,
              const std::shared_ptr<Run>& run) {
  InitRows(*source.template Part<1>(), *destination.template Part<1>(), run);  // first: it may read the picture
  InitRows(*source.template Part<0>(), *destination.template Part<0>(), run);
}
template <class Picture, class Counted, class Output, class Sink>
  requires(HasRows<Output> && !HasRows<Sink>)
void ProduceRow(ZipSourceExpr<Picture, Counted>& source, const ZipDestinationExpr<Output, Sink>& destination,
                std::int64_t y) {
  ProduceRow(*source.template Part<1>(), *destination.template Part<1>(), y);
  auto& picture = *source.template Part<0>();
  const auto& output = *destination.template Part<0>();
  if constexpr (WritesRows<Picture>)
    if (picture.IsRead()) return CopyRow(picture, output, y);  // it has been computed
  ProduceRow(picture, output, y);
}

// What the graph keeps is computed before its first row. The nodes may take part in that, so they register again then.
template <class Source, class Destination>
std::shared_ptr<Run> Prepare(Source& source, const Destination& destination, const std::shared_ptr<const void>& call) {
  auto run = std::make_shared<Run>(destination.GetRegion().y0, call);
  InitRows(source, destination, run);
  if (run->computeFirst.empty()) return run;
  const auto computeFirst = std::move(run->computeFirst);
  run.reset();
  for (const auto& compute : computeFirst) compute();
  return Prepare(source, destination, call);
}

// `call` is that of the run for which a result is kept; a new one forgets what earlier calls have kept.
template <class Source, class Destination>
void RunGraph(const std::shared_ptr<Source>& source, const std::shared_ptr<Destination>& destination,
              const std::shared_ptr<const void>& call) {
  const Region region = destination->GetRegion();
  if (region.IsEmpty()) return;
  const auto run = Prepare(*source, *destination, call);
  for (std::int64_t& y = run->row; y < region.y1; ++y) ProduceRow(*source, *destination, y);
}

// A kernel behind a link writes straight into a destination too.
template <class T>
void RunGraph(const std::shared_ptr<LinkSourceExpr<T, 1>>& source,
              const std::shared_ptr<ImageDestinationExpr<T>>& destination, const std::shared_ptr<const void>& call) {
  source->Fill(destination, call);
}

}  // namespace Detail

// Runs a graph: fills the region of the destination with the source's values. First every node learns which rows
// and columns its consumers will read; then the rows are produced from top to bottom.
template <class Source, Detail::IsDestination Destination>
  requires Detail::HasPlacesFor<Destination, Source>
void ProcessRegion(const std::shared_ptr<Source>& source, const std::shared_ptr<Destination>& destination) {
  Detail::RunGraph(source, destination, std::make_shared<char>());
}

}  // namespace Pix
