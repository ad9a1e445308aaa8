// What effects of several steps are built of, and what their shaders get.
#include "d2d/Direct2DUtils.h"
#include "d2d/effects/AdvancedColor.h"
#include "d2d/effects/Clarity.h"
#include "d2d/effects/Dehaze.h"
#include "d2d/effects/DehazeClarity.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/DenoiseNLM.h"
#include "d2d/effects/Exposure.h"
#include "d2d/effects/HybridSmooth.h"
#include "d2d/effects/LCE.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/LowLight.h"
#include "d2d/effects/PhotoEffect.h"
#include "d2d/effects/SkinTune.h"
#include "d2d/effects/WhiteBalance.h"
#include "imaging/core/DIBFactory.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/d2d/MadeEffect.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// The effects work on the recorders of MadeEffect, so a factory is enough and these tests also run
// where there is no driver. A typical test sets properties, calls Prepare, and then reads what
// reached the graph, the inner effects and the shader constants.
class EffectGraphsTest : public ImagingTest {
 protected:
  EffectGraphsTest() { CreateD2DFactory(); }
  ~EffectGraphsTest() override { ReleaseD2DFactory(); }
};

// A property of all effects of one kind that the graph has.
template <class Value>
std::vector<Value> Told(const MadeEffect& made, const GUID& id, uint32_t index) {
  // The values keep the order of the recorded effects, so front() and back() are those of the
  // first and the last one.
  std::vector<Value> values;
  for (auto& effect : made.context->effects)
    if (effect->id == id) values.push_back(effect->Get<Value>(index));
  return values;
}

// The tolerance is absolute up to 1 and relative above: for 250 it is 0.00025. A wrong size leaves
// only this function, and the test that called it goes on.
void ExpectNear(const Values& values, const Values& expected, float tolerance = 1e-6f) {
  ASSERT_EQ(values.size(), expected.size());
  for (size_t i = 0; i < values.size(); ++i)
    EXPECT_NEAR(values[i], expected[i], tolerance * std::max(1.0f, std::abs(expected[i]))) << i;
}

TEST_F(EffectGraphsTest, SettingsKeepTheirRules) {
  // A vector of two floats, to be offered where a single number belongs.
  constexpr D2D1_VECTOR_2F kSize = {4000, 3000};
  struct {
    const char* name;
    HRESULT (*registerEffect)(ID2D1Factory1*);
    // Whole numbers are read as floats here, so their bits show as tiny values: 1 is 1e-45f, 2 is
    // 3e-45f and 4 is 6e-45f. What lies outside a range is stored as the nearest limit, and NaN as
    // the lower one, such as -1 for the sixth value of local contrast or 1 for the radius of the
    // tone map.
    Values ofNew, given, stored;  // the numbers among them
  } rows[] = {
      {"local contrast",
       CD2DEffectLCE::Register,
       {0, 0, 0, 0, 0, 0, 0, 1000, 1000},
       {1.5f, kNaN, 2, -2, 0.5f, kNaN, 1},
       {1, 0, 1, -1, 0.5f, -1, 1}},
      {"clarity",
       CD2DEffectClarity::Register,
       {0, 0, 0, 0.5f, 1e-45f, 0.01f, 1000, 1000},
       {-2, 0.5f, 2, kNaN},
       {-1, 0.5f, 1, 0}},
      {"skin", CD2DEffectSkinTune::Register, {0, 0, 0.003f, 1000, 1000}, {2, -1, kNaN}, {1, 0, 0}},
      {"dehaze", CD2DEffectDehaze::Register, {0, 1000, 1000, 3e-45f}, {1.7f}, {1}},
      {"dehaze clarity", CD2DEffectDehazeClarity::Register, {0, 8, 6e-45f}, {1.5f, 0.2f}, {1.5f, 1}},
      {"tone map", CD2DEffectLocalToneMap::Register, {64, 1e-45f, 6e-45f}, {kNaN}, {1}},
      {"denoise", CD2DEffectDenoise::Register, {0, 0, 1000, 1000, 1}, {-1, 2}, {0, 1}},
  };
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    MadeEffect made(row.registerEffect);
    EXPECT_EQ(made.GetAll(), row.ofNew);
    // Correcting a number isn't a failure, so even NaN is answered with S_OK.
    for (size_t i = 0; i < row.given.size(); ++i) EXPECT_EQ(made.Set(i, row.given[i]), S_OK);
    Values stored = made.GetAll();
    // Cuts off the properties that the row gives no value for.
    stored.resize(row.stored.size());
    EXPECT_EQ(stored, row.stored);
    // Eight bytes for a property of four are refused.
    EXPECT_EQ(made.Set(0, kSize), E_INVALIDARG);
  }
  MadeEffect toneMap(CD2DEffectLocalToneMap::Register);
  // A number of levels below the minimum of 1 is refused instead of corrected, and the 4 from
  // before stays.
  EXPECT_EQ(toneMap.Set(2, 0u), E_INVALIDARG);
  EXPECT_EQ(toneMap.GetAll()[2], 6e-45f);
}

