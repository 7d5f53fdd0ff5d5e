#pragma once

#include <boost/hana/fwd/set.hpp>
#include <boost/hana/integral_constant.hpp>
#include <boost/type_index/ctti_type_index.hpp>
#include <locale>
#include <sstream>
#include <stdexcept>
#include <type_traits>

namespace Orv::TypeSafe {

// A number or an enumerator out of a set that is fixed at compile time. It converts from and to a plain T; making one
// of any other value throws std::runtime_error.
template <class T, class Set>
class ElemInSetT_throws;

template <class T, class... Members>
class ElemInSetT_throws<T, boost::hana::set<Members...>> {
 public:
  ElemInSetT_throws(T value) : value_(value) {
    const bool isMember = ((value == Members::value) || ...);
    if (isMember) return;
    std::ostringstream text;
    text.imbue(std::locale::classic());  // no separators of thousands, whatever the host has set
    text << boost::typeindex::ctti_type_index::type_id<ElemInSetT_throws>().pretty_name()
         << "::ElemInSetT_throws : " << std::boolalpha << value << " not in range.";
    throw std::runtime_error(text.str());
  }
  operator T() const { return value_; }

 private:
  T value_;
};

// CheckedInt<1, 2, 5>
template <int... values>
using CheckedInt = ElemInSetT_throws<int, boost::hana::set<boost::hana::integral_constant<int, values>...>>;

// CheckedEnum<SampleLayout, kSampleLayoutRGB_Planar, SampleLayout{9}>
template <class T, T... values>
using CheckedEnum = ElemInSetT_throws<T, boost::hana::set<std::integral_constant<T, values>...>>;

}  // namespace Orv::TypeSafe
