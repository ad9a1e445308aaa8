/*
 * Compares the resampler with a slow reference that spells out the arithmetic pixel by pixel.
 * PlainResampler computes the expected image when it is constructed, and Matches then demands
 * equality in every channel, so the order of operations and each rounding in the reference matter.
 * Further tests cover the kernels, flat images, refusals, format conversion and progress. Scale is
 * the short way to run CResample without format conversion.
 */
#include "filters/geometry/Resample.h"

#include <array>
#include <cmath>
#include <random>

#include "imaging/scaling/ResampleKernels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class Resample : public ImagingTest {};

CDIBHandle Scale(const CDIBHandle& source, const ResampleFields& fields) {
  CResampleParams params(fields);
  // Without this, a format that the resampler can't handle directly could be converted first, and
  // the comparison would no longer be about the resampling alone.
  params.m_bConvertFormat = false;
  return CResample().Run(source, &params);
}

// The stated arithmetic, one pixel after the other. What the library does in its own order and with wide
// registers has to come out the same.
class PlainResampler {
 public:
  using Pixel = std::array<int, 4>;

  // Scales each source row across first, then the resulting column down. Sum rounds after both
  // steps, so swapping them would change the last digits. Results are appended column by column,
  // which gives pixel (x, y) the index x * height + y.
  PlainResampler(const CDIBHandle& source, const ResampleFields& fields)
      : m_format(source->GetPixelFormat()), m_fields(fields) {
    static constexpr struct {
      double (*kernel)(double);
      double support;
    } kKernels[] = {{BoxKernel, 0.5},   {TriangleKernel, 1}, {HermiteKernel, 1}, {QuadraticKernel, 1.5},
                    {BSplineKernel, 2}, {Lanczos3Kernel, 3}, {MitchellKernel, 2}};
    // The table is indexed by method, 0 to 6; any other number falls back to entry 5, Lanczos.
    auto choice = kKernels[fields.method >= 0 && fields.method <= 6 ? fields.method : 5];
    // A target side shorter than the kernel's support switches both directions to the box. Lanczos
    // has support 3, so a target 2 pixels wide uses the box for its height too.
    if (fields.width < choice.support || fields.height < choice.support) choice = kKernels[0];
    m_kernel = choice.kernel, m_support = choice.support;

    for (int x = 0; x < fields.width; ++x) {
      auto across = Contributions(x, fields.width, source->GetWidth());
      std::vector<Pixel> column;
      for (int y = 0; y < source->GetHeight(); ++y)
        column.push_back(Sum(across, [&](int i) { return Read(source, i, y); }));
      for (int y = 0; y < fields.height; ++y) {
        auto down = Contributions(y, fields.height, source->GetHeight());
        m_pixels.push_back(Sum(down, [&](int i) { return column[i]; }));
      }
    }
  }

  // Size and format are compared first, because the loops read the result at the expected
  // positions.
  bool Matches(const CDIBHandle& result) const {
    if (!result || result->GetWidth() != m_fields.width || result->GetHeight() != m_fields.height ||
        result->GetPixelFormat() != m_format)
      return false;
    for (int x = 0; x < m_fields.width; ++x) {
      for (int y = 0; y < m_fields.height; ++y)
        if (Read(result, x, y) != m_pixels[x * m_fields.height + y]) return false;
    }
    return true;
  }

 private:
  struct Entry {
    int pixel, weight;
  };

  // Lists the source pixels that make up target pixel i along one axis, with weights in 16-bit
  // fixed point where 65536 stands for 1. The same pixel may appear more than once near an edge.
  std::vector<Entry> Contributions(int i, int length, int sourceLength) const {
    double scale = static_cast<double>(length) / sourceLength, reach = m_support;
    // Enlarging lines up pixel centres: from 10 to 20 pixels, i = 3 gives 1.5 - 0.25 = 1.25. The
    // form of the expression is kept because another one could round differently.
    double center = i * (1 / scale) + (1 / scale - 1) * 0.5;
    // Reducing has no half-pixel shift and widens the reach: from 100 to 50, i = 10 is centred on
    // 20, and a triangle covers 18 to 22.
    if (scale < 1) center = i / scale, reach = m_support / scale;
    std::vector<Entry> entries;
    double sum = 0;
    for (int j = std::ceil(center - reach); j <= std::floor(center + reach); ++j) {
      double raw = scale < 1 ? m_kernel((center - j) * scale) * scale : m_kernel(center - j);
      // Positions outside are mirrored. On the left the edge pixel isn't repeated, -1 becomes 1;
      // on the right it is, and with 10 pixels position 10 becomes 9 and 11 becomes 8.
      int pixel = j < 0 ? -j : j;
      if (pixel >= sourceLength) pixel = std::abs(2 * sourceLength - pixel - 1);
      // In very short sources one reflection may still end outside: with 2 pixels, position 7
      // becomes 4 and is held at 1.
      entries.push_back({std::min(pixel, sourceLength - 1), static_cast<int>(raw * 65536 + 0.5)});
      sum += raw;
    }
    // Weights are scaled after their conversion to integers and cut off again, so their total can
    // fall slightly short of 65536.
    for (Entry& entry : entries) entry.weight = static_cast<int>(entry.weight * (1 / sum));
    return entries;
  }

