/*
 * Checks what comes out of the drawing context against values worked out on the processor. Both
 * tests put pixels into a bitmap with the fixture's Upload and get the rendered image back through
 * its Draw. The first wants that round trip exact to the bit, which the second builds on when it
 * compares a blurred picture with a slow Gaussian sum.
 */
#include "tests/platform/GraphicsTest.h"

#include <cmath>

namespace {

TEST_F(GraphicsTest, PixelsComeBackAsTheyLie) {
  D2D1_SIZE_U size = {7, 3};
  std::vector<uint32_t> pixels(21);
  for (uint32_t i = 0; i < 21; ++i) pixels[i] = 0xFF000000 | i * 0x0B1703;
  // Over transparent ground a premultiplied pixel must stay as it is, though its alpha is only
  // 0x80. Its colours have to stay at or below the alpha.
  pixels[5] = 0x80402010;  // premultiplied
  EXPECT_EQ(Draw(size, Upload(size, pixels).Get()), pixels);
}

// Against the plain sum, with mirrored edges; strips that are thinner than the deviation, too.
TEST_F(GraphicsTest, TheBlurIsAGaussian) {
  struct {
    D2D1_SIZE_U size;
    float deviation;
  } rows[] = {{{61, 47}, 0}, {{61, 47}, 0.8f}, {{61, 47}, 2.5f},
              {{61, 47}, 9}, {{300, 5}, 40},   {{1, 200}, 25}};
  for (auto& [size, deviation] : rows) {
    std::vector<uint32_t> pixels(size.width * size.height);
    // The factor 0x10101 puts one grey into all three colours, so the comparison below needs the
    // lowest byte alone.
    for (uint32_t i = 0; i < pixels.size(); ++i)
      pixels[i] = 0xFF000000 | (i * i * 2654435761u >> 9 & 0xFF) * 0x10101;
    ComPtr<ID2D1Effect> blur;
    ASSERT_EQ(context->CreateEffect(CLSID_D2D1GaussianBlur, blur.Put()), S_OK);
    EXPECT_EQ(blur->SetValue(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, deviation), S_OK);
    EXPECT_EQ(blur->SetValue(D2D1_GAUSSIANBLUR_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD), S_OK);
    auto source = Upload(size, pixels);
    blur->SetInput(0, source.Get());
    ComPtr<ID2D1Image> output;
    blur->GetOutput(output.Put());
    auto blurred = Draw(size, output.Get());

    auto weights = [&](int length) {
      std::vector<std::vector<double>> all(length, std::vector<double>(length));
      // A deviation of 0 gives a reach of 0. Then d is 0 alone and its weight is set to 1, without
      // a division by zero.
      int reach = static_cast<int>(deviation * 5);
      for (int to = 0; to < length; ++to) {
        double sum = 0;
        for (int d = -reach; d <= reach; ++d) {
          double weight = d ? std::exp(-d * d / (2.0 * deviation * deviation)) : 1;
          // Mirroring repeats after twice the length, and the second remainder lifts negative
          // places. With length 5, place -1 becomes 9, which the next line folds to 10 - 1 - 9 =
          // 0, the edge pixel itself.
          int from = ((to + d) % (2 * length) + 2 * length) % (2 * length);
          all[to][from < length ? from : 2 * length - 1 - from] += weight;
          sum += weight;
        }
        for (double& weight : all[to]) weight /= sum;
      }
      return all;
    };
    int width = static_cast<int>(size.width), height = static_cast<int>(size.height);
    auto across = weights(width), upright = weights(height);
    std::vector<double> half(pixels.size());
    // A Gaussian is separable: rows are summed first, unrounded, then the columns of that result.
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (int i = 0; i < width; ++i) half[y * width + x] += across[x][i] * (pixels[y * width + i] & 0xFF);
    double worst = 0;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        double sum = 0;
        for (int i = 0; i < height; ++i) sum += upright[y][i] * half[i * width + x];
        worst = std::max(worst, std::abs(sum - (blurred[y * width + x] & 0xFF)));
      }
    }
    EXPECT_LT(worst, 1.2) << size.width << " x " << size.height << ", " << deviation;
  }
}

}  // namespace
