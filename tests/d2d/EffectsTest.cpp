// Every effect is a row here: its settings, and what it draws with them.
#include <array>

#include "d2d/effects/AddSolidColor.h"
#include "d2d/effects/AdvancedColor.h"
#include "d2d/effects/BlackAndWhite.h"
#include "d2d/effects/ColorBalance.h"
#include "d2d/effects/Exposure.h"
#include "d2d/effects/GradientMap.h"
#include "d2d/effects/HSL.h"
#include "d2d/effects/Levels.h"
#include "d2d/effects/RGB.h"
#include "d2d/effects/Threshold.h"
#include "d2d/effects/UnsharpMask.h"
#include "d2d/effects/Vibrance.h"
#include "d2d/effects/Vignette.h"
#include "d2d/effects/WhiteBalance.h"
#include "develop/color/WhiteBalanceTintTemp.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/processing/AlphaChannel.h"
#include "tests/d2d/EffectSettings.h"
#include "tests/d2d/MadeEffect.h"

namespace {

// Checks single effects in two ways. The tests up to EffectDrawingTest set properties through a
// MadeEffect and read back the stored values, the shader constants and the recorded graph. Those
// after it draw small photos through ApplyEffect and look at the pixels, against fixed numbers,
// the photo itself or the filter that works on the processor. Where a test has a table of rows,
// the numbers of a row stand in the order of the effect's properties, so a changed order shows up
// as a failure.
TEST(EffectsTest, SettingsAreLimitedAndReachTheShaderInTheirOrder) {
  struct {
    const char* name;
    HRESULT (*registerEffect)(ID2D1Factory1*);
    // The constants of a new effect, the numbers set, and what must be kept of them. In the first
    // row -0.5 becomes 0, 1.5 becomes 1 and 0.25 stays. NaN ends at the lower limit, which is 0
    // for that color and -1 for RGB. The vignette's third number shows more than a limit: 1.8 is
    // kept as 2.
    Values ofNew, given, stored;
  } rows[] = {
      {"colour",
       CD2DEffectAddSolidColor::Register,
       {0, 0, 0, 0},
       {-0.5f, 1.5f, kNaN, 0.25f},
       {0, 1, 0, 0.25f}},
      {"black and white",
       CD2DEffectBlackAndWhite::Register,
       {0.3f, 0.59f, 0.11f, 0, -1},
       {2, -1, 0.5f, -3, 1.5f},
       {1, 0, 0.5f, -1, 1}},
      {"threshold", CD2DEffectThreshold::Register, {0}, {1.5f}, {1}},
      {"HSL", CD2DEffectHSL::Register, {0, 0, 0}, {0.5f, -2, 2}, {0.5f, -1, 1}},
      {"RGB", CD2DEffectRGB::Register, {0, 0, 0}, {-1.5f, kNaN, 0.5f}, {-1, -1, 0.5f}},
      {"levels",
       CD2DEffectLevels::Register,
       Values(12),
       {1.2f, 0.5f, 12, -1, 2, 0, 0.1f, 0.9f, 1, 0.2f, 0.8f, 2.5f},
       {1, 0.5f, 10, 0, 1, 0, 0.1f, 0.9f, 1, 0.2f, 0.8f, 2.5f}},
      {"vignette", CD2DEffectVignette::Register, {0, 0, 0}, {0.3f, 2, 1.8f}, {0.3f, 1, 2}},
      {"vignette, low", CD2DEffectVignette::Register, {0, 0, 0}, {-2, -1, -0.6f}, {-1, -0.7f, 0}},
      {"exposure", CD2DEffectExposure::Register, {0, 0}, {3, -1.5f}, {2, -1}},
      {"unsharp mask", CD2DEffectUnsharpMask::Register, {0, 0, 0, 0}, {-2, 1500, 2, 150}, {-1, 1000, 1, 100}},
      {"colour balance", CD2DEffectColorBalance::Register, {0, 0, 0}, {5, -3, kNaN}, {1, -1, -1}},
      {"vibrance", CD2DEffectVibrance::Register, {0, 0, 0, 0}, {0.1f, 2, -0.5f, -3}, {0.1f, 1, -0.5f, -1}},
      {"gradient",
       CD2DEffectGradientMap::Register,
       Values(8),
       {0.1f, 0.2f, 0.3f, 0.4f, 1.2f, 0.6f, kNaN, 0.8f},
       {0.1f, 0.2f, 0.3f, 0.4f, 1, 0.6f, 0, 0.8f}},
  };
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    // A new effect for each row, so no setting carries over and the constants can first be
    // compared with the defaults.
    MadeEffect made(row.registerEffect);
    EXPECT_EQ(made.GetConstants(), row.ofNew);
    // A number outside the range is no error: it is limited, and setting it still succeeds.
    for (size_t i = 0; i < row.given.size(); ++i) EXPECT_EQ(made.Set(i, row.given[i]), S_OK);
    // The two checks differ: first what the properties give back, then what has reached the
    // constant buffer.
    EXPECT_EQ(made.GetAll(), row.stored);
    EXPECT_EQ(made.GetConstants(), row.stored);
  }
}

