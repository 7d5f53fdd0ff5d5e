/*
 * Checks that a value limited to a fixed set converts back unchanged if it is a member and
 * otherwise throws a text naming the type and the value. Refusal turns both outcomes into a
 * string, empty for success, which the tests compare.
 */
#include "Emendo/CheckedValue.h"

#include <gtest/gtest.h>

#include "OrvFramework/SampleType.h"

namespace Orv::TypeSafe {
namespace {

// What a failure says, or nothing where the value is taken.
template <class Checked, class T>
std::string Refusal(T value) {
  try {
    // Other kinds of exception are not caught and fail the test.
    EXPECT_EQ(T(Checked(value)), value);
    return "";
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

TEST(CheckedValue, TakesTheMembersOfItsSetOnly) {
  using Size = CheckedInt<1, 2, 3, 4, 5, 6, 7, 8, 9, 10>;
  for (const int size : {1, 5, 10}) EXPECT_EQ(Refusal<Size>(size), "");
  for (const int size : {0, 11, -1})
    EXPECT_TRUE(Refusal<Size>(size).ends_with(" : " + std::to_string(size) + " not in range."));
}

TEST(CheckedValue, NamesWhatItRefuses) {
  using Layout = CheckedEnum<SampleLayout, kSampleLayoutRGB_Planar, kSampleLayoutRGBA_Planar, SampleLayout{9}>;
  // A member may be given as a number cast to the enumeration.
  EXPECT_EQ(Refusal<Layout>(SampleLayout{9}), "");
  const std::string text = Refusal<Layout>(kSampleLayoutCMYK_Planar);
  EXPECT_TRUE(text.starts_with("Orv::TypeSafe::ElemInSetT_throws<Orv::SampleLayout, ")) << text;
  EXPECT_NE(text.find("Orv::kSampleLayoutRGB_Planar"), std::string::npos) << text;
  EXPECT_TRUE(text.ends_with("::ElemInSetT_throws : kSampleLayoutCMYK_Planar not in range.")) << text;
  // The inner parentheses keep the macro from splitting its argument at the comma between the
  // template arguments.
  EXPECT_TRUE((Refusal<CheckedEnum<bool, false>>(true).ends_with(" : true not in range.")));
}

}  // namespace
}  // namespace Orv::TypeSafe
