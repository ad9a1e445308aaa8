// Tones and colours of raw pictures and of others, as the processor's stage applies them.
#include <cairo.h>

#include <cmath>
#include <filesystem>

#include "develop/render/DevelopProcessor.h"
#include "tests/develop/SampleMosaics.h"

namespace {

constexpr SIZE kSize = {97, 71};

// Of a camera whose colours are known.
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

// Every step of the stage, one by one and together.
struct Settings {
  const char* name;
  void (*set)(CDevelopParams&);
};

// A soft field in the upper left.
CDIBHandle MakeMask() {
  CDIBHandle mask = NewDIB({.width = 50, .height = 37, .bits = 8});
  for (int y = 0; y < 37; ++y)
    for (int x = 0; x < 50; ++x)
      mask->GetRow(36 - y)[x] = static_cast<uint8_t>(x > 4 && x < 30 && y > 3 && y < 20 ? 40 + 8 * x : 0);
  return mask;
}

void Brush(CDevelopParams& params, const LocalAdjustmentValues& values) {
  params.TuningBrushes.Active = 1;
  params.TuningBrushes.SetEntry(0, MakeMask(), values, 1, 1);
}

const Settings kSettings[] = {
    {"exposure", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Exposure = 0.7}; }},
    {"less exposure", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Exposure = -0.7}; }},
    {"highlights",
     [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Exposure = -0.2, .HighlightRecovery = 0.8}; }},
    {"fill light", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .FillLight = 0.5}; }},
    {"contrast", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Contrast = 30}; }},
    {"white balance",
     [](CDevelopParams& p) { p.WhiteBalance = {.Active = 1, .AsShot = 0, .Temperature = 7000}; }},
    {"black and white", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Treatment = 1}; }},
    {"vibrance", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .Vibrance = 60}; }},
    {"hues",
     [](CDevelopParams& p) {
       p.Exposure = {.Active = 1, .Saturation = -30};
       p.AdvancedHSL.Active = 1, p.AdvancedHSL.Mode = 0;
       p.AdvancedHSL.HueCurve.fill(40), p.AdvancedHSL.BrightnessCurve.fill(20);
     }},
    {"style", [](CDevelopParams& p) { p.Style = {.Active = 1, .CrossProcessStrength = 0.6}; }},
    {"split tone",
     [](CDevelopParams& p) {
       p.SplitTone = {
           .ShadowsHue = 220, .ShadowsSaturation = 60, .HighlightsHue = 40, .HighlightsSaturation = 50};
       p.SplitTone.Active = 1;
     }},
    {"tone curve", [](CDevelopParams& p) { p.ToneCurves.Active = 1, p.ToneCurves.Curves[0].Gamma = 1.4; }},
    {"light",
     [](CDevelopParams& p) {
       p.Lighting = {.Active = 1, .Mode = 0, .StoredCurves = 0, .Simple = {0.5, 0.2, -0.3}};
     }},
    {"clarity", [](CDevelopParams& p) { p.Exposure = {.Active = 1, .ClarityStrength = 0.5}; }},
    {"a brush",
     [](CDevelopParams& p) {
       Brush(p, {.Exposure = 1.2, .FillLight = 0.3, .Contrast = 20, .Saturation = 40});
     }},
};

// Shades of all colours.
CDIBHandle MakePicture(DIBPixelFormat format) {
  CDIBHandle image = NewDIB(MakeShape(format, kSize));
  const int channels = image->GetChannelCount(), bytes = image->GetBytesPerPixel() / channels;
  for (int y = 0; y < kSize.cy; ++y) {
    for (int x = 0; x < kSize.cx; ++x) {
      const int light = 20 + 2 * x,
                levels[] = {light, std::max(light - 2 * y, 5), std::min(light + y, 250), 77};
      for (int i = 0; i < channels; ++i)
        for (int k = 0; k < bytes; ++k)
          image->GetRow(y)[(x * channels + i) * bytes + k] = static_cast<uint8_t>(levels[i]);
    }
  }
  return image;
}

CDIBHandle Crop(const CDIBHandle& image, const RECT& rect) {
  DIBShape shape = image->GetShape();
  shape.width = rect.right - rect.left, shape.height = rect.bottom - rect.top;
  CDIBHandle part = NewDIB(shape);
  const int bytes = image->GetBytesPerPixel();
  for (int y = 0; y < shape.height; ++y)
    std::memcpy(part->GetRow(y), image->GetRow(image->GetHeight() - rect.bottom + y) + rect.left * bytes,
                static_cast<size_t>(shape.width) * bytes);
  return part;
}

// What the stage makes of it, raw or not, with the surroundings' levels that lighting needs.
class ToneStageTest : public ImagingTest {
 protected:
  CDIBHandle Develop(const CDIBHandle& source, const CDevelopParams& params, const ToneStep& step = {}) {
    if (params.IsLightingActive() &&
        !processor->PrepareLocalContrastImages(whole ? whole : source, params, nullptr))
      return {};
    return processor->ApplyToneAndColor(source, params, step);
  }
  void SetRequest(bool isRaw) {
    DevelopRenderRequest request;
    if (isRaw) request = MakeRequest(kRggb);
    request.histogramsWanted = 1;
    processor = std::make_unique<CDevelopProcessor>();
    processor->SetRenderRequest(request);
  }

  std::unique_ptr<CDevelopProcessor> processor;
  CDIBHandle whole;  // of which the source is a part
};

class ToneStageCorpus : public ImagingTest {
 protected:
  void SetUp() override {
    if (!std::filesystem::exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }
};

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

struct Kind {
  DIBPixelFormat format;
  bool isRaw;
};
constexpr Kind kKinds[] = {{kFormatGrey8}, {kFormatGrey16}, {kFormat24}, {kFormat64}, {kFormat64, true}};

TEST_F(ToneStageTest, WithoutSettingsAPictureStaysAsItIs) {
  SetRequest(false);
  for (DIBPixelFormat format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat64}) {
    const CDIBHandle source = MakePicture(format);
    EXPECT_TRUE(SamePixels(Develop(source, {}), source)) << format;
  }
}

// Whether levels are counted on the way, or only a part is wanted, or the source is no more than that.
TEST_F(ToneStageTest, EveryRoadLeadsToTheSamePicture) {
  const RECT part = {13, 7, 60, 52};
  for (const Kind& kind : kKinds) {
    SetRequest(kind.isRaw);
    const CDIBHandle source = MakePicture(kind.format);
    whole = source;
    for (const Settings& row : kSettings) {
      const std::string name =
          std::string(row.name) + ", " + std::to_string(kind.format) + (kind.isRaw ? ", raw" : "");
      CDevelopParams params;
      row.set(params);
      const CDIBHandle picture = Develop(source, params);
      ASSERT_TRUE(picture) << name;
      EXPECT_TRUE(source->IsGrey() || !SamePixels(picture, source)) << name;
      EXPECT_TRUE(SamePixels(picture, Develop(source, params, {.wantsHistograms = true}))) << name;
      if (params.IsClarityActive()) continue;  // it looks beyond the part
      const CDIBHandle expected = Crop(picture, part);
      EXPECT_TRUE(SamePixels(Develop(source, params, {.region = part}), expected)) << name;
      EXPECT_TRUE(SamePixels(Develop(source, params, {.region = part, .wantsHistograms = true}), expected))
          << name;
      EXPECT_TRUE(
          SamePixels(Develop(Crop(source, part), params, {.region = part, .fullSize = kSize}), expected))
          << name;
    }
  }
}

}  // namespace
