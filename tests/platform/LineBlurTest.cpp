/*
 * Tests the blur along a line in two ways. A single bright point must spread into a line whose
 * measured deviation and direction are those asked for, and a picture of one value must come out
 * unchanged for any size, texel kind and setting, infinite or not a number included.
 */
#include "platform/graphics/LineBlur.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace platform;

namespace {

// A picture of one grey, as words, as bytes or as a mask.
struct Picture {
  Picture(D2D1_SIZE_U pictureSize, TexelKind kind, BYTE value)
      : size(pictureSize),
        bytes(BytesOf(kind) * size.width * size.height, value),
        rows{bytes.data(), BytesOf(kind) * size.width, kind} {}
  // Gives the first channel of a texel, and only fits pictures of the kind Rgba16.
  uint16_t& Word(int x, int y) { return *reinterpret_cast<uint16_t*>(rows.At(x, y)); }

  // The order of these members counts, as rows is built from the address of bytes.
  D2D1_SIZE_U size;
  std::vector<BYTE> bytes;
  PixelRows rows;
};

TEST(LineBlurTest, APointBecomesAGaussianLine) {
  const struct {
    float deviation, degrees;
  } rows[] = {{2, 0}, {5, 30}, {5, -30}, {5, 90}, {10, 135}, {10, 210}, {40, 60}, {40, 0}, {20, NAN}};
  for (auto& row : rows) {
    SCOPED_TRACE(std::to_string(row.deviation) + " at " + std::to_string(row.degrees));
    constexpr int kMiddle = 200;
    Picture point({2 * kMiddle + 1, 2 * kMiddle + 1}, TexelKind::Rgba16, 0);
    Picture result = point;
    // The copied rows still point into the other picture's bytes, and the blur would write over
    // its own source.
    result.rows.first = result.bytes.data();
    point.Word(kMiddle, kMiddle) = 65535;
    BlurAlongLine(point.rows, result.rows, point.size, {row.deviation, row.degrees});

    // How far it reaches along the line and beside it.
    const double angle = std::isfinite(row.degrees) ? row.degrees * std::numbers::pi / 180 : 0;
    double sum = 0, along = 0, beside = 0;
    for (int y = -kMiddle; y <= kMiddle; ++y)
      for (int x = -kMiddle; x <= kMiddle; ++x) {
        const double share = result.Word(kMiddle + x, kMiddle + y) / 65535.0;
        sum += share;
        // Rows count downwards, hence the minus: angles turn counterclockwise. At 90 degrees this
        // is y squared, and the line below gives x squared.
        along += share * std::pow(x * std::cos(angle) - y * std::sin(angle), 2);
        beside += share * std::pow(x * std::sin(angle) + y * std::cos(angle), 2);
      }
    EXPECT_NEAR(sum, 1, 0.002);
    EXPECT_NEAR(std::sqrt(along / sum), row.deviation, 0.01 * row.deviation);
    EXPECT_LT(beside / sum, 0.5);
  }
}

// Of any size, whatever is set.
TEST(LineBlurTest, PlainPicturesStayPlain) {
  for (D2D1_SIZE_U size : {D2D1_SIZE_U{1, 1}, {7, 5}, {3, 900}, {1001, 61}})
    for (TexelKind kind : {TexelKind::Alpha8, TexelKind::Bgra8, TexelKind::Rgba16})
      for (float deviation : {-1.0f, 0.0f, 0.2f, 1.0f, 30.0f, 1e9f, INFINITY, NAN})
        for (float degrees : {0.0f, 33.0f, 90.0f, 1e9f, -INFINITY})
          for (int value : {1, 255}) {
            const Picture picture(size, kind, static_cast<BYTE>(value));
            // Filled with 77, which is neither of the tested values, so that bytes left unwritten
            // are noticed.
            Picture result(size, kind, 77);
            BlurAlongLine(picture.rows, result.rows, size, {deviation, degrees});
            ASSERT_TRUE(result.bytes == picture.bytes)
                << size.width << " x " << size.height << ", kind " << int(kind) << ", deviation " << deviation
                << " at " << degrees << ", value " << value;
          }
}

}  // namespace
