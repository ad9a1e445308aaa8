/*
 * Runs the tone filters on tiny pictures and compares the colours that come out with numbers
 * worked out by hand. Most cases are rows of a table: a helper paints one pixel of 24 bits, runs
 * the filter with the given fields and returns the new colour, or a fixed odd colour when the
 * filter gives no picture. Pictures with colour tables and with 64 bits get tests of their own,
 * because there the table changes instead of the pixels, or the curves need more levels.
 */
#include <numeric>

#include "filters/tone/ColorMixing.h"
#include "filters/tone/Gamma.h"
#include "filters/tone/HSL.h"
#include "filters/tone/Negative.h"
#include "filters/tone/PointFilters.h"
#include "filters/tone/SplitTone.h"
#include "filters/tone/TableFilters.h"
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
    // The params start from their defaults and only the part with the fields is overwritten, so
    // whatever else they hold keeps its default.
    typename Filter::ParamsClass params;
    static_cast<typename Filter::ParamsClass::FieldsRecord&>(params) = fields;
    CDIBHandle result = Filter().Run(source, &params);
    // {1, 2, 3} marks a run that returned no picture. Rows that expect this colour check that the
    // filter refuses its fields.
    return result ? *PixelRow<Bgr24>(*result, 0) : Bgr24{1, 2, 3};
  }
};

// Curves that change nothing.
std::vector<int> MakeSame(int levels = 256) {
  // A curve has one entry for each level a sample can have: 256 for bytes, 65536 for pictures of
  // 16 bits per channel.
  std::vector<int> curve(levels);
  std::iota(curve.begin(), curve.end(), 0);
  return curve;
}

// Limits are tested from both sides. Hues of the colour filters turn once in 100 steps, so 108
// equals 8 and -167 equals -67. INT_MIN is -2147483648, which leaves -48 after whole turns, though
// its opposite doesn't fit an int.
TEST_F(ToneFilters, GiveTheStatedValues) {
  // Channels stand in the order blue, green, red. The plain mean of `blue` is (200 + 10 + 90) / 3
  // = 100, hence the thresholds 99, 100 and 101 around it. Its weighted brightness is 0.114 * 200
  // + 0.587 * 10 + 0.299 * 90 = 55.58, hence the grey of 56.
  const Bgr24 black = {0, 0, 0}, white = {255, 255, 255}, blue = {200, 10, 90}, flipped = {55, 245, 165};
  // Gamma 2.2 takes 64 to 255 * (64 / 255)^(1 / 2.2) = 136. Twice the saturation doubles the
  // distance from a grey of about 127: 100 goes to 73, while 50 and 200 leave the range and end at
  // 0 and 255. The greys of pure red, green and blue, 77 + 150 + 28, add up to 255, so white stays
  // white.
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
      {"green counts most for brightness", Change<CColorize>(blue, {.m_nSaturation = 0}), {56, 56, 56}},
      {"a whole turn further", Change<CColorize>(blue, {.m_nHue = 108}),
       Change<CColorize>(blue, {.m_nHue = 8})},
      {"no more than full saturation", Change<CColorize>(blue, {.m_nSaturation = 900}),
       Change<CColorize>(blue, {.m_nSaturation = 100})},
      {"a grey has no hue", Change<CHSL>({77, 77, 77}, {.m_nHue = 40}), {77, 77, 77}},
      {"lightness ends at white", Change<CHSL>(blue, {.m_nLightness = 100}), white},
      {"hues go round", Change<CHSL>({0, 0, 255}, {.m_nHue = -167}),
       Change<CHSL>({0, 0, 255}, {.m_nHue = -67})},
      {"more turns than a number has an opposite", Change<CHSL>({0, 0, 255}, {.m_nHue = INT_MIN}),
       Change<CHSL>({0, 0, 255}, {.m_nHue = -48})},
      {"gamma", Change<CGamma>({64, 128, 255}, {.m_dGamma = 2.2}), {136, 186, 255}},
      {"no gamma below 0", Change<CGamma>(blue, {.m_dGamma = -1}), {1, 2, 3}},
      {"nor one that is no number", Change<CGamma>(blue, {.m_dGamma = NAN}), {1, 2, 3}},
      {"red as a grey", Change<CChannelMixer>({0, 0, 255}, {}), {77, 77, 77}},
      {"green as a grey", Change<CChannelMixer>({0, 255, 0}, {}), {150, 150, 150}},
      {"blue as a grey", Change<CChannelMixer>({255, 0, 0}, {}), {28, 28, 28}},
      {"no grey above white", Change<CChannelMixer>(white, {100, 100, 100}), white},
      {"no grey below black", Change<CChannelMixer>(white, {.m_nOffset = -300}), black},
      {"huge shares", Change<CChannelMixer>(white, {INT_MAX, INT_MAX, INT_MAX, INT_MAX}), white},
      {"the same saturation", Change<CSaturation>(blue, {}), blue},
      {"red without saturation", Change<CSaturation>({0, 0, 255}, {-100}), {78, 78, 78}},
      {"twice the saturation", Change<CSaturation>({50, 100, 200}, {100}), {0, 73, 255}},
      {"huge saturation", Change<CSaturation>({50, 100, 200}, {INT_MAX}), {0, 0, 255}},
      {"twice the red", Change<CRGB>({99, 99, 99}, {.m_nRed = 100}), {99, 99, 198}},
      {"half the red, none of the blue", Change<CRGB>(white, {-50, 0, -100}), {0, 255, 128}},
      {"two levels", Change<CPosterize>({0, 128, 129}, {2}), {0, 0, 255}},
      {"three levels", Change<CPosterize>({85, 86, 173}, {3}), {0, 129, 255}},
      {"five levels", Change<CPosterize>({104, 157, 158}, {5}), {65, 131, 197}},
      {"never one level", Change<CPosterize>({0, 128, 129}, {-7}), {0, 0, 255}},
      {"negative", Change<CNegative>(blue, {}), flipped},
  };
  for (auto& row : rows) EXPECT_EQ(row.result, row.expected) << row.name;
}

