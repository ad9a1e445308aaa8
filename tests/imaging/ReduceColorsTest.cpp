/*
 * Checks the reduction of images to a palette or to 16-bit colour, for several source formats,
 * methods and palettes, and the choice of a reduction to suit the screen. Most tests start from
 * MakeFlag, whose three known pixels make the outcome easy to state. The screen depth is global
 * state of the platform layer, which the fixture puts back.
 */
#include "imaging/conversion/ReduceColors.h"

#include "ImagingTest.h"
#include "platform/Setup.h"

namespace {

class ReduceColors : public ImagingTest {
 protected:
  // Runs even when an assertion ends the test early, so a depth of 8 or 16 never leaks into the
  // next test.
  ~ReduceColors() override { platform::SetScreenDepth(32); }
};

// Red, white and black, in every format that can hold them.
CDIBHandle MakeFlag(DIBPixelFormat format) {
  const RGBQUAD colors[] = {{0, 0, 0, 0}, {255, 255, 255, 0}, {0, 0, 255, 0}};
  // Without a palette the image is made with 0 colours. The list holds raw bytes of the only row.
  auto make = [](int bits, std::initializer_list<BYTE> row, const RGBQUAD* palette = nullptr) {
    CDIBHandle dib =
        NewDIB({.width = 3, .height = 1, .bits = bits, .colors = palette ? 3 : 0, .palette = palette});
    std::copy(row.begin(), row.end(), dib->GetRow(0));
    return dib;
  };
  switch (format) {
    // Two pixels to a byte, the left one in the high half: 0x21 is index 2, red, then index 1,
    // white.
    case kFormatPalette4: return make(4, {0x21, 0x00}, colors);
    case kFormatPalette8: return make(8, {2, 1, 0}, colors);
    // Words with the low byte first: 0x7C00 is red, 0x7FFF white.
    case kFormat555: return make(16, {0, 0x7C, 0xFF, 0x7F, 0, 0});
    case kFormat24: return make(24, {0, 0, 255, 255, 255, 255, 0, 0, 0});
    // The fourth byte of each pixel varies, 9, 0 and 255, and must not influence the colour.
    case kFormat32: return make(32, {0, 0, 255, 9, 255, 255, 255, 0, 0, 0, 0, 255});
    case kFormat64:
      // Low byte first, with red as the first channel. The 9s in the low bytes are noise, and the
      // high bytes carry the colours.
      return make(64, {9, 255, 9, 0, 9, 0, 9, 9, 9, 255, 9, 255, 9, 255, 9, 9, 9, 0, 9, 0, 9, 0, 9, 9});
    default: return {};
  }
}

TEST_F(ReduceColors, ReadsEveryFormat) {
  for (auto format : {kFormatPalette4, kFormatPalette8, kFormat555, kFormat24, kFormat32, kFormat64}) {
    CDIBHandle flag = MakeFlag(format);
    // Makes sure that the flag really has the format under test before anything is concluded from
    // it.
    ASSERT_EQ(flag->GetPixelFormat(), format);
    for (int method : {kColorsNearest, kColorsDiffused, kColorsFitted}) {
      CDIBHandle reduced = ReduceColorsDIB(flag, method, 8, 236);
      ASSERT_TRUE(reduced) << format << ", " << method;
      EXPECT_EQ(reduced->GetNumColors(), 236);
      // In the order blue, green, red. The tolerance of 8 is needed because a palette of 236
      // colours need not contain the exact ones.
      const int expected[3][3] = {{0, 0, 255}, {255, 255, 255}, {0, 0, 0}};
      for (int x = 0; x < 3; ++x) {
        BYTE bgr[3];
        reduced->GetPixelColor(bgr, x, 0);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(bgr[i], expected[x][i], 8) << format << ", " << method;
      }
    }
    // 16 bits go with 0 colours, since there is no palette. These three colours fit 5-5-5 exactly,
    // so no tolerance is needed.
    CDIBHandle words = ReduceColorsDIB(flag, kColorsNearest, 16, 0);
    ASSERT_TRUE(words);
    EXPECT_EQ(words->GetPixelFormat(), kFormat555);
    auto* word = reinterpret_cast<const WORD*>(words->GetRow(0));
    EXPECT_EQ(word[0], 0x7C00) << format;
    EXPECT_EQ(word[1], 0x7FFF) << format;
    EXPECT_EQ(word[2], 0) << format;
  }
}

TEST_F(ReduceColors, ReadsTheHighBytesOfGreys) {
  CDIBHandle grey = NewDIB({.width = 2, .height = 1, .bits = 16, .grey16 = true});
  auto* words = reinterpret_cast<WORD*>(grey->GetRow(0));
  // Nearly black, though its low byte is full. Reading the low bytes would swap the two results, 0
  // and 7, the ends of the 8 greys.
  words[0] = 0x00FF;
  words[1] = 0xFF00;
  CDIBHandle reduced = ReduceColorsDIB(grey, kColorsNearest, 8, 8);
  EXPECT_EQ(reduced->GetRow(0)[0], 0);
  EXPECT_EQ(reduced->GetRow(0)[1], 7);
}

TEST_F(ReduceColors, TakesAPaletteOfItsOwnLength) {
  // Neither sorted nor exact: red is nearest to entry 1, white is entry 0 and black is nearest to
  // entry 2. The palette has to come back in this very order.
  const RGBQUAD palette[] = {{255, 255, 255, 0}, {0, 0, 250, 0}, {5, 0, 0, 0}};
  CDIBHandle reduced = ReduceColorsDIB(MakeFlag(kFormat24), kColorsDiffused, 8, 3, palette);
  ASSERT_TRUE(reduced);
  EXPECT_EQ(std::vector(reduced->GetRow(0), reduced->GetRow(0) + 3), (std::vector<BYTE>{1, 0, 2}));
  EXPECT_EQ(std::memcmp(reduced->GetPalette(), palette, sizeof palette), 0);
  EXPECT_EQ(reduced->GetNumColors(), 3);
}

TEST_F(ReduceColors, RefusesWhatCannotBe) {
  const RGBQUAD palette[236] = {};
  // Without a given palette, 7 colours are refused although 8 work above, and 3 work with a
  // palette. 16 bits refuse a count of colours, 4 bits are no target, and the fitted method takes
  // no palette from outside.
  struct {
    int method, bits, colors;
    const RGBQUAD* palette;
  } rows[] = {{kColorsNearest, 8, 1, nullptr},    {kColorsNearest, 8, 257, nullptr},
              {kColorsNearest, 8, 7, nullptr},    {kColorsPattern, 8, 7, nullptr},
              {kColorsNearest, 16, 256, nullptr}, {kColorsNearest, 4, 16, nullptr},
              {kColorsFitted, 8, 236, palette}};
  for (auto& r : rows)
    EXPECT_FALSE(ReduceColorsDIB(MakeFlag(kFormat24), r.method, r.bits, r.colors, r.palette)) << r.colors;
  EXPECT_FALSE(ReduceColorsDIB({}, kColorsNearest, 8, 236));
}

TEST_F(ReduceColors, FollowsTheScreen) {
  // On 8 bits a 24-bit source is reduced with or without the reducer, but a 4-bit palette only
  // with it. On 16 bits the 24-bit source becomes 5-5-5 and the palette image stays as it is.
  struct {
    int screen;
    DIBPixelFormat source;
    bool useReducer;
    int bits, colors;  // 0: the source itself
  } rows[] = {{32, kFormat24, true, 0, 0},       {8, kFormat24, true, 8, 236},
              {8, kFormat24, false, 8, 236},     {8, kFormatPalette4, true, 8, 240},
              {8, kFormatPalette4, false, 0, 0}, {16, kFormat24, false, 16, 0},
              {16, kFormatPalette8, true, 0, 0}};
  for (auto& r : rows) {
    platform::SetScreenDepth(r.screen);
    CDIBHandle source = MakeFlag(r.source), shown = ReduceColorsForScreen(source, r.useReducer);
    ASSERT_TRUE(shown);
    // Where nothing needs reducing, the same handle must come back.
    EXPECT_EQ(shown == source, r.bits == 0) << r.screen << ", " << r.source;
    if (r.bits == 0) continue;
    EXPECT_EQ(shown->GetBitCount(), r.bits) << r.screen << ", " << r.source;
    EXPECT_EQ(shown->GetNumColors(), r.colors) << r.screen << ", " << r.source;
  }
}

}  // namespace
