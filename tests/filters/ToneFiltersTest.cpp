#include "filters/tone/Gamma.h"
#include "filters/tone/HSL.h"
#include "filters/tone/PointFilters.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class ToneFilters : public ImagingTest {
 protected:
  // What becomes of one pixel of 24 bits.
  template <class Filter>
  static Bgr24 Change(Bgr24 pixel, const typename Filter::ParamsClass::FieldsRecord& fields) {
    CDIBHandle source = NewDIB({.width = 1, .height = 1});
    *PixelRow<Bgr24>(*source, 0) = pixel;
    typename Filter::ParamsClass params(fields);
    CDIBHandle result = Filter().Run(source, &params);
    return result ? *PixelRow<Bgr24>(*result, 0) : Bgr24{1, 2, 3};
  }
};

TEST_F(ToneFilters, GiveTheStatedValues) {
  const Bgr24 black = {0, 0, 0}, white = {255, 255, 255}, blue = {200, 10, 90}, flipped = {55, 245, 165};
  const struct {
    const char* name;
    Bgr24 result, expected;
  } rows[] = {
      {"solarized above", Change<CSolarize>(blue, {.m_nThreshold = 99}), flipped},
      {"at the threshold", Change<CSolarize>(blue, {.m_nThreshold = 100}), blue},
      {"solarized below", Change<CSolarize>(blue, {.m_nThreshold = 101, .m_bInvertAbove = false}), flipped},
      {"a threshold beyond white", Change<CSolarize>(white, {.m_nThreshold = 300}), white},
      {"above the threshold", Change<CThreshold>(blue, {.m_nThreshold = 99}), white},
      {"black at the threshold", Change<CThreshold>(blue, {.m_nThreshold = 100}), black},
      {"black stays black in colour", Change<CColorize>(black, {}), black},
      {"a whole turn further", Change<CColorize>(blue, {.m_nHue = 108}),
       Change<CColorize>(blue, {.m_nHue = 8})},
      {"no more than full saturation", Change<CColorize>(blue, {.m_nSaturation = 900}),
       Change<CColorize>(blue, {.m_nSaturation = 100})},
      {"a grey has no hue", Change<CHSL>({77, 77, 77}, {.m_nHue = 40}), {77, 77, 77}},
      {"lightness ends at white", Change<CHSL>(blue, {.m_nLightness = 100}), white},
      {"hues go round", Change<CHSL>({0, 0, 255}, {.m_nHue = -167}),
       Change<CHSL>({0, 0, 255}, {.m_nHue = -67})},
      {"gamma", Change<CGamma>({64, 128, 255}, {.m_dGamma = 2.2}), {136, 186, 255}},
      {"no gamma below 0", Change<CGamma>(blue, {.m_dGamma = -1}), {1, 2, 3}},
      {"nor one that is no number", Change<CGamma>(blue, {.m_dGamma = NAN}), {1, 2, 3}},
  };
  for (auto& row : rows) EXPECT_EQ(row.result, row.expected) << row.name;
}

TEST_F(ToneFilters, GammaCorrectsTheColourTable) {
  const RGBQUAD colors[2] = {{64, 128, 0, 7}, {255, 64, 64, 9}};
  CDIBHandle source = MakePattern({.width = 9, .height = 3, .bits = 1, .colors = 2, .palette = colors});
  CGammaParams params({.m_dGamma = 2.2, .m_vecPalette = {colors, colors + 2}});
  CDIBHandle result = CGamma().Run(source, &params);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetRow(1)[0], source->GetRow(1)[0]);
  EXPECT_EQ(result->GetPalette()[0].rgbGreen, 186);
  EXPECT_EQ(result->GetPalette()[1].rgbRed, 136);
  params.m_vecPalette.clear();
  EXPECT_FALSE(CGamma().Run(source, &params));
}

}  // namespace
