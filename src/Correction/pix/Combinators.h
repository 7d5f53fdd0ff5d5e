#pragma once

#include "pix/Window.h"

// Combinators arrange values and compute nothing: they translate what is asked of them for their inputs.

namespace Pix {

// Groups of samples begin at the multiples of their size, or half of it before: then each reaches from the centre of
// one such block to the centre of the next. In pyramids it holds what lies between two coarse pixels.
enum class Groups { kInPlace, kHalfway };

namespace Detail {

// Sources side by side: a kernel gets the tuple of their values.
template <class... Parts>
class ZipSourceExpr : Dumpable {
 public:
  explicit ZipSourceExpr(std::shared_ptr<Parts>... sources) : parts_(std::move(sources)...) {}

  void Init(const Request& request) {
    ForEach([&](auto& part) { part.Init(request); });
  }
  void PreferredInputRegion(const Region& region) {
    ForEach([&](auto& part) { part.PreferredInputRegion(region); });
  }
  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    return std::apply([&](auto&... part) { return ZipWindows(part->template Rows<Before, After>(request)...); },
                      parts_);
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    constexpr bool kIsUniform = (std::is_same_v<Parts, std::tuple_element_t<0, std::tuple<Parts...>>> && ...);
    std::apply(
        [&](auto&... part) { DumpNode(consumer, out, kIsUniform ? "label=\"Zip[]\"" : "label=\"Zip{}\"", *part...); },
        parts_);
  }

  template <int i>
  const auto& Part() const {
    return std::get<i>(parts_);
  }

 private:
  template <class F>
  void ForEach(F f) {
    std::apply([&](auto&... part) { (f(*part), ...); }, parts_);
  }
  std::tuple<std::shared_ptr<Parts>...> parts_;
};

// Sources of one type, as many as there are at run time.
template <class Part>
class ListSourceExpr : Dumpable {
 public:
  explicit ListSourceExpr(std::vector<std::shared_ptr<Part>> sources) : parts_(std::move(sources)) {}

  void Init(const Request& request) {
    for (const auto& part : parts_) part->Init(request);
  }
  void PreferredInputRegion(const Region& region) {
    for (const auto& part : parts_) part->PreferredInputRegion(region);
  }
  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    ListWindow<decltype(std::declval<Part&>().template Rows<Before, After>(request))> window;
    for (const auto& part : parts_) window.parts.push_back(part->template Rows<Before, After>(request));
    return window;
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    const std::string id = DumpNodeAlone(consumer, out, "label=\"List\"");
    if (id.empty()) return;
    for (const auto& part : parts_) part->Dump(id, out);
    dumped_ = true;
  }

 private:
  std::vector<std::shared_ptr<Part>> parts_;
};

// One plane of a node with several.
template <class Input, int i>
class UnzipSourceExpr : Dumpable {
 public:
  explicit UnzipSourceExpr(std::shared_ptr<Input> input) : input_(std::move(input)) {}

  void Init(const Request& request) { input_->Init(request); }
  void PreferredInputRegion(const Region& region) { input_->PreferredInputRegion(region); }
  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    return input_->template Rows<Before, After>(request).template Plane<i>();
  }
  void Dump(const std::string& consumer, std::ostream& out) { DumpNode(consumer, out, "label=\"Unzip\"", *input_); }

 private:
  std::shared_ptr<Input> input_;
};

// Nc consecutive samples of Nr consecutive rows as one pixel: an interleaved image, or the rows that a pyramid
// step takes together.
template <class Input, int Nc, int Nr, Groups groups>
class GroupSourceExpr : Dumpable {
  static constexpr int kLeft = groups == Groups::kHalfway ? Nc / 2 : 0, kTop = groups == Groups::kHalfway ? Nr / 2 : 0;

 public:
  explicit GroupSourceExpr(std::shared_ptr<Input> input) : input_(std::move(input)) {}

