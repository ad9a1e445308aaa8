/*
 * Checks how the min and max levels around each pixel are made: the ladder of radii, the single
 * passes, the weights and the whole of IP_LocalMinMax. The passes are held against PassPlainly, a
 * slow model that follows the rule pixel by pixel, roundings included, so a change to the rule has
 * to be made in both. Mixing with wide registers is held against mixing one pixel at a time.
 * Tuning texts written to a temporary folder reach the settings that the defaults don't.
 */
#include "develop/light/LocalMinMax.h"

#include <cmath>
#include <vector>

#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"
#include "platform/threads/ThreadPool.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// Writes a tuning file and keeps its path. The folder must be declared before the name, whose
// initialiser uses it, and the object must outlive any pointer taken from name.
struct TuningText {
  tests::TempFolder folder;
  std::u16string name = folder.Drive() + u"\\tuning.ini";
  explicit TuningText(const std::string& text) { tests::WriteText(folder.path + "/tuning.ini", text); }
};

class LocalLevels : public ImagingTest {
 protected:
  // Fields and slopes under noise: neighbours that are alike, and others.
  static CDIBHandle MakeGreys(int width, int height) {
    // The fixed seed makes two calls with the same size return equal images. The base level jumps
    // by 120 every 40 columns and by 30 every 9 rows, and the noise widens from none at column 0
    // to 0..69 at column 69. Sums wrap at 256: x = 80, y = 18 has a base of 240 + 60 = 300 and
    // ends between 44 and 54.
    CDIBHandle image = NewDIB({.width = width, .height = height, .bits = 8});
    RandomSequence random(3);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        image->GetRow(y)[x] =
            static_cast<uint8_t>((x / 40 * 120 + y / 9 * 30 + random.Next() % (x % 70 + 1)) % 256);
    return image;
  }
};

TEST_F(LocalLevels, RadiiFallUntilTheyAreSmall) {
  const TuningText halves("[LocalLevels]\nIterDivFac=2\nIterMinRad=0\n"),
      none("[LocalLevels]\nIterDivFac=0\n");
  // The radii rise and end with the one asked for. For kWeightPower each is about a fifth of the
  // next, for kWeightMedian about half, and the ladder stops before they get too small: 3 stands
  // alone. Negative radii count as 0, and huge ones are cut to 1000000. A divisor of 2 from the
  // file gives 8, 4, 2, 1; a divisor of 0 gives no ladder, just the radius itself.
  struct {
    int radius, weightModel;
    const char16_t* file;
    std::vector<int> radii;
  } rows[] = {{100, kWeightPower, u"", {1, 4, 20, 100}},
              {100, kWeightMedian, u"", {13, 25, 50, 100}},
              {3, kWeightMedian, u"", {3}},
              {0, kWeightPower, u"", {0}},
              {-7, kWeightSigma, u"", {0}},
              {INT32_MAX, kWeightPower, u"", {2, 13, 64, 320, 1600, 8000, 40000, 200000, 1000000}},
              {8, kWeightPower, halves.name.c_str(), {1, 2, 4, 8}},
              {8, kWeightPower, none.name.c_str(), {8}}};
  for (auto& row : rows)
    EXPECT_EQ(MakeRadiusLadder(row.radius, row.weightModel, row.file), row.radii) << row.radius;
}

using Plane = std::vector<std::vector<int>>;

// Turns columns into rows, so that SmoothRows can serve both directions. The plane needs at least
// one row.
Plane Transposed(const Plane& plane) {
  Plane result(plane[0].size(), std::vector<int>(plane.size()));
  for (size_t y = 0; y < plane.size(); ++y)
    for (size_t x = 0; x < plane[0].size(); ++x) result[x][y] = plane[y][x];
  return result;
}

Plane SmoothRows(const Plane& plane, int radius) {
  // Sums are read from the plane and written to a copy, so smoothed levels never enter a later
  // window.
  Plane result = plane;
  const int width = static_cast<int>(plane[0].size());
  for (size_t y = 0; y < plane.size(); ++y) {
    for (int x = 0; x < width; ++x) {
      int sum = 0, count = 0;
      for (int u = std::max(x - radius, 0); u <= std::min(x + radius, width - 1); ++u)
        sum += plane[y][u], ++count;
      // Windows that fit are rounded, those cut off by the border are truncated. With radius 1,
      // levels 10, 11, 11 give (32 + 2) / 3 = 11 in the middle but 21 / 2 = 10 at the left end.
      // The limit is needed at radius 0, where 255 would become 256.
      const bool isWhole = count == 2 * radius + 1;
      result[y][x] = isWhole ? std::min((sum + radius + 1) / count, 255) : sum / count;
    }
  }
  return result;
}

