#include <gtest/gtest.h>

// Ends a test with its first failure: a fault in the engine causes tens of thousands.
class FirstFailure : public testing::EmptyTestEventListener {
  void OnTestPartResult(const testing::TestPartResult& result) override {
    if (result.failed()) throw testing::AssertionException(result);
  }
};

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new FirstFailure);
  return RUN_ALL_TESTS();
}