// Applications list effects by these texts.
TEST_F(EffectGraphsTest, EffectsDescribeThemselvesAsBefore) {
  struct {
    HRESULT (*registerEffect)(ID2D1Factory1*);
    std::vector<std::u16string> texts;
  } rows[] = {
      {CD2DEffectExposure::Register,
       {u"'DisplayName' type='string' value='Exposure'", u"value='Microsoft Corporation'", u"value='Stylize'",
        u"value='Adds a ripple effect that can be animated'", u"<Input name='Source'/></Inputs>"}},
      {CD2DEffectLocalToneMap::Register,
       {u"value='QEL Systems'", u"value='Filter'", u"value='Applies an edge-preserving smooth'",
        u"<Property name='LuminanceMode' type='bool'>", u"<Property name='Min' type='uint32' value='1'/>"}},
      {CD2DEffectLowLight::Register,
       {u"<Input name='Source'/><Input name='LowLightLUT'/>", u"<Property name='XYZ_sw' type='vector3'>",
        u"<Property name='curve' type='blob'>"}},
      {CD2DEffectDehaze::Register,
       {u"value='Photo'", u"<Property name='Default' type='vector2' value='(1000.0, 1000.0)'/>"}},
  };
  for (auto& row : rows) {
    const MadeEffect made(row.registerEffect);
    // Each text is looked for by itself, so the order of the parts in the XML doesn't matter here.
    for (auto& text : row.texts) EXPECT_NE(made.factory->xml.find(text), text.npos) << platform::Utf8(text);
  }
}