// Pixel by pixel, as one would explain it.
Plane PassPlainly(const Plane& plane, int radius, int weightModel, const LevelPassTuning& tuning) {
  const int height = static_cast<int>(plane.size()), width = static_cast<int>(plane[0].size());
  // Part of the radius goes into smoothing and the rest into the distance of the samples, so that
  // together they still cover the radius. For the median, radius 9 splits into 4 and 5.
  const int smoothing = weightModel == kWeightMedian ? radius / 2 : radius / tuning.smoothing;
  const int reach = radius - smoothing;
  // Rows are smoothed before columns. The order counts, because the levels are rounded to whole
  // numbers in between.
  const Plane means = Transposed(SmoothRows(Transposed(SmoothRows(plane, smoothing)), smoothing));
  auto at = [&](int x, int y) { return means[std::clamp(y, 0, height - 1)][std::clamp(x, 0, width - 1)]; };
  // The middle of three values: own 50 with 10 and 30 gives 30.
  auto median = [](int own, int a, int b) { return std::clamp(own, std::min(a, b), std::max(a, b)); };
  Plane result = plane;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The pixel's own level comes from the unsmoothed plane, its neighbours from the means. The
      // lower sample is also held at height - reach; the other positions are limited by at alone.
      const int own = plane[y][x], left = x - reach, right = x + reach, up = y - reach,
                down = std::min(y + reach, height - reach);
      // Opposite samples are paired, so a pixel between a lower and a higher one keeps its level.
      // Cross and corners are settled separately and then against the pixel itself.
      if (weightModel == kWeightMedian) {
        const int cross =
            median(own, median(own, at(x, up), at(x, down)), median(own, at(left, y), at(right, y)));
        const int corners = median(own, median(own, at(left, up), at(right, down)),
                                   median(own, at(right, up), at(left, down)));
        result[y][x] = median(own, cross, corners);
        continue;
      }
      int64_t weights = tuning.weights.own, sum = weights * own;
      // Large squares are sampled on a grid. A reach of 8 with a grid of 5 gives a step of 17 / 5
      // = 3 and samples at -8, -5, -2, 1, 4, 7, so there can be one more than the grid says and
      // they needn't be symmetric. The lower limit of 1 keeps the loops moving.
      const int step = std::max((2 * reach + 1) / tuning.grid, 1);
      for (int dy = -reach; dy <= reach; dy += step) {
        for (int dx = -reach; dx <= reach; dx += step) {
          const int level = at(x + dx, y + dy);
          const int64_t weight = tuning.weights.neighbour[std::abs(level - own)];
          weights += weight, sum += weight * level;
        }
      }
      // Rounds to the nearest level: a sum of 21 with weights of 2 gives 11. If the weights add up
      // to zero, the pixel keeps its level, as result began as a copy.
      if (weights > 0) result[y][x] = static_cast<int>((weights / 2 + sum) / weights);
    }
  }
  return result;
}

