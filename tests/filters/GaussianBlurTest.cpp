/*
 * Holds the blur against a slow reference: Weigh computes one line straight from the tent's
 * weights, and the main test sends columns and then rows through it. The other tests need no
 * reference. They check that white keeps its level, which radii are accepted, and that a picture
 * read as strips comes out nearly like a whole one. Sample hides from them whether a picture has 8
 * or 16 bits per channel.
 */
#include "filters/blur/GaussianBlur.h"

#include <cmath>
#include <fstream>
#include <limits>

#include "imaging/core/Pixels.h"
#include "platform/files/Paths.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class GaussianBlur : public ImagingTest {
 protected:
  static CDIBHandle Blur(const CDIBHandle& source, const GaussianBlurFields& fields) {
    CGaussianBlurParams params(fields);
    return CGaussianBlur().Run(source, &params);
  }
  static int Sample(const CDIBHandle& image, int x, int y, int channel) {
    // Counts samples, not bytes: pixel 2, channel 1 is sample 9 at 64 bits and sample 7 at 24
    // bits. Greys have one sample per pixel.
    int index = x * (image->GetBitCount() == 64 ? 4 : image->GetBitCount() == 24 ? 3 : 1) + channel;
    return image->Is16BitPerChannel() ? reinterpret_cast<const uint16_t*>(image->GetRow(y))[index]
                                      : image->GetRow(y)[index];
  }
};

struct Settings {
  GaussianBlurFields fields;
  double half;  // of the tent's width
};

// A line as it is defined: every pixel is weighed anew. Samples are whole numbers between the two passes.
std::vector<double> Weigh(const std::vector<double>& line, const Settings& settings, double largest) {
  // The cast drops the fraction: a half of 1.25 reaches one pixel, with weights 0.25, 1.25, 0.25.
  // A half of 2 gives 0, 1, 2, 1, 0, which add up to 4.
  int length = static_cast<int>(line.size()), reach = static_cast<int>(settings.half);
  std::vector<double> result;
  for (int at = 0; at < length; ++at) {
    double sum = 0, weight = 0, before = 0, behind = 0;
    for (int i = at - reach; i <= at + reach; ++i) {
      double share = settings.half - std::abs(i - at);
      // Places outside the line repeat its end sample. The weight they got is noted in before and
      // behind, so that it can be taken out again below.
      sum += share * line[std::clamp(i, 0, length - 1)], weight += share;
      if (i < 0) before += share;
      if (i >= length) behind += share;
    }
    // For whole radii the rounding term is fixed here, before the weights beyond the edges go.
    // With half 751 on 61 pixels it is 282000, while the first pixel keeps a weight of only 43981.
    // That adds more than six levels, hence the cap at largest.
    double half = settings.fields.m_bIntegerRadius ? std::floor(weight / 2) : 0;
    if (settings.fields.m_bRenormalizeEdges) {
      // Of what lies beyond the edges only whole weights are left out.
      before = std::floor(before), behind = std::floor(behind);
      // At half 1.25 the first pixel has 0.25 before it, which floors to 0, so the repeated sample
      // keeps its share.
      sum -= before * line.front() + behind * line.back(), weight -= before + behind;
    }
    if (!settings.fields.m_bIntegerRadius) half = weight / 2;
    result.push_back(std::min(std::floor((sum + half) / weight), largest));
  }
  return result;
}

TEST_F(GaussianBlur, WeighsPixelsByATent) {
  // In these rows half is hypot(0.75 * radius, 1), so radius 1 gives 1.25. With m_bIntegerRadius
  // it is 0.75 * radius rounded up, plus 1: radius 30 gives 23 + 1 = 24.
  const Settings kSettings[] = {
      {{.m_fRadius = 0}, 1},
      {{.m_fRadius = 1}, 1.25},
      {{.m_fRadius = 30}, std::hypot(22.5, 1)},
      {{.m_fRadius = 4, .m_bRenormalizeEdges = false}, std::hypot(3, 1)},
      {{.m_fRadius = 1, .m_bIntegerRadius = true, .m_bRenormalizeEdges = false}, 2},
      {{.m_fRadius = 30, .m_bIntegerRadius = true, .m_bRenormalizeEdges = false}, 24},
      {{.m_fRadius = 30, .m_bIntegerRadius = true}, 24},
      {{.m_fRadius = 1000, .m_bIntegerRadius = true}, 751},
  };
  for (int format : {kFormat24, kFormat64, kFormatGrey8, kFormatGrey16}) {
    CDIBHandle source = MakePattern(MakeShape(format, {61, 83}));
    // Leaves the alpha of 64 bit pictures out of the comparison.
    int channels = source->IsGrey() ? 1 : 3;
    double largest = source->Is16BitPerChannel() ? 65535 : 255;
    for (const Settings& settings : kSettings) {
      SCOPED_TRACE(std::to_string(format) + ", radius " + std::to_string(settings.fields.m_fRadius));
      // Two passes that cut off lose up to two levels, and sums in single precision drift a little.
      double allowed = settings.fields.m_bIntegerRadius ? 0 : largest == 255 ? 2 : 4;
      CDIBHandle result = Blur(source, settings.fields);
      ASSERT_TRUE(result);
      for (int channel = 0; channel < channels; ++channel) {
        std::vector<std::vector<double>> columns;
        // Columns have to go first: Weigh rounds down to whole samples, so the other order could
        // end in other values, and whole radii allow no difference.
        for (int x = 0; x < 61; ++x) {
          std::vector<double> column;
          for (int y = 0; y < 83; ++y) column.push_back(Sample(source, x, y, channel));
          columns.push_back(Weigh(column, settings, largest));
        }
        for (int y = 0; y < 83; ++y) {
          std::vector<double> row;
          for (auto& column : columns) row.push_back(column[y]);
          row = Weigh(row, settings, largest);
          for (int x = 0; x < 61; ++x)
            ASSERT_NEAR(Sample(result, x, y, channel), row[x], allowed) << x << ", " << y;
        }
      }
    }
  }
}