TEST(EffectsTest, PropertiesRefuseOtherSizes) {
  MadeEffect made(CD2DEffectAddSolidColor::Register);
  auto& red = made.factory->properties[0];
  // A value other than 0, so that the last check would notice if one of the refused writes below
  // had stored the zeros of bytes.
  made.Set(0, 0.5f);
  BYTE bytes[8] = {};
  uint32_t size = 0;
  // The size must be exactly that of a float; 2 bytes are too few and 8 too many.
  EXPECT_EQ(red.setFunction(made.object.Get(), bytes, 2), E_INVALIDARG);
  EXPECT_EQ(red.setFunction(made.object.Get(), bytes, 8), E_INVALIDARG);
  // Without a buffer the call only asks for the size needed, and that counts as a success.
  EXPECT_EQ(red.getFunction(made.object.Get(), nullptr, 0, &size), S_OK);
  EXPECT_EQ(size, 4u);
  EXPECT_EQ(red.getFunction(made.object.Get(), bytes, 2, &size),
            HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER));
  EXPECT_EQ(made.GetAll()[0], 0.5f);
}

TEST(EffectsTest, UnsharpMaskComparesWithABlurOfItsOwn) {
  MadeEffect made(CD2DEffectUnsharpMask::Register);
  // Node 0 is the blur and node 1 the shader. The photo goes to both, the blurred copy becomes the
  // shader's second input, and the shader's result is the output.
  EXPECT_EQ(made.graph->text, "input 0 > 0.0, input 0 > 1.0, 0 > 1.1, > 1");
  // The blur is no draw transform, so the first draw info is that of node 1, with a filter for
  // each of its two inputs.
  EXPECT_EQ(made.graph->drawInfos[0]->inputs.size(), 2u);
  ASSERT_EQ(made.context->effects.size(), 1u);
  auto& blur = *made.context->effects[0].Get();
  EXPECT_EQ(blur.id, CLSID_D2D1GaussianBlur);
  EXPECT_EQ(blur.Get<UINT>(D2D1_GAUSSIANBLUR_PROP_BORDER_MODE), D2D1_BORDER_MODE_HARD);
  EXPECT_EQ(blur.Get<float>(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION), 10);
  // The blur follows each Set at once, with half the number given: 40 makes 20. It gets the number
  // before it is limited, so 1500 makes 750 although the property itself is kept as 1000, and -4
  // makes -2.
  for (float radius : {40.0f, 1500.0f, -4.0f}) {
    made.Set(1, radius);
    EXPECT_EQ(blur.Get<float>(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION), radius / 2);
  }

  ComPtr<ID2D1DrawTransform> transform;
  ASSERT_EQ(made.object->QueryInterface(ID2D1Transform::kIid, transform.PutVoid()), S_OK);
  // The second input is one row taller, which the transform must refuse, as it compares the two
  // pixel by pixel. Once both are equal, the output is that same rectangle.
  D2D1_RECT_L inputs[] = {{0, 0, 100, 100}, {0, 0, 100, 101}}, output = {}, opaque = {};
  EXPECT_EQ(transform->MapInputRectsToOutputRect(inputs, inputs, 2, &output, &opaque), E_INVALIDARG);
  inputs[1] = inputs[0];
  EXPECT_EQ(transform->MapInputRectsToOutputRect(inputs, inputs, 2, &output, &opaque), S_OK);
  EXPECT_EQ(output, inputs[0]);
}

