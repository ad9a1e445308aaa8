// Mosaics made from a photograph, beside the photograph.
#include "develop/detail/Ahd.h"
#include "develop/detail/BayerTileRows.h"
#include "develop/detail/Lmmse.h"
#include "tests/develop/SampleMosaics.h"

namespace {

using DemosaikCorpus = CorpusTest;

// In the sensor's colours.
double Compare(const CDIBHandle& picture, const SampleFile& file) {
  double linear[256];
  // Undoes the sRGB curve of the photograph's bytes. Code 10 is the last on the straight part,
  // since 10 / 255 is 0.039 and the curve takes over at 0.04045.
  for (int i = 0; i < 256; ++i)
    linear[i] = i <= 10 ? i / 255. / 12.92 : std::pow((i / 255. + 0.055) / 1.055, 2.4);
  return CompareToPhotograph(picture, file, [&](const unsigned char* bgr) {
    std::array<double, 3> colors;
    for (int i = 0; i < 3; ++i) {
      const double* line = file.matrix[i];
      // The photograph's bytes lie blue first and the matrix columns red first, so the indices run
      // against each other.
      colors[i] = line[0] * linear[bgr[2]] + line[1] * linear[bgr[1]] + line[2] * linear[bgr[0]];
    }
    return colors;
  });
}

CDIBHandle Develop(const CDIBHandle& mosaic, const SampleFile& file, DemosaikFields fields) {
  fields.m_nCFAPattern = file.code;
  // A colour that the light makes twice as strong gets half the factor.
  for (int i = 0; i < 3; ++i) fields.m_dFactors[i] = 1 / file.light[i];
  CDemosaikParams params = MakeDemosaikParams(mosaic, fields);
  return CDemosaik().Run(mosaic, &params);
}

TEST_F(DemosaikCorpus, APhotographComesBackFromItsMosaic) {
  struct {
    const SampleFile& file;
    int quality;
    double nearness;
  } rows[] = {{kRggb, 0, 39}, {kRggb, 1, 45}, {kRggb, 2, 44}, {kGbrg, 0, 39},
              {kGbrg, 1, 45}, {kGbrg, 2, 44}, {kSix, 1, 41}};
  for (auto& row : rows) {
    CDIBHandle picture = Develop(ReadMosaic(row.file), row.file, {.m_nQuality = row.quality});
    ASSERT_TRUE(picture);
    double nearness = Compare(picture, row.file);
    EXPECT_GT(nearness, row.nearness - 0.5) << row.file.name << ", quality " << row.quality;
  }
}

TEST_F(DemosaikCorpus, TheOtherInterpolationsBringItBackAsWell) {
  struct {
    const char* name;
    const SampleFile& file;
    std::function<bool(const CFAImage&)> interpolate;
    double nearness;
  } rows[] = {{"LMMSE", kRggb, lmmse_interpolate, 45.5},
              {"LMMSE with a median", kRggb,
               [](CFAImage image) {
                 // The image comes by value, so the pass count is set in this row's copy alone.
                 image.MedianPasses = 1;
                 return lmmse_interpolate(image);
               },
               45},
              {"AHD", kRggb, ahd_interpolate_bands, 44},
              {"AHD, 6 x 6", kSix, ahd_interpolate_bands, 41.5}};
  for (auto& row : rows) {
    CDIBHandle picture = ReadMosaic(row.file);
    // These functions are called without CDemosaik, so the test balances the words itself and
    // undoes it before comparing. A light of 2 gives 0.26 first and about 3.85 afterwards, whose
    // product is 1.
    auto balance = [&](bool back) {
      float factors[3];
      for (int i = 0; i < 3; ++i) factors[i] = back ? row.file.light[i] / 0.52 : 0.52 / row.file.light[i];
      for (int y = 0; y < picture->GetHeight(); ++y)
        BalanceRow(WordsAt(picture, 0, y), picture->GetWidth(), factors, false);
    };
    balance(false);
    ASSERT_TRUE(
        row.interpolate({picture->GetHeight(), picture->GetWidth(), WordsAt(picture, 0, 0), row.file.code}));
    balance(true);
    EXPECT_GT(Compare(picture, row.file), row.nearness) << row.name;
  }
}

// The bands meet in the middle, where a strip covers what neither could interpolate.
TEST_F(DemosaikCorpus, RowsThatAreStoredTwiceShowNoSeam) {
  CDIBHandle mosaic = ReadMosaic(kRggb);
  const int width = mosaic->GetWidth(), height = mosaic->GetHeight();
  // Rows 6 and 7 of the doubled image are both row 3 of the mosaic, and m_nDecimationX = 2 tells
  // the filter so.
  CDIBHandle doubled = NewDIB({.width = width, .height = 2 * height, .bits = 64});
  for (int y = 0; y < 2 * height; ++y)
    std::memcpy(doubled->GetRow(y), mosaic->GetRow(y / 2), mosaic->GetStride());
  CDIBHandle picture = Develop(doubled, kRggb, {.m_nDecimationX = 2});
  CDIBHandle whole = Develop(mosaic, kRggb, {});
  ASSERT_TRUE(picture && whole);
  // Gives the mean difference from the undoubled result and checks that both copies of a row
  // agree. Eight columns at each side are left out of the sum but not of the divisor, which
  // cancels out when two ranges are compared. The 24 rows around the middle must stay below 1.3
  // times the difference of the 48 rows above them.
  auto differ = [&](int first, int end) {
    double sum = 0;
    for (int y = first; y < end; ++y) {
      for (int x = 8; x < width - 8; ++x) {
        for (int i = 0; i < 3; ++i) {
          EXPECT_EQ(WordsAt(picture, x, 2 * y)[i], WordsAt(picture, x, 2 * y + 1)[i]);
          sum += std::abs(WordsAt(picture, x, 2 * y)[i] - WordsAt(whole, x, y)[i]);
        }
      }
    }
    return sum / (end - first) / width;
  };
  // Its median is another one, so that some difference is everywhere.
  EXPECT_LT(differ(height / 2 - 12, height / 2 + 12), 1.3 * differ(height / 2 - 60, height / 2 - 12));
}

}  // namespace