TEST_F(EffectGraphsTest, ToneMapsSmoothInLevelsOnASmallerCopy) {
  // Each level has 0.4 times the radius of the next: 64, 25.6, 10.24, 4.096. A radius above 100 is
  // worked off as 100 on a copy shrunk to match, so 250 gives the scale 0.4. An infinite one
  // counts as 1 << 20, which keeps the scale above 0.
  struct {
    const char* name;
    float radius;
    uint32_t levels;
    float scale;
    Values radii;
  } rows[] = {{"as it is new", 64, 4, 1, {4.096f, 10.24f, 25.6f, 64}},
              {"large", 250, 4, 0.4f, {6.4f, 16, 40, 100}},
              {"one level", 100, 1, 1, {100}},
              {"beyond any picture", INFINITY, 1, 100.0f / (1 << 20), {100}}};
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    MadeEffect made(CD2DEffectLocalToneMap::Register);
    made.Set(0, row.radius);
    made.Set(2, row.levels);
    EXPECT_EQ(made.Prepare(), S_OK);
    Values radii, deviations = Told<float>(made, CLSID_D2D1GaussianBlur, 0);
    for (auto& info : made.graph->drawInfos) radii.push_back(info->constants.at(0));
    // On a smaller copy one more shader runs at the end, and its first constant is the scale. It
    // is taken off so that only the radii of the levels are left.
    if (row.scale < 1) {
      ExpectNear({radii.back()}, {row.scale});
      radii.pop_back();
    }
    ExpectNear(radii, row.radii);
    // The deviation of each blur is a quarter of its level's radius.
    for (float& deviation : deviations) deviation *= 4;
    ExpectNear(deviations, row.radii);
    auto scales = Told<D2D1_VECTOR_2F>(made, CLSID_D2D1Scale, 0);
    // There is one scaling step even when the scale is 1.
    ASSERT_EQ(scales.size(), 1u);
    ExpectNear({scales[0].x, scales[0].y}, {row.scale, row.scale});
  }
  MadeEffect made(CD2DEffectLocalToneMap::Register);
  made.Set(2, 1u);
  made.Prepare();
  // In this text "2 > 3.1" means that step 2 feeds input 1 of step 3, "input 0" is the input of
  // the whole effect, and the last entry names the step whose output is the result.
  EXPECT_EQ(made.graph->text, "input 0 > 0.0, 0 > 1.0, 1 > 2.0, 0 > 3.0, 2 > 3.1, > 3");
  made.Set(2, UINT32_MAX);
  made.Prepare();
  // However many levels are asked for, 16 are the most that are built.
  EXPECT_EQ(made.graph->drawInfos.size(), 16u);
}

TEST_F(EffectGraphsTest, ShadersGetWhatHasBeenSet) {
  constexpr D2D1_VECTOR_2F kSize = {4000, 3000};
  MadeEffect clarity(CD2DEffectClarity::Register);
  ExpectNear(clarity.GetConstants(), {0, 0, 0, 0.25f});
  EXPECT_EQ(clarity.graph->text, "input 0 > 0.0, input 0 > 1.0, 0 > 1.1, > 1");
  const GUID toneMap = CD2DEffectLocalToneMap::kInfo.id;
  // The radius is a hundredth of the picture's diagonal. The 1000 by 1000 of a new effect gives
  // 1414.2136 / 100, and the 4000 by 3000 set below gives 5000 / 100 = 50.
  ExpectNear(Told<float>(clarity, toneMap, 0), {14.142136f});
  EXPECT_EQ(Told<uint32_t>(clarity, toneMap, 2), std::vector{1u});
  clarity.Set(0, 0.5f);
  clarity.Set(6, kSize);
  // While property 4 is on, a strength of 0.5 reaches the shader as 0.625; switched off below, it
  // arrives as 0.5.
  ExpectNear(clarity.GetConstants(), {0.625f, 0, 0, 0.25f});
  EXPECT_EQ(Told<uint32_t>(clarity, toneMap, 2).back(), 4u);
  EXPECT_EQ(Told<float>(clarity, toneMap, 0).back(), 50);
  clarity.Set(4, 0u);
  ExpectNear(clarity.GetConstants(), {0.5f, 0, 0, 0.25f});
  // Without property 4 a plain blur takes the place of the tone map, with a deviation of half its
  // radius of 50.
  ExpectNear(Told<float>(clarity, CLSID_D2D1GaussianBlur, 0), {25});

  MadeEffect dehaze(CD2DEffectDehaze::Register);
  dehaze.Set(0, 0.5f);
  dehaze.Set(1, kSize);
  EXPECT_EQ(dehaze.GetConstants(), Values{0.5f});
  EXPECT_EQ(
      dehaze.graph->text,
      "input 0 > 0.0, 0 > 1.0, 1 > 2.0, 2 > 3.0, input 0 > 4.0, 0 > 4.1, 3 > 4.2, 4 > 5.0, 3 > 5.1, > 5");
  // All sizes follow from the diagonal of 5000: a fortieth for the tone map, a twentieth for the
  // blur, and a four hundredth for the radius of the inner clarity step, which also gets half of
  // the strength.
  ExpectNear(Told<float>(dehaze, toneMap, 0), {125});
  ExpectNear(Told<float>(dehaze, CLSID_D2D1GaussianBlur, 0), {250});
  ExpectNear(Told<float>(dehaze, CD2DEffectDehazeClarity::kInfo.id, 0), {0.25f});
  ExpectNear(Told<float>(dehaze, CD2DEffectDehazeClarity::kInfo.id, 1), {12.5f});

  MadeEffect details(CD2DEffectDehazeClarity::Register);
  details.Set(0, 1.5f);
  details.Prepare();
  // The radii are 8, 3.2, 1.28 and 0.512, from the last step to the first. Each blur gets a
  // quarter of that, but the shader gets no radius below 1, which is why the first step has 1 next
  // to a deviation of 0.128.
  ASSERT_EQ(details.graph->drawInfos.size(), 4u);
  EXPECT_EQ(details.graph->drawInfos[0]->constants, (Values{1, 1.5f}));
  ExpectNear(details.graph->drawInfos[3]->constants, {8, 1.5f});
  ExpectNear(Told<float>(details, CLSID_D2D1GaussianBlur, 0), {0.128f, 0.32f, 0.8f, 2});
}