TEST(EffectsTest, AdvancedColorMovesTheHuesOfEachBand) {
  MadeEffect made(CD2DEffectAdvancedColor::Register);
  // One strength, then three groups of eight: hues from 1, saturations from 9 and lightnesses from
  // 17.
  EXPECT_EQ(made.factory->properties.size(), 25u);
  EXPECT_EQ(made.Set(0, 5.0f), S_OK);
  EXPECT_EQ(made.GetConstants(), Values{1});
  // The table has three rows of 256 floats, with 0.5 for no change. The reference stays good only
  // while the effect holds the texture.
  auto& table = static_cast<RecordedTexture&>(*made.graph->drawInfos[0]->tables[1]);
  EXPECT_EQ(table.values, Values(3 * 256, 0.5f));

  made.Set(1, 1.0f);         // Hue_0
  made.Set(9 + 4, -1.0f);    // Saturation_4
  made.Set(17 + 2, 100.0f);  // Lightness_2
  // 17 + 2 is 19. The 100 is kept whole, so this range is wider than that of the strength, where 5
  // became 1.
  EXPECT_EQ(made.GetAll()[19], 100);
  // Needed before the table is read again: the cells below are looked at after the effect has had
  // the chance to upload its changes.
  made.Prepare();
  // The rows of the table are hue, lightness and saturation, not the order of the properties. The
  // first hue band lies across the seam of the circle and so shows at both ends. Cells move in
  // proportion to the setting: 1 adds 0.00347 and 100 adds 0.34722.
  struct {
    const char* name;
    size_t row, column;
    float value;
  } cells[] = {{"start of the circle", 0, 0, 0.50347f}, {"its end", 0, 255, 0.50347f},
               {"another hue", 0, 128, 0.5f},           {"saturation", 2, 126, 0.49653f},
               {"its neighbour", 2, 64, 0.5f},          {"lightness", 1, 41, 0.84722f}};
  for (auto& cell : cells)
    EXPECT_NEAR(table.values[cell.row * 256 + cell.column], cell.value, 2e-5) << cell.name;
}

class EffectDrawingTest : public DrawingTest {};

// Color is blue, green, red, as the bytes lie in a pixel of 24 bits.
CDIBHandle MakePlain(int width, int height, std::array<BYTE, 3> color) {
  CDIBHandle dib = NewDIB({.width = width, .height = height});
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) std::copy(color.begin(), color.end(), dib->GetRow(y) + 3 * x);
  return dib;
}

TEST_F(EffectDrawingTest, ColorsFollowTheSettings) {
  struct {
    const char* name;
    EffectSettings settings;
    std::array<BYTE, 3> first;  // blue, green and red of the first pixel
  } rows[] = {
      {"colour", EffectSettings::Of<CD2DEffectAddSolidColor>({0.1f, 0.4f, 0.8f, 0.5f}), {142, 151, 213}},
      {"grey", EffectSettings::Of<CD2DEffectBlackAndWhite>(), {123, 123, 123}},
      {"some grey", EffectSettings::Of<CD2DEffectBlackAndWhite>({1, 0, 0, -0.2f, 0.25f}), {67, 112, 187}},
      {"above the threshold", EffectSettings::Of<CD2DEffectThreshold>({0.44f}), {255, 255, 255}},
      {"below the threshold", EffectSettings::Of<CD2DEffectThreshold>({0.45f}), {0, 0, 0}},
      {"HSL", EffectSettings::Of<CD2DEffectHSL>({1 / 3.0f, -0.2f, 0.1f}), {133, 197, 94}},
      {"RGB", EffectSettings::Of<CD2DEffectRGB>({-0.5f, 0.2f, 1}), {80, 120, 100}},
      {"levels",
       EffectSettings::Of<CD2DEffectLevels>({0.1f, 1, 2, 0.2f, 1, 1, 0, 0.5f, 1, 0, 1, 2}),
       {146, 222, 213}},
      {"vignette", EffectSettings::Of<CD2DEffectVignette>({-0.5f, 0.5f, 0.5f}), {24, 60, 119}},
      {"exposure", EffectSettings::Of<CD2DEffectExposure>({1, 0.5f}), {56, 236, 255}},
      {"unsharp mask", EffectSettings::Of<CD2DEffectUnsharpMask>({1, 2, 0, 100}), {40, 100, 200}},
      {"gradient", EffectSettings::Of<CD2DEffectGradientMap>({1, 0, 0, 0, 0, 0, 1, 0.5f}), {99, 23, 152}},
      {"colour balance", EffectSettings::Of<CD2DEffectColorBalance>({1 / 3.0f, 0, 0.1f}), {84, 184, 24}},
      {"vibrance", EffectSettings::Of<CD2DEffectVibrance>({0, 0, 0.1f, 0.5f}), {60, 124, 231}},
      {"red turned", EffectSettings::Of<CD2DEffectAdvancedColor>({0, 100}), {40, 170, 200}},
  };
  // Blue 40, green 100, red 200. Some rows can be worked out from this: the added color gives blue
  // 40 + 0.5 * 0.8 * 255 = 142, grey is 0.3 * 200 + 0.59 * 100 + 0.11 * 40 = 123, and RGB turns
  // red into 200 * (1 - 0.5) = 100. The mean of the channels is 0.444 of 255, between the two
  // thresholds.
  CDIBHandle photo = MakePlain(8, 8, {40, 100, 200});
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    CDIBHandle result = ApplyEffect(photo, row.settings);
    ASSERT_TRUE(result);
    const BYTE* first = result->GetRow(0);
    // The first pixel lies in the corner, where a vignette shows. The fourth byte is not compared.
    EXPECT_EQ(std::vector(first, first + 3), std::vector(row.first.begin(), row.first.end()));
  }
}