  // Adds up the weighted pixels, fetching each through at, which lets one function serve both
  // directions. The entries must not be empty, as the first one is the reference for flatness.
  template <class At>
  Pixel Sum(const std::vector<Entry>& entries, const At& at) const {
    Pixel reference = at(entries[0].pixel), result;
    bool flat = true;
    std::array<int64_t, 4> sums = {};
    // Floats round at each addition, so these sums depend on the order of the entries.
    std::array<float, 4> floats = {};
    for (auto [pixel, weight] : entries) {
      Pixel value = at(pixel);
      flat = flat && value == reference;
      for (int c = 0; c < 4; ++c) sums[c] += int64_t{value[c]} * weight;
      for (int c = 0; c < 4; ++c) floats[c] += static_cast<float>(value[c]) * static_cast<float>(weight);
    }
    // Equal pixels bypass the weights. Otherwise a total of 65535 would turn 255 into 255 * 65535
    // >> 16 = 254.
    if (flat) return reference;
    int largest = m_format == kFormat64 || m_format == kFormatGrey16 ? 65535 : 255;
    for (int c = 0; c < 4; ++c) {
      if (m_format == kFormat64 && m_fields.allowSimd64) {
        // The single-precision path divides by 65535, not 65536, and rounds to nearest. Clamping
        // is needed because kernels with negative parts can overshoot at both ends.
        result[c] = static_cast<int>(std::nearbyint(std::clamp(floats[c] / 65535, 0.0f, 65535.0f)));
      } else {
        // On the integer path alpha is rounded through a float, while the other channels are
        // shifted and so rounded down. In formats with fewer than four channels the sum for c == 3
        // is 0.
        double alpha = std::nearbyint(static_cast<float>(sums[c] * (1.0 / 65535)));
        result[c] = static_cast<int>(std::clamp<int64_t>(c == 3 ? alpha : sums[c] >> 16, 0, largest));
      }
    }
    return result;
  }

  // Brings 8-bit and 16-bit samples into one form. Channels the format lacks stay 0, which keeps
  // comparisons of whole pixels valid.
  static Pixel Read(const CDIBHandle& dib, int x, int y) {
    Pixel pixel = {};
    bool wide = dib->Is16BitPerChannel();
    int channels = dib->GetBitCount() / (wide ? 16 : 8);
    for (int c = 0; c < channels; ++c) {
      const BYTE* at = dib->GetRow(y) + (x * channels + c) * (wide ? 2 : 1);
      pixel[c] = wide ? at[0] + at[1] * 256 : at[0];
    }
    return pixel;
  }

  DIBPixelFormat m_format;
  ResampleFields m_fields;
  double (*m_kernel)(double);
  double m_support;
  std::vector<Pixel> m_pixels;
};

// Noise, flat patches and soft slopes: the three that the arithmetic treats differently.
CDIBHandle MakeScene(const DIBShape& shape, std::mt19937& random) {
  CDIBHandle dib = NewDIB(shape);
  int samples = dib->Is16BitPerChannel() ? 2 : 1, length = dib->GetWidth() * dib->GetBytesPerPixel();
  for (int y = 0; y < dib->GetHeight(); ++y) {
    for (int i = 0; i < length; ++i) {
      // Patches are 37 by 23 pixels and take turns in four kinds, two of them flat. A source
      // smaller than one patch is pure noise.
      int x = i / dib->GetBytesPerPixel(), patch = (x / 37 + y / 23) % 4;
      // For 16-bit samples the high byte is 90 above the low one. Noise is drawn for every byte,
      // used or not.
      BYTE noise = random(), slope = (x + y) / 3 + i % samples * 90;
      dib->GetRow(y)[i] = patch == 0 ? noise : patch == 1 ? slope : patch == 2 ? 255 : 40;
    }
  }
  return dib;
}