TEST_F(EffectGraphsTest, DenoisingWorksOnThreeSizes) {
  MadeEffect made(CD2DEffectDenoise::Register);
  made.Set(0, 0.5f);
  made.Set(1, 0.5f);
  made.Set(2, D2D1_VECTOR_2F{1001, 601});
  made.Set(3, 0.25f);
  EXPECT_EQ(made.Prepare(), S_OK);
  // What the shader multiplies by, worked out here a second time for comparison. The 0.001 keeps
  // the divisor above 0 when the amount is 0.
  auto factor = [](float amount) { return 1 / (2 * std::pow(amount * 0.37f + 0.001f, 3.0f)); };
  ASSERT_EQ(made.graph->drawInfos.size(), 3u);
  // The third constant belongs to the amounts 0.0625, 0.125 and 0.25, doubled from step to step;
  // the fourth uses 0.25 in all three.
  for (int i = 0; i < 3; ++i)
    ExpectNear(made.graph->drawInfos[i]->constants, {1, 1, factor(0.0625f * (1 << i)), factor(0.25f)}, 1e-5f);
  auto scales = Told<D2D1_VECTOR_2F>(made, CLSID_D2D1Scale, 0);
  ASSERT_EQ(scales.size(), 6u);
  // Halves are rounded up to whole pixels, 1001 by 601 to 501 by 301. Scaling by the quotient of
  // the whole sizes, and not by 0.5 and 2, leads back to exactly 1001 by 601.
  EXPECT_EQ(scales.front(), (D2D1_VECTOR_2F{501 / 1001.0f, 301 / 601.0f}));
  EXPECT_EQ(scales.back(), (D2D1_VECTOR_2F{1001 / 501.0f, 601 / 301.0f}));

  // Without an image there is no size.
  made.Set(0, 0.0f);
  made.Set(2, D2D1_VECTOR_2F{0, kNaN});
  EXPECT_EQ(made.Prepare(), S_OK);
  // With the amount 0 only 0.001 is left: 1 / (2 * 0.001³) is 500 million, apart from the rounding
  // of floats.
  EXPECT_EQ(made.graph->drawInfos[0]->constants[2], 499999904.0f);
  // A size of 0 or NaN must not get into a quotient, so the scale is 1.
  EXPECT_EQ(Told<D2D1_VECTOR_2F>(made, CLSID_D2D1Scale, 0).back(), (D2D1_VECTOR_2F{1, 1}));
}

