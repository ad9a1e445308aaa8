#include "imaging/scaling/AreaSampler.h"

#include <gtest/gtest.h>

#include <random>

namespace {

TEST(CountMap, SharesEvenly) {
  EXPECT_EQ(MakeCountMap(10, 4), (std::vector<int>{2, 3, 2, 3}));
  EXPECT_EQ(MakeCountMap(3, 3), (std::vector<int>{1, 1, 1}));
}

// One channel of a picture whose value at (x, y) is 16 x + y, reduced.
std::vector<int> Reduce(const SampledArea& area, int width, int height) {
  std::vector<BYTE> pixels(48 * 16);
  for (int i = 0; i < 16 * 16; ++i)
    pixels[i / 16 * 48 + i % 16 * 3 + 1] = static_cast<BYTE>(i % 16 * 16 + i / 16);
  SampledArea placed = area;
  placed.bits = pixels.data();
  placed.stride = 48;
  std::vector<int> result;
  CAreaSampler sampler(placed, width, height);
  for (int y = 0; y < height; ++y)
    sampler.SampleRow(Reader24{}, y, [&](int, const BgrSum& pixel) { result.push_back(pixel.green); });
  return result;
}

TEST(AreaSampler, TakesMeansAndSamples) {
  struct {
    const char* name;
    SampledArea area;
    int width, height;
    std::vector<int> result;
  } rows[] = {
      {"8 x 8", {.width = 16, .height = 16}, 2, 2, {59, 187, 67, 195}},
      {"never more than 8 x 8", {.width = 16, .height = 16}, 1, 1, {59}},
      {"4 x 4", {.width = 8, .height = 4}, 2, 1, {25, 89}},
      {"2 x 2 of a part", {.left = 1, .top = 2, .width = 4, .height = 2}, 2, 1, {26, 58}},
      {"copied", {.left = 3, .top = 5, .width = 2, .height = 2}, 2, 2, {53, 69, 54, 70}},
      // One and a half pixels for each: the second sample lies half way between two.
      {"between pixels", {.width = 3, .height = 1}, 2, 1, {0, 24}},
      {"between rows", {.width = 1, .height = 6}, 1, 4, {0, 1, 3, 4}},
  };
  for (auto& row : rows) EXPECT_EQ(Reduce(row.area, row.width, row.height), row.result) << row.name;
}

TEST(AreaSampler, AveragesSingleBits) {
  const RGBQUAD colors[] = {{0, 0, 0, 0}, {200, 200, 200, 0}};
  const BYTE rows[] = {0xA0, 0, 0, 0, 0xA0, 0, 0, 0};  // 1 0 1, then bits that belong to no pixel
  CAreaSampler sampler({.bits = rows, .stride = 4, .left = 0, .top = 0, .width = 3, .height = 2}, 3, 1);
  std::vector<int> result;
  sampler.SampleRow(IndexReader<1>{colors}, 0,
                    [&](int, const BgrSum& pixel) { result.push_back(pixel.red); });
  EXPECT_EQ(result, (std::vector<int>{100, 100, 200}));
}

// Reads and writes end with the blocks, so that a step too far shows under the sanitizer.
TEST(AreaSampler, FastRowsEqualPlainOnes) {
  RGBQUAD greys[256];
  for (int i = 0; i < 256; ++i) greys[i].rgbRed = static_cast<BYTE>(i);
  std::mt19937 random(7);
  auto upTo = [&](int most) { return 1 + static_cast<int>(random() % most); };
  for (int round = 0; round < 400; ++round) {
    SampledArea area = {.left = upTo(9) - 1, .top = upTo(3) - 1, .width = upTo(700), .height = upTo(20)};
    int width = round % 4 ? upTo(area.width) : std::max(area.width / 2, 1), height = upTo(area.height);
    if (round % 4 == 0) area.width = 2 * width;
    area.stride = 3 * (area.left + area.width);
    std::vector<BYTE> pixels(area.stride * (area.top + area.height));
    for (BYTE& byte : pixels) byte = static_cast<BYTE>(random());
    area.bits = pixels.data();

    CAreaSampler sampler(area, width, height);
    for (int y = 0; y < height; ++y) {
      std::vector<BYTE> fast(3 * width), plain;
      sampler.SampleRow24(y, fast.data());
      sampler.SampleRow(Reader24{}, y, [&](int, const BgrSum& pixel) {
        for (unsigned channel : {pixel.blue, pixel.green, pixel.red})
          plain.push_back(static_cast<BYTE>(channel));
      });
      ASSERT_EQ(fast, plain) << area.width << " x " << area.height << " to " << width << " x " << height;

      std::vector<BYTE> fastGreys(width), plainGreys;
      sampler.SampleRowGrey(y, fastGreys.data());
      sampler.SampleRow(IndexReader<8>{greys}, y, [&](int, const BgrSum& pixel) {
        plainGreys.push_back(static_cast<BYTE>(pixel.red));
      });
      ASSERT_EQ(fastGreys, plainGreys) << area.width << " x " << area.height << " to " << width;
    }
  }
}

}  // namespace
