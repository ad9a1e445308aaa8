#include <limits>

#include "develop/settings/RawParams.h"
#include "develop/settings/RawProcessorParams.h"
#include "filters/framework/params/ArtisticParams.h"
#include "filters/framework/params/BlurParams.h"
#include "filters/framework/params/ColorParams.h"
#include "filters/framework/params/DetailParams.h"
#include "filters/framework/params/GeometryParams.h"
#include "filters/framework/params/KernelParams.h"
#include "filters/framework/params/LensParams.h"
#include "filters/framework/params/OverlayParams.h"
#include "filters/framework/params/RetouchParams.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class ParamClasses : public ImagingTest {};

template <class Fields>
class CTwinParams : public TFilterParams<CTwinParams<Fields>, Fields> {};

template <class Params>
void CheckClass(bool everySettingCounts) {
  SCOPED_TRACE(__PRETTY_FUNCTION__);
  Params original, copy = original;
  EXPECT_TRUE(original.IsEqual(&copy));
  std::unique_ptr<CFilterParams> clone = original.Clone();
  EXPECT_TRUE(original.IsEqual(clone.get()) && clone->IsEqual(&original));
  clone->m_pProgressContext = &original;
  EXPECT_EQ(original.IsEqual(clone.get()), !everySettingCounts);
  CTwinParams<typename Params::FieldsRecord> sameFields;
  EXPECT_FALSE(original.IsEqual(&sameFields));
}

template <class... Params>
void CheckClasses(bool everySettingCounts = false) {
  (CheckClass<Params>(everySettingCounts), ...);
}

TEST_F(ParamClasses, CopiesAreEqualAndOtherClassesAreNot) {
  CheckClasses<
      CRadialWavesParams, CRippleParams, CSwirlParams, CBulgeParams, CShearParams, CWavesParams,
      CWaterDropsParams, CShiftParams, CBlindsParams, CMirrorParams, CBathroomWindowParams,
      CPixelExplosionParams, CWaterParams, CShrinkParams, CTurbulenceParams, CJiggleParams, CTransformParams,
      CRadialBlurParams, CZoomBlurParams, CAntialiasAroundCircleParams, CVariableBlurParams,
      CLinearBlurParams, CMaskBlurParams, CDiffuseGlowParams, CSmartBlurParams, CLensBlurParams,
      CTiltShiftParams, CHSLParams, CThresholdParams, CSolarizeParams, CPosterizeParams, CColorizeParams,
      CNegativeParams, CChannelMixerParams, CSaturationParams, CRGBParams, CCurvesParams, CSplitToningParams,
      CWhiteBalanceTintTempParams, CVibranceParams, CVignetteParams, CColorSwapParams, CGradientMapParams,
      CColorCastParams, CWhiteBalanceParams, CAutoColorParams, CCurveVisualizerParams, CColorCubeParams,
      CSkinTuneParams, CDehazeParams, CUnsharpMaskParams, CHybridNoiseRemovalParams,
      CPyramidNoiseRemovalParams, CPyramidNLMDenoiseParams, CLCEParams, CAddNoiseParams, CMedianParams,
      CDespeckleParams, CWaveletParams, CHybridMedianNoiseRemovalForRawProcessorParams, CClarityFilterParams,
      CHybridMedianNoiseRemovalParams, CLCEOldParams, CCropParams, CFreeAngleRotateParams,
      CFreeAngleCropParams, CPerspectiveCorrectionParams, CDistortionCorrectionParams,
      CDNGLensCorrectionParams, CSobelParams, CCrayonDrawingParams, CCrosshatchParams, CEdgeDetectParams,
      CPencilParams, CSeamlessTextureParams, CDauberParams, CCloudParams, COldParams, CExtractTextureParams,
      CWeaveParams, CPixelateParams, CGlowingEdgesParams, CScatteredTilesParams, COilPaintParams,
      CEmbossParams, CStainedGlassParams, CDifferenceFilterParams, CRainParams, COutlineParams,
      CSkeletonizeParams, CContoursParams, CGraniteParams, CSunspotParams, CDropShadowParams,
      CSheetMetalParams, CSpreadParams, CTopographyParams, CLomoParams, CCollageParams, CCartoonParams,
      CDramaticParams, CPaintingParams, CChildhoodParams, CGrungeParams, CPhotoEffectParams, CGloomParams,
      COrtonParams, CDemosaikParams, CDemosaikAndCombineFujiEXRParams, CDevelopTuningPartIIIParams,
      CVignetteCorrectionParams, CChromaticAberrationParams, CRawProcessorParams, CRepairBrushParams,
      COutsideInParams, CRepairParams, CRedEyeParams, CDodgeAndBurnBrushParams, CSaturationBrushParams,
      CBlurBrushParams, CHealAndCloneBrushParams, CInpaintParams, CMagicWandSelectorParams, CBorderParams,
      CWindParams, CFurryEdgesParams, CColoredEdgesParams>();
  CheckClasses<CFlipParams, CResizeParams, CFillFunctionParams, CAirBrushParams, CEraserBrushParams,
               CWatermarkParams, CTextParams>(true);
}

