#include "develop/light/LCELightCurve.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <string>

#include "imaging/processing/FillCopy.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using Curve = CLCELightCurve::Curve;
using Histogram = std::vector<uint32_t>;
constexpr double kNone = std::numeric_limits<double>::quiet_NaN();

struct CountedCurve : CLCELightCurve {
  void OnCurveChanged() override { ++changes; }
  int changes = 0;

  Curve Brightening() const { return Get(&CLCELightCurve::GetBrighteningCurve); }
  Curve Darkening() const { return Get(&CLCELightCurve::GetDarkeningCurve); }
  Curve Get(void (CLCELightCurve::*get)(Curve&) const) const {
    Curve curve;
    (this->*get)(curve);
    return curve;
  }
};

Curve Flat(double gain = 1) {
  Curve curve;
  curve.fill(gain);
  return curve;
}

// Pixels whose surroundings are a little brighter, or darker, than they are themselves.
Histogram MakeHistogram(int lowest, int highest, int away, uint32_t count = 100) {
  Histogram histogram(65536);
  for (int level = lowest; level <= highest; ++level)
    histogram[std::clamp(level + away, 0, 255) * 256 + level] += count;
  return histogram;
}

// A dark picture with some light in it.
struct DarkPicture {
  Histogram bright = MakeHistogram(5, 120, 30), dark = MakeHistogram(5, 120, -20);
  void SetTo(CLCELightCurve& curve) const { curve.SetHistograms(bright.data(), dark.data()); }
};

TEST(LCELightCurve, IsFlatAndWithoutAnswersAtFirst) {
  CountedCurve curve;
  EXPECT_EQ(curve.Brightening(), Flat());
  EXPECT_EQ(curve.Darkening(), Flat());
  EXPECT_EQ(curve.GetBrighteningClipFraction(), -1);
  EXPECT_EQ(curve.GetDarkeningCompression(nullptr, 0.01), 0);
  EXPECT_EQ(curve.GetBrighteningCompressionInverse(0.01), 0);
  EXPECT_EQ(curve.CountBrighteningClipMass(nullptr, 1), 0u);
  EXPECT_EQ(curve.FindPowerDarkeningParameter(100, 0.01, 1), -1);
  double gains[5];
  EXPECT_FALSE(curve.CreateFTGBrighteningCurve(0.5, 0.01, 1));
  EXPECT_FALSE(curve.CreateMOGDarkeningCurve(0.5, 0.01, 1));
  EXPECT_FALSE(curve.FitBrighteningBandGains(0.01, 5, gains));
  EXPECT_FALSE(curve.GetAutomaticAmounts(gains, gains, gains));
  EXPECT_EQ(curve.changes, 0);
  for (int level = 0; level < 256; ++level) ASSERT_EQ(curve.ApplyCurves(level, level, level), level);
  EXPECT_EQ(curve.ApplyCurves(-9, 999, 70), 70);
}

TEST(LCELightCurve, CanBeTunedByAFile) {
  tests::TempFolder folder;
  const std::string path = folder.path + "/tuning.ini";
  auto brighten = [&](const char* text) {
    tests::WriteText(path, std::string("[LCE]\n") + text);
    CLCELightCurve curve(platform::DrivePath(path).c_str());
    const Histogram dark = MakeHistogram(0, 10, 0);
    curve.SetHistograms(dark.data(), dark.data());
    curve.CreateMOGBrighteningCurve(1, 0.01, 1);
    Curve gains;
    curve.GetBrighteningCurve(gains);
    return gains;
  };
  EXPECT_EQ(brighten("")[0], 6);
  EXPECT_EQ(brighten("MaxBrighteningFac=4")[0], 4);
  EXPECT_EQ(brighten("MaxBrighteningFac=0\nMOGNumCurves=0\nMOGBrightenSigma=0\n")[0], 1);
  EXPECT_EQ(brighten("MOGNumCurves=1")[255], 6) << "one bell with its top everywhere";
}