TEST_F(LocalLevels, PassesDoWhatTheirRuleSays) {
  // Centre weights of 0 make it possible that no weight is left at all, and one of 4000000000
  // tests very large sums.
  const TuningText odd(
      "[LocalLevels]\nMFac=3\nDFac=5\n[GIWO]\n10CenterWeight=0\n100000pow=400000\n[SMCM]\n100000e=50000\n"
      "10CenterWeight=4000000000\n[Sigma]\nSigma=3\n10CenterWeight=0\n");
  for (const char16_t* file : {u"", odd.name.c_str()}) {
    // The sizes include a single pixel and a single row, and radius 400 goes beyond them all, so
    // windows cut off on both sides are covered.
    for (SIZE size : {SIZE{1, 1}, SIZE{7, 1}, SIZE{3, 22}, SIZE{37, 23}, SIZE{150, 40}}) {
      const CDIBHandle from = MakeGreys(size.cx, size.cy), to = MakeGreys(size.cx, size.cy);
      Plane plane(size.cy, std::vector<int>(size.cx));
      for (int y = 0; y < size.cy; ++y) std::copy_n(from->GetRow(y), size.cx, plane[y].begin());
      for (int model : {0, 1, 2, 3, 4, -1}) {
        const LevelPassTuning tuning = ReadLevelPassTuning(model, file);
        for (int radius : {0, 1, 2, 9, 30, 400}) {
          SCOPED_TRACE(testing::Message() << size.cx << " x " << size.cy << ", model " << model << ", radius "
                                          << radius << (*file ? ", tuned" : ""));
          // The median has a pass of its own that takes no tuning. Both passes read from and write
          // to, so the source stays the same for all models and radii.
          ASSERT_TRUE(model == kWeightMedian ? IP_LocalLevelMedianPass(*from, *to, radius)
                                             : IP_LocalLevelWeightedPass(*from, *to, radius, tuning));
          const Plane expected = PassPlainly(plane, radius, model, tuning);
          int wrong = 0;
          for (int y = 0; y < size.cy; ++y)
            for (int x = 0; x < size.cx; ++x) wrong += to->GetRow(y)[x] != expected[y][x];
          ASSERT_EQ(wrong, 0);
        }
      }
    }
  }
}

// Single pixels are mixed one by one, rows with the widest registers that there are.
TEST_F(LocalLevels, AllRegistersMixAlike) {
  // 77 is no multiple of a register's width, so pixels are left over at the end of a row.
  constexpr int kCount = 77;
  RandomSequence random(1);
  for (int model : {kWeightSigma, kWeightPower, kWeightGaussian}) {
    const LevelWeights weights = ReadLevelPassTuning(model, u"").weights;
    for (int range : {60, 120, 256}) {
      for (int places : {0, 1, 9, 14}) {
        // Row 0 holds the levels to be changed, the others their neighbours. With 0 places there
        // are none. Small ranges keep levels close enough to carry weight.
        std::vector<std::vector<uint8_t>> rows(places + 1, std::vector<uint8_t>(kCount));
        for (auto& row : rows)
          for (uint8_t& level : row) level = static_cast<uint8_t>(random.Next() % range);
        std::vector<const uint8_t*> neighbours;
        for (int i = 1; i <= places; ++i) neighbours.push_back(rows[i].data());
        std::vector<uint8_t> expected(kCount), result(kCount);
        for (int x = 0; x < kCount; ++x) {
          // A count of 1 gives the reference. The neighbour pointers move along with x and are set
          // back by kCount before whole rows are mixed.
          MixLevels({&rows[0][x], neighbours, &expected[x], 1}, weights);
          for (const uint8_t*& neighbour : neighbours) ++neighbour;
        }
        for (const uint8_t*& neighbour : neighbours) neighbour -= kCount;
        for (auto* mix : {MixLevelsWide, MixLevels512}) {
          // False means that the processor lacks these registers; the result is then not compared.
          const bool isThere = mix({rows[0].data(), neighbours, result.data(), kCount}, weights);
          EXPECT_TRUE(!isThere || result == expected)
              << model << ", range " << range << ", places " << places;
        }
      }
    }
  }
}

TEST_F(LocalLevels, WeightsFallAsTheirModelSays) {
  // Sigma is a switch: up to a difference of 30 a neighbour counts fully, from 31 on not at all.
  // The other models fall from 4096, where 4096 / 64 = 64 at half to the power of 6, and 4096 / e
  // = 1506.8 is cut to 1506.
  const auto weights = [](int model) { return ReadLevelPassTuning(model, u"").weights; };
  EXPECT_EQ(weights(kWeightSigma).neighbour[30], 1);
  EXPECT_EQ(weights(kWeightSigma).neighbour[31], 0);
  EXPECT_EQ(weights(kWeightPower).neighbour[0], 4096);
  EXPECT_EQ(weights(kWeightPower).neighbour[120], 64);      // half to the power of 6
  EXPECT_EQ(weights(kWeightGaussian).neighbour[35], 1506);  // 4096 / e
  EXPECT_EQ(weights(kWeightGaussian).own, 4096);
}

// The first pixels of a plane.
std::vector<int> Levels(const CDIBHandle& plane) {
  // The two pointers select the range constructor of the vector. Ending at the width leaves out
  // the padding of the row.
  return {plane->GetRow(0), plane->GetRow(0) + plane->GetWidth()};
}