TEST_F(EffectDrawingTest, NeutralSettingsKeepThePhoto) {
  // Levels are neutral at 0, 1, 1 for each of their four groups, not at zeros. Black and white
  // needs explicit zeros below for a like reason, as its defaults make the photo grey.
  const std::vector<EffectValue> levels = {0, 1, 1, 0, 1, 1, 0, 1, 1, 0, 1, 1};
  struct {
    const char* name;
    EffectSettings settings;
  } rows[] = {
      {"colour", EffectSettings::Of<CD2DEffectAddSolidColor>()},
      {"black and white", EffectSettings::Of<CD2DEffectBlackAndWhite>({0, 0, 0, 0, 0})},
      {"HSL", EffectSettings::Of<CD2DEffectHSL>()},
      {"RGB", EffectSettings::Of<CD2DEffectRGB>()},
      {"levels", EffectSettings::Of<CD2DEffectLevels>(levels)},
      {"vignette", EffectSettings::Of<CD2DEffectVignette>()},
      {"exposure", EffectSettings::Of<CD2DEffectExposure>()},
      {"unsharp mask", EffectSettings::Of<CD2DEffectUnsharpMask>()},
      {"gradient", EffectSettings::Of<CD2DEffectGradientMap>({0, 0, 0, 1, 0, 0, 0, 1})},
      {"colour balance", EffectSettings::Of<CD2DEffectColorBalance>()},
      {"vibrance", EffectSettings::Of<CD2DEffectVibrance>()},
      {"advanced colour", EffectSettings::Of<CD2DEffectAdvancedColor>()},
      {"white balance", EffectSettings::Of<CD2DEffectWhiteBalance>()},
  };
  CDIBHandle photo = ConvertDIBToFormat(MakePattern({.width = 30, .height = 20}), kFormat32);
  CDIBHandle translucent = MakePattern({.width = 30, .height = 20, .bits = 32});
  // Translucent pixels are multiplied by their alpha for drawing and divided afterwards, which
  // loses small differences: with alpha 10, a 100 becomes 4 and comes back as 102. The same way
  // there and back gives the expected pixels.
  CDIBHandle rounded = UnpremultiplyAlpha(PremultiplyAlpha(translucent));
  for (auto& row : rows) {
    EXPECT_TRUE(SamePixels(ApplyEffect(photo, row.settings), photo)) << row.name;
    EXPECT_TRUE(SamePixels(ApplyEffect(translucent, row.settings), rounded)) << row.name;
  }
}

