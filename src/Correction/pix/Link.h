#pragma once

#include "pix/Run.h"

namespace Pix {
namespace Detail {

// A node of any kind behind a common type: the type of every other node spells out all that lies below it. Links
// cut it where the shape of a graph is known at run time only, and where a second user would compile it all again.
// They keep nothing and copy nothing; they cost one virtual call for each row window.
template <class T, int P = 1>
class LinkSourceExpr {
 public:
  virtual ~LinkSourceExpr() = default;
  virtual void PreferredInputRegion(const Region& region) = 0;
  virtual void Init(const Request& request) = 0;
  virtual void Dump(const std::string& consumer, std::ostream& out) = 0;
  // As the last node of a graph. Only links of one plane are asked for it.
  virtual void Fill(const std::shared_ptr<ImageDestinationExpr<T>>& destination,
                    const std::shared_ptr<const void>& call) = 0;

  template <int Before, int After>
  auto Rows(const RowRequest& request) {
    RowWindow<T, P, 1, 1, Before, After> window;
    GetRowAddresses(&window.Row(0, 0), window.kRowCount, request);
    return window;
  }

 private:
  // `rows` is the place of row y; those of the next plane lie `planePitch` further on.
  virtual void GetRowAddresses(const T** rows, int planePitch, const RowRequest& request) = 0;
};

template <class Expr, class T, int P>
class LinkHelper final : public LinkSourceExpr<T, P>, Dumpable {
 public:
  explicit LinkHelper(std::shared_ptr<Expr> expression) : expression_(std::move(expression)) {}
  void PreferredInputRegion(const Region& region) override { expression_->PreferredInputRegion(region); }
  void Init(const Request& request) override { expression_->Init(request); }
  void Dump(const std::string& consumer, std::ostream& out) override {
    DumpNode(consumer, out, std::string("label=\"Link<") + TypeName<T>() + ">\" style=filled fillcolor=\"#eeeeee\"",
             *expression_);
  }
  void Fill(const std::shared_ptr<ImageDestinationExpr<T>>& destination,
            const std::shared_ptr<const void>& call) override {
    if constexpr (P == 1) RunGraph(expression_, destination, call);
  }

 private:
  void GetRowAddresses(const T** rows, int planePitch, const RowRequest& request) override {
    for (std::int64_t k = -request.before; k <= request.after; ++k) {
      const auto row = expression_->template Rows<0, 0>({request.y + k, 0, 0, request.consumer});
      for (int plane = 0; plane < P; ++plane) rows[plane * planePitch + k] = row.Row(plane, 0);
    }
  }
  std::shared_ptr<Expr> expression_;
};

}  // namespace Detail

template <int planes = 1>
using FloatLink = std::shared_ptr<Detail::LinkSourceExpr<float, planes>>;

template <class Expr>
auto MakeLink(std::shared_ptr<Expr> expression) {
  using W = decltype(expression->template Rows<0, 0>({}));
  static_assert(W::kColumns * W::kRows == 1, "ungroup what is to be linked");
  using Helper = Detail::LinkHelper<Expr, typename W::Sample, W::kPlanes>;
  using Link = Detail::LinkSourceExpr<typename W::Sample, W::kPlanes>;
  if constexpr (std::is_same_v<Expr, Link>)
    return expression;
  else
    return std::shared_ptr<Link>(std::make_shared<Helper>(std::move(expression)));
}

}  // namespace Pix
