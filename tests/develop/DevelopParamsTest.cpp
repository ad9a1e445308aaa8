#include "develop/settings/DevelopParams.h"

#include <functional>

#include "tests/imaging/ImagingTest.h"

namespace {

using DevelopRecord = ImagingTest;

TEST_F(DevelopRecord, ResetSwitchesOffAndKeepsLocalValues) {
  CDevelopParams params;
  EXPECT_EQ(params.WhiteBalance.Temperature, 4990);
  EXPECT_EQ(params.ToneCurves.Curves[3].NodesX[1], 1);
  EXPECT_EQ(params.BrightnessContrastCurves.Curves[3].NodeCount, 0);

  LocalAdjustmentGroup& group = params.DetailGradients;
  group.SetEntry(1, CDIBFactory::GetInstance()->GetGreyDIB(1, 1), {.Sharpness = 5}, 1, 1);
  group.AddStroke(1, u"stroke");
  group.MaskState = 2;
  params.CloneHeal.Strokes = {u"stroke"};
  params.CloneHeal.LiveStrokeImage = group.Entries[1].Mask;
  params.CloneHeal.LiveStrokeRect = {1, 2, 3, 4};
  params.Exposure.Active = 1;
  params.m_fPixelScale = 2;

  params.Reset(0);
  EXPECT_EQ(group.Entries[1].Sharpness, 5);
  EXPECT_FALSE(group.Entries[1].Mask || group.Entries[1].Enabled || group.Entries[1].Active);
  EXPECT_EQ(group.MaskState, 2);
  EXPECT_EQ(group.ToolKind, kGradientTool);
  EXPECT_EQ(group.MaskKind, kDetailMasks);
  EXPECT_TRUE(params.CloneHeal.LiveStrokeImage);
  EXPECT_EQ(params.CloneHeal.LiveStrokeRect, RECT{});
  EXPECT_EQ(params.m_fPixelScale, 1);
  group.Entries[1].Sharpness = 0;
  EXPECT_EQ(params, CDevelopParams());
}

TEST_F(DevelopRecord, CopiesAreEqualAndShareTheirMasks) {
  CDevelopParams params;
  params.TuningBrushes.SetEntry(0, CDIBFactory::GetInstance()->GetGreyDIB(1, 1), {.Exposure = 1}, 1, 1);
  params.CloneHeal.Strokes = {u"a", u"b"};
  params.RedEye.EyePositions.push_back({5, 6});
  std::unique_ptr<CFilterParams> copy = params.Clone();
  EXPECT_TRUE(params.IsEqual(copy.get()));
  auto& settings = dynamic_cast<CDevelopParams&>(*copy);
  EXPECT_EQ(settings.TuningBrushes.Entries[0].Mask, params.TuningBrushes.Entries[0].Mask);
}

TEST_F(DevelopRecord, DiffersByWhatIsDeveloped) {
  using Change = std::function<void(CDevelopParams&)>;
  const struct {
    const char* name;
    Change before, change;  // the first is done to both
    bool equal;
  } rows[] = {
      {"a trace of exposure", [](auto& p) { p.Exposure.Exposure = 1; },
       [](auto& p) { p.Exposure.Exposure = 1.000009; }, true},
      {"exposure", [](auto& p) { p.Exposure.Exposure = 1; }, [](auto& p) { p.Exposure.Exposure = 1.00002; },
       false},
      {"next to 0", [](auto&) {}, [](auto& p) { p.Exposure.Exposure = 1e-38; }, true},
      {"not quite 0", [](auto&) {}, [](auto& p) { p.Exposure.Exposure = 1e-30; }, false},
      {"temperature as shot", [](auto&) {}, [](auto& p) { p.WhiteBalance.Temperature = 1; }, true},
      {"temperature", [](auto& p) { p.WhiteBalance.AsShot = 0; },
       [](auto& p) { p.WhiteBalance.Temperature = 1; }, false},
      {"node beyond the count", [](auto&) {}, [](auto& p) { p.ToneCurves.Curves[1].NodesX[2] = 1; }, true},
      {"node", [](auto&) {}, [](auto& p) { p.ToneCurves.Curves[1].NodesX[1] = 0.5; }, false},
      {"camera's curve", [](auto&) {}, [](auto& p) { p.BrightnessContrastCurves.UseLegacyCameraCurve = 1; },
       true},
      {"stored response", [](auto&) {}, [](auto& p) { p.Lighting.BrighteningCurve[255] = 2; }, false},
      {"simple lighting beside it", [](auto&) {}, [](auto& p) { p.Lighting.Simple.Shadows = 2; }, true},
      {"simple lighting", [](auto& p) { p.Lighting.StoredCurves = 0; },
       [](auto& p) { p.Lighting.Simple.Shadows = 2; }, false},
      {"HSL curve", [](auto&) {}, [](auto& p) { p.AdvancedHSL.HueCurve[9] = 2; }, true},
      {"HSL mode not set", [](auto&) {}, [](auto& p) { p.AdvancedHSL.Mode = 2; }, true},
      {"HSL mode", [](auto& p) { p.AdvancedHSL.Mode = 1; }, [](auto& p) { p.AdvancedHSL.Mode = 2; }, false},
      {"HSL node", [](auto&) {}, [](auto& p) { p.AdvancedHSL.HueNodesY[1] = 0.6; }, false},
      {"lens, not corrected", [](auto&) {},
       [](auto& p) { p.LensDistortion.AutoLensCorrectionParams.m_strLensModel = u"x"; }, true},
      {"lens", [](auto& p) { p.LensDistortion.bIsAutoCorrectionEnabled = 1; },
       [](auto& p) { p.LensDistortion.AutoLensCorrectionParams.m_strLensModel = u"x"; }, false},
      {"the picture's proportion", [](auto&) {}, [](auto& p) { p.Crop.ProportionNum = 3; }, true},
      {"proportion", [](auto& p) { p.Crop.ProportionConstrainedOriginal = 0; },
       [](auto& p) { p.Crop.ProportionNum = 3; }, false},
      {"eye beside itself",
       [](auto& p) {
         p.RedEye.EyePositions.push_back({5, 6});
       },
       [](auto& p) { p.RedEye.EyePositions[0].x += 0.0005; }, true},
      {"eye's size", [](auto& p) { p.RedEye.EyeSizes = {1}; },
       [](auto& p) { p.RedEye.EyeSizes[0] = 1 + 1e-12; }, false},
      {"version of clones", [](auto&) {}, [](auto& p) { p.CloneHeal.Version = 1; }, true},
      {"pyramid", [](auto&) {}, [](auto& p) { p.NoiseReduction.Pyramid = {5}; }, true},
      {"detail", [](auto&) {}, [](auto& p) { p.DetailBrushes.Active = 1; }, false},
      {"platform", [](auto&) {}, [](auto& p) { p.Platform = 0; }, false},
  };
  for (auto& row : rows) {
    CDevelopParams params;
    row.before(params);
    CDevelopParams other = params;
    row.change(other);
    EXPECT_EQ(params.IsEqual(&other), row.equal) << row.name;
    EXPECT_EQ(other.IsEqual(&params), row.equal) << row.name;
  }
}

}  // namespace
