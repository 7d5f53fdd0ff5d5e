#pragma once

#include <optional>
#include <source_location>
#include <utility>

#include "pix/RowCache.h"
#include "pix/Store.h"
#include "pix/Window.h"

namespace Pix {

// What a kernel says of itself beside its function.
struct KernelOptions {
  Margin margin{};  // how far it reads around its pixel
  // Kernels that read many rows are slowed down by memory. With several rows at once the function returns an array with
  // a result for each of the rows y, y + 1, ..., and reads the rows that these have in common once.
  int rowsAtOnce = 1;
  // What a region is widened to when a graph is only asked for the input that it would read. 0: a batch.
  int width = 0;
};

namespace Detail {

constexpr Margin ReachOf(const KernelOptions& options) {
  Margin reach = options.margin;
  reach.bottom += options.rowsAtOnce - 1;
  return reach;
}

// What the result of a kernel function means for the rows that keep it.
template <class Value>
struct Shape : Shape<std::tuple_element_t<0, Value>> {  // a tuple: one plane for each part
  static constexpr int kPlanes = int(std::tuple_size_v<Value>);
};
template <class T, int R, int L>
struct Shape<Batch<T, R, L>> {
  using Sample = T;
  static constexpr int kPlanes = 1, kColumns = 1, kRows = 1;
};
template <class B, int Nc, int Nr>
struct Shape<Group<B, Nc, Nr>> {
  using Sample = typename B::Value;
  static constexpr int kPlanes = 1, kColumns = Nc, kRows = Nr;
};

// What a kernel function may return: a batch, a group, or an array or a tuple of them.
template <class Value>
inline constexpr bool IsResult = false;
template <class T, int R, int L>
inline constexpr bool IsResult<Batch<T, R, L>> = true;
template <class B, int Nc, int Nr>
inline constexpr bool IsResult<Group<B, Nc, Nr>> = true;
template <class V, std::size_t n>
inline constexpr bool IsResult<std::array<V, n>> = IsResult<V>;
template <class... V>
inline constexpr bool IsResult<std::tuple<V...>> = (IsResult<V> && ...);

// What a kernel hands to its function, and what it gets back.
template <class Input, class B, Margin kReach>
using PixelsOf = Pixels<B, decltype(std::declval<Input&>().template Rows<kReach.top, kReach.bottom>({})), kReach>;
template <class Function, class At>
concept ReturnsBatches = IsResult<std::decay_t<decltype(std::declval<const Function&>()(std::declval<const At&>()))>>;

// One row's part of what a function returns that computes several rows at once: an array with a result for each.
template <class Result, int kRowsAtOnce>
struct ResultOfRow : std::tuple_element<0, Result> {};
template <class Result>
struct ResultOfRow<Result, 1> {
  using type = Result;
};

// All of a kernel node that does not depend on its function.
class KernelNode : protected Dumpable {
 public:
  // Whether its rows are kept in this run, since other nodes read them.
  bool IsRead() const { return !region_.IsEmpty(); }

 protected:
  KernelNode(const std::source_location& place, const Margin& margin, const RowCache::Layout& layout, int rowsAtOnce,
             int batchWidth)
      : place_(place), margin_(margin), ahead_(rowsAtOnce - 1), batchWidth_(batchWidth), cache_(layout) {}

  // Forgets what an earlier run has left.
  void Join(const std::shared_ptr<Run>& run);

  // Takes in what a consumer asks for. The result is what the input must now be asked for, if that is more than
  // before: a node that is reached over many paths would otherwise pass on each of them.
  std::optional<Request> Accept(const Request& request);

  // What the kernel reads to compute what is wanted of it. `row` always holds the row that it computes next.
  Request ForInput(const Region& wanted, const std::shared_ptr<Run>& run, const std::int64_t& row) const;

  std::string Describe(const char* kind, const char* stored, const char* value, int vectors, int lanes) const;

  std::source_location place_;  // in the code, for dumps
  Margin margin_;
  std::int64_t ahead_;  // rows that are computed together with the one that is wanted
  int batchWidth_;
  Region region_, loaded_;  // what all consumers together need and load
  Region preferred_;        // what they need where a graph is only asked for its input
  RowCache cache_;

 private:
  std::weak_ptr<Run> run_;
};

// Stands for the input of a kernel that makes its pixels from their coordinates alone.
struct NoInput {
  struct Window {
    static constexpr int kPlanes = 0;
  };
  void Init(const Request&) {}
  void PreferredInputRegion(const Region&) {}
  template <int Before, int After>
  Window Rows(const RowRequest&) {
    return {};
  }
  void Dump(const std::string&, std::ostream&) {}
};

// Computes its rows with a function, a batch of pixels at a time, and keeps them for its consumers. `StoredOrVoid` is
// the type of the kept samples, if it differs from that of the batches.
template <class Input, class B, KernelOptions options, class StoredOrVoid, class Function>
class KernelSourceExpr : public KernelNode {
  static constexpr Margin kMargin = options.margin, kReach = ReachOf(options);
  static constexpr int kRowsAtOnce = options.rowsAtOnce, kWidth = options.width ? options.width : B::kPixels;
  using Window = decltype(std::declval<Input&>().template Rows<kReach.top, kReach.bottom>({}));
  using At = Pixels<B, Window, kReach>;

 public:
  using Result = std::decay_t<std::invoke_result_t<const Function&, const At&>>;

