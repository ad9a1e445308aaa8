#include "imaging/conversion/ColorQuantizer.h"

#include <gtest/gtest.h>

#include <array>
#include <climits>
#include <numeric>
#include <random>
#include <set>

namespace {

using Color = std::array<int, 3>;  // blue, green, red

std::vector<BYTE> RowOf(const std::vector<Color>& colors) {
  std::vector<BYTE> row;
  for (auto& color : colors)
    for (int channel : color) row.push_back(static_cast<BYTE>(channel));
  return row;
}

std::vector<Color> PaletteOf(const CColorQuantizer& quantizer) {
  RGBQUAD entries[256];
  int count = quantizer.GetPalette(entries);
  std::vector<Color> colors;
  for (int i = 0; i < count; ++i)
    colors.push_back({entries[i].rgbBlue, entries[i].rgbGreen, entries[i].rgbRed});
  return colors;
}

TEST(ColorQuantizer, GivesFewColorsBack) {
  // Each lies in the middle of its cell, where a colour is kept exactly.
  const std::vector<Color> colors = {{4, 2, 4}, {252, 254, 252}, {4, 130, 252}, {100, 62, 12}, {12, 2, 4}};
  auto row = RowOf(colors);
  for (bool dither : {false, true}) {
    CColorQuantizer quantizer(16, dither, 5);
    quantizer.AddRowToHistogram(row.data());
    quantizer.BuildPalette();
    auto palette = PaletteOf(quantizer);
    EXPECT_EQ(std::set(palette.begin(), palette.end()), std::set(colors.begin(), colors.end()));
    for (int y = 0; y < 2; ++y) {
      BYTE indices[5];
      quantizer.MapRow(row.data(), indices);
      for (int x = 0; x < 5; ++x) EXPECT_EQ(palette[indices[x]], colors[x]) << dither << ", " << x;
    }
  }
}

TEST(ColorQuantizer, MeansAreWeighted) {
  struct {
    const char* name;
    std::vector<Color> pixels;
    int asked;
    std::vector<Color> palette;
  } rows[] = {
      {"one colour", {{255, 255, 255}}, 2, {{252, 254, 252}}},
      {"one colour for two", {{0, 0, 0}, {255, 255, 255}, {255, 255, 255}}, 1, {{169, 170, 169}}},
      {"split along green", {{0, 0, 0}, {0, 255, 0}}, 2, {{4, 2, 4}, {4, 254, 4}}},
      {"split along red first", {{255, 0, 0}, {0, 0, 255}, {0, 0, 0}}, 2, {{128, 2, 4}, {4, 2, 252}}},
  };
  for (auto& r : rows) {
    CColorQuantizer quantizer(r.asked, false, static_cast<int>(r.pixels.size()));
    quantizer.AddRowToHistogram(RowOf(r.pixels).data());
    quantizer.BuildPalette();
    EXPECT_EQ(PaletteOf(quantizer), r.palette) << r.name;
  }
}

TEST(ColorQuantizer, CountsManyPixels) {
  // 512 full cells, whose sums need more than 32 bits.
  std::vector<Color> bright;
  for (int blue = 0; blue < 256; blue += 8)
    for (int green = 192; green < 256; green += 4) bright.push_back({blue, green, 255});
  auto row = RowOf(bright);
  CColorQuantizer quantizer(1, false, static_cast<int>(bright.size()));
  for (int i = 0; i < 65600; ++i) quantizer.AddRowToHistogram(row.data());
  quantizer.BuildPalette();
  EXPECT_EQ(PaletteOf(quantizer), (std::vector<Color>{{128, 224, 252}}));

  CColorQuantizer empty(16, false, 1);
  empty.BuildPalette();
  EXPECT_EQ(PaletteOf(empty), (std::vector<Color>{{0, 0, 0}}));
}

// The blocks that are filled at once must answer what a search through the whole palette does.
TEST(ColorQuantizer, FindsTheNearestColor) {
  std::mt19937 random(7);
  auto channel = [&] { return static_cast<BYTE>(random()); };
  RGBQUAD palette[200];
  for (auto& color : palette) color = {channel(), channel(), channel(), 0};
  std::vector<BYTE> row(3 * 5000);
  for (auto& value : row) value = channel();
  CColorQuantizer quantizer(200, false, 5000);
  quantizer.SetPalette(palette);
  std::vector<BYTE> indices(5000);
  quantizer.MapRow(row.data(), indices.data());
  for (int x = 0; x < 5000; ++x) {
    int best = 0, least = INT_MAX;
    for (int i = 0; i < 200; ++i) {
      int blue = (row[3 * x] & ~7) + 4 - palette[i].rgbBlue;
      int green = 3 * ((row[3 * x + 1] & ~3) + 2 - palette[i].rgbGreen);
      int red = 2 * ((row[3 * x + 2] & ~7) + 4 - palette[i].rgbRed);
      int distance = blue * blue + green * green + red * red;
      if (distance < least) least = distance, best = i;
    }
    ASSERT_EQ(indices[x], best) << x;
  }
}

// What a pixel takes over is limited, so that dark greys stay black and light ones white.
TEST(ColorQuantizer, DithersGreyWithBlackAndWhite) {
  const RGBQUAD palette[] = {{0, 0, 0, 0}, {255, 255, 255, 0}};
  constexpr int kSide = 64, kPixels = kSide * kSide;
  struct {
    int grey;
    bool dither;
    int fewest, most;  // white pixels
  } rows[] = {{128, false, kPixels, kPixels},
              {128, true, 1950, 2150},
              {95, true, 0, 0},
              {160, true, kPixels, kPixels}};
  for (auto& r : rows) {
    auto row = RowOf(std::vector<Color>(kSide, {r.grey, r.grey, r.grey}));
    CColorQuantizer quantizer(2, r.dither, kSide);
    quantizer.SetPalette(palette);
    int whites = 0;
    for (int y = 0; y < kSide; ++y) {
      BYTE indices[kSide];
      quantizer.MapRow(row.data(), indices);
      whites += std::accumulate(indices, indices + kSide, 0);
    }
    EXPECT_GE(whites, r.fewest) << r.grey;
    EXPECT_LE(whites, r.most) << r.grey;
  }
}

}  // namespace
