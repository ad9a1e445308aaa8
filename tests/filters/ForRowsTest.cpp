/*
 * Runs ForRows over a picture of 20 rows and compares the rows it hands out, or the progress it
 * reports, with the band in the params. Visit collects rows in a set, under a lock because the
 * callback may run on several threads. A row that comes twice fails the test.
 */
#include "filters/framework/ForRows.h"

#include <mutex>
#include <set>

#include "tests/imaging/ImagingTest.h"

namespace {

class ForRowsOf : public ImagingTest {
 protected:
  std::set<int> Visit(const FilterSettings& params) {
    std::mutex lock;
    std::set<int> rows;
    EXPECT_TRUE(ForRows(params, *image, [&](int y) {
      std::lock_guard guard(lock);
      EXPECT_TRUE(rows.insert(y).second) << y;
    }));
    return rows;
  }
  CDIBHandle image = MakePattern({.width = 4, .height = 20});
};

TEST_F(ForRowsOf, APresetOutputKeepToTheBand) {
  struct {
    const char* name;
    bool preset;
    int first, end;
    int from, count;
  } cases[] = {
      {"no band", true, 0, 0, 0, 20},    {"a band", true, 5, 9, 5, 4},
      {"empty", true, 20, 20, 20, 0},    {"behind the last row", true, 22, 20, 20, 0},
      {"too long", true, 18, 24, 18, 2}, {"an output of its own", false, 5, 9, 0, 20},
  };
  for (const auto& [name, preset, first, end, from, count] : cases) {
    FilterSettings params;
    if (preset) params.m_dibOutput = image;
    params.m_nFirstRow = first, params.m_nEndRow = end;
    std::set<int> rows = Visit(params);
    EXPECT_EQ(std::ssize(rows), count) << name;
    // With a count of 0 there is no first row to read, so from is compared with itself.
    EXPECT_EQ(count > 0 ? *rows.begin() : from, from) << name;
  }
}

TEST_F(ForRowsOf, AnImageReportTheRowAndItsHeight) {
  std::vector<int> heard;
  FilterSettings params;
  params.m_dibOutput = image;
  params.m_nFirstRow = 5, params.m_nEndRow = 15;
  params.m_pProgressContext = &heard;
  params.m_pfnProgress = [](void* context, int32_t done, int32_t total) {
    EXPECT_EQ(total, 20);
    static_cast<std::vector<int>*>(context)->push_back(done);
    // Row 7 is the first to answer 0, which ends the run with false. The total stays the height of
    // 20, not the band's 10.
    return done < 7 ? 1 : 0;
  };
  EXPECT_FALSE(ForRows(params, *image, [](int) {}));
  EXPECT_EQ(heard, (std::vector<int>{5, 6, 7}));
}

}  // namespace
