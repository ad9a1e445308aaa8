// Tones and colours of raw pictures and of others, as the processor's stage applies them.
#include <cairo.h>

#include <cmath>
#include <filesystem>

#include "develop/render/DevelopProcessor.h"
#include "tests/develop/SampleMosaics.h"

namespace {

using ToneStageTest = ImagingTest;

class ToneStageCorpus : public ImagingTest {
 protected:
  void SetUp() override {
    if (!std::filesystem::exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }
};

DevelopRenderRequest MakeRequest(const SampleFile& file) {
  DevelopRenderRequest request;
  request.rawPath = 1;
  request.rawInfo.whiteLevel = 65535;
  for (int i = 0; i < 3; ++i) request.asShotMultipliers[i] = 1 / file.light[i];
  dng_camera_profile& profile = request.rawInfo.renderParams.m_profile;
  profile.colorMatrix1 = {
      .rows = 3,
      .columns = 3,
      .entries = {{{1.1425, -0.3919, -0.1598}, {-0.2364, 1.1070, 0.1081}, {-0.0475, 0.1367, 0.5037}}}};
  profile.calibrationIlluminant1 = 21;
  return request;
}

// In dB.
double CompareToPhotograph(const CDIBHandle& picture, const SampleFile& file) {
  cairo_surface_t* truth = cairo_image_surface_create_from_png((kCorpus + "/raw/flower.png").c_str());
  const unsigned char* bits = cairo_image_surface_get_data(truth);
  const int stride = cairo_image_surface_get_stride(truth), width = cairo_image_surface_get_width(truth);
  double sum = 0;
  int64_t count = 0;
  for (int y = 16; y < picture->GetHeight() - 16; ++y) {
    for (int x = 16; x < picture->GetWidth() - 16; ++x) {
      int column = x + file.skippedColumns, row = picture->GetHeight() - 1 - y;
      if (file.isTurned) std::swap(column, row), column = width - 1 - column;
      const unsigned char* bgr = bits + size_t(row) * stride + 4 * column;
      for (int i = 0; i < 3; ++i) {
        const double error = WordsAt(picture, x, y)[i] / 65535. - bgr[2 - i] / 255.;
        sum += error * error, ++count;
      }
    }
  }
  cairo_surface_destroy(truth);
  return -10 * std::log10(sum / count);
}

TEST_F(ToneStageCorpus, ADemosaicedPhotographGetsItsColours) {
  for (const SampleFile* file : {&kRggb, &kGbrg, &kSix}) {
    DemosaikFields fields = {.m_nCFAPattern = static_cast<int>(file->code)};
    for (int i = 0; i < 3; ++i) fields.m_dFactors[i] = 1 / file->light[i];
    const CDIBHandle mosaic = ReadMosaic(*file);
    CDemosaikParams demosaic = MakeDemosaikParams(mosaic, fields);
    const CDIBHandle camera = CDemosaik().Run(mosaic, &demosaic);

    auto processor = std::make_unique<CDevelopProcessor>();
    processor->SetRenderRequest(MakeRequest(*file));
    const CDIBHandle once = processor->ApplyRawToneAndColor(camera, {}, {});
    ASSERT_TRUE(once);
    EXPECT_GT(CompareToPhotograph(once, *file), file == &kSix ? 36 : 38) << file->name;
    CDIBHandle twice = processor->ApplyRawToneAndColor(camera, {}, {.finishes = false});
    twice = processor->ApplyRawToneAndColor(twice, {}, {.rendersCamera = false, .inPlace = true});
    EXPECT_TRUE(SamePixels(once, twice)) << file->name;
  }
}

}  // namespace