// The mass of a whole curve is looked up; here it is counted pixel by pixel.
TEST(LCELightCurve, PixelsClipByTheLevelsThatTheyPassTheEndBy) {
  CountedCurve curve;
  Histogram histogram(65536);
  for (uint32_t i = 0; i < histogram.size(); ++i) histogram[i] = i * 2654435761u >> 28;
  curve.SetHistograms(histogram.data(), histogram.data());
  Curve gains;
  for (int i = 0; i < 256; ++i) gains[i] = 0.5 + i % 37 * 0.13;
  for (int model : {0, 1}) {
    curve.SetClippingModel(model);
    for (double scale : {0.3, 1.0, 2.5}) {
      uint64_t bright = 0, dark = 0;
      for (int row = 0; row < 256; ++row) {
        const double gain = std::max((gains[row] - 1) * scale + 1, 1.0);
        const double tone =
            255 * std::cbrt(std::log((std::pow(49, std::pow(257.5 / 255, 3)) - 1) / std::pow(gain, 3) + 1) /
                            std::log(50));
        const int first = model ? static_cast<int>(tone + 0.5) : static_cast<int>(std::ceil(257.5 / gain));
        const int last = static_cast<int>(255 - 255.5 / gain);
        for (int level = 0; level < 256; ++level) {
          bright += uint64_t{histogram[row * 256 + level]} * std::max(level - first + 1, 0);
          dark += uint64_t{histogram[row * 256 + level]} * std::max(last - level + 1, 0);
        }
      }
      EXPECT_EQ(curve.CountBrighteningClipMass(&gains, scale), bright) << model << ", " << scale;
      EXPECT_EQ(curve.CountDarkeningClipMass(&gains, scale), dark) << model << ", " << scale;
    }
    EXPECT_EQ(curve.CountBrighteningClipMass(nullptr, 1), 0u) << "a flat curve";
  }
  uint32_t black = 0;
  for (int row = 0; row < 256; ++row) black += histogram[row * 256];
  EXPECT_EQ(curve.CountDarkeningClipMass(nullptr, 1), black);

  Histogram single(65536);
  single[7 * 256 + 250] = 1;
  curve.SetHistograms(single.data(), nullptr);
  curve.SetClippingModel(0);
  const Curve gain = Flat(1.1);
  EXPECT_EQ(curve.CountBrighteningClipMass(&gain, 1), 16u);
}

TEST(LCELightCurve, CompressionLetsTheWantedShareClip) {
  CountedCurve curve;
  DarkPicture().SetTo(curve);
  for (int model : {0, 1}) {
    curve.SetClippingModel(model);
    for (double gain : {1.5, 3.0, 6.0}) {
      curve.SetBrighteningCurve(Flat(gain));
      curve.CompressBrighteningCurve(true, true, 0.02, 1);
      EXPECT_NEAR(curve.GetBrighteningClipFraction(), 0.02, 0.015) << gain;
      curve.SetDarkeningCurve(Flat(gain));
      curve.CompressDarkeningCurve(true, true, 0.02, 1);
      EXPECT_NEAR(curve.GetDarkeningClipFraction(), 0.02, 0.015) << gain;
    }
  }
  curve.SetBrighteningCurve(Flat(1.01));
  curve.CompressBrighteningCurve(false, true, 0.02, 1);
  EXPECT_EQ(curve.Brightening(), Flat(1.01)) << "it mustn't get stronger";

  // So many pixels that their mass takes more than 32 bits.
  const Histogram large = MakeHistogram(250, 250, 0, 72000000);
  curve.SetHistograms(large.data(), nullptr);
  const Curve strong = Flat(3);
  curve.SetClippingModel(0);
  EXPECT_NEAR(curve.GetBrighteningCompression(&strong, 0.001), 0.015, 0.002);
  EXPECT_EQ(curve.CountBrighteningClipMass(&strong, 1), UINT32_MAX);
  const Histogram empty(65536);
  curve.SetHistograms(empty.data(), empty.data());
  EXPECT_EQ(curve.GetBrighteningClipFraction(), 0);
}

