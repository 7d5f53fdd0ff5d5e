#pragma once

#include <boost/hana/fwd/set.hpp>
#include <boost/hana/integral_constant.hpp>
#include <sstream>
#include <stdexcept>
#include <type_traits>

namespace Orv::TypeSafe {

// A value out of a set that is fixed at compile time. It converts from and to a plain T; making one from any other
// value throws std::runtime_error.
template <class T, class Set>
class ElemInSetT_throws;

template <class T, class... Constants>
class ElemInSetT_throws<T, boost::hana::set<Constants...>> {
 public:
  ElemInSetT_throws(T value) : value_(value) {
    const bool isMember = ((value == Constants::value) || ...);
    if (isMember) return;
    std::ostringstream text;
    text << std::boolalpha << __PRETTY_FUNCTION__ << " : " << value << " not in range.";
    throw std::runtime_error(text.str());
  }
  operator T() const { return value_; }

 private:
  T value_;
};

template <int... values>
using IntSet = boost::hana::set<boost::hana::integral_constant<int, values>...>;

// EnumSet<kSampleLayoutRGB_Planar, SampleLayout{9}>
template <auto... values>
using EnumSet = boost::hana::set<std::integral_constant<decltype(values), values>...>;

}  // namespace Orv::TypeSafe