// Callers bring a small table as the second input, which must not limit what is drawn.
TEST_F(EffectDrawingTest, ColorsAreBalancedWithATableOfAnotherSize) {
  // Wider and higher than the table of 256 x 4, so a result cut to the smaller input would be
  // noticed.
  CDIBHandle photo = MakePattern({.width = 300, .height = 9});
  const EffectSettings settings = EffectSettings::Of<CD2DEffectColorBalance>({0.2, 0.1, 0});
  const std::vector<float> values(4096, 0.5f);
  CDIBHandle result = CImageFilter::ApplyD2DEffectToDIB(photo, [&](auto& wrapper, auto& source) {
    // A table is refused without a wrapper, with a wrapper made from nothing, without values, and
    // with a count of 1023.
    EXPECT_FALSE(CreateFloatLUTBitmap(nullptr, values.data(), 4096));
    EXPECT_FALSE(CreateFloatLUTBitmap(MakeSharedDirect2DContextWrapper({}), values.data(), 4096));
    EXPECT_FALSE(CreateFloatLUTBitmap(wrapper, nullptr, 4096));
    EXPECT_FALSE(CreateFloatLUTBitmap(wrapper, values.data(), 1023));
    auto table = CreateFloatLUTBitmap(wrapper, values.data(), 4096);
    // Four floats make a pixel, so 4096 floats are 1024 pixels, laid out as 256 x 4.
    EXPECT_EQ(table->GetSize().width, 256);
    EXPECT_EQ(table->GetSize().height, 4);
    ComPtr<ID2D1Effect> effect = MakeEffect(*wrapper, settings);
    effect->SetInput(0, source.Get());
    effect->SetInput(1, table.Get());
    return effect;
  });
  // The table with 0.5 throughout must change nothing compared with an effect that was given no
  // second input.
  EXPECT_TRUE(SamePixels(result, ApplyEffect(photo, settings)));
}

TEST_F(EffectDrawingTest, WhiteIsBalancedAsOnTheProcessor) {
  CWhiteBalanceTintTemp filter;
  for (auto [temperature, tint] : {std::pair(1.0f, 0.0f), {-1, -1}, {0.3f, 0.5f}, {-0.2f, 1}}) {
    for (int bits : {24, 32, 64}) {
      CDIBHandle photo = MakePattern({.width = 61, .height = 40, .bits = bits});
      // Made opaque, so that multiplying by alpha for drawing does not add rounding of its own to
      // the comparison.
      SetAlphaConstant(photo, 1);
      CWhiteBalanceTintTempParams params;
      // Full strength, because the effect has only temperature and tint to set.
      params.m_fTemperature = temperature, params.m_fTint = tint, params.m_fStrength = 1;
      CDIBHandle expected = ConvertDIBToFormat(filter.Run(photo, &params), kFormat32),
                 drawn = ApplyEffect(photo, EffectSettings::Of<CD2DEffectWhiteBalance>({temperature, tint}));
      ASSERT_TRUE(expected && drawn);
      int farthest = 0;
      for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 4 * 61; ++x)
          farthest = std::max(farthest, std::abs(expected->GetRow(y)[x] - drawn->GetRow(y)[x]));
      // Two levels of difference are allowed, since processor and shader may round differently.
      EXPECT_LE(farthest, 2) << temperature << ", " << tint << ", " << bits;
    }
  }
}

TEST_F(EffectDrawingTest, UnsharpMaskStrengthensEdgesOnly) {
  CDIBHandle photo = MakePlain(64, 16, {100, 100, 100});
  // The right half, from column 32 on, becomes 150, which leaves one upright edge in the middle.
  for (int y = 0; y < 16; ++y) std::memset(photo->GetRow(y) + 3 * 32, 150, 3 * 32);
  // A radius of 4 means a blur with deviation 2, so the outer columns, over 30 pixels from the
  // edge, keep their values.
  CDIBHandle result = ApplyEffect(photo, EffectSettings::Of<CD2DEffectUnsharpMask>({1, 4, 0, 100}));
  ASSERT_TRUE(result);
  const BYTE* row = result->GetRow(8);
  EXPECT_EQ(row[0], 100);
  // Column 31 is the last dark one and must get darker; column 32 is the first light one and must
  // get lighter.
  EXPECT_LT(row[4 * 31], 90);
  EXPECT_GT(row[4 * 32], 160);
  EXPECT_EQ(row[4 * 63], 150);
}

}  // namespace