TEST_F(GaussianBlur, WhiteStaysWhite) {
  struct {
    int format;
    double loss;  // by cutting off, and by sums in single precision
  } rows[] = {{kFormat24, 0}, {kFormatGrey8, 2}, {kFormat64, 655}, {kFormatGrey16, 655}};
  for (auto [format, loss] : rows) {
    // These are narrower, in one direction at least, than the tent of a large radius, so nearly
    // the whole weight falls beyond the edges.
    for (SIZE size : {SIZE{1, 1}, SIZE{19, 3}, SIZE{4, 3000}, SIZE{3000, 4}}) {
      CDIBHandle source = NewDIB(MakeShape(format, size));
      // Bytes of 255 make white at both depths, as two of them read as 65535.
      for (int y = 0; y < size.cy; ++y) std::memset(source->GetRow(y), 255, source->GetStride());
      for (float radius : {0.f, 1.f, 30.f, 127.5f, 1000.f, 9000.f}) {
        if (radius > 1000 && size.cx * size.cy > 1000) continue;  // takes its time, and says no more
        for (int flags = 0; flags < 4; ++flags) {
          // The four values of flags cover both states of the two switches together.
          CDIBHandle result = Blur(source, {radius, flags % 2 != 0, flags / 2 != 0});
          ASSERT_TRUE(result);
          int white = Sample(source, 0, 0, 0), darkest = white;
          for (int y = 0; y < size.cy; ++y)
            for (int x = 0; x < size.cx; ++x) darkest = std::min(darkest, Sample(result, x, y, 0));
          EXPECT_GE(darkest, white - loss) << format << ", " << size.cx << " x " << size.cy << ", radius "
                                           << radius << ", flags " << flags;
        }
      }
    }
  }
}

TEST_F(GaussianBlur, RadiiAreNumbersFromNothingOn) {
  CDIBHandle source = MakePattern({.width = 9, .height = 7});
  for (float radius : {-0.5f, std::nanf(""), HUGE_VALF}) EXPECT_FALSE(Blur(source, {radius})) << radius;
  // 1e30 is huge but finite, so it has to come out like 10000 instead of being refused.
  EXPECT_TRUE(SamePixels(Blur(source, {1e30f}), Blur(source, {10000})));
  // At radius 0 the tent's half is 1, so the neighbours weigh 0 and the picture stays as it was.
  EXPECT_TRUE(SamePixels(Blur(source, {0}), source));
}

TEST_F(GaussianBlur, ColoursGoThroughStripsAndGreysDoNot) {
  tests::TempFolder folder;
  struct {
    int bits;
    bool works;
  } rows[] = {{24, true}, {64, true}, {8, false}};
  for (auto [bits, works] : rows) {
    CDIBHandle whole = MakePattern({.width = 40, .height = 30, .bits = bits});
    int rowLength = 40 * bits / 8;
    std::ofstream file(folder.path + "/swap", std::ios::binary);
    // The header is text with a zero byte behind each character, as in UTF-16. For 24 bits it
    // reads 40;30;24;120; where 120 is the bytes in a row.
    for (char c : "40;30;" + std::to_string(bits) + ";" + std::to_string(rowLength) + ";") file << c << '\0';
    for (int y = 0; y < 30; ++y) file.write(reinterpret_cast<const char*>(whole->GetRow(y)), rowLength);
    // Writes out what is still buffered before the file is read back.
    file.close();
    CDIBHandle strips = factory->ReadDIBFromDisk(platform::DrivePath(folder.path + "/swap"), true);
    ASSERT_TRUE(strips && strips->IsStriped());
    CDIBHandle result = Blur(strips, {3}), expected = Blur(whole, {3});
    ASSERT_EQ(!result.IsNull(), works) << bits;
    if (!works) continue;
    for (int y = 0; y < 30; ++y) {
      // Each pass cuts off where the other one rounds.
      for (int x = 0; x < 40; ++x) ASSERT_NEAR(Sample(result, x, y, 1), Sample(expected, x, y, 1), 2);
      const bool hasAlpha = bits == 64;
      // Alpha passes through unblurred, so it is compared with the source and not with the blurred
      // picture.
      EXPECT_TRUE(!hasAlpha || Sample(result, 7, y, 3) == Sample(whole, 7, y, 3)) << "alpha";
    }
  }
}

}  // namespace