TEST_F(EffectGraphsTest, TransformsReadAsFarAsTheyHaveTo) {
  constexpr D2D1_RECT_L kOutput = {10, 10, 20, 20};
  // The transforms are made directly, without an effect around them, as only their rectangles
  // matter here.
  ComPtr<RecordedContext> context(new RecordedContext);
  ComPtr smooth(new CD2DTransformHybridSmooth(context.Get()));
  ComPtr clarity(new CD2DTransformDehazeClarity(context.Get()));
  ComPtr denoise(new CD2DTransformDenoiseNLM(context.Get()));
  smooth->SetRadius(4.2f);
  clarity->SetRadius(2.5f);
  struct {
    const char* name;
    ID2D1DrawTransform* transform;
    // How many pixels beyond the output each input is read, with fractions rounded up: a radius of
    // 4.2 reaches 5 pixels, so {10, 10, 20, 20} needs {5, 5, 25, 25}. An input with 0 is read just
    // where it is drawn.
    std::vector<int> reach;
  } rows[] = {{"smooth", smooth.Get(), {0, 5}},
              {"clarity", clarity.Get(), {0, 3, 0}},
              {"denoise", denoise.Get(), {2}}};
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Has room for one more than the three inputs there are at most, since the next call claims an
    // extra one.
    D2D1_RECT_L read[4] = {};
    const auto count = static_cast<uint32_t>(row.reach.size());
    EXPECT_EQ(row.transform->GetInputCount(), count);
    EXPECT_EQ(row.transform->MapOutputRectToInputRects(&kOutput, read, count + 1), E_INVALIDARG);
    EXPECT_EQ(row.transform->MapOutputRectToInputRects(&kOutput, read, count), S_OK);
    for (uint32_t i = 0; i < count; ++i)
      EXPECT_EQ(read[i],
                (D2D1_RECT_L{10 - row.reach[i], 10 - row.reach[i], 20 + row.reach[i], 20 + row.reach[i]}));
  }
  D2D1_RECT_L read[2];
  smooth->SetRadius(INFINITY);
  EXPECT_EQ(smooth->MapOutputRectToInputRects(&kOutput, read, 2), S_OK);
  // An infinite radius has to become a large rectangle; it must not wrap round to a small or
  // negative one.
  EXPECT_GT(read[1].right, 100000);
  smooth->SetRadius(kNaN);
  // NaN falls back to the smallest radius, as it does for the properties.
  EXPECT_EQ(smooth->GetRadius(), 1);
}

