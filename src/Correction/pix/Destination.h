#pragma once

#include <memory>

#include "pix/Store.h"
#include "pix/Window.h"

// Where a graph ends: planes of images, and sinks that look at every pixel once.

namespace Pix {
namespace Detail {

template <class T>
class ImageDestinationExpr {
 public:
  // `data` is column 0 of row 0 of the frame, `stride` the samples between rows, `region` what may be written.
  ImageDestinationExpr(T* data, std::int64_t stride, const Region& region)
      : data_(data), stride_(stride), region_(region) {}
  const Region& GetRegion() const { return region_; }
  RowTarget<T> Row(std::int64_t y) const {
    if (IsTile<T>(region_)) PrefetchTile<true>(data_, stride_, region_, y);
    return {{data_ + y * stride_}};
  }

 private:
  T* data_;
  std::int64_t stride_;
  Region region_;
};

// Interleaves the components of a pixel; Nr rows can be written together.
template <class Destination, int Nc, int Nr>
class GroupDestinationExpr {
 public:
  explicit GroupDestinationExpr(std::shared_ptr<Destination> destination) : destination_(std::move(destination)) {
    if (!(ScaleUpRegion(GetRegion(), Nc, Nr) == destination_->GetRegion()))
      throw Exception("The output region cuts through a group.");
  }
  Region GetRegion() const { return ScaleDownRegion(destination_->GetRegion(), Nc, Nr); }
  auto Row(std::int64_t y) const {
    RowTarget<typename decltype(destination_->Row(y))::Sample, Nc, Nr> target;
    for (int part = 0; part < Nr; ++part) target.rows[part] = destination_->Row(y * Nr + part).rows[0];
    return target;
  }

 private:
  std::shared_ptr<Destination> destination_;
};

// Calls a function with every pixel once, row by row, left to right, as plain numbers of type T:
//
//   ProcessRegion(source, Sink<float>(region, [&](const auto& at) { sum += at(); }));
template <class T, class Function>
class KernelDestinationExpr {
 public:
  KernelDestinationExpr(Function function, const Region& region) : function_(std::move(function)), region_(region) {}
  const Region& GetRegion() const { return region_; }
  template <class Window>
  void Take(const Window& window, std::int64_t x0, std::int64_t x1, std::int64_t y) const {
    for (std::int64_t x = x0; x < x1; ++x) function_(Pixels<T, Window>{window, x, y});
  }

 private:
  Function function_;
  Region region_;
};

// The value of a source, to be copied: sixteen pixels as their own samples.
template <class T, int... n>
auto LoadExactly(const RowWindow<T, n...>& window, std::int64_t x) {
  return window.template Load<std::conditional_t<sizeof(T) == 4, Batch<T, 2, 8>, Batch<T, 1, 16>>>(x, 0);
}
template <class... Windows>
auto LoadExactly(const ZipWindow<Windows...>& window, std::int64_t x) {
  return std::apply([x](const auto&... part) { return std::tuple(LoadExactly(part, x)...); }, window.parts);
}

// Destinations that keep what they get; the others have a sink somewhere.
template <class Destination>
concept HasRows = requires(const Destination& destination) { destination.Row(0); };

// Destinations side by side, one for each part of the source's value.
template <class... Parts>
class ZipDestinationExpr {
 public:
  explicit ZipDestinationExpr(std::shared_ptr<Parts>... destinations) : parts_(std::move(destinations)...) {
    std::apply(
        [&](const auto&... part) {
          if (!((part->GetRegion() == GetRegion()) && ...)) throw Exception("Output regions differ.");
        },
        parts_);
  }
  Region GetRegion() const { return std::get<0>(parts_)->GetRegion(); }
  template <int i>
  const auto& Part() const {
    return std::get<i>(parts_);
  }
  auto Row(std::int64_t y) const
    requires(HasRows<Parts> && ...)
  {
    return std::apply([&](const auto&... part) { return std::tuple(part->Row(y)...); }, parts_);
  }

 private:
  std::tuple<std::shared_ptr<Parts>...> parts_;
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