TEST_F(ToneFilters, GammaCorrectsTheColourTable) {
  // An RGBQUAD is blue, green, red and a spare byte. The green of 128 in the first colour becomes
  // 186, the red of 64 in the second 136.
  const RGBQUAD colors[2] = {{64, 128, 0, 7}, {255, 64, 64, 9}};
  CDIBHandle source = MakePattern({.width = 9, .height = 3, .bits = 1, .colors = 2, .palette = colors});
  CGammaParams params({.m_dGamma = 2.2, .m_vecPalette = {colors, colors + 2}});
  CDIBHandle result = CGamma().Run(source, &params);
  ASSERT_TRUE(result);
  // The pixels are indices into the table, so they must stay as they were while the colours
  // change.
  EXPECT_EQ(result->GetRow(1)[0], source->GetRow(1)[0]);
  EXPECT_EQ(result->GetPalette()[0].rgbGreen, 186);
  EXPECT_EQ(result->GetPalette()[1].rgbRed, 136);
  // The filter needs the table in its params: without it a picture with indices is refused,
  // although the source has colours of its own.
  params.m_vecPalette.clear();
  EXPECT_FALSE(CGamma().Run(source, &params));
}

TEST_F(ToneFilters, CurvesAddUpAndShowWhatIsClipped) {
  const auto same = MakeSame();
  auto brighter = same, steeper = same;
  for (int& level : brighter) level += 10;
  // Two levels are pushed to or past the ends, 250 up to 255 and 5 down to -20, so that samples of
  // these levels count as clipped.
  steeper[250] = 255, steeper[5] = -20;
  // The first curve works on all channels, the next three on red, green and blue. With both, 240 +
  // 10 + 10 = 260 would be too much for blue only if it started higher: here 0 becomes 20 and red
  // 240 becomes 250. With the last field set, clipped highlights show as red, ahead of shadows. A
  // sample that was 0 or 255 before isn't clipped, as the first row tells.
  const struct {
    const char* name;
    CurvesFields curves;
    Bgr24 from, to;
  } rows[] = {{"nothing", {same, same, same, same, true}, {0, 77, 255}, {0, 77, 255}},
              {"all", {brighter, same, same, same}, {0, 77, 250}, {10, 87, 255}},
              {"one", {same, same, same, brighter}, {0, 77, 250}, {10, 77, 250}},
              {"both", {brighter, same, same, brighter}, {0, 77, 240}, {20, 87, 250}},
              {"highlights", {same, steeper, same, same, true}, {100, 100, 250}, {0, 0, 255}},
              {"shadows", {same, same, steeper, same, true}, {100, 5, 100}, {0, 255, 0}},
              {"highlights first", {steeper, same, same, same, true}, {5, 250, 100}, {0, 0, 255}},
              {"too short a curve", {same, same, {1, 2}, same}, {5, 250, 100}, {1, 2, 3}},
              {"none at all", {}, {5, 250, 100}, {1, 2, 3}}};
  for (auto& row : rows) EXPECT_EQ(Change<CCurves>(row.from, row.curves), row.to) << row.name;

  CDIBHandle wide = MakePattern({.width = 9, .height = 9, .bits = 64});
  // 256 levels don't cover samples of 16 bits, so the filter has to refuse them.
  CCurvesParams params({same, same, same, same});
  EXPECT_FALSE(CCurves().Run(wide, &params));
  params = CCurvesParams({MakeSame(65536), MakeSame(65536), MakeSame(65536), MakeSame(65536)});
  EXPECT_TRUE(SamePixels(CCurves().Run(wide, &params), wide));
}