TEST_F(LocalLevels, PlanesStartFromWhatTheModeSays) {
  // Radius 1 with weights of 1 keeps the levels.
  const Bgr24 colors[] = {{10, 200, 90}, {10, 200, 90}};
  CDIBHandle image24 = NewDIB({.width = 2, .height = 1, .bits = 24});
  CDIBHandle image32 = NewDIB({.width = 2, .height = 1, .bits = 32});
  CDIBHandle image64 = NewDIB({.width = 2, .height = 1, .bits = 64});
  for (int x = 0; x < 2; ++x) {
    // The names follow the blue, green, red order of Bgr24. The 64-bit format starts with red, and
    // times 256 puts the level into the upper byte, so all three images have to give the same
    // planes.
    const auto [blue, green, red] = colors[x];
    PixelRow<Bgr24>(*image24, 0)[x] = colors[x];
    PixelRow<Bgra32>(*image32, 0)[x] = {blue, green, red, 0};
    PixelRow<Rgba64>(*image64, 0)[x] = {WORD(red * 256), WORD(green * 256), WORD(blue * 256), 0};
  }
  // The luminance is 0.299 * 90 + 0.587 * 200 + 0.114 * 10 = 145.45, used as 145 for both planes.
  // The extremes are the smallest channel, 10, and the largest, 200; the maximum uses 200 for
  // both.
  struct {
    int mode, min, max;
  } rows[] = {{kLevelsOfLuminance, 145, 145}, {kLevelsOfExtremes, 10, 200}, {kLevelsOfMaximum, 200, 200}};
  for (const CDIBHandle& image : {image24, image32, image64}) {
    for (auto& row : rows) {
      const LocalMinMax planes = IP_LocalMinMax(
          image, {.minRadius = 1, .maxRadius = 1, .mode = row.mode, .weightModel = kWeightSigma}, {}, u"");
      ASSERT_TRUE(planes);
      EXPECT_EQ(Levels(planes.min), std::vector(2, row.min)) << image->GetBitCount() << ", mode " << row.mode;
      EXPECT_EQ(Levels(planes.max), std::vector(2, row.max)) << image->GetBitCount() << ", mode " << row.mode;
    }
  }
  EXPECT_FALSE(IP_LocalMinMax(NewDIB({.width = 2, .height = 1, .bits = 16}), {}, {}, u""))
      << "5-5-5 is no grey";
}

TEST_F(LocalLevels, AnyNumberOfThreadsMakesTheSameAndAnyStopEndsTheWork) {
  // The copy shows later that the source is only read.
  const CDIBHandle source = MakePattern({.width = 400, .height = 300, .bits = 24}),
                   before = factory->CopyDIB(source);
  for (int model : {kWeightMedian, kWeightPower}) {
    const LocalMinMaxSettings settings = {.minRadius = 20, .maxRadius = 100, .weightModel = model};
    const LocalMinMax all = IP_LocalMinMax(source, settings);
    // With one worker the calls come in sequence, so they can be counted in a plain int and
    // stopped at a chosen one.
    platform::SetMaxWorkers(1);
    int calls = 0;
    auto count = [](void* context, int32_t, int32_t) -> int32_t { return ++*static_cast<int*>(context); };
    const LocalMinMax one = IP_LocalMinMax(source, settings, {count, &calls});
    EXPECT_TRUE(SamePixels(one.min, all.min) && SamePixels(one.max, all.max));
    EXPECT_TRUE(SamePixels(source, before));
    // Tries at most 40 stops spread over the run. The countdown lets stop calls pass and refuses
    // the next, which leaves -1; anything lower would mean that work went on after the refusal.
    for (int stop = 0; stop < calls; stop += 1 + calls / 40) {
      int left = stop;
      auto countDown = [](void* context, int32_t, int32_t) -> int32_t {
        return (*static_cast<int*>(context))-- > 0;
      };
      EXPECT_FALSE(IP_LocalMinMax(source, settings, {countDown, &left})) << stop << " of " << calls;
      EXPECT_EQ(left, -1) << "works on";
    }
    // Done for each model, so that the next reference is again made without the limit.
    platform::SetMaxWorkers(0);
  }
}

}  // namespace