TEST_F(EffectGraphsTest, TablesFollowTheSettings) {
  // Prepare comes first because it builds the table from the settings. The values are returned as
  // a copy, so an earlier table can still be compared after the next change.
  auto table = [](MadeEffect& made, uint32_t index) {
    EXPECT_EQ(made.Prepare(), S_OK);
    return static_cast<RecordedTexture&>(*made.graph->drawInfos.back()->tables.at(index)).values;
  };
  MadeEffect contrast(CD2DEffectLCE::Register);
  Values same = table(contrast, 2);
  // Each row of 256 entries runs from 0 to 1, which leaves every level as it is.
  for (size_t i = 0; i < same.size(); ++i) ASSERT_NEAR(same[i], static_cast<float>(i % 256) / 255, 1e-6f);
  contrast.Set(0, 1.0f);
  Values brighter = table(contrast, 2);
  // Property 0 works fully in row 0, where level 51 rises from 0.2 to 0.84, and not at all in row
  // 15, where it stays 51 / 255 = 0.2.
  ExpectNear({brighter[51], brighter[128], brighter[255], brighter[15 * 256 + 51]}, {0.84f, 1, 1, 0.2f});
  contrast.Set(0, 0.0f);
  contrast.Set(1, 1.0f);
  Values darker = table(contrast, 2);
  // Property 1 works from the other end: row 0 keeps its 0.2, and row 15 is darkened down to 0 at
  // level 128.
  ExpectNear({darker[51], darker[15 * 256 + 230], darker[15 * 256 + 128]}, {0.2f, 0.6367f, 0}, 1e-4f);

  MadeEffect skin(CD2DEffectSkinTune::Register);
  skin.Set(0, 1.0f);
  skin.Set(1, 1.0f);
  Values weights = table(skin, 2);
  // The cube lies flat in 16 rows, one for each green, with 16 blocks for blue and red running
  // inside a block. For (15, 10, 7) that is texel 10 * 256 + 16 * 7 + 15 = 2687, which starts at
  // float 10748.
  auto texel = [&](size_t red, size_t green, size_t blue) {
    auto first = weights.begin() + static_cast<ptrdiff_t>(4 * (green * 256 + 16 * blue + red));
    return Values(first, first + 4);
  };
  ExpectNear(texel(15, 10, 7), {0.8226f, 0.9070f, 0.1375f, 1}, 1e-4f);
  ExpectNear(texel(15, 0, 0), {0.99995f, 0.99997f, 0.9727f, 1}, 1e-4f);
  EXPECT_NEAR(texel(15, 15, 0)[0], 0.2494f, 1e-4f);
  // A middle grey gets no weight.
  EXPECT_NEAR(texel(8, 8, 8)[0], 0, 1e-6f);

  MadeEffect night(CD2DEffectLowLight::Register);
  std::array<float, 256> curve = {};
  // A new effect has a curve of 256 zeros.
  EXPECT_EQ(table(night, 1), Values(256));
  ExpectNear(night.GetConstants(), {0.96422f, 1, 1.61174f, 0.5f, 0.01f}, 1e-5f);
  // Only the last entry differs, so a table that was cut short or turned round would show.
  curve[255] = 1;
  EXPECT_EQ(night.Set(1, curve), S_OK);
  // One float instead of 256 is refused, and the check after it shows that the curve set before is
  // still there.
  EXPECT_EQ(night.Set(1, 1.0f), E_INVALIDARG);
  EXPECT_EQ(table(night, 1), Values(curve.begin(), curve.end()));
}

// Tables come from the application, one for each number.
struct Looks : IColorLUTProvider {
  // A number past the end gives an empty handle, as from an application without such a table.
  CDIBHandle GetColorLUT(uint32_t id) override { return id < looks.size() ? looks[id] : CDIBHandle(); }
  std::vector<CDIBHandle> looks;
};

TEST_F(EffectGraphsTest, LooksAreTheApplicationsTablesFromTheTop) {
  MadeEffect made(CD2DEffectPhotoEffect::Register);
  auto texels = [&](uint32_t id) {
    made.Set(0, id);
    EXPECT_EQ(made.Prepare(), S_OK);
    auto& tables = made.graph->drawInfos.back()->tables;
    // Without a usable picture the shader gets no table, which the tests see as an empty list.
    if (!tables.contains(1)) return std::vector<BYTE>();
    const Values& values = static_cast<RecordedTexture&>(*tables[1]).values;
    // The recorder keeps the texture as floats, though it holds four bytes for each texel; here
    // they are read as bytes again.
    auto* bytes = reinterpret_cast<const BYTE*>(values.data());
    return std::vector<BYTE>(bytes, bytes + values.size() * sizeof(float));
  };
  EXPECT_TRUE(texels(0).empty()) << "nobody has any";

  Looks provider;
  // The provider is a local variable, so it has to be taken off again at the end of the test.
  CD2DEffectPhotoEffect::SetLUTProvider(&provider);
  // Numbers the bytes in tens from the first stored row on: the 2 by 2 picture holds 10 to 60 in
  // row 0 and 70 to 120 in row 1.
  auto make = [&](int bits, int width, int height) {
    provider.looks.push_back(NewDIB({.width = width, .height = height, .bits = bits}));
    for (int y = 0; y < height; ++y)
      for (int i = 0; i < width * bits / 8; ++i)
        provider.looks.back()->GetRow(y)[i] = static_cast<BYTE>(10 * (y * width * bits / 8 + i + 1));
  };
  make(24, 2, 2);
  make(32, 1, 1);
  make(8, 1, 1);
  // The last stored row is the top of the picture and comes first. Blue, green and red are turned
  // round, so 70, 80, 90 becomes 90, 80, 70, and the missing alpha is filled in as 255.
  EXPECT_EQ(texels(0),
            (std::vector<BYTE>{90, 80, 70, 255, 120, 110, 100, 255, 30, 20, 10, 255, 60, 50, 40, 255}));
  // With 32 bits the picture's own alpha of 40 is kept.
  EXPECT_EQ(texels(1), (std::vector<BYTE>{30, 20, 10, 40})) << "another size";
  EXPECT_TRUE(texels(2).empty()) << "no colours";
  EXPECT_TRUE(texels(3).empty()) << "none for this number";
  CD2DEffectPhotoEffect::SetLUTProvider(nullptr);
}