TEST_F(ToneFilters, SplitToneTellsShadowsFromHighlights) {
  const Bgr24 grey = {100, 100, 100}, dark = {20, 20, 20}, light = {230, 230, 230};
  // Three quarters of the hue's purest colour at that lightness.
  const Bgr24 reddish = {25, 25, 175}, bluish = {175, 25, 25};
  // Fields are hue and saturation of the shadows, the same of the highlights, and the balance.
  // Hues are in degrees here, so 720 is 0 and 240 - 360 is 240. Grey 100 has {0, 0, 200} as its
  // purest red: three quarters of the way give 25 and 175. A saturation of 1000 isn't limited
  // itself, only the samples are: 230 - 7.5 * 25 = 42.5 gives 42, and red ends at 255.
  const struct {
    const char* name;
    SplitToningFields fields;
    Bgr24 from, to;
  } rows[] = {{"nothing", {0, 0, 240, 0, 0}, grey, grey},
              {"only highlights", {0, 100, 240, 100, 50}, grey, bluish},
              {"only shadows", {0, 100, 240, 100, -50}, grey, reddish},
              {"beyond the ends", {0, 100, 240, 100, INT_MIN}, grey, reddish},
              {"whole turns", {720, 100, 240 - 360, 100, -90}, grey, reddish},
              {"highlights keep clear of shadows", {0, 100, 0, 0, 0}, light, light},
              {"shadows are tinted", {0, 100, 0, 0, 0}, dark, {5, 5, 35}},
              {"too much is cut off", {0, 1000, 0, 0, -50}, light, {42, 42, 255}}};
  for (auto& row : rows) EXPECT_EQ(Change<CSplitTone>(row.from, row.fields), row.to) << row.name;
  CDIBHandle source = MakePattern({.width = 9, .height = 9});
  EXPECT_TRUE(CSplitTone().Run(source) == source);
}

// In a table of colours, or of a few greys, the opposite of a colour isn't at the other end.
TEST_F(ToneFilters, NegativesOfPalettesHaveTheOppositeColours) {
  const RGBQUAD colors[4] = {{0, 0, 0}, {255, 255, 255}, {200, 40, 30}, {9, 9, 9}};
  // Where colours is left out no table is given. The fourth shape has 2 colours in 8 bits, where
  // turning index 1 into 254 would point far beyond the table.
  const DIBShape shapes[] = {{.bits = 1},
                             {.bits = 1, .colors = 2, .palette = colors},
                             {.bits = 4, .colors = 4, .palette = colors},
                             {.bits = 8, .colors = 2, .palette = colors},
                             {.bits = 8, .colors = 4, .palette = colors},
                             {.bits = 8}};
  for (DIBShape shape : shapes) {
    shape.width = 4, shape.height = 1;
    CDIBHandle source = NewDIB(shape);
    // The last indices of the table.
    const int bytes[] = {0x50, 0x23, shape.colors == 2 ? 1 : 3};
    // bits / 4 is 0, 1 or 2 for 1, 4 and 8 bits. The byte 0x50 holds the pixels 0, 1, 0, 1 of one
    // bit, and 0x23 the pixels 2 and 3 of four bits.
    std::memset(source->GetRow(0), bytes[shape.bits / 4], 4);
    CDIBHandle result = CNegative().Run(source);
    ASSERT_TRUE(result);
    for (int x = 0; x < 4; ++x) {
      BYTE was[3], is[3];
      source->GetPixelColor(was, x, 0);
      result->GetPixelColor(is, x, 0);
      // Colours are compared, not indices, so the filter is free to change either the pixels or
      // the table.
      for (int i = 0; i < 3; ++i) EXPECT_EQ(is[i], 255 - was[i]) << shape.bits << ", " << shape.colors;
    }
  }
  CDIBHandle grey = NewDIB({.width = 1, .height = 1, .bits = 8});
  *grey->GetRow(0) = 10;
  EXPECT_EQ(*CNegative().Run(grey)->GetRow(0), 245) << "a plain ramp stays one";
}

}  // namespace