TEST(LCELightCurve, KnowsHistogramsThatItHas) {
  CountedCurve curve;
  DarkPicture picture;
  picture.SetTo(curve);
  double first[4], again[4];
  ASSERT_TRUE(curve.FitBrighteningBandGains(0.01, 4, first));
  int changes = curve.changes;
  picture.SetTo(curve);
  EXPECT_EQ(curve.changes, changes);
  ASSERT_TRUE(curve.FitBrighteningBandGains(0.5, 4, again));
  EXPECT_TRUE(std::ranges::equal(first, again)) << "gains are kept by the number of bands";
  // Null keeps the histogram, and the gains are found anew.
  curve.SetHistograms(nullptr, picture.dark.data());
  EXPECT_EQ(curve.changes, changes + 1);
  ASSERT_TRUE(curve.FitBrighteningBandGains(0.5, 4, again));
  EXPECT_FALSE(std::ranges::equal(first, again));
}

TEST(LCELightCurve, AmountsGiveAndTakeLight) {
  CountedCurve curve;
  EXPECT_TRUE(curve.CreateCurvesFromAmounts(0, 0, 0));
  EXPECT_EQ(curve.Brightening(), Flat());
  EXPECT_EQ(curve.Darkening(), Flat());
  curve.CreateCurvesFromAmounts(1, 0, 0);
  EXPECT_EQ(curve.Brightening()[29], 6);
  EXPECT_DOUBLE_EQ(curve.Brightening()[80], 1 + 5 * std::exp(-0.5));
  EXPECT_EQ(curve.Darkening(), Flat());
  curve.CreateCurvesFromAmounts(0, 0, -1);
  EXPECT_EQ(curve.Darkening()[200], 2);
  EXPECT_EQ(curve.Brightening()[200], 1.25);
  EXPECT_EQ(curve.changes, 3);

  DarkPicture().SetTo(curve);
  double low = 9, middle = 9, high = 9;
  EXPECT_TRUE(curve.GetAutomaticAmountsAtLevels(-1, -1, &low, &middle, &high));
  EXPECT_EQ(low, 9);
  EXPECT_TRUE(curve.GetAutomaticAmountsAtLevels(-1, 300, &low, nullptr, &high));
  EXPECT_EQ(low, 0);
  EXPECT_TRUE(curve.GetAutomaticAmounts(&low, &middle, &high));
  EXPECT_GT(low, 0.05) << "a dark picture wants light";
}

// Of every family: as much light as the picture takes, more of it the darker a place is, and less dark.
TEST(LCELightCurve, ShapesAreAsStrongAsThePictureLetsThemBe) {
  struct {
    const char* name;
    bool (CLCELightCurve::*brighten)(double, double, double);
    bool (CLCELightCurve::*darken)(double, double, double);
    double (CLCELightCurve::*find)(int, double, double) const;
  } const rows[] = {
      {"power", &CLCELightCurve::CreatePowerBrighteningCurve, &CLCELightCurve::CreatePowerDarkeningCurve,
       &CLCELightCurve::FindPowerBrighteningParameter},
      {"flat top", &CLCELightCurve::CreateFTGBrighteningCurve, &CLCELightCurve::CreateFTGDarkeningCurve,
       &CLCELightCurve::FindFTGBrighteningParameter},
      {"envelope", &CLCELightCurve::CreateMOGBrighteningCurve, &CLCELightCurve::CreateMOGDarkeningCurve,
       &CLCELightCurve::FindMOGBrighteningParameter},
  };
  CountedCurve curve;
  DarkPicture().SetTo(curve);
  for (auto& r : rows) {
    for (double parameter : {0.0, 0.3, 0.7}) {
      SCOPED_TRACE(r.name + (" " + std::to_string(parameter)));
      EXPECT_TRUE((curve.*r.brighten)(parameter, 0.01, 1));
      EXPECT_TRUE((curve.*r.darken)(parameter, 0.01, 1));
      const Curve brightening = curve.Brightening(), darkening = curve.Darkening();
      EXPECT_TRUE(std::ranges::is_sorted(brightening, std::greater()));
      EXPECT_TRUE(std::ranges::is_sorted(darkening));
      EXPECT_TRUE(brightening[0] > 1.2 && brightening[0] <= 6 && brightening[255] >= 1);
      EXPECT_TRUE(darkening[255] > 1 && darkening[255] <= 3 && darkening[0] >= 1);
      EXPECT_LT(curve.GetBrighteningClipFraction(), 0.02);
    }
    const double found = (curve.*r.find)(40, 0.01, 1);
    EXPECT_TRUE(found >= 0 && found <= 1) << r.name;
    EXPECT_EQ((curve.*r.find)(256, 0.01, 1), 0) << r.name;
    (curve.*r.brighten)(kNone, kNone, kNone);
    for (double gain : curve.Brightening()) ASSERT_TRUE(gain >= 1 && gain <= 6) << r.name;
  }
}

