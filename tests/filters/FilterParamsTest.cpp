/*
 * Tests how parameter objects compare, copy and reset. The settings are in a plain record such as
 * TestFields, and CFilterParams adds what belongs to a single run: rows, progress and a preset
 * output. IsEqual of the derived class looks at the settings, CFilterParams::IsEqual at the run,
 * and the tests call both to keep the two apart.
 */
#include "filters/framework/FilterParams.h"

#include <limits>

#include "filters/framework/NumberedFields.h"
#include "foundation/Real.h"
#include "imaging/core/DIB.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct TestFields {
  int amount = 5;
  bool operator==(const TestFields&) const = default;
};
class CTestParams : public TFilterParams<CTestParams, TestFields> {};
// Shares its record with CTestParams, so that nothing but the class can make the two unequal.
class COtherParams : public TFilterParams<COtherParams, TestFields> {};
class CStrictParams : public TStrictParams<CStrictParams, TestFields> {};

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
  // The strict kind compares the run's part as well: another progress context is enough to make it
  // differ.
  later.m_pProgressContext = &later;
  EXPECT_FALSE(strict.IsEqual(&later));
}

TEST_F(FilterParams, CopiesShareThePresetOutputAndResetLetsItGo) {
  CDIBHandle output = NewDIB({.width = 4, .height = 4});
  // Counts the handles that share the image, which shows that a clone takes one more reference and
  // gives it back when it goes.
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

TEST_F(FilterParams, NumbersHaveTheirOwnIdeaOfEquality) {
  // A NaN equals every number here, so equality can't be passed along: 0.2 equals NaN and NaN
  // equals 1, yet 0.2 isn't 1. Near has a tolerance of about 0.001, with 1.0009 still equal to 1
  // and 1.0011 not.
  constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();
  struct {
    const char* name;
    double a, b;
    bool real, near;
  } rows[] = {{"the same", 1, 1, true, true},
              {"close by", 1, 1.0009, false, true},
              {"further off", 1, 1.0011, false, false},
              {"one is no number", kNoNumber, 0.2, true, true},
              {"both are none", kNoNumber, kNoNumber, true, true}};
  for (auto& r : rows) {
    EXPECT_EQ(Real<double>(r.a) == Real<double>(r.b), r.real) << r.name;
    EXPECT_EQ(Near<double>(r.a) == Near<double>(r.b), r.near) << r.name;
  }
  Real<float> radius = 30.0f;
  EXPECT_TRUE(radius == 30 && radius * 2 == 60);
}

struct LayeredFields {
  CTestParams m_Test;  // a parameter object within the fields of another
  Real<float> m_fRadius = 2.5;
  SIZE m_size = {};
  bool operator==(const LayeredFields&) const = default;
};
class CLayeredParams : public TFilterParams<CLayeredParams, LayeredFields> {
 public:
  using TFilterParams::TFilterParams;
};
class CNumberedParams : public TFilterParams<CNumberedParams, NumberedFields<35, 1>> {};

TEST_F(FilterParams, FieldsOfEveryKindAreGivenAndCompared) {
  CLayeredParams a({.m_size = {3, 4}}), b = a;
  // The inner object is compared by its settings too, so its end row doesn't count while its
  // amount does.
  b.m_Test.m_nEndRow = 7;
  EXPECT_TRUE(a.IsEqual(&b));
  b.m_Test.amount = 6;
  EXPECT_FALSE(a.IsEqual(&b));
  EXPECT_FALSE(a == CLayeredParams({.m_size = {3, 5}}));

  CNumberedParams numbered, other;
  // The template arguments become the defaults of the fields: 35 * 100 + 1 = 3501.
  EXPECT_EQ(numbered.m_nParam1 * 100 + numbered.m_nParam2, 3501);
  other.m_nParam1 = 34;
  EXPECT_FALSE(numbered.IsEqual(&other));
}

}  // namespace
