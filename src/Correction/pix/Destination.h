#pragma once

#include <memory>
#include <string>

#include "pix/Store.h"
#include "pix/Window.h"

// Where a graph ends: planes of images, and sinks that look at every pixel once.

namespace Pix {
namespace Detail {

template <class T>
class ImageDestinationExpr {
 public:
  // `data` is column 0 of row 0 of the frame, `stride` the samples between rows, `region` what may be written.
  ImageDestinationExpr(T* samples, std::int64_t samplesBetweenRows, const Region& writable)
      : data(samples), stride(samplesBetweenRows), region(writable) {}
  const Region& GetRegion() const { return region; }
  RowTarget<T> Row(std::int64_t y) const { return {{data + y * stride}}; }

 private:
  T* data;
  std::int64_t stride;
  Region region;
};

// Interleaves the components of a pixel; Nr rows can be written together.
template <class Destination, int Nc, int Nr>
class GroupDestinationExpr {
 public:
  explicit GroupDestinationExpr(std::shared_ptr<Destination> d) : destination(std::move(d)) {}
  Region GetRegion() const { return ScaleDownRegion(destination->GetRegion(), Nc, Nr); }
  auto Row(std::int64_t y) const {
    RowTarget<typename decltype(destination->Row(y))::Sample, Nc, Nr> target;
    for (int part = 0; part < Nr; ++part) target.rows[part] = destination->Row(y * Nr + part).rows[0];
    return target;
  }

 private:
  std::shared_ptr<Destination> destination;
};

// Calls a function with every pixel once, row by row, left to right, as plain numbers of type T:
//
//   ProcessRegion(source, Sink<float>(region, [&](const auto& at) { sum += at(); }), region);
template <class T, class Function>
class KernelDestinationExpr {
 public:
  KernelDestinationExpr(Function f, const Region& r) : function(std::move(f)), region(r) {}
  const Region& GetRegion() const { return region; }
  template <class Window>
  void Take(const Window& window, std::int64_t x0, std::int64_t x1, std::int64_t y) const {
    for (std::int64_t x = x0; x < x1; ++x) function(Pixels<T, Window>{window, x, y});
  }

 private:
  Function function;
  Region region;
};

// Float batches hold every sample but those of 32 bits exactly.
template <class Window>
struct CopyBatch {
  using type = F16;
};
template <int... n>
struct CopyBatch<RowWindow<std::int32_t, n...>> {
  using type = I16;
};

// Copies a row of a source that is no kernel.
template <class Destination, class Window>
void TakeRow(const Destination& destination, const Window& window, std::int64_t x0, std::int64_t x1, std::int64_t y) {
  using B = typename CopyBatch<Window>::type;
  if constexpr (requires { destination.Row(y); })
    ProcessPixels<B::kPixels>(
        x0, x1, [&](std::int64_t x) { return window.template Load<B>(x, 0); }, destination.Row(y));
  else
    destination.Take(window, x0, x1, y);
}

// Destinations side by side, one for each part of the source's value.
template <class... Parts>
class ZipDestinationExpr {
 public:
  explicit ZipDestinationExpr(std::shared_ptr<Parts>... destinations) : parts(std::move(destinations)...) {
    std::apply(
        [&](const auto&... part) {
          if (!((part->GetRegion() == GetRegion()) && ...)) throw Exception("Output regions differ.");
        },
        parts);
  }
  Region GetRegion() const { return std::get<0>(parts)->GetRegion(); }
  auto Row(std::int64_t y) const
    requires requires(const Parts&... part) { (part.Row(y), ...); }
  {
    return std::apply([&](const auto&... part) { return std::tuple(part->Row(y)...); }, parts);
  }
  template <class Window>
  void Take(const Window& window, std::int64_t x0, std::int64_t x1, std::int64_t y) const {
    [&]<std::size_t... i>(std::index_sequence<i...>) {
      (TakeRow(*std::get<i>(parts), window.template Plane<i>(), x0, x1, y), ...);
    }(std::make_index_sequence<sizeof...(Parts)>());
  }

 private:
  std::tuple<std::shared_ptr<Parts>...> parts;
};

template <class Node>
concept IsDestination = requires(const Node& node) { node.GetRegion(); };

}  // namespace Detail

template <Detail::IsDestination... Destinations>
auto Zip(std::shared_ptr<Destinations>... destinations) {
  return std::make_shared<Detail::ZipDestinationExpr<Destinations...>>(std::move(destinations)...);
}
template <int Nc, int Nr, Detail::IsDestination Destination>
auto MakeGroup(std::shared_ptr<Destination> destination) {
  return std::make_shared<Detail::GroupDestinationExpr<Destination, Nc, Nr>>(std::move(destination));
}
template <class T, class Function>
auto Sink(const Region& region, Function function) {
  return std::make_shared<Detail::KernelDestinationExpr<T, Function>>(std::move(function), region);
}

}  // namespace Pix