TEST_F(Resample, EqualsTheStatedArithmetic) {
  // The fixed seed gives the same cases in each run, so a failure can be repeated.
  std::mt19937 random(7);
  struct {
    const char* name;
    int bits;
    bool grey16, singlePrecision;
  } formats[] = {{"8 bits", 8, false, true},    {"16-bit grey", 16, true, true},
                 {"24 bits", 24, false, true},  {"32 bits", 32, false, true},
                 {"64 bits", 64, false, false}, {"64 bits, single precision", 64, false, true}};
  for (auto& format : formats) {
    for (int i = 0; i < 60; ++i) {
      // Every kind of scale: small and large sources, reduced, enlarged, and as they are.
      auto side = [&](int most) { return static_cast<int>(random() % most) + 1; };
      int most = i % 3 == 0 ? 12 : i % 3 == 1 ? 90 : 400;
      DIBShape shape = {
          .width = side(most), .height = side(most / 2 + 5), .bits = format.bits, .grey16 = format.grey16};
      CDIBHandle source = MakeScene(shape, random);
      ResampleFields fields = {
          .width = side(90), .height = side(70), .method = i % 8, .allowSimd64 = format.singlePrecision};
      // 42 has no kernel in the table and so tests the fallback to Lanczos.
      if (fields.method == kResampleSeparable) fields.method = 42;
      // Every tenth case keeps the size, a scale of exactly 1, which random sides would seldom
      // hit.
      if (i % 10 == 9) fields.width = shape.width, fields.height = shape.height;
      EXPECT_TRUE(PlainResampler(source, fields).Matches(Scale(source, fields)))
          << format.name << ", " << shape.width << " x " << shape.height << " to " << fields.width << " x "
          << fields.height << ", method " << fields.method;
    }
  }
}

TEST_F(Resample, KernelsHaveTheirShapes) {
  // The box is open on the left and closed on the right: a centre midway between two pixels takes
  // just the left one, not both. The B-spline values 1/6, 2/3, 1/6 add up to 1, as do Mitchell's
  // 1/18, 8/9, 1/18.
  struct {
    const char* name;
    ResampleKernel kernel;
    double at, value;
  } rows[] = {{"box, left edge", BoxKernel, -0.5, 0},
              {"box, right edge", BoxKernel, 0.5, 1},
              {"triangle", TriangleKernel, -0.25, 0.75},
              {"Hermite", HermiteKernel, 0.5, 0.5},
              {"quadratic, middle", QuadraticKernel, 0, 0.75},
              {"quadratic, slope", QuadraticKernel, -1, 0.125},
              {"B-spline, middle", BSplineKernel, 0, 2.0 / 3},
              {"B-spline, slope", BSplineKernel, 1, 1.0 / 6},
              {"Lanczos, middle", Lanczos3Kernel, 0, 1},
              {"Lanczos, next pixel", Lanczos3Kernel, 1, 0},
              {"Lanczos, between", Lanczos3Kernel, -1.5, -0.13509491152311703},
              {"Lanczos, end", Lanczos3Kernel, 3, 0},
              {"Mitchell, middle", MitchellKernel, 0, 8.0 / 9},
              {"Mitchell, slope", MitchellKernel, -1, 1.0 / 18},
              {"Mitchell, end", MitchellKernel, 2, 0}};
  for (auto& r : rows) EXPECT_NEAR(r.kernel(r.at), r.value, 1e-12) << r.name;
}

TEST_F(Resample, FlatImagesStayAndTheSameSizeKeepsEveryPixel) {
  CDIBHandle flat = NewDIB({.width = 300, .height = 200, .bits = 32});
  for (int y = 0; y < 200; ++y) std::memset(flat->GetRow(y), 77, 300 * 4);
  for (int method = kResampleBox; method <= kResampleMitchell; ++method) {
    // Strongly reduced, slightly reduced and enlarged.
    for (SIZE size : {SIZE{31, 20}, SIZE{290, 190}, SIZE{700, 450}}) {
      CDIBHandle result = Scale(flat, {.width = size.cx, .height = size.cy, .method = method});
      ASSERT_TRUE(result);
      for (int y = 0; y < size.cy; ++y) {
        const BYTE* row = result->GetRow(y);
        EXPECT_EQ(std::count(row, row + size.cx * 4, 77), size.cx * 4) << method << ", row " << y;
      }
    }
  }
  CDIBHandle pattern = MakePattern({.width = 61, .height = 43});
  // These kernels are 0 at whole distances other than 0, so at the same size each pixel
  // contributes only to itself. The other three give weight to neighbours, 0.125 for the
  // quadratic, and would blur the pattern.
  for (int method : {kResampleBox, kResampleTriangle, kResampleHermite, kResampleLanczos3})
    EXPECT_TRUE(SamePixels(Scale(pattern, {.width = 61, .height = 43, .method = method}), pattern)) << method;
}