TEST(LCELightCurve, BandsAddUp) {
  CountedCurve curve;
  double up[16] = {1}, down[16] = {}, gains[300] = {};
  curve.CreateCurvesFromBands(5, up, down, 0, 30, 3.5, 1.5);
  EXPECT_EQ(curve.Brightening()[0], 3.5);
  EXPECT_NEAR(curve.Brightening()[255], 1, 1e-9);
  EXPECT_EQ(curve.Darkening(), Flat());
  up[0] = -10, up[4] = 0.5, down[4] = 1;
  curve.CreateCurvesFromBands(5, up, down, 0, 0, 3.5, 1.5);
  EXPECT_NEAR(curve.Brightening()[0], 1, 1e-9) << "no gain is below 1";
  EXPECT_NEAR(curve.Brightening()[255], 2.25, 1e-9);
  EXPECT_EQ(curve.Darkening()[255], 1.5);

  EXPECT_FALSE(curve.SetBrighteningBands(257, gains));
  EXPECT_FALSE(curve.SetBrighteningBands(-1, gains));
  EXPECT_TRUE(curve.SetBrighteningBands(0, gains));
  EXPECT_EQ(curve.Brightening(), Flat());

  DarkPicture().SetTo(curve);
  EXPECT_FALSE(curve.CreateBandBrighteningCurve(1, 0.01, 1, 257, gains));
  EXPECT_FALSE(curve.CreateBandDarkeningCurve(1, 0.01, 1, 0, gains));
  EXPECT_TRUE(curve.CreateBandBrighteningCurve(1, 0.01, 1, 7, gains));
  EXPECT_TRUE(gains[0] > 0 && gains[0] <= 1 && std::is_sorted(gains, gains + 7, std::greater()));
  EXPECT_NEAR(curve.GetBrighteningClipFraction(), 0.01, 0.01);
  EXPECT_GT(curve.GetAutomaticBrighteningCompression(), 0.01);
  EXPECT_EQ(curve.GetBandBrighteningGainAtLevel(7, 256), 0);

  // Finding the amounts leaves the curves, also where there is nothing to divide by.
  const Curve before = curve.Brightening();
  curve.CreateCurvesFromBands(16, up, down, -1, 0, 3.5, 1);
  EXPECT_EQ(curve.Brightening(), before);
  for (int i = 0; i < 16; ++i) EXPECT_TRUE(up[i] >= 0 && up[i] <= 1 && down[i] == 0) << i;
}

