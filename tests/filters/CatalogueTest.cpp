// What holds for every filter, on pictures of every format. A new filter is a row of kFilters.
#include <malloc.h>

#include <numeric>
#include <typeinfo>

#include "filters/artistic/AntialiasAroundCircle.h"
#include "filters/artistic/OilPaint.h"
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
#include "imaging/core/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct FilterCase {
  std::string name;
  std::function<std::unique_ptr<CImageFilter>(int threads)> make;
  std::function<std::unique_ptr<CFilterParams>(const CDIB& source)> params;
  int smallest = 1;     // the sides of a picture that the filter takes
  bool canStop = true;  // whether its callback is asked
};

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
  const char* name = typeid(Filter).name();
  while (std::isdigit(*name)) ++name;
  return {.name = name,
          .make = [](int threads) { return std::make_unique<OnThreads<Filter>>(threads); },
          .params =
              [=](const CDIB& source) {
                auto params = std::make_unique<typename Filter::ParamsClass>();
                static_cast<FieldsOf<Filter>&>(*params) = fieldsFor(source);
                return params;
              }};
}
template <class Filter>
FilterCase Of(const FieldsOf<Filter>& fields = {}) {
  return Of<Filter>([fields](const CDIB&) { return fields; });
}

CropFields WithoutRims(const CDIB& source) {
  return {.m_rcCrop = {source.GetWidth() / 4, source.GetHeight() / 3, source.GetWidth(), source.GetHeight()}};
}

FilterCase AtLeast(int smallest, FilterCase filter) {
  filter.smallest = smallest;
  return filter;
}

GammaFields Brighter(const CDIB& source) {
  const RGBQUAD* colors = source.GetPalette();
  return {.m_dGamma = 2.2, .m_vecPalette = {colors, colors + source.GetNumColors()}};
}

PerspectiveCorrectionFields Upright(const CDIB& source) {
  LONG width = source.GetWidth(), height = source.GetHeight();
  return {.m_vecCorners = {{width / 5, 0}, {width, height / 6}, {width, height}, {0, height}},
          .m_rcReference = source.GetRect()};
}

// Negatives.
CurvesFields Falling(const CDIB& source) {
  std::vector<int> same(source.Is16BitPerChannel() ? 65536 : 256);
  std::iota(same.begin(), same.end(), 0);
  return {{same.rbegin(), same.rend()}, same, same, same};
}

FilterCase WithoutCallback(FilterCase filter) {
  filter.canStop = false;
  return filter;
}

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
    Of<CResample>({.width = 13, .height = 9}),
    Of<CGaussianBlur>({.m_fRadius = 3}),
    Of<CHybridNoiseRemoval>({.m_nRadius = 5, .m_dThreshold1 = 0.3, .m_dThreshold2 = 0.5}),
    Of<CMedian>(),
    Of<CRadialBlur>(),
    Of<CZoomBlur>(),
    AtLeast(9, Of<CPyramidNoiseRemoval>({.m_dLumaScale = 1, .m_dChromaScale = 1})),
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
};

constexpr RGBQUAD kColors[16] = {{0, 0, 0}, {255, 255, 255}, {200, 40, 30}, {30, 40, 200}, {10, 220, 90}};
struct {
  DIBPixelFormat format;
  DIBShape shape;
} const kFormats[] = {
    {kFormatGrey1, {.bits = 1}},
    {kFormatGrey4, {.bits = 4}},
    {kFormatGrey8, {.bits = 8}},
    {kFormatGrey16, {.bits = 16, .grey16 = true}},
    {kFormatPalette1, {.bits = 1, .colors = 2, .palette = kColors + 2}},
    {kFormatPalette4, {.bits = 4, .colors = 16, .palette = kColors}},
    {kFormatPalette8, {.bits = 8, .colors = 16, .palette = kColors}},
    {kFormat555, {.bits = 16}},
    {kFormat24, {.bits = 24}},
    {kFormat32, {.bits = 32}},
    {kFormat64, {.bits = 64}},
};

CDIBHandle MakePicture(DIBShape shape, SIZE size) {
  shape.width = size.cx, shape.height = size.cy;
  return MakePattern(shape);
}

class Catalogue : public ImagingTest {
 protected:
  ~Catalogue() override { mallopt(M_PERTURB, 0); }

  // With new memory full of that byte, so that what a filter leaves unwritten shows.
  static CDIBHandle Run(const FilterCase& filter, const CDIBHandle& source, int memory = 0, int threads = 1) {
    mallopt(M_PERTURB, memory);
    return filter.make(threads)->Run(source, filter.params(*source).get());
  }
};

