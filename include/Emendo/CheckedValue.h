#pragma once

#include <algorithm>
#include <boost/hana/integral_constant.hpp>
#include <boost/hana/set.hpp>
#include <boost/hana/unpack.hpp>
#include <sstream>
#include <stdexcept>
#include <vector>

namespace Orv::TypeSafe {

// The members of a compile-time set, in its order.
template <class T, class Set>
std::vector<T> CollectSetValues() {
  return boost::hana::unpack(Set{}, [](auto... members) { return std::vector<T>{T(decltype(members)::value)...}; });
}

// A number or an enumerator that belongs to a compile-time set. Making one of another value throws std::runtime_error.
template <class T, class Set>
class ElemInSetT_throws {
 public:
  ElemInSetT_throws(T value) : value_(value) {
    const std::vector<T> allowed = CollectSetValues<T, Set>();
    if (std::find(allowed.begin(), allowed.end(), value) != allowed.end()) return;
    std::ostringstream text;
    text << __PRETTY_FUNCTION__ << " : " << std::boolalpha << value << " not in range.";
    throw std::runtime_error(text.str());
  }
  operator T() const { return value_; }

 private:
  T value_;
};

template <int... values>
using IntSet = boost::hana::set<boost::hana::int_<values>...>;
template <int... values>
using CheckedInt = ElemInSetT_throws<int, IntSet<values...>>;

}  // namespace Orv::TypeSafe
