#include "develop/render/DevelopQueries.h"

#include <functional>

#include "develop/render/DevelopRenderRequest.h"
#include "develop/settings/DevelopParams.h"
#include "tests/imaging/ImagingTest.h"

namespace {

TEST(DevelopQueries, AskWhatASettingChanges) {
  using P = CDevelopParams;
  using Change = std::function<void(P&)>;
  const struct {
    const char* name;
    int (P::*query)() const;
    Change still, active;  // on, but without effect; then with one
  } rows[] = {
      {"crop", &P::IsCropActive, [](P& p) { p.Crop.Active = 1; }, [](P& p) { p.Crop.Right = 0.9; }},
      {"vignette", &P::IsVignetteActive, [](P& p) { p.Vignette.Active = 1; },
       [](P& p) { p.Vignette.Strength = -1; }},
      {"gamma", &P::IsToneCurvesActive, [](P& p) { p.ToneCurves.Active = 1; },
       [](P& p) { p.ToneCurves.Curves[3].Gamma = 1.1; }},
      {"node", &P::IsToneCurvesActive,
       [](P& p) { p.ToneCurves.Active = p.ToneCurves.Curves[0].BlackPoint = 1; },
       [](P& p) { p.ToneCurves.Curves[1].NodesY[1] = 0.9; }},
      {"simple lighting", &P::IsLightingActive,
       [](P& p) {
         p.Lighting.Active = 1;
         p.Lighting.Mode = 0;
         p.Lighting.LightEQ.BrighteningEQPoints[0] = 1;
       },
       [](P& p) { p.Lighting.Simple.Highlights = 1; }},
      {"points beyond their number", &P::IsLightingActive,
       [](P& p) { p.Lighting.Active = p.Lighting.Mode = 1; },
       [](P& p) { p.Lighting.LightEQ.BrighteningEQPoints[9] = 1; }},
      {"advanced lighting", &P::IsLightingActive,
       [](P& p) {
         p.Lighting.Active = 1;
         p.Lighting.Mode = 3;
       },
       [](P& p) { p.Lighting.Mode = 2; }},
      {"colour sliders", &P::IsColorActive, [](P& p) { p.AdvancedHSL.Active = p.Exposure.Active = 1; },
       [](P& p) { p.AdvancedHSL.HueSliders[7] = 1; }},
      {"black and white", &P::IsColorActive, [](P& p) { p.Exposure.Active = 1; },
       [](P& p) { p.Exposure.Treatment = 1; }},
      {"colours of a lens profile", &P::IsChromaticAberrationActive,
       [](P& p) { p.LensDistortion.bActive = p.LensDistortion.AutoLensCorrectionParams.m_bDoTCA = 1; },
       [](P& p) { p.LensDistortion.bIsAutoCorrectionEnabled = 1; }},
      {"clones", &P::IsCloneHealActive, [](P& p) { p.CloneHeal.Active = 1; },
       [](P& p) { p.CloneHeal.Strokes = {u"x"}; }},
  };
  for (auto& row : rows) {
    P params;
    row.still(params);
    EXPECT_FALSE((params.*row.query)()) << row.name;
    row.active(params);
    EXPECT_TRUE((params.*row.query)()) << row.name;
  }
}

TEST(DevelopQueries, StagesGoByTheRequest) {
  CDevelopParams params;
  DevelopRenderRequest request;
  request.rawInfo.rotation = 90;
  EXPECT_FALSE(params.IsGeometryActive(request));
  EXPECT_FALSE(params.IsToneColorActive(request));
  request.rawPath = 1;
  EXPECT_TRUE(params.IsGeometryActive(request));
  EXPECT_FALSE(params.IsReshapingActiveIgnoringRawAngle(request));
  EXPECT_TRUE(params.IsToneColorActive(request));

  params.Sharpening.Amount = 75;
  EXPECT_FALSE(params.IsSharpeningActive(request));
  params.DetailBrushes.Active = 1;
  EXPECT_TRUE(params.IsSharpeningActive(request)) << "the amount, though only brushes are on";
  params.Sharpening.Amount = 0;
  EXPECT_FALSE(params.IsDetailActive(request));
  params.NoiseReduction.Active = request.denoiseSwitch2 = 1;
  EXPECT_TRUE(params.IsDetailActive(request));
}

TEST(DevelopQueries, StagesCompareTheirOwnGroups) {
  const struct {
    const char* name;
    std::function<void(CDevelopParams&)> change;
    std::array<int, 5> equal;  // tone, detail, geometry, the same without aberration, fringes
  } rows[] = {
      {"sharpening", [](auto& p) { p.Sharpening.Amount = 1; }, {1, 0, 1, 1, 1}},
      {"style", [](auto& p) { p.Style.Active = 1; }, {0, 1, 1, 1, 1}},
      {"vignette", [](auto& p) { p.Vignette.Active = 1; }, {1, 1, 0, 0, 1}},
      {"lateral colour", [](auto& p) { p.ChromaticAberration.nRedCyan = 1; }, {1, 1, 0, 1, 1}},
      {"fringes", [](auto& p) { p.ChromaticAberration.nDefringeRadius = 5; }, {1, 1, 0, 1, 0}},
  };
  for (auto& row : rows) {
    CDevelopParams a, b;
    row.change(b);
    EXPECT_EQ((std::array{IsToneEqual(a, b), IsDetailEqual(a, b), IsGeometryEqual(a, b),
                          IsGeometryEqualWithoutCA(a, b), IsDefringeEqual(a, b)}),
              row.equal)
        << row.name;
  }
}

class RenderRequest : public ImagingTest {};

TEST_F(RenderRequest, LetsItsImagesGo) {
  DevelopRenderRequest request;
  request.fullImage = request.previewImage = factory->GetGreyDIB(1, 1);
  request.cloneHealCache = std::make_shared<CCloneHealCacheMgr>();
  request.cloneHealCache->AddStroke(u"x");
  DevelopRenderRequest copy = request;
  copy.ReleaseImages();
  EXPECT_FALSE(copy.fullImage || copy.previewImage);
  EXPECT_TRUE(request.fullImage);
  EXPECT_EQ(request.cloneHealCache->GetStrokeCount(), 0) << "the cache is shared";
}

TEST(RAWRenderParams, NamesEndWhereTheirRoomDoes) {
  CRAWRenderParams params, other;
  params.m_warp.centerH = 0.25;
  std::fill_n(params.GetColorProfileName(), 261, u'x');  // as a careless module leaves it
  EXPECT_FALSE(params.IsEqual(other));
  other = params;
  EXPECT_EQ(std::u16string(other.GetColorProfileName()), std::u16string(260, u'x'));
  EXPECT_EQ(other.m_warp, params.m_warp);
  CRAWRenderParams copy(other);
  EXPECT_TRUE(copy.IsEqual(other));
  copy.m_profile.colorMatrix1 = {.rows = 3, .columns = 3};
  EXPECT_FALSE(copy.IsEqual(other));
}

}  // namespace
