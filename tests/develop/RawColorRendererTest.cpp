#include "develop/render/RawColorRenderer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "tests/imaging/ImagingTest.h"

namespace {

using RawColorRendererTest = ImagingTest;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// A camera that sees what sRGB would show, and whose sensor is twice as sensitive to green.
DevelopRenderRequest MakeRequest(int planes = 3) {
  DevelopRenderRequest request;
  request.rawPath = 1;
  request.rawInfo.colorPlanes = planes, request.rawInfo.whiteLevel = 65535;
  request.asShotMultipliers = {2, 1, 1.5, 0};
  request.rawInfo.renderParams.m_profile.colorMatrix1 = {
      .rows = 3, .columns = 3, .entries = {{{0.65, -0.1, -0.06}, {-0.45, 1.25, 0.22}, {-0.1, 0.2, 0.6}}}};
  return request;
}

// What the raw loop does: through the tables, then the matrix.
std::array<double, 3> Render(const RawColorRenderer& renderer, std::array<int, 3> camera) {
  const RawColorTables& tables = renderer.GetTables();
  dng_vector color = {.count = 3};
  for (int i = 0; i < 3; ++i) color.entries[i] = tables.channels[i][camera[i]];
  return std::to_array<double, 3>({(tables.cameraToWorking * color).entries[0],
                                   (tables.cameraToWorking * color).entries[1],
                                   (tables.cameraToWorking * color).entries[2]});
}

TEST_F(RawColorRendererTest, GreysStayGreyAsShot) {
  const DevelopRenderRequest request = MakeRequest();
  RawColorRenderer renderer;
  EXPECT_FALSE(renderer.IsPrepared());
  renderer.Prepare({}, request, nullptr, nullptr);
  EXPECT_TRUE(renderer.IsPrepared());
  EXPECT_EQ(renderer.GetTables().multipliers, (std::array<double, 4>{2, 1, 1.5, 1}));
  const auto grey = Render(renderer, {10000, 20000, 13333});
  EXPECT_NEAR(grey[0], grey[1], 20);
  EXPECT_NEAR(grey[2], grey[1], 20);
  EXPECT_GT(grey[1], 15000);
  // The matrix for what hasn't been balanced does the same alone.
  const dng_vector raw = renderer.GetTables().asShot * dng_vector{3, {10000 * 2, 20000, 13333 * 1.5}};
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(raw.entries[i], grey[i], 2);
}

TEST_F(RawColorRendererTest, WhiteBalanceFollowsTheLight) {
  const DevelopRenderRequest request = MakeRequest();
  RawColorRenderer renderer;
  auto render = [&](int temperature, int strength) {
    CDevelopParams params;
    params.WhiteBalance = {.Active = 1, .AsShot = 0, .Temperature = temperature, .Strength = strength};
    renderer.Prepare(params, request, nullptr, nullptr);
    return Render(renderer, {10000, 20000, 13333});
  };
  // Told of a colder light, the picture gets warmer.
  const auto cold = render(3000, 100), warm = render(9000, 100), same = render(9000, 0);
  EXPECT_GT(cold[2] / cold[0], 1.2);
  EXPECT_LT(warm[2] / warm[0], cold[2] / cold[0] / 1.5);
  EXPECT_NEAR(same[0] / same[1], 1, 0.01);
  render(2000, 100);
  EXPECT_NEAR(std::ranges::max(renderer.GetTables().multipliers), 3, 1e-3) << "lamps have little blue";
  for (int temperature : {0, -1, 1, INT32_MAX}) {
    render(temperature, 100);
    for (double multiplier : renderer.GetTables().multipliers) {
      EXPECT_GT(multiplier, 0) << temperature;
      EXPECT_LE(multiplier, 3.0001) << temperature;
    }
  }
}

TEST_F(RawColorRendererTest, ChannelsPassWithoutAProfile) {
  struct {
    const char* name;
    int planes;
    bool hasProfile;
  } rows[] = {{"none", 3, false}, {"one plane", 1, true}, {"others planes", 4, true}, {"too many", 5, true}};
  for (auto& r : rows) {
    DevelopRenderRequest request = MakeRequest(r.planes);
    if (!r.hasProfile) request.rawInfo.renderParams.m_profile = {};
    RawColorRenderer renderer;
    renderer.Prepare({}, MakeRequest(), nullptr, nullptr);
    renderer.Prepare({}, request, nullptr, nullptr);
    EXPECT_EQ(Render(renderer, {1000, 2000, 3000}), (std::array<double, 3>{1000, 2000, 3000})) << r.name;
  }
}

TEST_F(RawColorRendererTest, ExposureGoesIntoTheChannels) {
  DevelopRenderRequest request = MakeRequest();
  request.rawInfo.whiteLevel = 4095;
  request.rawInfo.renderParams.SetBaselineExposure(1);
  CDevelopParams params;
  RawColorRenderer renderer;
  auto render = [&](int level) {
    renderer.PrepareCameraColor(params, request);
    return renderer.GetTables().channels[1][level];
  };
  EXPECT_NEAR(render(1000), 1000 * 65535 / 4095 * 2, 5);
  EXPECT_EQ(render(5000), 65535);
  params.Exposure = {.Active = 1, .Exposure = -2};
  EXPECT_NEAR(render(1000), 1000 * 65535 / 4095 / 2, 5);
  EXPECT_EQ(render(5000), render(4095));
  params.Exposure.HighlightRecovery = 1;
  EXPECT_NEAR(render(4095), 65535 * 0.42238 / 2, 2);
  params.BrightnessContrastCurves.UseLegacyCameraCurve = 1;
  params.Exposure = {};
  request.rawInfo.renderParams.SetWhiteLevel(1100), request.rawInfo.blackLevel = 100;
  EXPECT_NEAR(render(500), 32768, 2);  // its own white, and no baseline
  EXPECT_EQ(RawColorRenderer::GetWhiteLevel(params, request), 1000);
  for (int white : {0, -5}) {
    request.rawInfo.whiteLevel = white, params.BrightnessContrastCurves.UseLegacyCameraCurve = 0;
    EXPECT_EQ(render(1000), 0) << white;
  }
}

TEST_F(RawColorRendererTest, HighlightsGetRoom) {
  RawColorRenderer renderer;
  EXPECT_EQ(renderer.CompressHighlight(65535, 0), 65535);
  const double full = renderer.CompressHighlight(65535, 1);
  EXPECT_NEAR(full / 65535, 0.42238, 1e-5);
  for (double recovery : {1.74, 1e300, kInfinity})
    EXPECT_EQ(renderer.CompressHighlight(65535, recovery), full) << recovery;
  EXPECT_EQ(renderer.CompressHighlight(65535, std::nan("")), 65535);
  renderer.BuildHighlightLogTable();
  EXPECT_EQ(renderer.CompressHighlight(65535, 1), full);
}

TEST_F(RawColorRendererTest, CurvesComeFromTheSettingsThenTheCamera) {
  RawColorRenderer renderer;
  DevelopRenderRequest request = MakeRequest();
  CDevelopParams params;
  auto look = [&] {
    renderer.PrepareCurveTables(params, request);
    return renderer.GetTables().curves.GetTable(2)[0];
  };
  EXPECT_EQ(look(), 0);
  request.cameraCurvesPresent = 1;
  request.cameraCurves[3] = {.nodeCount = 2, .x = {0, 1}, .y = {1, 0}};
  EXPECT_EQ(look(), 65535);
  request.cameraCurvesPresent = 0;
  EXPECT_EQ(look(), 0);
  request.cameraCurvesPresent = 1;
  EXPECT_EQ(look(), 65535);
  params.BrightnessContrastCurves = {.Active = 1};
  for (CurveNodes& curve : params.BrightnessContrastCurves.Curves) curve.Gamma = 3;  // isn't asked
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(renderer.GetTables().curves.GetTable(2)[30000], 30000);
}

TEST_F(RawColorRendererTest, LocalAmountsHaveTablesOfTheirOwn) {
  CDevelopParams params;
  params.Exposure = {.Active = 1, .FillLight = 0.5, .Contrast = 50};
  RawColorRenderer renderer;
  renderer.Prepare(params, MakeRequest(), nullptr, nullptr);
  const RawColorTables& tables = renderer.GetTables();
  EXPECT_EQ(tables.fillLight[32768], 45821);
  EXPECT_EQ(tables.contrast[16384], 9598);
  EXPECT_NEAR(tables.contrast[32768], 32768, 2);
  EXPECT_TRUE(tables.localContrast.IsEmpty());

  params.TuningGradients.Active = 1;
  LocalAdjustment& entry = params.TuningGradients.Entries[2];
  entry.Mask = MakePattern({.width = 2, .height = 2, .bits = 8});
  entry.Active = entry.Enabled = 1, entry.Exposure = 1, entry.FillLight = 1, entry.Contrast = 1;
  renderer.Prepare(params, MakeRequest(), nullptr, nullptr);
  EXPECT_EQ(tables.localFillLight[128 * 256 + 128], 45821);
  EXPECT_EQ(tables.localFillLight[100 * 256], 25600);
  EXPECT_EQ(tables.localFillLight[256 * 256 + 77], tables.localFillLight[255 * 256 + 77]);
  EXPECT_EQ(tables.localContrast[64 * 256 + 192], 9598);
  EXPECT_EQ(tables.localContrast[64 * 256 + 128], 16384);
  EXPECT_EQ(tables.localExposures[1][350 * 256 + 100], 25600);
  EXPECT_EQ(tables.localExposures[1][420 * 256 + 100], 51200);
}

TEST_F(RawColorRendererTest, OutputGoesByTheProfile) {
  struct {
    const char16_t* profile;
    int isActive, encoded;  // of half the light
  } rows[] = {{u"AdobeRGB1998.icc", 1, 47824},
              {u"AdobeRGB1998.icc", 0, 48192},
              {u"ProPhoto.icm", 1, 44590},
              {u"prophoto.icm", 1, 48192},
              {u"ColorMatchRGB.icc", 1, 44590}};
  RawColorRenderer renderer;
  for (auto& r : rows) {
    CDevelopParams params;
    params.ColorProfile = {.Active = r.isActive, .ProfileName = r.profile};
    renderer.Prepare(params, MakeRequest(), nullptr, nullptr);
    const RawColorTables& tables = renderer.GetTables();
    EXPECT_EQ(tables.outputEncoding[32768], r.encoded);
    EXPECT_EQ(tables.workingEncoding[32768], 44590);
    const dng_vector white = tables.workingToOutput * dng_vector{3, {1, 1, 1}};
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(white.entries[i], 1, 1e-3);
  }
  CDevelopParams legacy;
  legacy.BrightnessContrastCurves.UseLegacyCameraCurve = 1;
  renderer.Prepare(legacy, MakeRequest(), nullptr, nullptr);
  EXPECT_EQ(renderer.GetTables().workingEncoding[32768], 48192);
  EXPECT_EQ(renderer.GetTables().workingDecoding[32768], 14027);
  EXPECT_NEAR(renderer.GetTables().workingToOutput.entries[0][1], 0, 1e-9);
}

TEST_F(RawColorRendererTest, LightingIsOffWithoutSettings) {
  RawColorRenderer renderer;
  RawColorRenderer::LightCurve brightening, darkening;
  brightening.fill(1), darkening.fill(1);
  darkening[7] = 0.5;
  CDevelopParams params;
  renderer.PrepareLightEQTables(params, brightening, darkening);
  EXPECT_FALSE(renderer.GetTables().isDarkening);
  params.Lighting.Active = 1, params.Lighting.Mode = 2;
  renderer.PrepareLightEQTables(params, brightening, darkening);
  const RawColorTables& tables = renderer.GetTables();
  EXPECT_FALSE(tables.isBrightening);
  EXPECT_TRUE(tables.isDarkening);
  EXPECT_EQ(tables.brighteningGains[7], 4096);
  EXPECT_EQ(tables.darkeningGains[7], 2048);
  EXPECT_EQ(tables.darkeningOffsets[7], 32768);
}

// Whatever was rendered before, the tables are those of a new renderer.
TEST_F(RawColorRendererTest, KeepsNothingThatHasChanged) {
  struct Change {
    const char* name;
    void (*apply)(CDevelopParams& params, DevelopRenderRequest& request);
  } changes[] = {
      {"nothing", [](auto&, auto&) {}},
      {"exposure", [](auto& params, auto&) { params.Exposure = {.Active = 1, .Exposure = 1}; }},
      {"recovery", [](auto& params, auto&) { params.Exposure = {.Active = 1, .HighlightRecovery = 0.5}; }},
      {"more recovery",
       [](auto& params, auto&) { params.Exposure = {.Active = 1, .HighlightRecovery = 0.9}; }},
      {"white balance", [](auto& params, auto&) { params.WhiteBalance = {.Active = 1, .AsShot = 0}; }},
      {"legacy", [](auto& params, auto&) { params.BrightnessContrastCurves.UseLegacyCameraCurve = 1; }},
      {"multipliers",
       [](auto&, auto& request) {
         request.asShotMultipliers = {1, 1, 2, 1};
       }},
      {"camera",
       [](auto&, auto& request) { request.rawInfo.renderParams.m_profile.colorMatrix1.entries[0][0] = 0.9; }},
      {"white level", [](auto&, auto& request) { request.rawInfo.whiteLevel = 10000; }}};
  // There and back again.
  std::vector<const Change*> order;
  for (auto& change : changes) order.push_back(&change);
  order.insert(order.end(), order.rbegin() + 1, order.rend());
  RawColorRenderer used;
  for (const Change* change : order) {
    SCOPED_TRACE(change->name);
    CDevelopParams params;
    DevelopRenderRequest request = MakeRequest();
    change->apply(params, request);
    used.Prepare(params, request, nullptr, nullptr);
    RawColorRenderer fresh;
    fresh.Prepare(params, request, nullptr, nullptr);
    const RawColorTables &a = used.GetTables(), &b = fresh.GetTables();
    EXPECT_EQ(a.asShot, b.asShot);
    EXPECT_EQ(a.cameraToWorking, b.cameraToWorking);
    EXPECT_EQ(a.workingToOutput, b.workingToOutput);
    for (int c = 0; c < 4; ++c)
      EXPECT_TRUE(std::equal(a.channels[c].GetLevels(), a.channels[c].GetLevels() + 65536,
                             b.channels[c].GetLevels()));
    EXPECT_TRUE(b.highlights.IsEmpty() || a.highlights[30000] == b.highlights[30000]);
    EXPECT_EQ(a.workingEncoding[30000], b.workingEncoding[30000]);
  }
}

}  // namespace
