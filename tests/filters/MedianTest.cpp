/*
 * Checks two noise filters sample by sample against plain versions of their rules. For CMedian the
 * test gathers and sorts the neighbours itself, and for CHybridNoiseRemoval the reference is
 * RemoveNoise, built from MedianOf. SampleAt reads 8 and 16 bit pictures alike for both. Further
 * tests check that a band leaves the other rows alone, and that dots vanish while lines and alpha
 * stay.
 */
#include <array>

#include "filters/blur/HybridNoiseRemoval.h"
#include "filters/blur/Median.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct Medians : ImagingTest {};

int SampleAt(const CDIBHandle& image, int x, int y, int channel) {
  const BYTE* row = image->GetRow(y);
  const int channels = image->GetChannelCount(), i = x * channels + channel;
  return image->Is16BitPerChannel() ? reinterpret_cast<const WORD*>(row)[i] : row[i];
}

// Each sample by the rule: the middle one, or the lower one of two, of the neighbours that there are.
TEST_F(Medians, SamplesAreTheMiddleOnesOfTheirNeighbours) {
  for (DIBShape shape : {DIBShape{.bits = 8}, {.bits = 16, .grey16 = true}, {.bits = 24}, {.bits = 64}}) {
    for (SIZE size : {SIZE{2, 2}, SIZE{3, 5}, SIZE{1100, 6}, SIZE{1, 7}}) {
      shape.width = size.cx, shape.height = size.cy;
      const CDIBHandle source = MakePattern(shape);
      for (int pattern : {0, 1, 2, 3}) {
        SCOPED_TRACE(testing::Message()
                     << shape.bits << " bits, " << size.cx << " wide, pattern " << pattern);
        const CMedianParams params({.m_nPattern = pattern});
        const CDIBHandle result = CMedian().Run(source, &params);
        ASSERT_TRUE(result);
        const int channels = source->GetChannelCount();
        // One index runs over the samples: with 3 columns and 3 channels, 16 is channel 1 of pixel
        // 5, which is x 2, y 1.
        for (int i = 0; i < size.cx * size.cy * channels; ++i) {
          const int channel = i % channels, x = i / channels % size.cx, y = i / channels / size.cx;
          std::vector<int> around;
          for (int dy = -1; dy <= 1; ++dy) {
            for (int dx = -1; dx <= 1; ++dx) {
              // The own sample counts in each pattern. Pattern 1 adds the straight neighbours,
              // where dx + dy is 1 or -1, and pattern 2 the diagonal ones, where it is 0, 2 or -2.
              const bool counts =
                  pattern == 0 || (dx == 0 && dy == 0) || (std::abs(dx + dy) == 1) == (pattern == 1);
              if (counts && source->IsInside(x + dx, y + dy))
                around.push_back(SampleAt(source, x + dx, y + dy, channel));
            }
          }
          std::sort(around.begin(), around.end());
          // These samples keep their value: pattern 3, alpha, pictures one pixel wide, and places
          // with a single neighbour, such as a corner in pattern 2.
          const bool isLeft = pattern == 3 || channel == 3 || size.cx < 2 || around.size() == 2;
          ASSERT_EQ(SampleAt(result, x, y, channel),
                    isLeft ? SampleAt(source, x, y, channel) : around[(around.size() - 1) / 2])
              << x << ", " << y << ", channel " << channel;
        }
      }
    }
  }
}

TEST_F(Medians, FillOnlyTheirBand) {
  const CDIBHandle source = MakePattern({.width = 20, .height = 30, .bits = 24});
  CMedianParams params;
  const CDIBHandle whole = CMedian().Run(source, &params);
  // Starts as a copy of the source, so a row written outside the band would show.
  params.m_dibOutput = factory->CopyDIB(source);
  params.m_nFirstRow = 5, params.m_nEndRow = 9;
  ASSERT_TRUE(CMedian().Run(source, &params));
  for (int y = 0; y < 30; ++y) {
    // Rows 5 to 8 must equal those of the full run, so the band's first and last rows still use
    // neighbours outside it. 60 is 20 pixels of 3 bytes.
    EXPECT_EQ(std::memcmp(params.m_dibOutput->GetRow(y), (y >= 5 && y < 9 ? whole : source)->GetRow(y), 60),
              0)
        << y;
  }
}

template <size_t count>
int MedianOf(std::array<int, count> samples) {
  std::sort(samples.begin(), samples.end());
  return samples[count / 2];
}