TEST(LCELightCurve, EditsStartFromTheSavedCurves) {
  CountedCurve curve;
  curve.SetBrighteningCurve(Flat(2));
  for (int i = 0; i < 2; ++i) curve.AdjustCurvesAtLevels(128, 4000, 128, 0, 20);
  EXPECT_EQ(curve.Brightening()[128], 4);
  EXPECT_EQ(curve.Darkening(), Flat());

  curve.SetBrighteningCurve(Flat(2));
  curve.SaveCurves();
  for (int i = 0; i < 2; ++i) curve.AdjustCurvesAtLevels(128, 4000, 128, 0, 20);
  EXPECT_EQ(curve.Brightening()[128], 3);
  curve.ScaleCurves(true, false, 0.5);
  EXPECT_EQ(curve.Brightening(), Flat(1.5));
  const int changes = curve.changes;
  curve.ScaleCurves(true, true, 1);
  curve.AdjustCurvesAtLevels(256, 4000, 0, 0, 20);
  EXPECT_FALSE(curve.ModifyBrighteningCurve(-1, 0.01));
  EXPECT_EQ(curve.changes, changes);

  EXPECT_TRUE(curve.ModifyBrighteningCurve(50, 0.01));
  EXPECT_EQ(curve.Brightening(), Flat()) << "nothing is known of the picture";
  curve.DiscardSavedCurves();
  curve.ResetBrighteningCurve();
  DarkPicture().SetTo(curve);
  EXPECT_TRUE(curve.ModifyBrighteningCurve(50, 0.01));
  EXPECT_NEAR(curve.GetBrighteningClipFraction(), 0.01, 0.01);

  // What is found for several levels together lets them clip as much together.
  const int levels[] = {20, 60}, high[] = {150, 220};
  double up[2], down[2];
  curve.ResetBrighteningCurve();
  curve.GetAutomaticLevelAdjustments(2, levels, up, high, down, 30, 0.01, 0.01);
  curve.AddFittedLevelAdjustments(2, levels, up, high, down, 30, 0.01, 0.01);
  EXPECT_NEAR(curve.GetBrighteningClipFraction(), 0.01, 0.01);
}

class LightMeasures : public ImagingTest {};

TEST_F(LightMeasures, PicturesTellHowDarkTheyAre) {
  for (DIBPixelFormat format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}) {
    // The middle one of nine zones is white, the rest black.
    CDIBHandle image = NewDIB(MakeShape(format, {30, 24}));
    FillDIB(image, 0, 0);
    const int bytes = image->GetBytesPerPixel();
    for (int y = 8; y < 16; ++y) std::memset(image->GetRow(y) + 10 * bytes, 255, 10 * bytes);
    CLCELightCurve::ZoneLuminance zones;
    EXPECT_EQ(CLCELightCurve::MeasureZoneLuminance8(image, zones), bytes != 8 && format != kFormatGrey16);
    EXPECT_EQ(CLCELightCurve::MeasureZoneLuminance16(image, zones), bytes == 8 || format == kFormatGrey16);
    EXPECT_NEAR(zones.average, 1 / 9.0, 0.001) << format;
    EXPECT_NEAR(zones.centre, 1, 0.005) << format;
    EXPECT_NEAR(CLCELightCurve::GetImageBrighteningEstimate(image), 0.125, 0.002) << format;
    // Zones without pixels don't count.
    CDIBHandle small = NewDIB(MakeShape(format, {1, 1}));
    std::memset(small->GetRow(0), 255, bytes);
    EXPECT_NEAR(CLCELightCurve::GetImageBrighteningEstimate(small), 0, 0.001) << format;
  }
  CDIBHandle tiny = NewDIB(MakeShape(kFormatGrey1, {50, 50}));
  EXPECT_EQ(CLCELightCurve::GetImageBrighteningEstimate(tiny), 0);

  CDIBHandle a = NewDIB(MakeShape(kFormatGrey8, {20, 30})), b = NewDIB(MakeShape(kFormatGrey8, {20, 30}));
  for (int y = 0; y < 30; ++y) std::memset(a->GetRow(y), 100, 20), std::memset(b->GetRow(y), 104, 20);
  double dark = 0, bright = 0;
  EXPECT_TRUE(CLCELightCurve::GetCentreWeightedLevels(a, b, &dark, &bright));
  EXPECT_NEAR(bright, 102 / 255.0, 1e-9);
  EXPECT_NEAR(dark, 153 / 255.0, 1e-9);
  EXPECT_TRUE(CLCELightCurve::GetCentreWeightedLevels(a, tiny, nullptr, nullptr));
  EXPECT_FALSE(CLCELightCurve::GetCentreWeightedLevels(a, tiny, &dark, &bright));
  CDIBHandle narrow = NewDIB(MakeShape(kFormatGrey8, {1, 30}));
  EXPECT_FALSE(CLCELightCurve::GetCentreWeightedLevels(narrow, narrow, &dark, &bright));
}

}  // namespace