TEST_F(ParamClasses, FieldsOfTheirOwnKindAreComparedByTheirRule) {
  auto equal = [](const auto& a, const auto& b) { return a.IsEqual(&b); };
  {
    CTransformParams a, b;
    b.m_matTransform[1] = -0.0f;
    EXPECT_FALSE(equal(a, b)) << "the matrix goes by its bytes";
  }
  {
    CFreeAngleRotateParams a, b;
    b.m_dAngle = -0.0;
    EXPECT_TRUE(equal(a, b)) << "an angle goes by its value";
  }
  {
    COrtonParams a, b;
    b.m_dParam1 = std::numeric_limits<double>::quiet_NaN();
    EXPECT_TRUE(equal(a, b));
  }
  for (auto [offset, same] : {std::pair{0.0005, true}, {0.002, false}}) {
    CRedEyeParams a, b;
    a.m_vecEyePositions.push_back({3, 4});
    b.m_vecEyePositions.push_back({3, 4 + offset});
    EXPECT_EQ(equal(a, b), same) << offset;
    b.m_vecEyePositions.push_back({3, 4});
    EXPECT_FALSE(equal(a, b)) << "one eye more";
    CTiltShiftParams c, d;
    d.m_ptBand[3].x += offset;
    EXPECT_EQ(equal(c, d), same) << offset;
  }
}

struct CountedProfile : CLensFunModWrapper {
  explicit CountedProfile(int& count) : count(count) { ++count; }
  ~CountedProfile() override { --count; }
  int Initialize(int, int) override { return 1; }
  void MapPositions(float, float, int, int, float*) override {}
  int FitsRequest(const AutoLensCorrectionParams*, int, int) override { return 1; }
  int MapsChannelsApart() override { return 0; }
  void SetMapChannelsApart(int) override {}
  int& count;
};

TEST_F(ParamClasses, ALensProfileBelongsToOneObject) {
  int profiles = 0;
  {
    CDistortionCorrectionParams owner, target;
    owner.m_pLensProfile.reset(new CountedProfile(profiles));
    target.m_pLensProfile.reset(new CountedProfile(profiles));
    std::unique_ptr<CFilterParams> clone = owner.Clone();
    EXPECT_FALSE(dynamic_cast<CDistortionCorrectionParams&>(*clone).m_pLensProfile);
    EXPECT_TRUE(owner.IsEqual(clone.get()));
    target = owner;
    EXPECT_FALSE(target.m_pLensProfile);
    const CDistortionCorrectionParams& itself = owner;
    owner = itself;
    EXPECT_TRUE(owner.m_pLensProfile);
    EXPECT_EQ(profiles, 1);
  }
  EXPECT_EQ(profiles, 0);
}

TEST_F(ParamClasses, ResetsGoAsFarAsEachClassWants) {
  CDIBHandle image = NewDIB({.width = 2, .height = 2});
  CDodgeAndBurnBrushParams brush;
  brush.m_nParam1 = 7, brush.m_dibImage = brush.m_dibOutput = image;
  brush.Reset();
  EXPECT_TRUE(brush.m_nParam1 == 4 && brush.m_dibImage == image && !brush.m_dibOutput);

  CVignetteCorrectionParams vignette;
  vignette.m_nRadius = 7, vignette.m_bAllowThreads = false;
  vignette.Reset();
  EXPECT_TRUE(vignette.m_nRadius == 50 && !vignette.m_bAllowThreads);

  CChannelMixerParams mixer;
  mixer.m_nGreen = 7, mixer.m_bAllowThreads = false;
  mixer.Reset();
  EXPECT_TRUE(mixer.m_nGreen == 59 && mixer.m_bAllowThreads);

  CVibranceParams vibrance;
  vibrance.m_vecTable2.assign(300, 5), vibrance.m_vecTable3.assign(3, 5);
  vibrance.ResetTable2(false), vibrance.ResetTable3(true);
  EXPECT_EQ(vibrance.m_vecTable2, std::vector<int>(256, 5));
  EXPECT_EQ(vibrance.m_vecTable3, std::vector<int>(256));
}