TEST_F(Resample, NearestGreyRoundsToEven) {
  CDIBHandle source = MakePattern({.width = 10, .height = 3, .bits = 8});
  CDIBHandle result = Scale(source, {.width = 4, .height = 3, .method = kResampleNearestGrey});
  ASSERT_TRUE(result);
  // The columns fall at 0, 2.5, 5 and 7.5, and the halves go to the even neighbour: 2.5 becomes 2
  // and 7.5 becomes 8.
  int columns[] = {0, 2, 5, 8};
  for (int x = 0; x < 4; ++x) EXPECT_EQ(result->GetRow(1)[x], source->GetRow(1)[columns[x]]) << x;
}

TEST_F(Resample, RefusesWhatItCannotFill) {
  CDIBHandle image24 = MakePattern({.width = 20, .height = 20}), image1 = MakePattern({20, 20, 1});
  CDIBHandle image32 = MakePattern({20, 20, 32}), image555 = MakePattern({20, 20, 16});
  // The row "2^31 bytes" is 16384 * 4 * 32768, one more than an int can hold. A 1-bit source fails
  // without a preset output, yet works when a 24-bit image is supplied to draw into.
  struct {
    const char* name;
    CDIBHandle source, preset;
    ResampleFields fields;
    bool works;
  } rows[] = {
      {"no width", image24, {}, {.width = 0, .height = 5}, false},
      {"negative height", image24, {}, {.width = 5, .height = -5}, false},
      {"a source without rows", NewDIB({5, 0}), {}, {.width = 10, .height = 10}, false},
      {"a source without columns", NewDIB({0, 5}), {}, {.width = 10, .height = 10}, false},
      {"2^31 bytes", image32, {}, {.width = 16384, .height = 32768}, false},
      {"1 bit", image1, {}, {.width = 10, .height = 10}, false},
      {"5-5-5 colours", image555, {}, {.width = 10, .height = 10}, false},
      {"method 7, 32 bits", image32, {}, {.width = 8, .height = 8, .method = 7}, false},
      {"method 7, small", image24, {}, {.width = 7, .height = 100, .method = 7}, true},
      {"another size", image24, NewDIB({10, 11}), {.width = 10, .height = 10}, false},
      {"another depth", image24, NewDIB({10, 10, 32}), {.width = 10, .height = 10}, false},
      {"into an image", image24, NewDIB({10, 10}), {.width = 10, .height = 10}, true},
      {"indices into colours", image1, NewDIB({10, 10}), {.width = 10, .height = 10}, true},
  };
  for (auto& r : rows) {
    CResampleParams params(r.fields);
    params.m_bConvertFormat = false;
    params.m_dibOutput = r.preset;
    CDIBHandle result = CResample().Run(r.source, &params);
    EXPECT_EQ(!result.IsNull(), r.works) << r.name;
    // A preset output that was accepted must be the very image that is returned.
    EXPECT_TRUE(!result || !r.preset || result == r.preset) << r.name;
  }
}

TEST_F(Resample, SourcesOfOtherFormatsComeBackInTheirOwn) {
  for (DIBShape shape : {DIBShape{40, 30, 1}, DIBShape{40, 30, 16}, DIBShape{40, 30, 16, 0, nullptr, true}}) {
    CDIBHandle source = MakePattern(shape);
    // Conversion stays at its default here, unlike in Scale. The 1-bit and 5-5-5 sources refused
    // above now succeed and return in their own format.
    CResampleParams params({.width = 20, .height = 15});
    CDIBHandle result = CResample().Run(source, &params);
    ASSERT_TRUE(result) << shape.bits;
    EXPECT_EQ(result->GetPixelFormat(), source->GetPixelFormat());
  }
}

TEST_F(Resample, TellsItsShareOfTheWorkAndStopsWhenAsked) {
  std::vector<int> heard;
  auto listen = [](void* context, int32_t done, int32_t total) {
    EXPECT_EQ(total, 100);
    static_cast<std::vector<int>*>(context)->push_back(done);
    return 1;
  };
  auto stop = [](void*, int32_t, int32_t) { return 0; };
  CDIBHandle source = MakePattern({.width = 600, .height = 400});
  CResampleParams params({.width = 300, .height = 200});
  // The run is told that it is the middle half of a larger job, so its reports have to lie between
  // 25 and 75 of 100.
  params.m_dProgressStart = 0.25, params.m_dProgressEnd = 0.75;
  params.m_pProgressContext = &heard;
  params.m_pfnProgress = listen;
  EXPECT_TRUE(CResample().Run(source, &params));
  // Has to end the test, because front and back of an empty vector are undefined.
  ASSERT_FALSE(heard.empty());
  EXPECT_TRUE(std::is_sorted(heard.begin(), heard.end()));
  EXPECT_GE(heard.front(), 25);
  EXPECT_EQ(heard.back(), 75);
  params.m_pfnProgress = stop;
  EXPECT_FALSE(CResample().Run(source, &params));
}

}  // namespace
