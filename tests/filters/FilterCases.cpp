/*
 * Sets up the table of filters that the tests go through. Of makes a case from a filter class: its
 * name, a maker for a number of threads, settings for a given picture and settings from AnyValues.
 * WithImages adds a step that puts fitting images into settings made without a picture. The
 * wrappers AtLeast, OtherInStrips and WithoutCallback take a case by value, change one expectation
 * and return it, so they can go around one another. Settings are made when a case is asked for
 * them, not when the table is built.
 */
#include "tests/filters/FilterCases.h"

#include <numeric>
#include <typeinfo>

#include "develop/color/WhiteBalanceTintTemp.h"
#include "develop/corrections/DNGLensCorrection.h"
#include "develop/corrections/DevelopRedEye.h"
#include "develop/corrections/VariableBlur.h"
#include "develop/corrections/VignetteCorrection.h"
#include "develop/detail/Demosaik.h"
#include "develop/detail/PyramidNLMDenoise.h"
#include "develop/light/DevelopTuningPartIII.h"
#include "develop/light/LocalContrastEnhancement.h"
#include "develop/retouch/OutsideIn.h"
#include "develop/retouch/RepairBrush.h"
#include "develop/retouch/RepairFilters.h"
#include "develop/settings/DevelopParams.h"
#include "filters/artistic/AddNoise.h"
#include "filters/artistic/AntialiasAroundCircle.h"
#include "filters/artistic/Clouds.h"
#include "filters/artistic/Dauber.h"
#include "filters/artistic/OilPaint.h"
#include "filters/artistic/Old.h"
#include "filters/artistic/Pixelate.h"
#include "filters/artistic/ScatteredTiles.h"
#include "filters/artistic/Weave.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/blur/HybridNoiseRemoval.h"
#include "filters/blur/Median.h"
#include "filters/blur/PathBlurs.h"
#include "filters/blur/PyramidNoiseRemoval.h"
#include "filters/edges/Convolve.h"
#include "filters/edges/CrayonDrawing.h"
#include "filters/edges/Crosshatch.h"
#include "filters/edges/Emboss.h"
#include "filters/edges/GlowingEdges.h"
#include "filters/edges/Sobel.h"
#include "filters/edges/UnsharpMask.h"
#include "filters/framework/FilterOf.h"
#include "filters/geometry/Crop.h"
#include "filters/geometry/DistortionCorrection.h"
#include "filters/geometry/FreeAngleRotate.h"
#include "filters/geometry/PerspectiveCorrection.h"
#include "filters/geometry/Resample.h"
#include "filters/geometry/Warps.h"
#include "filters/tone/ColorMixing.h"
#include "filters/tone/Gamma.h"
#include "filters/tone/HSL.h"
#include "filters/tone/Negative.h"
#include "filters/tone/PointFilters.h"
#include "filters/tone/SplitTone.h"
#include "filters/tone/TableFilters.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "tests/fuzz/AnyValues.h"