TEST_F(ParamClasses, ACropIsSetUnlessItsSidesAreOne) {
  struct {
    const char* name;
    std::array<DoublePoint, 4> corners;
    bool isSet;
  } rows[] = {{"nothing", {}, false},
              {"the unit square", {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}, false},
              {"half of it", {{{0, 0}, {0.5, 0}, {0.5, 0.5}, {0, 0.5}}}, true},
              {"all corners in one place", {{{1, 1}, {1, 1}, {1, 1}, {1, 1}}}, true}};
  for (auto& r : rows) {
    CFreeAngleCropParams params;
    params.m_ptCorners = {r.corners};
    EXPECT_EQ(params.IsCropSet(), r.isSet) << r.name;
  }
}

TEST_F(ParamClasses, ARawProcessorComparesStepByStep) {
  CRawProcessorParams a, b;
  b.m_Curve.nPointCount = 6, b.m_Curve.dTable1[3] = 1, b.m_dFactor5 = 2;
  EXPECT_TRUE(a.IsEqual(&b)) << "the inside of the curve doesn't count, nor do the last factors";
  EXPECT_FALSE(a.IsEqualPart4(b));
  b.m_vecLut7[65535] = 1;
  EXPECT_FALSE(a.IsEqual(&b));
  EXPECT_TRUE(a.IsEqualPart1(b) && a.IsEqualPart2(b) && a.IsEqualPart3(b));

  b.m_dTriple2[2] = 5;
  EXPECT_FALSE(a.IsEqualPart1(b) || a.IsEqualPart5(b));
  a.m_nParam34 = b.m_nParam34 = 1;
  EXPECT_TRUE(a.IsEqualPart1(b) && a.IsEqualPart5(b)) << "the triples don't count now";
  b.m_szName = u"other";
  EXPECT_TRUE(a.IsEqualPart1(b) && !a.IsEqualPart2(b) && !a.IsEqualPart5(b));
  b.m_UnsharpMask.m_fRadius = 9, b.m_nParam14 = 1;
  EXPECT_FALSE(a.IsEqualPart6(b) || a.IsEqualPart7(b));

  a.m_rcRect = {1, 2, 3, 4}, a.m_dibImage = NewDIB({.width = 2, .height = 2});
  a.AssignSettings(b);
  EXPECT_TRUE(a.m_rcRect.bottom == 4 && a.m_dibImage) << "they stay";
  a.m_rcRect = {}, a.m_dibImage = nullptr;
  EXPECT_TRUE(a.IsEqual(&b) && a.m_Curve.nPointCount == 6 && a.m_dFactor5 == 2);

  EXPECT_FALSE(a.IsEqualPart4(b)) << "without valid tables";
  a.m_Curve.bTablesValid = b.m_Curve.bTablesValid = true;
  a.m_Curve.nPointX[6] = 1;
  EXPECT_TRUE(a.IsEqualPart4(b)) << "beyond the last point";
  a.m_Curve.nPointCount = b.m_Curve.nPointCount = 1000;
  EXPECT_FALSE(a.IsEqualPart4(b));
}

TEST_F(ParamClasses, NumbersAreNearByTheirSizeOrDirectly) {
  struct {
    double a, b, relative, direct;
    bool near;
  } rows[] = {
      {1, 1.000001, 1e-5, 1e-37, true}, {1, 1.0001, 1e-5, 1e-37, false},
      {0, 0, 1e-5, 1e-37, true},        {0, 0, 1e-5, 0, false},
      {-5, 5, 1, 1e-37, false},         {std::numeric_limits<double>::quiet_NaN(), 5, 1e-5, 1e-37, true}};
  for (auto& r : rows)
    EXPECT_EQ(IsNearlyEqual(r.a, r.b, r.relative, r.direct), r.near) << r.a << " and " << r.b;
}

}  // namespace
