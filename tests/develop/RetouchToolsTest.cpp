/*
 * Checks the retouching helpers: strokes are written as text and read back, brush tips are drawn
 * and kept for reuse, and 64-bit images get a gain and a power for each channel. The stroke tests
 * judge parsing by the text written afterwards, so a value that wasn't read shows up as its
 * default. The image tests compare single pixels with computed levels, and also pass sizes,
 * factors and formats that have to be refused or clamped.
 */
#include <cmath>

#include "develop/retouch/BrushTipCache.h"
#include "develop/retouch/ChannelGainGamma.h"
#include "develop/retouch/DrawingInstruction.h"
#include "imaging/core/Pixels.h"
#include "platform/text/Unicode.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using platform::Utf8;

TEST(DrawingInstructions, TextsComeBackCharacterForCharacter) {
  CAirbrushInstructions airbrush;
  airbrush.Points = {{0.25F, 0.5F}, {0.75F, 0.5F}};
  // The text begins with the number of points, followed by the points themselves. Airbrush numbers
  // have twelve decimals and repair numbers six, and the blanks count too, since the comparison is
  // exact.
  const std::string airbrushText =
      "2, 0.250000000000,0.500000000000, 0.750000000000,0.500000000000, 1.000000000000, 0.000000000000, 0, "
      "0, 0, 13, 3, 0,100";
  EXPECT_EQ(Utf8(airbrush.Serialize()), airbrushText);

  CRepairToolInstructions repair;
  // The second point, -0.3 and 1.4, lies outside 0 to 1 and must come back unclamped.
  const std::string repairText =
      "2, 0.100000,0.200000, -0.300000,1.400000, 0.012500, 0.500000, 11, 0.600000,0.700000, "
      "0.800000,0.900000, "
      "80";
  ASSERT_TRUE(repair.Parse(platform::Utf16(repairText)));
  EXPECT_EQ(repair.Tool, kHealTool);
  EXPECT_EQ(repair.Param3, 4);
  EXPECT_FLOAT_EQ(repair.Points[1].y, 1.4F);
  EXPECT_FLOAT_EQ(repair.TargetPoint.x, 0.8F);
  EXPECT_EQ(Utf8(repair.Serialize()), repairText);

  for (const DrawingInstruction* stroke :
       {static_cast<const DrawingInstruction*>(&airbrush), static_cast<const DrawingInstruction*>(&repair)}) {
    // The copy is made through the base class, so the text and the tool name show that it kept the
    // concrete type.
    const auto copy = stroke->Clone();
    EXPECT_EQ(copy->Serialize(), stroke->Serialize());
    EXPECT_EQ(copy->GetToolName(), stroke->GetToolName());
  }
}

// A failed parse keeps what it had read up to there. Empty fields between commas are skipped, yet
// a blank after the last comma counts as a field and gives 0. "Invert" is a form of its own and
// must match exactly: with a blank behind it, it is read as numbers and fails.
TEST(DrawingInstructions, AirbrushTextsAreReadAsFarAsTheyGo) {
  struct {
    const char* text;
    bool succeeds;
    const char* read;  // what is written then
  } rows[] = {
      {"Invert", true, "Invert"},
      {"Invert ", false, "0, 0.000000000000, 0.000000000000, 0, 0, 0, 13, 3, 0,100"},
      {"0, 1, 0, 1, 2, 3, 4, 5, 6", true, "0, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 6,100"},
      {"0, 1, 0, 1, 2, 3, 4, 5, 6,", true, "0, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 6,100"},
      {"0, 1, 0, 1, 2, 3, 4, 5, ", true, "0, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 0,100"},
      {"0, 1, 0, 1, 2, 3, 4, 5", false, "0, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 0,100"},
      {"1,,0.5,,0.5,1,0,1,2,3,4,5,6,7", true,
       "1, 0.500000000000,0.500000000000, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 6,7"},
      {"-3,1,0,1,2,3,4,5,6,7", true, "0, 1.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 6,7"},
      {"2000000000, 0.5,0.5, 0.5", false,
       "2, 0.500000000000,0.500000000000, 0.500000000000,0.000000000000, 1.000000000000, 0.000000000000, 0, "
       "0, 0, 13, 3, 0,100"},
      {"0,1e300,nan,1,2,3,4,5,6,7", true, "0, 0.000000000000, 0.000000000000, 1, 2, 3, 4, 5, 6,7"},
      {"", false, "0, 1.000000000000, 0.000000000000, 0, 0, 0, 13, 3, 0,100"},
  };
  // The count that is written is the number of points held, not the one in the text: -3 gives 0,
  // and 2000000000 with three coordinates gives 2 points, the second with y = 0. Numbers that are
  // too large or not numbers become 0.
  for (auto& row : rows) {
    CAirbrushInstructions stroke;
    EXPECT_EQ(stroke.Parse(platform::Utf16(row.text)), row.succeeds) << row.text;
    EXPECT_EQ(Utf8(stroke.Serialize()), row.read) << row.text;
  }
}

class BrushTips : public ImagingTest {};