namespace {

// Lets a test fix the number of threads by overriding GetThreadCount. The rest of the filter stays
// as it is, so results from different thread counts can be compared.
template <class Filter>
struct OnThreads : Filter {
  explicit OnThreads(int threads) : threads(threads) {}
  int GetThreadCount() const override { return threads; }
  int threads;
};

template <class Filter>
using FieldsOf = typename Filter::ParamsClass::FieldsRecord;

// Of<CSoften>({.m_nAmount = 30}): a filter with settings that show its work.
// Of<CCrop>([](const CDIB& source) { return CropFields{...}; }): with settings that go by the picture.
template <class Filter>
FilterCase Of(std::function<FieldsOf<Filter>(const CDIB&)> fieldsFor) {
  // GCC and Clang put the length before the name of a class that is in no namespace: 4CHSL becomes
  // CHSL once the digits are skipped. The name is taken from Filter and not from OnThreads, which
  // would show up in it as a template.
  const char* name = typeid(Filter).name();
  while (std::isdigit(*name)) ++name;
  return {.name = name,
          .make = [](int threads) { return std::make_unique<OnThreads<Filter>>(threads); },
          .params =
              [=](const CDIB& source) {
                auto params = std::make_unique<typename Filter::ParamsClass>();
                // Assigns the record within the parameter object and nothing else, so rows,
                // progress and preset output keep their defaults. A filter that needs one of them
                // set has to wrap this function, as Demosaic does.
                static_cast<FieldsOf<Filter>&>(*params) = fieldsFor(source);
                return params;
              },
          .anyParams =
              [](AnyValues& values) {
                auto params = std::make_unique<typename Filter::ParamsClass>();
                // No picture is known here, so images and sizes among these values needn't fit the
                // one that the filter gets later. That is what fitImages is for.
                static_cast<FieldsOf<Filter>&>(*params) = values.Make<FieldsOf<Filter>>();
                return params;
              }};
}
template <class Filter>
FilterCase Of(const FieldsOf<Filter>& fields = {}) {
  // The fields are copied into the function, as the case outlives the argument. Each call hands
  // out a fresh copy, whatever the picture.
  return Of<Filter>([fields](const CDIB&) { return fields; });
}

// The same for filters that need images besides the picture: these fields hold them.
//   WithImages<CVariableBlur, &VariableBlurFields::m_dibBlurMap>(FadingBlur)
template <class Filter, auto... kImages>
FilterCase WithImages(std::function<FieldsOf<Filter>(const CDIB&)> fieldsFor) {
  FilterCase filter = Of<Filter>(fieldsFor);
  // Makes the proper fields for this picture and copies the listed members alone. For CRepairBrush
  // the source image and the target rectangle are replaced, while the feather and the stroke stay
  // as they were drawn.
  filter.fitImages = [=](CFilterParams& params, const CDIB& source) {
    const FieldsOf<Filter> fields = fieldsFor(source);
    auto& own = static_cast<typename Filter::ParamsClass&>(params);
    ((own.*kImages = fields.*kImages), ...);
  };
  return filter;
}

// White at the left, black at the right.
CDIBHandle MakeFadingGreys(SIZE size) {
  CDIBHandle greys = NewDIB(MakeShape(kFormatGrey8, size));
  // Without an image the loop is skipped and null goes back to the caller. A width of 4 gives 255,
  // 192, 128 and 64: x stays below the width, so the last column comes close to 0 without reaching
  // it.
  for (int y = 0; greys && y < greys->GetHeight(); ++y)
    for (int x = 0; x < size.cx; ++x) greys->GetRow(y)[x] = static_cast<BYTE>(255 - 255 * x / size.cx);
  return greys;
}

VariableBlurFields FadingBlur(const CDIB& source) {
  return {.m_fMaxRadius = 20, .m_dibBlurMap = MakeFadingGreys(source.GetSize())};
}
// By the brushes of a development.
VariableBlurFields BrushedBlur(const CDIB& source) {
  // The fields carry a pointer to these parameters, which must still be there after the return,
  // hence static. All settings made here share the one object and each call writes to it again, so
  // it doesn't suit calls from several threads at once.
  static CDevelopParams develop;
  develop.DetailBrushes.Active = 1;
  // The brush map is 40 by 30 whatever the picture, and m_sizeFull below tells the size it stands
  // for.
  develop.DetailBrushes.SetEntry(0, MakeFadingGreys({40, 30}), {.Sharpness = -50}, 1, 1);
  return {.m_pDevelopParams = &develop, .m_sizeFull = source.GetSize()};
}

// In the format that healing takes the source to.
CDIBHandle MakeTexture(const CDIB& source) {
  // A 32-bit picture with alpha gets textures of 64 bits, though its channels have 8.
  return ConvertDIBToFormat(MakeFadingGreys(source.GetSize()),
                            source.Is16BitPerChannel() || source.HasAlpha() ? kFormat64 : kFormat24);
}
RepairFields Textured(const CDIB& source) {
  return {.m_dibTexture = MakeTexture(source), .m_dibSmooth = MakeTexture(source)};
}

// Across the picture.
std::vector<POINT> MakeStroke(const CDIB& source) {
  std::vector<POINT> points;
  // One point per column at half the height, so the stroke has no gaps: 21 by 15 gives (0, 7) to
  // (20, 7).
  for (int x = 0; x < source.GetWidth(); ++x) points.push_back({x, source.GetHeight() / 2});
  return points;
}
OutsideInFields FilledStroke(const CDIB& source) {
  // At 300 by 200 the target is {75, 66, 300, 200}. The stroke runs at y = 100 from x = 0, so its
  // first quarter lies outside the target.
  return {
      .m_nFeather = source.GetHeight() / 4,
      .m_rcTarget = {source.GetWidth() / 4, source.GetHeight() / 3, source.GetWidth(), source.GetHeight()},
      .m_vecStroke = MakeStroke(source)};
}
RepairBrushFields HealedStroke(const CDIB& source) {
  return {.m_nFeather = source.GetHeight() / 4,
          .m_dibSource = MakeFadingGreys(source.GetSize()),
          .m_rcTarget = source.GetRect(),
          .m_vecStroke = MakeStroke(source)};
}

CropFields WithoutRims(const CDIB& source) {
  // Cuts at the left and the top, so that a wrong offset shows: 300 by 200 becomes 225 by 134.
  return {.m_rcCrop = {source.GetWidth() / 4, source.GetHeight() / 3, source.GetWidth(), source.GetHeight()}};
}

ResampleFields Smaller(const CDIB& source) {
  // Adding 1 keeps the sides from becoming 0: 1 by 1 stays 1 by 1, and 300 by 200 becomes 151 by
  // 67.
  return {.width = source.GetWidth() / 2 + 1, .height = source.GetHeight() / 3 + 1};
}

FilterCase AtLeast(int smallest, FilterCase filter) {
  filter.smallest = smallest;
  return filter;
}

GammaFields Brighter(const CDIB& source) {
  const RGBQUAD* colors = source.GetPalette();
  // With a count of 0 the range is empty even if the pointer is null, and the vector stays empty.
  return {.m_dGamma = 2.2, .m_vecPalette = {colors, colors + source.GetNumColors()}};
}

PerspectiveCorrectionFields Upright(const CDIB& source) {
  LONG width = source.GetWidth(), height = source.GetHeight();
  // The corners go round from the upper left. For 300 by 200 they are (60, 0), (300, 33), (300,
  // 200) and (0, 200).
  return {.m_vecCorners = {{width / 5, 0}, {width, height / 6}, {width, height}, {0, height}},
          .m_rcReference = source.GetRect()};
}

// Negatives.
CurvesFields Falling(const CDIB& source) {
  // The curves need an entry for each level of a channel, so their length goes by the depth.
  // Reversed, the first one takes 0 to 255 and 255 to 0, or 0 to 65535 in deep pictures; the other
  // three change nothing.
  std::vector<int> same(source.Is16BitPerChannel() ? 65536 : 256);
  std::iota(same.begin(), same.end(), 0);
  return {{same.rbegin(), same.rend()}, same, same, same};
}

FilterCase OtherInStrips(FilterCase filter) {
  filter.isSameInStrips = false;
  return filter;
}

FilterCase WithoutCallback(FilterCase filter) {
  filter.canStop = false;
  return filter;
}

// Its levels end at 65280 of 65535.
FilterCase Vignette() {
  FilterCase filter = Of<CVignetteCorrection>({.m_nRadius = 80, .m_nStrength = 70});
  // An opaque fourth word of 65535 can't come through either, with levels that end at 65280.
  filter.keepsOpaque = false;
  return filter;
}

// Fringes and all.
dng_warp_params_rectilinear MakeWarp() {
  dng_warp_params_rectilinear warp = {.planeCount = 3};
  // The planes differ in their first term alone. At radius 1 the factors are 1.03, 1.04 and 1.05,
  // so the colours move apart towards the corners.
  warp.planes[0].radial = {0.95, 0.08, 0, 0};
  warp.planes[1].radial = {0.96, 0.08, 0, 0};
  warp.planes[2].radial = {0.97, 0.08, 0, 0};
  return warp;
}

// Fourth words stay as they are, so that they can be compared.
FilterCase Demosaic() {
  FilterCase filter = Of<CDemosaik>({.m_nCFAPattern = 0x49494949, .m_nParam8 = 0});
  // The former function is copied into the new one before the assignment replaces it. Calling
  // filter.params from inside would not reach it any more.
  filter.params = [params = filter.params](const CDIB& source) {
    auto own = params(source);
    // The end row belongs to the parameter object and not to the record, so Of leaves it at its
    // default.
    own->m_nEndRow = source.GetHeight();
    return own;
  };
  // A test that wants to compare with the source afterwards has to keep a copy of it.
  filter.worksInPlace = true;
  return filter;
}

// Its curves have an entry for each level, or it refuses.
FilterCase LocalContrast() {
  LCEFields fields = {.m_nMinMax1 = 12, .m_nMinMax2 = 3};
  // Falls evenly from 3 at level 0 over 2 at level 128 to about 1.01 at level 255.
  for (int i = 0; i < 256; ++i) fields.m_vecCurve1.push_back(3 - i / 128.0);
  fields.m_vecCurve2.assign(256, 1.1);
  FilterCase filter = Of<CLocalContrastEnhancement>(fields);
  filter.anyParams = [anyParams = filter.anyParams](AnyValues& values) {
    auto params = anyParams(values);
    auto& own = static_cast<CLCEParams&>(*params);
    // Drawn curves can have any length. Longer ones are cut and shorter ones filled up with 1.0,
    // so that the filter has work to do instead of refusing.
    own.m_vecCurve1.resize(256, 1.0), own.m_vecCurve2.resize(256, 1.0);
    return params;
  };
  return filter;
}

// Some classes are listed twice with different settings, such as CBulge and CVariableBlur, so a
// name alone doesn't pick out one entry.
const FilterCase kFilters[] = {
    Of<CHSL>({.m_nHue = 30, .m_nSaturation = 20, .m_nLightness = -5}),
    Of<CSolarize>(),
    Of<CThreshold>(),
    Of<CColorize>(),
    Of<CChannelMixer>(),
    Of<CSaturation>({.m_nAmount = 50}),
    Of<CRGB>({.m_nRed = 20, .m_nBlue = -50}),
    Of<CPosterize>(),
    Of<CNegative>(),
    Of<CCurves>(Falling),
    Of<CSplitTone>(
        {.m_nShadowsHue = 200, .m_nShadowsSaturation = 60, .m_nHighlightsSaturation = 40, .m_nBalance = 0}),
    WithoutCallback(Of<CGamma>(Brighter)),
    Of<CSobel>(),
    AtLeast(3, Of<CConvolve>()),
    AtLeast(3, Of<CEdgeDetect>()),
    AtLeast(5, Of<CCrosshatch>()),
    Of<CCrayonDrawing>(),
    Of<CGlowingEdges>({.m_clrColor = 0xC08020}),
    Of<CEmboss>({.m_nAzimuth = 30}),
    Of<CCrop>(WithoutRims),
    Of<CFreeAngleRotate>({.m_dAngle = 30, .m_bSmoothEdges = true}),
    Of<CPerspectiveCorrection>(Upright),
    Of<CDistortionCorrection>({.m_nAmount = 30, .m_nRedCyan = 100, .m_nBlueYellow = 100}),
    AtLeast(3, Of<CDistortionCorrection>(
                   {.m_nMode = 2, .m_bKeepEdges = true, .m_nInterpolation = 1, .m_nDefringeStrength = 20})),
    Of<CResample>(Smaller),
    Of<CGaussianBlur>({.m_fRadius = 3}),
    Of<CHybridNoiseRemoval>({.m_nRadius = 5, .m_dThreshold1 = 0.3, .m_dThreshold2 = 0.5}),
    Of<CMedian>(),
    Of<CRadialBlur>(),
    Of<CZoomBlur>(),
    Of<CWhiteBalanceTintTemp>({.m_fTemperature = 0.5f, .m_fTint = 0.2f, .m_fStrength = 1}),
    Of<CPyramidNLMDenoise>({.m_fLuma = 0.5, .m_fColor = 0.5}),
    AtLeast(9, Of<CPyramidNoiseRemoval>({.m_dLumaScale = 1, .m_dChromaScale = 1})),
    WithImages<CVariableBlur, &VariableBlurFields::m_dibBlurMap>(FadingBlur),
    WithImages<CVariableBlur, &VariableBlurFields::m_pDevelopParams>(BrushedBlur),
    Of<CExtractTexture>({.m_nMeanBrightness = 100}),
    WithImages<CRepair, &RepairFields::m_dibTexture, &RepairFields::m_dibSmooth>(Textured),
    Of<COutsideIn>(FilledStroke),
    WithImages<CRepairBrush, &RepairBrushFields::m_dibSource, &RepairBrushFields::m_rcTarget>(HealedStroke),
    Of<CUnsharpMask>({.m_nAmount = 150, .m_fRadius = 2, .m_nThreshold = 4, .m_nMaskAmount = 20}),
    Of<CSwirl>(),
    Of<CBulge>(),
    Of<CBulge>({.m_nStrength = -100, .m_nInterpolation = 2}),
    Of<CRipple>(),
    Of<CRadialWaves>(),
    Of<CShear>(),
    Of<CAntialiasAroundCircle>({.m_clrOutside = 0x203040}),
    Of<CWeave>(),
    Of<CScatteredTiles>(),
    Of<COilPaint>(),
    Of<CPixelate>(),
    Of<CDauber>(),
    Of<CClouds>({.m_dPersistence = 0.54, .m_dFrequency = 0.14, .m_dSharpness = 0.99}),
    Of<COld>(),
    OtherInStrips(Of<CAddNoise>()),
    Of<CDNGLensCorrection>({.m_WarpParams = MakeWarp()}),
    Vignette(),
    Of<CDevelopRedEye>({.m_vecEyePositions = {{{0.3, 0.4}, {0.7, 0.5}}},
                        .m_vecEyeSizes = {0.2, 0.2},
                        .m_vecEyeDarkeningAmounts = {0.5, 1}}),
    Demosaic(),
    Of<CDevelopTuningPartIII>({.m_dClarityStrength = 0.5,
                               .m_nClarityRadius = 3,
                               .m_dSoftFocusStrength = 0.5,
                               .m_dSoftFocusBrightness = 0.2,
                               .m_dSoftFocusContrast = 0.2,
                               .m_dVignetteStrength = -0.5}),
    LocalContrast(),
};

}  // namespace

// The span refers to a table that lives until the program ends. The table is filled during static
// initialization, so initializers in other files can't count on its entries yet.
std::span<const FilterCase> GetFilterCases() { return kFilters; }