TEST_F(EffectGraphsTest, WhatWasNeverPutIntoAGraphFails) {
  for (auto registerEffect :
       {CD2DEffectAdvancedColor::Register, CD2DEffectClarity::Register, CD2DEffectDenoise::Register,
        CD2DEffectExposure::Register, CD2DEffectLCE::Register, CD2DEffectLowLight::Register,
        CD2DEffectPhotoEffect::Register, CD2DEffectSkinTune::Register, CD2DEffectWhiteBalance::Register}) {
    ComPtr<RecordedFactory> factory(new RecordedFactory);
    ComPtr<IUnknown> object;
    registerEffect(factory.Get());
    // Makes the effect straight from what was registered and never gives it a graph, so it has
    // nothing to draw with. PrepareForRender must answer with an error instead of reaching for it.
    factory->create(object.Put());
    auto& effect = *static_cast<ID2D1EffectImpl*>(object.Get());
    EXPECT_EQ(effect.PrepareForRender(D2D1_CHANGE_TYPE_NONE), E_FAIL) << platform::Utf8(factory->xml);
  }
}

// Or their layer would be left out, as if the device lacked the effect.
TEST_F(EffectGraphsTest, StepsWithoutMemoryFailAsSuch) {
  for (auto registerEffect :
       {CD2DEffectDehazeClarity::Register, CD2DEffectDenoise::Register, CD2DEffectLocalToneMap::Register}) {
    MadeEffect made(registerEffect);
    // Set after the effect has been made, so that the failure meets the steps that Prepare builds.
    made.context->loading = E_OUTOFMEMORY;
    // Lack of memory is thrown and not returned, which keeps it apart from the other failures.
    EXPECT_THROW(made.Prepare(), std::bad_alloc) << platform::Utf8(made.factory->xml);
  }
}

TEST_F(EffectGraphsTest, AShaderThatIsRefusedIsReportedOnce) {
  // Refuses the shader and leaves the rest to the recorder.
  struct Refusing : RecordedDrawInfo {
    HRESULT SetPixelShader(const GUID&, D2D1_PIXEL_OPTIONS) override { return E_INVALIDARG; }
  };
  for (auto registerEffect :
       {CD2DEffectClarity::Register, CD2DEffectPhotoEffect::Register, CD2DEffectSkinTune::Register}) {
    const MadeEffect made(registerEffect);
    ComPtr<ID2D1DrawTransform> transform;
    // These effects are their own transform, so the object itself can be asked for it.
    ASSERT_EQ(made.object->QueryInterface(ID2D1DrawTransform::kIid, transform.PutVoid()), S_OK);
    int reports = 0;
    platform::SetDebugSink([&](auto&) { ++reports; });
    // The error has to come back unchanged, and the layers it passes through must not each report
    // it.
    EXPECT_EQ(transform->SetDrawInfo(ComPtr<ID2D1DrawInfo>(new Refusing).Get()), E_INVALIDARG);
    // Taken off before the expectations, since the sink refers to the local count.
    platform::SetDebugSink(nullptr);
    EXPECT_EQ(reports, 1) << platform::Utf8(made.factory->xml);
  }
}

}  // namespace
