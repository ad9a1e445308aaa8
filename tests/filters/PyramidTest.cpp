// Pyramids of greys and what noise removal does to their levels, each against the plain sums.
#include <cmath>

#include "filters/blur/HybridMedian.h"
#include "filters/blur/LaplacianPyramid.h"
#include "filters/blur/PyramidLevels.h"
#include "filters/blur/RangeWeightTable.h"
#include "tests/imaging/ImagingTest.h"

namespace {

constexpr DIBPixelFormat kDepths[] = {kFormatGrey8, kFormatGrey16};

// Coordinates off the picture are pulled to the nearest edge, so the sums in the tests repeat the
// border sample. At width 9, x = 10 reads column 8.
int Get(const CDIBHandle& image, int x, int y) {
  x = std::clamp(x, 0, image->GetWidth() - 1), y = std::clamp(y, 0, image->GetHeight() - 1);
  const BYTE* row = image->GetRow(y);
  return image->GetBitCount() == 8 ? row[x] : reinterpret_cast<const WORD*>(row)[x];
}
// Unlike Get this doesn't clamp, so the place must lie inside the picture. The value is cut to the
// 8 or 16 bits of a sample.
void Set(const CDIBHandle& image, int x, int y, int value) {
  BYTE* row = image->GetRow(y);
  if (image->GetBitCount() == 8)
    row[x] = static_cast<BYTE>(value);
  else
    reinterpret_cast<WORD*>(row)[x] = static_cast<WORD>(value);
}

// Every sample from its place.
template <class At>
CDIBHandle Make(int format, SIZE size, const At& at) {
  CDIBHandle image = NewDIB(MakeShape(format, size));
  for (int y = 0; y < size.cy; ++y)
    for (int x = 0; x < size.cx; ++x) Set(image, x, y, at(x, y));
  return image;
}

CDIBHandle MakeNoise(int format, SIZE size) { return MakePattern(MakeShape(format, size)); }

// The pyramid gets the picture's own bits and works in them, so the image changes under the
// caller. Copy it first if the old samples are still needed.
bool Build(CLaplacianPyramid& pyramid, const CDIBHandle& image, int count, const Progress& progress = {}) {
  return pyramid.Build(*image->GetInfoHeader(), image->GetBits(), count, progress);
}

class PyramidTest : public ImagingTest {};

// Samples lie between 160 and 255 units, so a sample and its smoothed surroundings differ by at
// most 95. That fits into the 127 on either side of the centre, and adding the levels again
// restores what was subtracted.
TEST_F(PyramidTest, BuiltAndCollapsedItGivesItsPictureBack) {
  for (int format : kDepths) {
    for (SIZE size : {SIZE{9, 9}, SIZE{2055, 40}, SIZE{64, 33}}) {
      SCOPED_TRACE(std::to_string(format) + ": " + std::to_string(size.cx));
      // Up to white, and in steps that no band cuts off.
      int unit = format == kFormatGrey8 ? 1 : 257;
      CDIBHandle image =
          Make(format, size, [=](int x, int y) { return (160 + (x * 37 + y * 11) % 96) * unit; });
      CDIBHandle before = factory->CopyDIB(image);
      CLaplacianPyramid pyramid;
      ASSERT_TRUE(Build(pyramid, image, 5));
      EXPECT_FALSE(SamePixels(image, before));
      EXPECT_EQ(pyramid.Collapse(), image) << "the caller's own memory";
      int white = 255 * unit;
      for (int y = 0; y < size.cy; ++y) {
        for (int x = 0; x < size.cx; ++x) {
          int value = Get(before, x, y);
          // Sums are capped at twice the centre, so white can't come back: 255 becomes 254, and
          // 65535 becomes 65534.
          ASSERT_EQ(Get(image, x, y), value == white ? white - 1 : value) << x << ", " << y;
        }
      }
    }
  }
}

TEST_F(PyramidTest, LevelsAreTheSumsOfTheirKernel) {
  constexpr int kWeights[] = {1, 5, 8, 5, 1};
  for (int format : kDepths) {
    for (SIZE size : {SIZE{2, 3}, SIZE{4101, 7}}) {
      CDIBHandle fine = MakeNoise(format, size), half = DownsampleHalf(fine);
      // Odd sides round up: 2 x 3 becomes 1 x 2, and 4101 x 7 becomes 2051 x 4.
      ASSERT_EQ(half->GetSize(), (SIZE{(size.cx + 1) / 2, (size.cy + 1) / 2}));
      ASSERT_EQ(half->GetPixelFormat(), format);
      CDIBHandle expected = Make(format, half->GetSize(), [&](int x, int y) {
        // The weights add up to 20 in each direction, 400 together. Starting at half of that
        // rounds the quotient to the nearest level.
        int64_t sum = 200;
        for (int i = -2; i <= 2; ++i)
          for (int j = -2; j <= 2; ++j)
            sum += int64_t{kWeights[i + 2]} * kWeights[j + 2] * Get(fine, 2 * x + j, 2 * y + i);
        return static_cast<int>(sum / 400);
      });
      EXPECT_TRUE(SamePixels(half, expected)) << format << ", " << size.cx;

      for (LevelSum mode : {LevelSum::kSubtract, LevelSum::kAdd}) {
        int center = format == kFormatGrey8 ? 127 : 32767;
        expected = Make(format, size, [&](int x, int y) {
          // This is the same kernel over samples twice as far apart: an even place takes 1, 8, 1
          // from the coarse level, an odd one 5 and 5 from the two samples it lies between. Either
          // way they add up to 10, or 100 in both directions.
          auto weight = [](int at, int offset) {
            return at % 2 == 0 ? offset == 0 ? 8 : 1 : offset < 0 ? 0 : 5;
          };
          // Differences from the centre can be negative, and the division cuts towards zero: 300
          // gives 350 / 100 = 3, but -300 gives -250 / 100 = -2. CombineLevels has to round the
          // same way to match.
          int64_t sum = 50;
          for (int i = -1; i <= 1; ++i)
            for (int j = -1; j <= 1; ++j)
              sum += int64_t{weight(y, i)} * weight(x, j) * (Get(half, x / 2 + j, y / 2 + i) - center);
          auto enlarged = static_cast<int>(sum / 100);
          // Subtracting leaves the detail around the centre: 150 over a smooth 140 becomes 150 -
          // 13 = 137, ten above 127.
          return std::clamp(Get(fine, x, y) + (mode == LevelSum::kAdd ? enlarged : -enlarged), 0, 2 * center);
        });
        // CombineLevels writes into its second argument, so each mode needs its own copy of the
        // fine level.
        CDIBHandle result = factory->CopyDIB(fine);
        ASSERT_TRUE(CombineLevels(half, result, mode));
        EXPECT_TRUE(SamePixels(result, expected)) << format << ", " << size.cx;
      }
    }
  }
}

// All steps share one pyramid, and each count depends on the calls before it, so their order
// matters.
TEST_F(PyramidTest, LevelsHalveAsLongAsThereIsSomethingToHalve) {
  CLaplacianPyramid pyramid;
  ASSERT_TRUE(Build(pyramid, MakeNoise(kFormatGrey8, {9, 9}), 5));
  for (int i = 0; int side : {9, 5, 3, 2, 1}) EXPECT_EQ(pyramid.GetLevel(i++)->GetSize(), (SIZE{side, side}));
  EXPECT_FALSE(pyramid.GetLevel(-1) || pyramid.GetLevel(5) || pyramid.CopyLevel(5));
  EXPECT_FALSE(pyramid.SetLevel(5, pyramid.GetLevel(0)));
  // The top level is already a single pixel, so there is nothing left to halve and the count
  // stays.
  EXPECT_FALSE(pyramid.AddLevel());
  EXPECT_EQ(pyramid.GetCount(), 5);

  CDIBHandle small = MakeNoise(kFormatGrey8, {8, 8});
  EXPECT_FALSE(Build(pyramid, small, 0)) << "no such pyramid: the old one stays";
  EXPECT_EQ(pyramid.GetCount(), 5);
  // 8 x 8 gives only four levels: 8, 4, 2, 1. Failing on the way empties the pyramid, while a
  // count of 0 is refused before the old levels are touched.
  EXPECT_FALSE(Build(pyramid, small, 5));
  EXPECT_EQ(pyramid.GetCount(), 0);
  EXPECT_FALSE(pyramid.BuildLevels(*small->GetInfoHeader(), nullptr, 2));
  ASSERT_TRUE(Build(pyramid, small, 1));
  CDIBHandle added = pyramid.AddLevel();
  EXPECT_TRUE(added && added == pyramid.GetLevel(1));
  EXPECT_EQ(pyramid.GetCount(), 2);
}

// SetLevel accepts what it is given, even an empty handle. The mismatch only shows when the levels
// are combined.
TEST_F(PyramidTest, ALevelThatDoesNotFitEndsIt) {
  // 5 x 5 is the right size below 9 x 9, so only the format, or the lack of a picture, is at
  // fault.
  CDIBHandle others[] = {{}, MakeNoise(kFormatGrey16, {5, 5}), MakeNoise(kFormat24, {5, 5})};
  for (const CDIBHandle& other : others) {
    CLaplacianPyramid pyramid;
    ASSERT_TRUE(Build(pyramid, MakeNoise(kFormatGrey8, {9, 9}), 2));
    ASSERT_TRUE(pyramid.SetLevel(1, other));
    // A failed CollapseTopLevel leaves both levels in place, whereas a failed Collapse drops them
    // all.
    EXPECT_FALSE(pyramid.CollapseTopLevel());
    EXPECT_EQ(pyramid.GetCount(), 2);
    EXPECT_FALSE(pyramid.Collapse());
    EXPECT_EQ(pyramid.GetCount(), 0);
  }
  // Another size goes on at its edges.
  CDIBHandle fine = MakeNoise(kFormatGrey8, {3000, 9}),
             dot = Make(kFormatGrey8, {1, 1}, [](int, int) { return 137; });
  // This has to be computed before CombineLevels overwrites the fine level. The single sample
  // repeats beyond its edges, so all weights meet 137 - 127 = 10, and (1000 + 50) / 100 adds 10
  // everywhere, up to the cap of 254.
  CDIBHandle expected =
      Make(kFormatGrey8, {3000, 9}, [&](int x, int y) { return std::min(Get(fine, x, y) + 10, 254); });
  ASSERT_TRUE(CombineLevels(dot, fine, LevelSum::kAdd));
  EXPECT_TRUE(SamePixels(fine, expected));
}

TEST_F(PyramidTest, ItTellsHowFarItIsAndStops) {
  struct Heard {
    std::vector<int> done;
    // The report with this number is answered with 0, which asks for a stop. The first run makes
    // fewer than 1000.
    size_t stopAfter;
  } heard = {{}, 1000};
  Progress progress = {[](void* context, int32_t done, int32_t total) {
                         auto& heard = *static_cast<Heard*>(context);
                         EXPECT_EQ(total, 100);
                         heard.done.push_back(done);
                         return heard.done.size() < heard.stopAfter ? 1 : 0;
                       },
                       &heard, 0.2, 0.6};
  CLaplacianPyramid pyramid;
  CDIBHandle image = MakeNoise(kFormatGrey8, {40, 40});
  ASSERT_TRUE(Build(pyramid, image, 3, progress));
  EXPECT_TRUE(std::is_sorted(heard.done.begin(), heard.done.end()));
  EXPECT_GE(heard.done.front(), 20);
  EXPECT_GE(heard.done.back(), 59);
  size_t reports = heard.done.size();
  // Even a stop at the very last report has to fail the build and leave no levels behind.
  for (size_t stop : {size_t{1}, reports / 2, reports}) {
    // Assigned in place, because the progress holds the address of this object as its context.
    heard = {{}, stop};
    EXPECT_FALSE(Build(pyramid, image, 3, progress));
    EXPECT_EQ(pyramid.GetCount(), 0) << stop;
  }
}

// Sorts its own copy. The tests pass three or five values, so the element at size / 2 is the true
// middle.
int Median(std::vector<int> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}

TEST_F(PyramidTest, HybridMediansKeepLinesAndCorners) {
  for (int format : kDepths) {
    SIZE size = {1031, 9};
    CDIBHandle source = MakeNoise(format, size), medians = NewDIB(source->GetShape());
    CDIBHandle expected = Make(format, size, [&](int x, int y) {
      auto along = [&](int dx, int dy) {
        std::vector<int> line;
        for (int i = -2; i <= 2; ++i) line.push_back(Get(source, x + i * dx, y + i * dy));
        return Median(line);
      };
      int own = Get(source, x, y);
      // The cross and the diagonals are judged apart, and the pixel's own sample has a say in both
      // and again at the end. On a bright row the cross gives 200 and the diagonals 10, so the own
      // 200 decides.
      return Median({own, Median({own, along(0, 1), along(1, 0)}), Median({own, along(1, 1), along(1, -1)})});
    });
    ASSERT_TRUE(HybridMedianBlend(*source, *medians, 1));
    EXPECT_TRUE(SamePixels(medians, expected)) << format;
    // Without a usable strength the source must come out. The target still holds the medians, so a
    // call that wrote nothing would be noticed.
    for (double nothing : {0.0, -3.0, std::nan("")}) {
      ASSERT_TRUE(HybridMedianBlend(*source, *medians, nothing));
      EXPECT_TRUE(SamePixels(medians, source)) << nothing;
    }
  }

  // Bright on dark: a corner, a lone pixel, a line.
  CDIBHandle marks = Make(kFormatGrey8, {12, 12}, [](int x, int y) {
    return (x == 0 && y == 0) || (x == 4 && y == 4) || y == 8 ? 200 : 10;
  });
  std::vector<const BYTE*> rows;
  for (int y = 0; y < 12; ++y) rows.push_back(marks->GetRow(y));
  auto median = [&](int x, int y) { return HybridMedianPixel8(&rows[y], x, y, marks->GetSize()); };
  // Beyond the edge the corner repeats, so three of the five samples along the row, the column and
  // one diagonal are 200.
  EXPECT_EQ(median(0, 0), 200);
  // Each line through the lone pixel has one 200 and four 10s, so all four line medians outvote
  // it.
  EXPECT_EQ(median(4, 4), 10);
  EXPECT_EQ(median(6, 8), 200);
  EXPECT_EQ(median(11, 8), 200);
}

TEST_F(PyramidTest, DetailsShrinkTowardsTheCentre) {
  // With strength 1, kBySquares turns a detail d into d * d / threshold, so 5 becomes 2.5, rounded
  // to 3; kByThreshold takes the threshold off its size and stops at the centre. Details at or
  // beyond the threshold stay with kBySquares. In 16 bits the threshold counts 256 times: 1280 *
  // 1280 / 2560 = 640.
  struct {
    int format, from;
    double threshold, strength;
    Shrink mode;
    int to;
  } rows[] = {
      {kFormatGrey8, 127 + 5, 10, 1, Shrink::kBySquares, 127 + 3},
      {kFormatGrey8, 127 - 5, 10, 1, Shrink::kBySquares, 127 - 3},
      {kFormatGrey8, 127 + 10, 10, 1, Shrink::kBySquares, 127 + 10},
      {kFormatGrey8, 127 + 4, 10, 7, Shrink::kBySquares, 127 + 2},  // no more than all
      {kFormatGrey8, 127 + 5, 10, 0.5, Shrink::kToCenter, 129},
      {kFormatGrey8, 127 + 11, 10, 0.5, Shrink::kToCenter, 138},
      {kFormatGrey8, 127 - 30, 10, 1, Shrink::kByThreshold, 127 - 20},
      {kFormatGrey8, 127 - 3, 10, 1, Shrink::kByThreshold, 127},
      {kFormatGrey8, 90, 10, 0, Shrink::kByThreshold, 90},
      {kFormatGrey8, 90, std::nan(""), 1, Shrink::kByThreshold, 90},
      {kFormatGrey8, 0, 1e300, 1, Shrink::kBySquares, 127},
      {kFormatGrey16, 32767 + 1280, 10, 1, Shrink::kBySquares, 32767 + 640},
      {kFormatGrey16, 32767 - 32767, 200, 1, Shrink::kBySquares, 32767 - 20970},  // beyond 32 bits
  };
  for (auto& row : rows) {
    CDIBHandle level = Make(row.format, {3, 2}, [&](int, int) { return row.from; });
    // Works in place. The level is flat, so its last sample stands for the others.
    ShrinkBandPass(*level, row.threshold, row.strength, row.mode);
    EXPECT_EQ(Get(level, 2, 1), row.to) << row.from << " by " << row.threshold << ", " << row.strength;
  }
}

TEST_F(PyramidTest, MeansAreThoseOfNeighboursThatLookAlike) {
  for (int format : kDepths) {
    int range = format == kFormatGrey8 ? 255 : 65535;
    SIZE size = {1029, 6};
    CDIBHandle source = MakeNoise(format, size), means = NewDIB(source->GetShape());
    for (RangeWeighting weighting :
         {RangeWeighting{.rangeWidth = 0.3, .radius = 2}, RangeWeighting{.rangeWidth = 0.001, .radius = 3},
          RangeWeighting{.rangeWidth = 0.3, .spatialWidth = 0.4, .radius = 2},
          RangeWeighting{.rangeWidth = 0.3, .radius = 1, .countsCenter = false}}) {
      RangeWeightTable table(range);
      if (weighting.spatialWidth > 0) {
        // The range width goes in halved and the spatial width doubled; RangeWeightedMean has to
        // turn its settings into weights in the same way.
        table.FillSpatialRange(12, 2.718281828459045, weighting.rangeWidth / 2, weighting.spatialWidth * 2,
                               2);
      } else {
        table.FillCauchy(12, weighting.rangeWidth);
      }
      CDIBHandle expected = Make(format, size, [&](int x, int y) {
        uint64_t sum = 0, weights = 0;
        int own = Get(source, x, y), radius = weighting.radius;
        for (int dy = -radius; dy <= radius; ++dy) {
          for (int dx = -radius; dx <= radius; ++dx) {
            // The window is round, and neighbours off the picture are left out, not repeated.
            // Radius 2 counts 13 pixels, fewer at the edges.
            if (!source->IsInside(x + dx, y + dy) || std::sqrt(dx * dx + dy * dy) > radius) continue;
            if (dx == 0 && dy == 0 && !weighting.countsCenter) continue;
            int value = Get(source, x + dx, y + dy);
            // The difference may be negative: GetWeights points at the weight for zero, with
            // entries on both sides of it.
            uint64_t weight = table.GetWeights(dx, dy)[own - value];
            weights += weight, sum += weight * value;
          }
        }
        // Half the weights on top rounds to the nearest level. Where no neighbour has any weight,
        // the own sample stays and nothing is divided by zero.
        return static_cast<int>(weights == 0 ? own : (sum + weights / 2) / weights);
      });
      ASSERT_TRUE(RangeWeightedMean(*source, *means, weighting));
      EXPECT_TRUE(SamePixels(means, expected)) << format << ", " << weighting.rangeWidth;
    }
    // Only equal ones count then, or there is but one.
    for (RangeWeighting alone : {RangeWeighting{.rangeWidth = 0, .radius = 3},
                                 RangeWeighting{.rangeWidth = std::nan(""), .radius = 3},
                                 RangeWeighting{.rangeWidth = 0.3, .radius = -5},
                                 RangeWeighting{.blend = -1, .rangeWidth = 0.3, .radius = 3}}) {
      ASSERT_TRUE(RangeWeightedMean(*source, *means, alone));
      EXPECT_TRUE(SamePixels(means, source)) << alone.rangeWidth << ", " << alone.radius;
    }
  }
}

TEST(RangeWeightTableTest, WeightsFallWithTheDifference) {
  // Most fills peak at 2^12 = 4096. Cauchy with width 0.4 peaks at 4096 / (pi * 0.2), cut to 6518,
  // and halves at a difference of 0.2. The power row follows (1 + d / 51)^-2: a quarter at 51, and
  // 4096 / 36, cut to 113, at 255.
  struct {
    const char* name;
    void (*fill)(RangeWeightTable& table);
    uint32_t at0, at51, at255;  // of differences that are 0, 1/5 and all of the range
  } rows[] = {
      {"Cauchy", [](auto& table) { table.FillCauchy(12, 0.4); }, 6518, 3259, 250},
      {"Cauchy without width", [](auto& table) { table.FillCauchy(12, 0); }, 4096, 0, 0},
      {"Gaussian", [](auto& table) { table.FillGaussian(12, 2, 0.2); }, 4096, 2048, 0},
      {"Gaussian without width", [](auto& table) { table.FillGaussian(12, 2, 0); }, 4096, 0, 0},
      {"power", [](auto& table) { table.FillPower(12, 51, 2); }, 4096, 1024, 113},
      {"power without width", [](auto& table) { table.FillPower(12, 0, 2); }, 4096, 0, 0},
      {"box", [](auto& table) { table.FillBox(51); }, 1, 1, 0},
      {"space", [](auto& table) { table.FillSpatialRange(12, 2, 0.2, 1, 3); }, 4096, 2048, 0},
  };
  for (auto& row : rows) {
    RangeWeightTable table(255);
    row.fill(table);
    const uint32_t* weights = table.GetWeights(0, 0);
    EXPECT_EQ(weights[0], row.at0) << row.name;
    EXPECT_EQ(weights[51], row.at51) << row.name;
    EXPECT_EQ(weights[-51], row.at51) << row.name;
    EXPECT_EQ(weights[-255], row.at255) << row.name;
  }
  RangeWeightTable table(255);
  // At a difference of 0 only the distance counts, and (-2, 0) is as far out as radius 2 allows.
  table.FillSpatialRange(12, 2, 1, 0.5, 2);
  EXPECT_EQ(table.GetWeights(-2, 0)[0], 1024) << "a quarter at the window's edge";
}

}  // namespace
