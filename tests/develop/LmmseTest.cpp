#include "develop/detail/Lmmse.h"

#include <cmath>

#include "develop/detail/Ahd.h"
#include "develop/detail/PatternLists.h"
#include "platform/threads/ThreadPool.h"
#include "tests/develop/Mosaics.h"

namespace {

using Lmmse = ImagingTest;

CFAImage Over(const CDIBHandle& image, uint32_t code) {
  return {image->GetHeight(), image->GetWidth(), WordsAt(image, 0, 0), code};
}

CDIBHandle Develop(const CDIBHandle& mosaic) {
  CDemosaikParams params = MakeDemosaikParams(mosaic, {.m_nCFAPattern = kCFA6x6});
  return CDemosaik().Run(mosaic, &params);
}

// The method, pixel by pixel and without tiles, for all pixels that have 16 others on each side.
class PlainLmmse {
 public:
  explicit PlainLmmse(const CFAImage& image)
      : image(image), samples(image), table(build_pattern_lists(image.PatternCode)) {
    const PixelRange range = {2, image.Height - 2, 2, image.Width - 2};
    std::vector<DirectionalPlanes::Words> planes[2];
    for (auto& plane : planes) plane.resize(size_t(image.Width) * image.Height);
    directional_front_end(table, samples, range, {image.Width, planes[0], planes[1]});
    for (int d : {0, 1}) {
      green[d] = Floats(image), fused = own = green[d];
      for (int c : {0, 1}) difference[d][c] = smooth[d][c] = Floats(image);
      for (int y = 3; y < image.Height - 3; ++y) {
        for (int x = 3; x < image.Width - 3; ++x) {
          auto words = planes[d][size_t(y - 2) * image.Width + x - 2];
          green[d](y, x) = words[1] * kScale;
          for (int c : {0, 1}) difference[d][c](y, x) = (words[1] - words[2 * c]) * kScale;
        }
      }
    }
    Run();
  }

 private:
  static constexpr float kScale = 1.5259022e-5f;
  struct Floats {
    Floats() = default;
    explicit Floats(const CFAImage& image) : width(image.Width), values(size_t(image.Width) * image.Height) {}
    float& operator()(int y, int x) { return values[size_t(y) * width + x]; }
    int width = 0;
    std::vector<float> values;
  };

  void Run() {
    float weights[9] = {1}, sum = 0;
    for (int k = 1; k <= 8; ++k) sum += weights[k] = std::exp(-static_cast<float>(k * k) / 32);
    weights[0] = 1 / (1 + 2 * sum);
    for (int k = 1; k <= 8; ++k) weights[k] *= weights[0];

    auto forPixels = [&](int margin, auto body) {
      for (int y = margin; y < image.Height - margin; ++y)
        for (int x = margin; x < image.Width - margin; ++x) body(y, x);
    };
    for (int d : {0, 1}) {
      forPixels(11, [&](int y, int x) {
        for (int c : {0, 1}) {
          auto at = [&](int k) { return d == 0 ? difference[0][c](y, x + k) : difference[1][c](y + k, x); };
          float value = at(0) * weights[0];
          for (int k = 1; k <= 8; ++k) value += (at(-k) + at(k)) * weights[k];
          smooth[d][c](y, x) = value;
        }
      });
    }
    forPixels(15, [&](int y, int x) { Estimate(y, x); });
    forPixels(16, [&](int y, int x) { Compose(y, x); });
  }

  void Estimate(int y, int x) {
    const int color = table.At(y, x).color;
    if (color == kCFAGreen) {
      fused(y, x) = samples.Row(y)[x] * kScale;
      return;
    }
    float signal[2][2], noise[2][2], estimate[2], error[2];
    for (int c : {0, 1}) {
      for (int d : {0, 1}) {
        float mean = 0, vx = 0, vn = 0;
        auto at = [&](Floats& plane, int k) { return d == 0 ? plane(y, x + k) : plane(y + k, x); };
        for (int k = -4; k <= 4; ++k) mean += at(smooth[d][c], k);
        mean *= 0.11111111f;
        for (int k = -4; k <= 4; ++k) {
          float low = at(smooth[d][c], k), off = at(difference[d][c], k) - low;
          vx += (low - mean) * (low - mean), vn += off * off;
        }
        signal[c][d] = vx + 1e-7f, noise[c][d] = vn + 1e-7f;
      }
    }
    const int i = noise[0][0] + noise[0][1] <= noise[1][0] + noise[1][1];
    for (int d : {0, 1}) {
      float s = signal[i][d], n = noise[i][d];
      estimate[d] = (difference[d][color / 2](y, x) * s + smooth[d][color / 2](y, x) * n) / (s + n);
      error[d] = s * n / (s + n);
    }
    float between = (error[1] * estimate[0] + error[0] * estimate[1]) / (error[1] + error[0]);
    fused(y, x) = (noise[i][1] * green[0](y, x) + noise[i][0] * green[1](y, x)) / (noise[i][1] + noise[i][0]);
    own(y, x) = fused(y, x) - between;
  }

