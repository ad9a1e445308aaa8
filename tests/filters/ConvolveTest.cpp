/*
 * Compares convolution with sums worked out one channel at a time, and takes the preset kernels to
 * text and back. The text tests need no pictures and so run without the fixture. The picture tests
 * feed weights, divisor and offset to CConvolve and repeat the arithmetic in 64 bits, borders
 * included. CSobel is tried on a single step from black to white, and both filters on input they
 * must refuse.
 */
#include "filters/edges/Convolve.h"

#include "filters/edges/Sobel.h"
#include "platform/text/Unicode.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class ConvolveTest : public ImagingTest {};

TEST(ConvolutionKernels, TellTheirPresetsAsTextAndReadThemAgain) {
  ConvolutionKernel kernel;
  std::u16string text;
  ASSERT_TRUE(GetConvolutionKernel(&kernel, 0));
  EXPECT_TRUE(FormatConvolutionKernel(text, kernel));
  // The name, the side, nine weights and two closing numbers, with commas between them.
  EXPECT_EQ(platform::Utf8(text), "Blur 3X3,3,1,1,1,1,1,1,1,1,1,1,0");
  for (int i = 0; i <= 32; ++i) {
    ASSERT_TRUE(GetConvolutionKernel(&kernel, i) && FormatConvolutionKernel(text, kernel));
    // The text holds no index, so it is filled in before the kernels are compared.
    ConvolutionKernel read = {.nIndex = i};
    EXPECT_TRUE(ParseConvolutionKernel(text, &read));
    EXPECT_EQ(read, kernel) << i;
  }
  // A call that fails must leave the kernel as it was, here still preset 32.
  const ConvolutionKernel before = kernel;
  EXPECT_FALSE(GetConvolutionKernel(&kernel, 33));
  EXPECT_FALSE(GetConvolutionKernel(&kernel, -1));
  // Too few numbers for a side of 3, a side of 8, no text at all, and a name of 260 characters.
  for (const std::u16string& bad : {std::u16string(u"a,3,1,1,1"), std::u16string(u"a,8,1"), std::u16string(),
                                    std::u16string(260, u'n') + u",0,1,0"})
    EXPECT_FALSE(ParseConvolutionKernel(bad, &kernel));
  EXPECT_EQ(kernel, before);
  kernel.nSize = 8;
  EXPECT_FALSE(FormatConvolutionKernel(text, kernel));
}

// Against sums that are written down as they are meant, at every width of the sums.
TEST_F(ConvolveTest, AddsUpWhatTheKernelSays) {
  auto weights = [](int count, int weight) { return std::vector<int32_t>(count, weight); };
  // The sums need ever wider numbers: 25 * 255 fits 16 bits, 1323 * 255 = 337365 needs 32, and
  // weights that add up to 6000000011 need 64.
  const struct {
    const char* name;
    ConvolveFields fields;
  } rows[] = {
      {"by its sum", {.m_vecKernel = weights(25, 1)}},
      {"by a divisor", {.m_vecKernel = weights(9, 2), .m_nDivisor = 30, .m_nOffset = -3}},
      {"by a negative sum", {.m_vecKernel = {0, 0, 0, 0, -3, 0, 0, 0, 1}, .m_nOffset = 20}},
      {"middle sums", {.m_vecKernel = {900, -3, 5, 7, 11, 400, 0, 2, 1}}},
      {"wide sums", {.m_vecKernel = {2'000'000'000, 1'999'999'999, 7, 0, 5, 0, 0, 0, 2'000'000'000}}},
      {"with the source's border", {.m_vecKernel = weights(9, 1), .m_bKeepSourceBorder = TRUE}},
  };
  CDIBHandle source = MakePattern({.width = 900, .height = 11});
  for (auto& row : rows) {
    CConvolveParams params(row.fields);
    CDIBHandle result = CConvolve().Run(source, &params);
    ASSERT_TRUE(result) << row.name;
    int side = row.fields.m_vecKernel.size() == 25 ? 5 : 3, half = side / 2;
    int64_t sum = 0;
    for (int64_t weight : row.fields.m_vecKernel) sum += weight;
    // A divisor of 1 stands for the sum of the weights, so no row here without a divisor may have
    // weights that add up to zero.
    int64_t divisor = row.fields.m_nDivisor != 1 ? row.fields.m_nDivisor : sum;
    for (int y = 0; y < 11; ++y) {
      for (int x = 0; x < 2700; ++x) {
        int pixel = x / 3;
        bool isBorder = pixel < half || pixel >= 900 - half || y < half || y >= 11 - half;
        // Where the kernel would reach outside, the pixel itself stands under all the weights.
        // With nine weights of 2, divisor 30 and offset -3, a value of 100 gives 1800 / 30 - 3 =
        // 57.
        int64_t value = isBorder ? source->GetRow(y)[x] * sum : 0;
        for (int i = 0; !isBorder && i < side * side; ++i)
          value += int64_t{row.fields.m_vecKernel[i]} *
                   source->GetRow(y - half + i / side)[x + 3 * (i % side - half)];
        // The division cuts towards zero, and the offset is added after it and before the limits.
        value = std::clamp<int64_t>(value / divisor + row.fields.m_nOffset, 0, 255);
        if (isBorder && row.fields.m_bKeepSourceBorder) value = source->GetRow(y)[x];
        ASSERT_EQ(result->GetRow(y)[x], value) << row.name << " at " << x << ", " << y;
      }
    }
  }
}

TEST_F(ConvolveTest, RefusesKernelsWithoutACentreAndPicturesThatAreSmaller) {
  CDIBHandle source = MakePattern({.width = 4, .height = 9});
  // 0, 4 and 17 weights make no square with an odd side. 25 make one of 5, but the picture is only
  // 4 wide.
  for (int count : {0, 4, 17, 25}) {
    CConvolveParams params({.m_vecKernel = std::vector<int32_t>(count, 1)});
    EXPECT_FALSE(CConvolve().Run(source, &params)) << count;
  }
  CSobelParams unconverted;
  unconverted.m_bConvertFormat = false;
  EXPECT_FALSE(CSobel().Run(MakePattern({.width = 9, .height = 9, .bits = 32}), &unconverted));
}

TEST_F(ConvolveTest, SlopesShowBesideAStep) {
  CDIBHandle source = NewDIB({.width = 8, .height = 5});
  // Twelve bytes are four pixels, so the step lies between pixels 3 and 4, and only these two have
  // a slope. The outermost row stays black even there.
  for (int y = 0; y < 5; ++y)
    for (int i = 0; i < 24; ++i) source->GetRow(y)[i] = i < 12 ? 0 : 255;
  CDIBHandle result = CSobel().Run(source);
  for (int x = 0; x < 8; ++x) {
    EXPECT_EQ(result->GetRow(2)[3 * x], x == 3 || x == 4 ? 255 : 0) << x;
    EXPECT_EQ(result->GetRow(0)[3 * x], 0) << x;
  }
}

}  // namespace
