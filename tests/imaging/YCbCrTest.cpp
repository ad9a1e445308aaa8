#include "imaging/conversion/YCbCr.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace {

using Triple = std::array<int, 3>;

TEST(YCbCr, ConvertsStatedColors) {
  struct {
    const char* name;
    Triple bgr, ycc, back;
  } rows[] = {{"white", {255, 255, 255}, {255, 128, 128}, {255, 255, 255}},
              {"black", {0, 0, 0}, {0, 128, 128}, {0, 0, 0}},
              {"red", {0, 0, 255}, {76, 85, 255}, {0, 0, 254}}};
  for (auto& r : rows) {
    BYTE pixel[4] = {static_cast<BYTE>(r.bgr[0]), static_cast<BYTE>(r.bgr[1]), static_cast<BYTE>(r.bgr[2]),
                     9};
    BYTE y, cb, cr;
    CRGBToYCbCr::ConvertRow8(pixel, &y, &cb, &cr, 1, 4);
    EXPECT_EQ((Triple{y, cb, cr}), r.ycc) << r.name;
    CYCbCrToRGB::ConvertRow8(&y, &cb, &cr, pixel, 1, 4);
    EXPECT_EQ((Triple{pixel[0], pixel[1], pixel[2]}), r.back) << r.name;
    EXPECT_EQ(pixel[3], 9) << r.name;
  }
  const BYTE y = 0, cb = 0, cr = 255;
  BYTE pixel[3];
  CYCbCrToRGB::ConvertRow8(&y, &cb, &cr, pixel, 1, 3);
  EXPECT_EQ((Triple{pixel[0], pixel[1], pixel[2]}), (Triple{0, 0, 178}));
}

// Long rows run on many pixels at once: each pixel has to come out as it does alone, and to come back.
TEST(YCbCr, RowsGiveWhatPixelsGive) {
  constexpr int kCount = 301;
  for (int step : {3, 4, 5}) {
    std::vector<BYTE> row(kCount * step), back(kCount * step), y(kCount), cb(kCount), cr(kCount);
    for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<BYTE>(i * i * 7 + i);
    CRGBToYCbCr::ConvertRow8(row.data(), y.data(), cb.data(), cr.data(), kCount, step);
    CYCbCrToRGB::ConvertRow8(y.data(), cb.data(), cr.data(), back.data(), kCount, step);
    for (int x = 0; x < kCount; ++x) {
      BYTE one[3];
      CRGBToYCbCr::ConvertRow8(&row[x * step], &one[0], &one[1], &one[2], 1, step);
      ASSERT_EQ((Triple{y[x], cb[x], cr[x]}), (Triple{one[0], one[1], one[2]})) << step << ", " << x;
      for (int i = 0; i < 3; ++i) ASSERT_NEAR(row[x * step + i], back[x * step + i], 2) << step << ", " << x;
    }
  }
}

TEST(YCbCr, EveryColorComesOutAsItDoesAlone) {
  std::vector<BYTE> y, cb, cr;
  for (int i = 0; i < 256 * 256; ++i) {
    y.push_back(static_cast<BYTE>(i * 5));
    cb.push_back(static_cast<BYTE>(i));
    cr.push_back(static_cast<BYTE>(i >> 8));
  }
  int count = static_cast<int>(y.size());
  std::vector<BYTE> row(3 * count), again(3 * count);
  CYCbCrToRGB::ConvertRow8(y.data(), cb.data(), cr.data(), row.data(), count, 3);
  for (int x = 0; x < count; ++x) CYCbCrToRGB::ConvertRow8(&y[x], &cb[x], &cr[x], &again[3 * x], 1, 3);
  EXPECT_EQ(row, again);
}

TEST(YCbCr, Keeps16BitsApart) {
  // Extremes of each channel, then values in between.
  std::vector<WORD> row;
  for (int i = 0; i < 8; ++i)
    for (int bit : {1, 2, 4, 8}) row.push_back(i & bit ? 65535 : 0);
  for (int i = 0; i < 4 * 100; ++i) row.push_back(static_cast<WORD>(i * 40503));
  int count = static_cast<int>(row.size() / 4);
  std::vector<WORD> y(count), cb(count), cr(count), back(row.size(), 7);
  CRGBToYCbCr::ConvertRow16(row.data(), y.data(), cb.data(), cr.data(), count, 4);
  EXPECT_EQ((Triple{y[7], cb[7], cr[7]}), (Triple{65535, 32768, 32768}));
  CYCbCrToRGB::ConvertRow16(y.data(), cb.data(), cr.data(), back.data(), count, 4);
  EXPECT_EQ((Triple{back[28], back[29], back[30]}), (Triple{65535, 65535, 65535}));
  for (int x = 0; x < count; ++x) {
    // Factors of 14 bits lose a few steps.
    for (int i = 0; i < 3; ++i) ASSERT_NEAR(row[4 * x + i], back[4 * x + i], 6) << x << ", " << i;
    ASSERT_EQ(back[4 * x + 3], 0);
  }
}

TEST(YCbCr, ReadsPhotoDiscs) {
  struct {
    int c2, c1, y;
    Triple bgr;
  } rows[] = {{137, 156, 188, {254, 254, 254}},
              {137, 156, 189, {255, 255, 255}},
              {255, 255, 255, {255, 194, 255}},
              {0, 0, 0, {0, 194, 0}}};
  std::vector<BYTE> pixels, y, c1, c2;
  for (auto& r : rows) {
    for (int value : {r.c2, r.c1, r.y}) pixels.push_back(static_cast<BYTE>(value));
    for (int i = 0; i < 2; ++i) y.push_back(static_cast<BYTE>(r.y));
    c1.push_back(static_cast<BYTE>(r.c1));
    c2.push_back(static_cast<BYTE>(r.c2));
  }
  CPhotoYCCToRGB::ConvertRow(pixels.data(), pixels.data(), 4);
  BYTE pairs[3 * 7];
  CPhotoYCCToRGB::ConvertRowSubsampled(pairs, y.data(), c1.data(), c2.data(), 7);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ((Triple{pixels[3 * i], pixels[3 * i + 1], pixels[3 * i + 2]}), rows[i].bgr) << i;
    EXPECT_TRUE(std::equal(&pixels[3 * i], &pixels[3 * i] + 3, pairs + 6 * i)) << i;
  }
}

TEST(YCbCr, TakesOtherWeights) {
  const BYTE pixels[] = {255, 255, 255, 0, 0, 255, 255, 0, 0};
  BYTE out[9];
  ConvertRowToYCbCrWithCoefficients(pixels, out, 3, 0.114f, 0.587f, 0.299f);
  EXPECT_EQ(std::vector(out, out + 9), (std::vector<BYTE>{255, 127, 127, 76, 85, 254, 29, 254, 107}));
}

}  // namespace