  void Compose(int y, int x) {
    float colors[3] = {own(y, x), fused(y, x), own(y, x)};
    for (int color : {kCFARed, kCFABlue}) {
      float sum = 0;
      int count = 0;
      for (int row = y - 1; row <= y + 1; ++row) {
        for (int column = x - 1; column <= x + 1; ++column) {
          if ((row == y && column == x) || table.At(row, column).color != color) continue;
          sum += own(row, column) - fused(row, column), ++count;
        }
      }
      if (table.At(y, x).color != color) colors[color] = sum / count + fused(y, x);
    }
    for (int i = 0; i < 3; ++i)
      image.At(y, x)[i] = static_cast<uint16_t>(std::clamp(colors[i] * 65535 + 0.5f, 0.0f, 65535.0f));
  }

  const CFAImage& image;
  const CFASamples samples;
  const PatternListTable table;
  Floats green[2], difference[2][2], smooth[2][2], fused, own;
};

// Three periods more on each side, which repeat the outermost one.
CDIBHandle Continue(const CDIBHandle& mosaic) {
  const auto [width, height] = mosaic->GetSize();
  auto inside = [](int at, int size) {
    while (at < 0) at += 6;
    while (at >= size) at -= 6;
    return at;
  };
  CDIBHandle larger = NewDIB({.width = width + 36, .height = height + 36, .bits = 64});
  for (int y = 0; y < height + 36; ++y)
    for (int x = 0; x < width + 36; ++x)
      std::copy_n(WordsAt(mosaic, inside(x - 18, width), inside(y - 18, height)), 4, WordsAt(larger, x, y));
  return larger;
}

TEST_F(Lmmse, TilesGiveWhatThePlainMethodGivesOnAnyNumberOfThreads) {
  for (SIZE size : {SIZE{20, 20}, SIZE{33, 40}, SIZE{640, 300}}) {
    CDIBHandle plain = MakeMosaic(size.cx, size.cy), tiled = factory->CopyDIB(plain),
               again = factory->CopyDIB(plain);
    if (size.cx > 32) {
      // Edges are interpolated as if the picture went on.
      CDIBHandle larger = Continue(plain);
      PlainLmmse{Over(larger, kCFA6x6)};
      for (int y = 0; y < size.cy; ++y)
        std::memcpy(plain->GetRow(y), WordsAt(larger, 18, y + 18), size_t{8} * size.cx);
    } else {
      fill_border_average(Over(plain, kCFA6x6), 16);
    }
    EXPECT_TRUE(lmmse_interpolate_bands(Over(tiled, kCFA6x6), {}));
    EXPECT_TRUE(SamePixels(plain, tiled)) << size.cx;
    platform::SetMaxWorkers(1);
    EXPECT_TRUE(lmmse_interpolate_bands(Over(again, kCFA6x6), {}));
    platform::SetMaxWorkers(0);
    EXPECT_TRUE(SamePixels(again, tiled)) << size.cx;
  }
}

TEST_F(Lmmse, DirectionsRefuseThePatternOfSixteenRows) {
  CDIBHandle mosaic = MakeMosaic(40, 40), before = factory->CopyDIB(mosaic);
  EXPECT_FALSE(ahd_interpolate_bands(Over(mosaic, kCFA16x16)));
  EXPECT_TRUE(SamePixels(mosaic, before));
}

TEST_F(Lmmse, ListsNameTheSamplesOfEachCell) {
  PatternListTable table = build_pattern_lists(kCFA6x6);
  using Terms = std::vector<PatternTerm>;
  auto all = [](const TermList& list) { return Terms(list.begin(), list.end()); };
  const PatternCell &red = table.At(0, 2), &green = table.At(6, 6);
  EXPECT_EQ(all(red.vertical.same), (Terms{{0, 0, 0, 36}, {-2, 0, 0, -12}, {2, -1, 0, -12}, {2, 1, 0, -12}}));
  EXPECT_EQ(all(red.vertical.greens), (Terms{{-1, 0, 1, 96}, {2, 0, 1, 48}}));
  EXPECT_EQ(red.vertical.divisor, 144);
  EXPECT_EQ(all(red.horizontal.same), (Terms{{0, 0, 0, 32}, {-1, -2, 0, -16}, {-1, 2, 0, -16}}));
  EXPECT_EQ(all(red.horizontal.greens), (Terms{{0, -1, 1, 64}, {0, 1, 1, 64}}));
  EXPECT_EQ(red.horizontal.divisor, 128);
  EXPECT_EQ(all(red.blue), (Terms{{-1, -1, 2, 1}, {-1, 1, 2, 1}, {1, 0, 2, 1}}));
  EXPECT_EQ(red.red.GetCount(), 0);
  EXPECT_EQ(all(green.red), (Terms{{-1, 0, 0, 1}, {1, -1, 0, 1}}));
  EXPECT_EQ(all(green.blue), (Terms{{-1, 1, 2, 1}, {0, -1, 2, 1}}));
  EXPECT_EQ(green.vertical.greens.GetCount(), 0);
}

TEST_F(Lmmse, ColorsRepeatInAllPatterns) {
  struct {
    uint32_t code;
    int row, column, color;
  } rows[] = {{kCFA6x6, -1, -1, 1}, {kCFA6x6, 2, 0, 2}, {kCFA16x16, 0, 0, 3}, {kCFA16x16, 8, 14, 2},
              {0x94, 0, 0, 0},      {0x94, 0, 1, 1},    {0x94, 1, 0, 1},      {0x94, 8, 1, 1}};
  for (auto& row : rows)
    EXPECT_EQ(cfa_colour_at(row.code, row.row, row.column), row.color) << row.row << row.column;
}

TEST_F(Lmmse, AFinishedPictureIsLeftAlone) {
  CDIBHandle mosaic = MakeMosaic(50, 50), before = factory->CopyDIB(mosaic);
  mosaic->AddFlags(kFlagDemosaiced);
  EXPECT_TRUE(SamePixels(Develop(mosaic), before));
}

// Tiles would show as lines there.
TEST_F(Lmmse, PixelsDependOnTheirNeighboursAlone) {
  constexpr int kWidth = 570, kHeight = 550, kLeft = 24, kLower = 48, kEdge = 18;
  struct {
    const char* name;
    uint32_t code;
    std::function<bool(const CFAImage&)> interpolate;
  } rows[] = {
      {"Bayer", 0x49494949, [](const CFAImage& image) { return lmmse_interpolate_bands(image, {}); }},
      {"with medians", 0x49494949,
       [](CFAImage image) {
         image.MedianPasses = 3;
         return lmmse_interpolate_bands(image, {});
       }},
      {"two greens", 0xE1E1E1E1, [](const CFAImage& image) { return lmmse_interpolate_bands(image, {}); }},
      {"AHD", 0x49494949, ahd_interpolate_bands},
      {"AHD, 6 x 6", kCFA6x6, ahd_interpolate_bands}};
  for (auto& row : rows) {
    CDIBHandle whole = MakeMosaic(kWidth, kHeight), part = MakeMosaic(kWidth - kLeft, kHeight - kLower);
    for (int y = kLower; y < kHeight; ++y)
      std::memcpy(part->GetRow(y - kLower), WordsAt(whole, kLeft, y), size_t{8} * (kWidth - kLeft));
    ASSERT_TRUE(row.interpolate(Over(whole, row.code)) && row.interpolate(Over(part, row.code)));
    for (int y = kLower + kEdge; y < kHeight - kEdge; ++y) {
      for (int x = kLeft + kEdge; x < kWidth - kEdge; ++x) {
        for (int i = 0; i < 3; ++i)
          ASSERT_EQ(WordsAt(whole, x, y)[i], WordsAt(part, x - kLeft, y - kLower)[i])
              << row.name << ": " << x << ", " << y;
      }
    }
  }
}

}  // namespace
