// Mosaics made from a photograph, beside the photograph.
#include <cairo.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "develop/detail/Ahd.h"
#include "develop/detail/BayerTileRows.h"
#include "develop/detail/Lmmse.h"
#include "tests/develop/Mosaics.h"

namespace {

const std::string kCorpus = CORPUS;

struct SampleFile {
  const char* name;
  int width, height, bits;
  float black, white;
  uint32_t code;
  bool isTurned;
  int skippedColumns, skippedRows;  // at the left and at the bottom, so that the code fits
  double light[3];
  double matrix[3][3];  // the photograph's linear colours to the sensor's
};

const SampleFile kRggb = {
    "flower-rggb.dng",
    1452,
    968,
    12,
    256,
    4000,
    0x49494949,
    false,
    0,
    0,
    {0.52, 1, 0.64},
    {{0.38480, 0.10923, 0.02601}, {0.14001, 0.72002, 0.13997}, {0.01922, 0.14081, 0.47996}}};
const SampleFile kGbrg = {
    "flower-gbrg.dng",
    967,
    1452,
    16,
    1024,
    16000,
    0x94949494,
    true,
    0,
    0,
    {0.5969, 1, 0.5231},
    {{0.42224, 0.14825, 0.02643}, {0.14949, 0.73642, 0.11409}, {0.01727, 0.13283, 0.37302}}};

const SampleFile kSix = {
    "flower-6x6.dng",
    1452,
    968,
    12,
    200,
    4095,
    kCFA6x6,
    false,
    2,
    1,
    {0.52, 1, 0.64},
    {{0.38480, 0.10923, 0.02601}, {0.14001, 0.72002, 0.13997}, {0.01922, 0.14081, 0.47996}}};

class DemosaikCorpus : public ImagingTest {
 protected:
  void SetUp() override {
    if (!std::filesystem::exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }
};

CDIBHandle ReadMosaic(const SampleFile& file) {
  std::ifstream stream(kCorpus + "/raw/" + file.name, std::ios::binary);
  stream.seekg(8);
  std::vector<unsigned char> row(file.width * file.bits / 8);
  CDIBHandle image = NewDIB(
      {.width = file.width - file.skippedColumns, .height = file.height - file.skippedRows, .bits = 64});
  for (int y = image->GetHeight() - 1; y >= 0; --y) {
    stream.read(reinterpret_cast<char*>(row.data()), row.size());
    std::memset(image->GetRow(y), 0, image->GetStride());
    for (int x = 0; x < image->GetWidth(); ++x) {
      int bit = (x + file.skippedColumns) * file.bits, value = row[bit / 8] << 8 | row[bit / 8 + 1];
      if (file.bits == 12) value = bit % 8 == 0 ? value >> 4 : value & 4095;
      float light = (value - file.black) / (file.white - file.black);
      WordsAt(image, x, y)[cfa_colour_at(file.code, y, x)] =
          std::lround(std::clamp(light, 0.0f, 1.0f) * 65535);
    }
  }
  return stream ? image : CDIBHandle();
}

// How near the picture is to the photograph in the sensor's colours, in dB.
double Compare(const CDIBHandle& picture, const SampleFile& file) {
  cairo_surface_t* truth = cairo_image_surface_create_from_png((kCorpus + "/raw/flower.png").c_str());
  const unsigned char* bits = cairo_image_surface_get_data(truth);
  const int stride = cairo_image_surface_get_stride(truth), width = cairo_image_surface_get_width(truth);
  double linear[256], sum = 0;
  for (int i = 0; i < 256; ++i)
    linear[i] = i <= 10 ? i / 255. / 12.92 : std::pow((i / 255. + 0.055) / 1.055, 2.4);
  int64_t count = 0;
  for (int y = 16; y < picture->GetHeight() - 16; ++y) {
    for (int x = 16; x < picture->GetWidth() - 16; ++x) {
      int column = x + file.skippedColumns, row = picture->GetHeight() - 1 - y;
      if (file.isTurned) std::swap(column, row), column = width - 1 - column;
      const unsigned char* bgr = bits + size_t(row) * stride + 4 * column;
      for (int i = 0; i < 3; ++i) {
        const double* line = file.matrix[i];
        double expected = line[0] * linear[bgr[2]] + line[1] * linear[bgr[1]] + line[2] * linear[bgr[0]];
        double error = WordsAt(picture, x, y)[i] / 65535. - expected;
        sum += error * error, ++count;
      }
    }
  }
  cairo_surface_destroy(truth);
  return -10 * std::log10(sum / count);
}

CDIBHandle Develop(const CDIBHandle& mosaic, const SampleFile& file, DemosaikFields fields) {
  fields.m_nCFAPattern = file.code;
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
                 image.MedianPasses = 1;
                 return lmmse_interpolate(image);
               },
               45},
              {"AHD", kRggb, ahd_interpolate_bands, 44},
              {"AHD, 6 x 6", kSix, ahd_interpolate_bands, 41.5}};
  for (auto& row : rows) {
    CDIBHandle picture = ReadMosaic(row.file);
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
  CDIBHandle doubled = NewDIB({.width = width, .height = 2 * height, .bits = 64});
  for (int y = 0; y < 2 * height; ++y)
    std::memcpy(doubled->GetRow(y), mosaic->GetRow(y / 2), mosaic->GetStride());
  CDIBHandle picture = Develop(doubled, kRggb, {.m_nDecimationX = 2});
  CDIBHandle whole = Develop(mosaic, kRggb, {});
  ASSERT_TRUE(picture && whole);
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