// One sample after the other, and one distance after the other.
int RemoveNoise(const CDIBHandle& source, int x, int y, int radius, int threshold) {
  const int own = SampleAt(source, x, y, 0);
  const struct {
    int distance, threshold;
  } steps[] = {{radius / 2, threshold / 3},
               {radius / 5, threshold / 2},
               {radius / 9, 2 * threshold},
               {1, 10 * threshold}};
  for (auto [d, limit] : steps) {
    // Skips distances that came out as 0 and those whose far samples would lie outside the
    // picture.
    if (d == 0 || x < d || y < d || x >= source->GetWidth() - d || y >= source->GetHeight() - d) continue;
    // near is half the distance, rounded up: 5 for 9, and 1 for 1, where near and far are the same
    // sample.
    auto along = [&, far = d, near = (d + 1) / 2](int dx, int dy) {
      auto at = [&](int way) { return SampleAt(source, x + way * dx, y + way * dy, 0); };
      return MedianOf<5>({own, at(-far), at(-near), at(near), at(far)});
    };
    // A thin line through the sample makes the median along it the own value. That value then wins
    // its group of three and the last one too, so lines survive while single dots don't.
    const int median = MedianOf<3>(
        {own, MedianOf<3>({own, along(0, 1), along(1, 0)}), MedianOf<3>({own, along(1, 1), along(1, -1)})});
    if (median != own && std::abs(median - own) < limit) return median;
  }
  return own;
}

TEST_F(Medians, NoiseGoesAtTheFirstDistanceThatChangesLittle) {
  for (DIBShape shape : {DIBShape{.width = 1040, .height = 9, .bits = 8},
                         {.width = 50, .height = 23, .bits = 16, .grey16 = true}}) {
    const CDIBHandle source = MakePattern(shape);
    // A negative radius counts as 0, which leaves distance 1. So does the huge one, whose other
    // distances don't fit into the picture.
    for (int radius : {0, 9, 20, -5, 1000000000}) {
      for (double strength : {0.0, 0.3, 1e300}) {
        CHybridNoiseRemovalParams params({.m_nRadius = radius, .m_dThreshold1 = strength});
        const CDIBHandle result = NewDIB(shape);
        ASSERT_TRUE(CHybridNoiseRemoval().Render(*source, *result, params));
        // 0.3 becomes 30, or 7680 at 16 bits. A huge strength stands at 200000, and ten times that
        // times 256 is 512000000, which still fits in an int.
        const int threshold =
            (strength > 1 ? 200000 : std::lrint(strength * 100)) * (shape.bits == 16 ? 256 : 1);
        for (int y = 0; y < shape.height; ++y) {
          for (int x = 0; x < shape.width; ++x) {
            ASSERT_EQ(SampleAt(result, x, y, 0), RemoveNoise(source, x, y, std::max(radius, 0), threshold))
                << x << ", " << y << ", radius " << radius << ", strength " << strength;
          }
        }
      }
    }
  }
}

// A dot goes, a line stays, and so does alpha.
TEST_F(Medians, ColoursLoseTheirNoiseAndKeepTheirLines) {
  for (int bits : {24, 32, 64}) {
    const CDIBHandle source = NewDIB({.width = 30, .height = 40, .bits = bits});
    FillDIB(source, RGB(60, 90, 120), 0x8080);
    const size_t bytes = bits / 8;
    // Three bytes cover the colours at 24 and 32 bits without touching alpha, and one and a half
    // samples at 64 bits.
    std::memset(source->GetRow(10) + 9 * bytes, 100, 3);
    for (int y = 0; y < 40; ++y) std::memset(source->GetRow(y) + 20 * bytes, 200, 3);
    CHybridNoiseRemovalParams params({.m_nRadius = 6, .m_dThreshold1 = 0.5, .m_dThreshold2 = 0.5});
    const CDIBHandle result = CHybridNoiseRemoval().Run(source, &params);
    ASSERT_TRUE(result);
    for (int channel = 0; channel < source->GetChannelCount(); ++channel) {
      // One level of 8 bits is 257 levels of 16, so 300 allows about the same difference.
      const int near = bits == 64 ? 300 : 1;
      // The dot must take on the value of the plain ground, read at 2, 2.
      EXPECT_NEAR(SampleAt(result, 9, 10, channel), SampleAt(source, 2, 2, channel), near) << bits;
      EXPECT_NEAR(SampleAt(result, 20, 10, channel), SampleAt(source, 20, 10, channel), near) << bits;
    }
  }
}

}  // namespace