 private:
  using Shape = Detail::Shape<typename ResultOfRow<Result, kRowsAtOnce>::type>;
  using Stored = std::conditional_t<std::is_void_v<StoredOrVoid>, typename Shape::Sample, StoredOrVoid>;
  static constexpr int P = Shape::kPlanes, Nc = Shape::kColumns, Nr = Shape::kRows;

 public:
  KernelSourceExpr(std::shared_ptr<Input> input, Function function, const Margin& margin,
                   const std::source_location& place)
      : KernelNode(place, margin, {sizeof(Stored), P, Nc, Nr}, kRowsAtOnce, B::kPixels),
        input_(std::move(input)),
        function_(std::move(function)) {
    if (margin.left > kMargin.left || margin.top > kMargin.top || margin.right > kMargin.right ||
        margin.bottom > kMargin.bottom)
      throw Exception("Runtime margin cannot be larger than compiletime margin.");
  }

  void Init(const Request& request) {
    if (const auto need = Accept(request)) input_->Init(*need);
  }
  void PreferredInputRegion(const Region& wanted) {
    const Region grown = Widen(Union(preferred_, wanted), kWidth);
    if (grown == preferred_) return;
    input_->PreferredInputRegion(Inflate(grown, margin_));
    preferred_ = grown;  // unless the input has refused
  }

  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    const std::int64_t last = region_.y1 - 1;  // nothing below is read
    cache_.Need(std::min(request.y + request.after, last), kRowsAtOnce, [this](std::int64_t y) { ComputeRows(y); });
    RowWindow<Stored, P, Nc, Nr, Before, After> window;
    for (std::int64_t k = -request.before; k <= request.after; ++k)
      for (int plane = 0; plane < P; ++plane)
        for (int part = 0; part < Nr; ++part)
          window.Row(plane, k, part) = cache_.template Row<Stored>(std::min(request.y + k, last), plane, part);
    return window;
  }

  // As the last node of a graph: its results go straight to the destination, unless they are to be rounded first.
  void InitInput(const Region& wanted, const std::shared_ptr<Run>& run)
    requires(kRowsAtOnce == 1 && std::is_same_v<Stored, typename Shape::Sample>)
  {
    Join(run);
    if (IsRead()) return Init({wanted, Widen(wanted, F16::kPixels), run, this});
    input_->Init(ForInput(wanted, run, run->row));
  }
  template <class Target>
  void ProcessRow(std::int64_t x0, std::int64_t x1, std::int64_t y, const Target& target) const {
    const Window window =
        input_->template Rows<kReach.top, kReach.bottom>({y, margin_.top, margin_.bottom + ahead_, this});
    ProcessPixels<B::kPixels>(x0, x1, [&](std::int64_t x) { return function_(At{window, x, y}); }, target);
  }

  void Dump(const std::string& consumer, std::ostream& out) {
    constexpr const char* kKind = std::is_same_v<Input, NoInput> ? "Generate" : "Loop";
    DumpNode(consumer, out, Describe(kKind, TypeName<Stored>(), TypeName<typename B::Value>(), B::kVectors, B::kLanes),
             *input_);
  }

 private:
  // A function of its own: inlined, the code of a deep graph would grow without end.
  [[gnu::noinline]] void ComputeRows(std::int64_t y) {
    std::array<decltype(TargetRow(y)), kRowsAtOnce> targets;
    for (int i = 0; i < kRowsAtOnce; ++i) targets[i] = TargetRow(y + i);
    if constexpr (kRowsAtOnce == 1)
      ProcessRow(region_.x0, region_.x1, y, targets[0]);
    else
      ProcessRow(region_.x0, region_.x1, y, targets);
    for (int i = 0; i < kRowsAtOnce; ++i) cache_.FillRow(y + i, region_.x1);
  }
  auto TargetRow(std::int64_t y) const {
    std::array<RowTarget<Stored, Nc, Nr>, P> targets;
    for (int plane = 0; plane < P; ++plane)
      for (int part = 0; part < Nr; ++part) targets[plane].rows[part] = cache_.template Row<Stored>(y, plane, part);
    if constexpr (P == 1)
      return targets[0];
    else
      return targets;
  }

  std::shared_ptr<Input> input_;
  Function function_;
};

}  // namespace Detail

// A node whose pixels are computed by a function of batches:
//
//   auto edges = Kernel<F16, {.margin = MarginH<1>}>(source, [](const auto& at) { return at(1) - at(-1); });
//
// The function gets `Pixels` (Window.h) and returns a batch, a tuple or an array of them for several planes, or a
// `Group` of samples that form one pixel. With `Stored` the rows that are kept have another sample type than the
// batch: they are rounded, and the next node sees the rounded codes. A margin given at run time may be smaller
// than the one that the function is compiled for.
template <class B, KernelOptions options = {}, class Stored = void, class Input, class Function>
  requires Detail::ReturnsBatches<Function, Detail::PixelsOf<Input, B, Detail::ReachOf(options)>>
auto Kernel(std::shared_ptr<Input> input, Function function, const Margin& margin = options.margin,
            const std::source_location& place = std::source_location::current()) {
  using Node = Detail::KernelSourceExpr<Input, B, options, Stored, Function>;
  return std::make_shared<Node>(std::move(input), std::move(function), margin, place);
}

// A node without an input: its function knows its pixels' coordinates.
template <class B, class Stored = void, class Function>
auto Generate(Function function, const std::source_location& place = std::source_location::current()) {
  return Kernel<B, {}, Stored>(std::make_shared<Detail::NoInput>(), std::move(function), {}, place);
}

}  // namespace Pix