  void Init(const Request& request) { input_->Init(Move(ScaleUp(request, Nc, Nr), -kLeft, -kTop)); }
  // Hosts are told of whole blocks.
  void PreferredInputRegion(const Region& region) {
    input_->PreferredInputRegion(ScaleUpRegion(Inflate(region, {kLeft > 0, kTop > 0, 0, 0}), Nc, Nr));
  }
  template <int Before, int After>
  auto Rows(const RowRequest& r) {
    constexpr int kBottom = Nr - 1 - kTop;
    auto window = input_->template Rows<Nr * Before + kTop, Nr * After + kBottom>(
        {Nr * r.y, Nr * r.before + kTop, Nr * r.after + kBottom, r.consumer});
    for (auto& rows : window.rows)
      for (auto& row : rows) row -= kLeft;
    // The same pointers, read in another way.
    using Sample = typename decltype(window)::Sample;
    return RowWindow<Sample, window.kPlanes, Nc, Nr, Before, After>{window.rows, window.ahead};
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, DescribeGroup("Group", Nc, Nr), *input_);
  }

 private:
  std::shared_ptr<Input> input_;
};

// The plain samples and rows of a node whose pixels are groups.
template <class Input, Groups groups>
class UngroupSourceExpr : Dumpable {
  using Grouped = decltype(std::declval<Input&>().template Rows<0, 0>({}));
  static constexpr int P = Grouped::kPlanes, Nc = Grouped::kColumns, Nr = Grouped::kRows;
  static constexpr int kLeft = groups == Groups::kHalfway ? Nc / 2 : 0, kTop = groups == Groups::kHalfway ? Nr / 2 : 0;

 public:
  explicit UngroupSourceExpr(std::shared_ptr<Input> input) : input_(std::move(input)) {}

  void Init(const Request& request) { input_->Init(ScaleDown(Move(request, kLeft, kTop), Nc, Nr)); }
  void PreferredInputRegion(const Region& region) {
    input_->PreferredInputRegion(Inflate(ScaleDownRegion(region, Nc, Nr), {0, 0, kLeft > 0, kTop > 0}));
  }
  template <int Before, int After>
  auto Rows(const RowRequest& r) {
    RowWindow<typename Grouped::Sample, P, 1, 1, Before, After> window;
    for (std::int64_t k = -r.before; k <= r.after; ++k) {
      const std::int64_t row = r.y + k + kTop, y = FloorDivide(row, Nr);
      const Grouped grouped = input_->template Rows<0, 0>({y, 0, 0, r.consumer});
      for (int plane = 0; plane < P; ++plane) window.Row(plane, k) = grouped.Row(plane, 0, int(row - y * Nr)) + kLeft;
    }
    return window;
  }
  void Dump(const std::string& consumer, std::ostream& out) {
    DumpNode(consumer, out, DescribeGroup("Ungroup", Nc, Nr), *input_);
  }

 private:
  std::shared_ptr<Input> input_;
};

}  // namespace Detail

template <class... Sources>
auto Zip(std::shared_ptr<Sources>... sources) {
  return std::make_shared<Detail::ZipSourceExpr<Sources...>>(std::move(sources)...);
}
template <class Source>
auto Zip(std::vector<std::shared_ptr<Source>> sources) {
  return std::make_shared<Detail::ListSourceExpr<Source>>(std::move(sources));
}
template <int i, class Source>
auto Unzip(std::shared_ptr<Source> source) {
  if constexpr (requires { source->template Part<i>(); })
    return source->template Part<i>();  // the other parts are not read
  else
    return std::make_shared<Detail::UnzipSourceExpr<Source, i>>(std::move(source));
}
template <int Nc, int Nr, Groups groups, class Source>
auto MakeGroup(std::shared_ptr<Source> source) {
  return std::make_shared<Detail::GroupSourceExpr<Source, Nc, Nr, groups>>(std::move(source));
}
template <int Nc, int Nr, class Source>
auto MakeGroup(std::shared_ptr<Source> source) {
  return MakeGroup<Nc, Nr, Groups::kInPlace>(std::move(source));
}
template <Groups groups = Groups::kInPlace, class Source>
auto Ungroup(std::shared_ptr<Source> source) {
  return std::make_shared<Detail::UngroupSourceExpr<Source, groups>>(std::move(source));
}

}  // namespace Pix