TEST_F(BrushTips, AreDiscsWithSoftRims) {
  CBrushTipCache cache;
  CDIBHandle tip = cache.GetBrushTip(10, 0, 8);
  ASSERT_EQ(tip->GetSize(), (SIZE{10, 10}));
  EXPECT_EQ(tip->GetRow(0)[5], 0);
  EXPECT_EQ(tip->GetRow(1)[5], 255);
  EXPECT_EQ(tip->GetRow(0)[0], 0);
  EXPECT_EQ(cache.GetBrushTip(10, 0, 8), tip) << "the same image";

  // Both depths must have the same shape: 257 takes 8 bits to 16 exactly, as 255 * 257 = 65535.
  const CDIBHandle wide = cache.GetBrushTip(10, 0, 16);
  for (int i = 0; i < 100; ++i)
    EXPECT_EQ(PixelRow<Grey16>(*wide, i / 10)[i % 10].grey, tip->GetRow(i / 10)[i % 10] * 257);

  const CDIBHandle soft = cache.GetBrushTip(30, 6, 8);
  // The rim adds its width on both sides: 30 + 2 * 6 = 42, which puts the middle at 21.
  ASSERT_EQ(soft->GetSize(), (SIZE{42, 42}));
  const BYTE* middle = soft->GetRow(21);
  EXPECT_GE(middle[21], 254);
  EXPECT_LE(middle[0], 2);
  for (int x = 1; x <= 21; ++x) EXPECT_GE(middle[x], middle[x - 1]) << x;

  // What can't be is empty, and the last one stays.
  for (int diameter : {-12, INT32_MIN, INT32_MAX})
    EXPECT_FALSE(cache.GetBrushTip(diameter, 6, 8)) << diameter;
  // Twice this rim no longer fits in an int. Likewise above, a diameter of -12 with a rim of 6
  // leaves -12 + 12 = 0 pixels, and INT32_MAX + 12 overflows.
  EXPECT_FALSE(cache.GetBrushTip(30, INT32_MAX, 8));
  EXPECT_EQ(cache.GetBrushTip(30, 6, 8), soft);
}

class GainsAndGamma : public ImagingTest {};

TEST_F(GainsAndGamma, MapEachChannelAndBack) {
  CDIBHandle image = NewDIB(MakeShape(kFormat64, {256, 256}));
  // 256 * 256 pixels hold every 16-bit level once, level i at row i / 256 and column i % 256.
  for (int i = 0; i < 65536; ++i) {
    const auto level = static_cast<WORD>(i);
    PixelRow<Rgba64>(*image, i / 256)[i % 256] = {level, level, level, level};
  }
  const CDIBHandle before = factory->CopyDIB(image);
  const double gains[4] = {1, 0.5, 0.73, 0.9}, back[4] = {1, 1 / 0.5, 1 / 0.73, 1 / 0.9};
  const CDIBHandle mapped = IP_ApplyChannelGainGamma64(image, gains, 1 / 1.8);
  EXPECT_TRUE(SamePixels(image, before));
  ASSERT_TRUE(mapped);
  // Row 128, column 0 holds 128 * 256 = 32768, about half. The gain comes before the power here,
  // so green with its gain of 0.5 becomes 0.25 to the power 1 / 1.8.
  const Rgba64 middle = PixelRow<Rgba64>(*mapped, 128)[0];
  EXPECT_NEAR(middle.red, 65535 * std::pow(0.5, 1 / 1.8), 1);
  EXPECT_NEAR(middle.green, 65535 * std::pow(0.25, 1 / 1.8), 1);
  // The way back needs the opposite order, first the power and then the gain: (x / 2) ^ (1 / 1.8)
  // raised to 1.8 is x / 2, and times 2 is x. With the gain first, green would come out as about
  // 1.74 x.
  ASSERT_TRUE(IP_ApplyChannelGainGamma64InPlace(mapped, back, 1.8));
  for (int i = 0; i < 65536; ++i) {
    const Rgba64 pixel = PixelRow<Rgba64>(*mapped, i / 256)[i % 256];
    for (int level : {pixel.red, pixel.green, pixel.blue, pixel.alpha}) ASSERT_NEAR(level, i, 2);
  }

  // 1 / 0 and the like.
  const double wild[4] = {INFINITY, NAN, 1e300, -1};
  // The first way fills a new image, the second changes a copy. Black stays black even with an
  // infinite gain, where 0 * infinity is not a number. Pixel 9, 9 has level 2313, which infinity
  // and 1e300 push to 65535, while NAN and -1 give 0.
  for (int way = 0; way < 2; ++way) {
    CDIBHandle result = way == 0 ? IP_ApplyChannelGainGamma64(image, wild, 1) : factory->CopyDIB(image);
    ASSERT_TRUE(way == 0 || IP_ApplyChannelGainGamma64InPlace(result, wild, 1));
    EXPECT_EQ(PixelRow<Rgba64>(*result, 0)[0], (Rgba64{0, 0, 0, 0})) << way;
    EXPECT_EQ(PixelRow<Rgba64>(*result, 9)[9], (Rgba64{65535, 0, 65535, 0})) << way;
  }
  const CDIBHandle narrow = NewDIB(MakeShape(kFormat24, {5, 5}));
  EXPECT_FALSE(IP_ApplyChannelGainGamma64(narrow, gains, 1));
  EXPECT_FALSE(IP_ApplyChannelGainGamma64InPlace(narrow, gains, 1));
  EXPECT_FALSE(IP_ApplyChannelGainGamma64InPlace({}, gains, 1));
}

}  // namespace