TEST_F(Catalogue, EveryFilterTakesEveryPictureAndGivesItBackInItsFormat) {
  for (const FilterCase& filter : kFilters) {
    for (auto& [format, shape] : kFormats) {
      for (SIZE size : {SIZE{1, 1}, SIZE{7, 1}, SIZE{3, 22}, SIZE{37, 23}}) {
        if (std::min(size.cx, size.cy) < filter.smallest) continue;
        SCOPED_TRACE(filter.name + ", format " + std::to_string(format) + ", " + std::to_string(size.cx) +
                     " x " + std::to_string(size.cy));
        CDIBHandle source = MakePicture(shape, size), before = factory->CopyDIB(source);
        ASSERT_EQ(source->GetPixelFormat(), format);
        CDIBHandle result = Run(filter, source, 0x5A), again = Run(filter, source, 0xA5);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetPixelFormat() == kFormatGrey16, format == kFormatGrey16);
        auto params = filter.params(*source);
        DIBShape expected = filter.make(1)->GetOutputShape(source, params.get());
        bool isKnown = filter.make(1)->IsFormatSupported(format, params.get());
        // A palette may have lost its colours.
        EXPECT_EQ(result->GetBitCount(), isKnown ? expected.bits : source->GetBitCount());
        EXPECT_EQ(result->GetSize(), (SIZE{expected.width, expected.height}));
        EXPECT_TRUE(SamePixels(result, again)) << "some of it is left to chance";
        EXPECT_TRUE(SamePixels(result, Run(filter, source, 0xA5, 3))) << "in strips it is another picture";
        EXPECT_TRUE(SamePixels(source, before)) << "the source has changed";
      }
    }
  }
}

TEST_F(Catalogue, OpaquePicturesStayOpaque) {
  for (int bits : {32, 64}) {
    CDIBHandle source = MakePicture({.bits = bits}, {37, 23});
    SetAlphaConstant(source, 1);
    for (const FilterCase& filter : kFilters) {
      auto knows = [&](int format) {
        return filter.make(1)->IsFormatSupported(format, filter.params(*source).get());
      };
      if (bits == 64 && knows(kFormat32) && !knows(kFormat64)) continue;  // 255 comes back as 65280
      CDIBHandle result = Run(filter, source, 0x5A);
      EXPECT_TRUE(IsAlphaOpaque(result)) << filter.name << ", " << bits;
    }
  }
}

TEST_F(Catalogue, GreysCountByTheirValuesWhateverTheirTable) {
  RGBQUAD fallingTable[256];
  for (int i = 0; i < 256; ++i) {
    auto grey = static_cast<BYTE>(255 - i);
    fallingTable[i] = {grey, grey, grey};
  }
  SIZE size = {37, 23};
  CDIBHandle rising = MakePicture({.bits = 8}, size);
  CDIBHandle falling = MakePicture({.bits = 8, .colors = 256, .palette = fallingTable}, size);
  for (int y = 0; y < size.cy; ++y) {
    for (int x = 0; x < size.cx; ++x) falling->GetRow(y)[x] ^= 255;
  }
  for (const FilterCase& filter : kFilters) {
    CDIBHandle a = Run(filter, rising), b = Run(filter, falling);
    ASSERT_TRUE(a && b) << filter.name;
    a = ConvertDIBToFormat(a, kFormat24), b = ConvertDIBToFormat(b, kFormat24);
    EXPECT_TRUE(SamePixels(a, b)) << filter.name;
  }
}

TEST_F(Catalogue, EveryFilterStopsWhenAskedAndRefusesTheParametersOfOthers) {
  struct OtherParams : CFilterParams {
    std::unique_ptr<CFilterParams> Clone() const override { return std::make_unique<OtherParams>(*this); }
  } other;
  for (const FilterCase& filter : kFilters) {
    CDIBHandle source = MakePicture({.bits = 24}, {37, 23});
    EXPECT_FALSE(filter.make(1)->Run(source, &other)) << filter.name;
    EXPECT_FALSE(filter.make(1)->Run(source, nullptr)) << filter.name;
    auto params = filter.params(*source);
    params->m_pfnProgress = [](void*, int32_t, int32_t) { return 0; };
    EXPECT_EQ(filter.make(1)->Run(source, params.get()).IsNull(), filter.canStop) << filter.name;
  }
}

}  // namespace
