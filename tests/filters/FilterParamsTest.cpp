#include "filters/framework/FilterParams.h"

#include "imaging/core/DIB.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct TestFields {
  int amount = 5;
  bool operator==(const TestFields&) const = default;
};
class CTestParams : public TFilterParams<CTestParams, TestFields> {};
class COtherParams : public TFilterParams<COtherParams, TestFields> {};
// Two requests are the same only when all of their settings are.
class CStrictParams : public TFilterParams<CStrictParams, TestFields> {
 public:
  bool IsEqual(const CFilterParams* other) const override {
    return CFilterParams::IsEqual(other) && TFilterParams::IsEqual(other);
  }
};

class FilterParams : public ImagingTest {};

TEST_F(FilterParams, EqualityGoesByTheClassAndItsOwnFields) {
  CTestParams a, b;
  EXPECT_TRUE(a.IsEqual(&b));
  b.m_nEndRow = 7, b.m_dProgressEnd = 0.5;
  EXPECT_TRUE(a.IsEqual(&b));
  EXPECT_FALSE(a.CFilterParams::IsEqual(&b));
  b.amount = 6;
  EXPECT_FALSE(a.IsEqual(&b));
  COtherParams other;
  EXPECT_FALSE(a.IsEqual(&other));

  CStrictParams strict, later;
  EXPECT_TRUE(strict.IsEqual(&later));
  later.m_pProgressContext = &later;
  EXPECT_FALSE(strict.IsEqual(&later));
}

TEST_F(FilterParams, CopiesShareThePresetOutputAndResetLetsItGo) {
  CDIBHandle output = NewDIB({.width = 4, .height = 4});
  auto holders = [&] { return output.GetControlBlock()->count.load(); };
  CTestParams params;
  params.m_dibOutput = output;
  params.amount = 9;
  int before = holders();
  {
    std::unique_ptr<CFilterParams> clone = params.Clone();
    EXPECT_EQ(holders(), before + 1);
    EXPECT_TRUE(params.CFilterParams::IsEqual(clone.get()));
    EXPECT_EQ(dynamic_cast<CTestParams&>(*clone).amount, 9);
  }
  EXPECT_EQ(holders(), before);
  params.m_nFirstRow = 3;
  params.Reset();
  EXPECT_EQ(holders(), before - 1);
  EXPECT_EQ(params.amount, 9) << "a class without a reset of its own keeps its fields";
  EXPECT_TRUE(params.CFilterParams::IsEqual(std::make_unique<CTestParams>().get()));
}

}  // namespace
