/*
 * Checks NLMLevelPass against a slow reference. The fixture makes a noisy grey level,
 * SmoothPlainly averages alike samples pair by pair and appends the results row by row, and the
 * test compares both vectors for equality. Since no tolerance is allowed, the thresholds, weights
 * and rounding of the reference must change together with those of the pass.
 */
#include "develop/detail/NLMLevelPass.h"

#include <cmath>

#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class NLMLevel : public ImagingTest {
 protected:
  // Steps and slopes under noise, so that some surroundings are alike.
  template <class Pixel>
  static CDIBHandle MakeNoisy(int width, int height) {
    constexpr bool kBytes = sizeof(Pixel) == 1;
    CDIBHandle image = NewDIB({.width = width, .height = height, .bits = kBytes ? 8 : 16, .grey16 = !kBytes});
    RandomSequence random(5);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        int level = (x / 20 + y / 30) % 3 * 80 + x / 10 + random.Next() % 40;
        // Times 257 spreads 8 bits over 16, as 255 * 257 = 65535. At level 0 nothing is subtracted
        // from the fine noise, since a negative sum would wrap in the channel.
        PixelRow<Pixel>(*image, y)[x].grey =
            static_cast<typename Pixel::Channel>(std::min(level, 255) * (kBytes ? 1 : 257) +
                                                 (kBytes ? 0 : random.Next() % 200 - 100 * (level > 0)));
      }
    }
    return image;
  }
};

// Pair by pair, as one would explain it.
template <class Pixel>
void SmoothPlainly(const CDIB& level, const NLMSettings& settings, std::vector<int>& result) {
  const bool luma = settings.plane == NLMPlane::kLuma;
  const int width = level.GetWidth(), height = level.GetHeight(), patch = luma ? 2 : 1, block = luma ? 1 : 0;
  auto has = [=](int x, int y) { return x >= 0 && y >= 0 && x < width && y < height; };
  auto at = [&](int x, int y) -> int64_t {
    return PixelRow<Pixel>(level, std::clamp(y, 0, height - 1))[std::clamp(x, 0, width - 1)].grey;
  };
  const int side = 2 * patch + 1, reach = static_cast<int>(std::ceil(settings.radius));
  // The mean squared difference allowed, times the patch area: similarity 0.5 for luma at a full
  // scale of 255 gives 0.5 * 8 * 255 * 25 = 25500, or about 32 levels per sample.
  const auto threshold = static_cast<int64_t>(settings.similarity * 8 * kFull<Pixel> * (side * side) + 0.5F);
  std::vector<int64_t> sums(width * height), counts(width * height);
  for (int dy = -reach; dy <= 0; ++dy) {
    // Half of the offsets is enough, because a match is added to both partners below. Offset 0, 0
    // is left out; a sample's own value joins at the end.
    for (int dx = -reach; dx <= reach && (dy < 0 || dx < 0); ++dx) {
      if (std::sqrt(static_cast<float>(dx * dx + dy * dy)) > settings.radius) continue;
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
          int64_t distance = 0;
          for (int v = y - patch; v <= y + patch; ++v) {
            for (int u = x - patch; u <= x + patch; ++u) {
              int64_t difference = has(u, v) ? at(u + dx, v + dy) - at(u, v) : 0;
              // Squares of 16 bit samples are 257 * 257 times larger but the threshold only 257
              // times, so a shift by 8 brings them to about the same scale.
              distance += difference * difference >> (sizeof(Pixel) == 1 ? 0 : 8);
            }
          }
          if (distance >= threshold) continue;
          for (int v = y - block; v <= y + block; ++v) {
            for (int u = x - block; u <= x + block; ++u) {
              // Partners outside are clamped while surroundings are compared but skipped here, so
              // a border sample is not averaged in for places beyond it.
              if (!has(u, v) || !has(u + dx, v + dy)) continue;
              int own = v * width + u, partner = (v + dy) * width + u + dx;
              sums[own] += at(u + dx, v + dy), ++counts[own];
              sums[partner] += at(u, v), ++counts[partner];
            }
          }
        }
      }
    }
  }
  for (int i = 0; i < width * height; ++i) {
    auto own = static_cast<int>(at(i % width, i / width));
    int64_t count = counts[i] + 1;
    auto mean = static_cast<int>((sums[i] + own + count / 2) / count);
    int upper = sizeof(Pixel) == 1 ? mean : mean >> 8;
    float place =
        luma ? static_cast<float>(upper) / 255 : std::abs(static_cast<float>(upper) - 127.5F) / 127.5F;
    // Blend 0.75 gives 0.75 * 1.5 = 1.125, capped at 1, at place 0 and 0.75 * 0.6 = 0.45 at place
    // 1: bright luma and strong chroma move less.
    float share = std::min(settings.blend * (1.5F - 0.9F * place * place * place), 1.0F);
    int moved = static_cast<int>(static_cast<float>(mean - own) * share + 0.5F) + own;
    // The cast above cuts towards zero, so a step of -3 at full share would end as -2; at share 1
    // the mean itself is taken.
    result.push_back(std::min(share == 1 ? mean : moved, kFull<Pixel>));
  }
}

TEST_F(NLMLevel, TilesMakeThePictureThatPairsMake) {
  const struct {
    const char* name;
    NLMSettings settings;
    SIZE size;
  } rows[] = {
      {"luma over four tiles", {NLMPlane::kLuma, 0.5F, 0.75F, 3}, {290, 75}},
      {"chroma over four tiles", {NLMPlane::kChroma, 0.3F, 1, 2}, {290, 75}},
      {"all that is alike", {NLMPlane::kLuma, 1, 0.4F, 4.5F}, {40, 30}},
      {"almost nothing alike", {NLMPlane::kChroma, 0.01F, 0.75F, 2}, {40, 30}},
      {"smaller than the radius", {NLMPlane::kLuma, 1, 0.75F, 9}, {5, 3}},
      {"one sample", {NLMPlane::kChroma, 1, 1, 2}, {1, 1}},
  };
  for (auto& row : rows) {
    auto compare = [&]<class Pixel>(Pixel) {
      CDIBHandle level = MakeNoisy<Pixel>(row.size.cx, row.size.cy);
      std::vector<int> expected, found;
      SmoothPlainly<Pixel>(*level, row.settings, expected);
      CDIBHandle smooth = NLMLevelPass(*level, row.settings);
      ASSERT_TRUE(smooth);
      int moved = 0;
      for (int y = 0; y < row.size.cy; ++y) {
        for (int x = 0; x < row.size.cx; ++x) {
          found.push_back(PixelRow<Pixel>(*smooth, y)[x].grey);
          moved += found.back() != PixelRow<Pixel>(*level, y)[x].grey;
        }
      }
      EXPECT_EQ(found, expected) << row.name << ", " << 8 * sizeof(Pixel) << " bits";
      // Otherwise two passes that both do nothing would agree; a single sample has no partner and
      // must stay.
      EXPECT_TRUE(moved > 0 || row.size.cx == 1) << row.name;
    };
    compare(Grey8());
    compare(Grey16());
  }
}

}  // namespace
