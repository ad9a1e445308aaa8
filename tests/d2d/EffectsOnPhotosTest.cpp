// What effects of several steps make of whole photos.
#include <cmath>
#include <cstdlib>
#include <functional>
#include <random>

#include "d2d/effects/Clarity.h"
#include "d2d/effects/Dehaze.h"
#include "d2d/effects/DehazeClarity.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/LCE.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/LowLight.h"
#include "d2d/effects/SkinTune.h"
#include "imaging/conversion/ConvertDIB.h"
#include "tests/d2d/ColorCube.h"
#include "tests/d2d/EffectSettings.h"
#include "tests/imaging/ReadPhoto.h"

namespace {

// Draws effects on whole photos and judges the pixels that come back. MakeEffects lists the
// effects with one common amount, and the tests go through that list on patterns, plain areas and
// a sky, while others pick single effects for a wire, a very wide photo or spoiled copies of a
// real one. ApplyEffect makes a new effect for each drawing; only the test of changed settings
// draws one effect twice. Tests that use the whole list first make a ColorCube, which lives until
// they end.
class EffectsOnPhotosTest : public DrawingTest {};

struct NamedEffect {
  const char* name;
  EffectSettings settings;
};

// Set to change nothing or, with 1, as much as they can.
std::vector<NamedEffect> MakeEffects(D2D1_VECTOR_2F size, float amount) {
  std::array<float, 256> curve;
  curve.fill(amount);
  // A uint32_t, so that its bytes go out as an integer and not as the float 1. It is the same for
  // each amount.
  const uint32_t look = 1;
  // Values are matched to properties by position alone, so a property inserted into an effect
  // needs its value at the same place here. A size counts as one value of eight bytes.
  return {{"local contrast", EffectSettings::Of<CD2DEffectLCE>({amount, amount, 0, 0, 0, 0, 0, size})},
          {"clarity", EffectSettings::Of<CD2DEffectClarity>({amount, amount, amount, 0.5, 1u, 0.01, size})},
          {"clarity, blurred", EffectSettings::Of<CD2DEffectClarity>({amount, 0, 0, 0.5, 0u, 0.01, size})},
          {"skin", EffectSettings::Of<CD2DEffectSkinTune>({amount, amount, 0.01, size})},
          {"dehaze", EffectSettings::Of<CD2DEffectDehaze>({amount, size})},
          {"dehaze clarity", EffectSettings::Of<CD2DEffectDehazeClarity>({amount})},
          {"denoise", EffectSettings::Of<CD2DEffectDenoise>({amount, amount, size})},
          {"look", EffectSettings::Of<CD2DEffectPhotoEffect>({look})},
          {"night", EffectSettings::Of<CD2DEffectLowLight>({D2D1_VECTOR_3F{0.9f, 1, 1.6f}, curve})}};
}

D2D1_VECTOR_2F SizeOf(const CDIBHandle& photo) {
  return {static_cast<float>(photo->GetWidth()), static_cast<float>(photo->GetHeight())};
}

TEST_F(EffectsOnPhotosTest, NeutralSettingsKeepPhotosOfAnySize) {
  const ColorCube sameColors([](Bgr24 color) { return color; });
  // The first entry is spelled out as a std::pair so that the type of the list can be deduced; the
  // others can then be bare braces.
  for (auto [width, height] : {std::pair(1, 1), {7, 5}, {3, 900}, {1001, 601}}) {
    // Expected in 32 bits, the format in which the drawn result is compared.
    CDIBHandle photo = MakePattern({.width = width, .height = height}),
               expected = ConvertDIBToFormat(photo, kFormat32);
    for (auto& effect : MakeEffects(SizeOf(photo), 0))
      EXPECT_TRUE(SamePixels(ApplyEffect(photo, effect.settings), expected))
          << effect.name << ", " << width << " x " << height;
  }
}

// On the way they are made smaller and a little too large again.
TEST_F(EffectsOnPhotosTest, PhotosMayBeAsLargeAsTheDeviceAllows) {
  const int largest = static_cast<int>(MakeContext()->GetDeviceContext()->GetMaximumBitmapSize());
  for (int width : {largest - 2, largest}) {
    CDIBHandle photo = MakePattern({.width = width, .height = 4});
    // The effect is told of a square with the photo's width as its side, although the photo has
    // only 4 rows.
    const auto side = static_cast<float>(width);
    CDIBHandle result =
        ApplyEffect(photo, EffectSettings::Of<CD2DEffectDehaze>({0, D2D1_VECTOR_2F{side, side}}));
    EXPECT_TRUE(SamePixels(result, ConvertDIBToFormat(photo, kFormat32))) << width;
  }
}

TEST_F(EffectsOnPhotosTest, PlainColorsStayPlainUpToTheirRim) {
  // Exchanges red and blue. The test still holds with it, because a cube gives equal colors equal
  // results and no particular color is expected below.
  const ColorCube swapped([](Bgr24 color) { return Bgr24{color.red, color.green, color.blue}; });
  for (auto [width, height] : {std::pair(7, 5), {3, 900}, {301, 201}}) {
    CDIBHandle photo = NewDIB({.width = width, .height = height});
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) PixelRow<Bgr24>(*photo, y)[x] = {90, 120, 200};
    auto effects = MakeEffects(SizeOf(photo), 1);
    // Not part of MakeEffects, so this is the only test here that draws it.
    effects.push_back({"tone map", EffectSettings::Of<CD2DEffectLocalToneMap>({250})});
    for (auto& effect : effects) {
      SCOPED_TRACE(effect.name);
      CDIBHandle result = ApplyEffect(photo, effect.settings);
      ASSERT_TRUE(result);
      // The corner pixel is the measure for all others, so an effect may change the color as long
      // as it does so evenly. Byte 3 is alpha and must stay opaque.
      const BYTE* first = result->GetRow(0);
      EXPECT_EQ(first[3], 255);
      int others = 0;
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) others += std::memcmp(result->GetRow(y) + 4 * x, first, 4) != 0;
      EXPECT_EQ(others, 0) << width << " x " << height;
    }
  }
}

TEST_F(EffectsOnPhotosTest, ClearSkiesGetNoBands) {
  const ColorCube sameColors([](Bgr24 color) { return color; });
  constexpr int kWidth = 900, kHeight = 600;
  CDIBHandle sky = NewDIB({.width = kWidth, .height = kHeight});
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // The glow adds 50 at its center (640, 180) and about 18 at a distance of 220, where it has
      // fallen to 50 / e.
      const double glow = 50 * std::exp(-std::hypot(x - 640, y - 180) / 220);
      // The sums stay within a byte: green, the largest, remains below 120 + 75 + 50 = 245. They
      // also change by less than 0.4 from one pixel to the next, so after rounding neighbours
      // differ by 1 at most.
      auto channel = [&](double value) { return static_cast<BYTE>(std::lround(value)); };
      PixelRow<Bgr24>(*sky, y)[x] = {channel(200 + y / 60.0), channel(120 + y / 8.0 + glow),
                                     channel(80 + y / 6.0 + glow)};
    }
  }
  for (auto& effect : MakeEffects(SizeOf(sky), 1)) {
    CDIBHandle result = ApplyEffect(sky, effect.settings);
    ASSERT_TRUE(result) << effect.name;
    int farthest = 0;
    // Starts at the second row and the second pixel, so that there is a neighbour above and one to
    // the left. Going back 4 bytes reaches the same channel of the pixel before.
    for (int y = 1; y < kHeight; ++y)
      for (int i = 4; i < 4 * kWidth; ++i)
        farthest = std::max({farthest, std::abs(result->GetRow(y)[i] - result->GetRow(y)[i - 4]),
                             std::abs(result->GetRow(y)[i] - result->GetRow(y - 1)[i])});
    EXPECT_LE(farthest, 3) << effect.name;  // the steps that were there, stretched by the contrast
  }
}

// Wide surroundings are looked at on a smaller copy, in which a wire is thinner than a pixel.
TEST_F(EffectsOnPhotosTest, WiresAgainstTheSkyStayEven) {
  constexpr int kWidth = 300, kHeight = 100, kSky = 190, kWire = 45;
  // Distance at right angles from the line y = 20 + 0.2 x. The line reaches y = 80 at the right
  // edge and so stays inside the photo.
  auto distance = [](int x, int y) { return std::abs(y - 20 - x * 0.2) / std::hypot(1, 0.2); };
  CDIBHandle photo = NewDIB({.width = kWidth, .height = kHeight});
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      // Full wire up to 1 pixel from the line, then fading to sky at 2. At a distance of 1.5 the
      // share is 0.5, which gives 190 - 72.5, stored as 117.
      const double share = std::clamp(2 - distance(x, y), 0.0, 1.0);
      std::memset(photo->GetRow(y) + 3 * x, static_cast<int>(kSky + share * (kWire - kSky)), 3);
    }
  const D2D1_VECTOR_2F size = {6000, 4000};  // of the photo that this is a part of
  struct {
    const char* name;
    EffectSettings settings;
  } rows[] = {{"local contrast", EffectSettings::Of<CD2DEffectLCE>({0.7, 0.7, 0, 0, 0, 0, 0, size})},
              {"dehaze", EffectSettings::Of<CD2DEffectDehaze>({0.7, size})}};
  for (auto& row : rows) {
    const CDIBHandle result = ApplyEffect(photo, row.settings);
    ASSERT_TRUE(result) << row.name;
    std::vector<int> wire, sky;
    for (int y = 0; y < kHeight; ++y)
      for (int x = 30; x < kWidth - 30; ++x) {
        // Only the core and the clear sky are judged, each of one value before the effect, 45 and
        // 190; the soft edge between them is left out. The photo is grey, so one channel is looked
        // at.
        if (distance(x, y) < 0.5) wire.push_back(result->GetRow(y)[4 * x]);
        if (distance(x, y) > 2) sky.push_back(result->GetRow(y)[4 * x]);
      }
    for (auto* part : {&wire, &sky}) {
      auto [darkest, lightest] = std::minmax_element(part->begin(), part->end());
      // Allows the effect to change wire and sky, but not by amounts that differ much along the
      // wire or across the sky.
      EXPECT_LE(*lightest - *darkest, 30) << row.name << (part == &wire ? ", wire" : ", sky");
    }
  }
}

// One effect object, drawn before and after a change, against a fresh one.
TEST_F(EffectsOnPhotosTest, WhatIsChangedBetweenDrawingsCounts) {
  const ColorCube sameColors([](Bgr24 color) { return color; });
  CDIBHandle photo = MakePattern({.width = 60, .height = 40});
  // Both lists have the same order, so equal positions hold the same effect. The second size is
  // not that of the photo, so the size property changes along with the strengths.
  auto before = MakeEffects(SizeOf(photo), 0.2f), after = MakeEffects({600, 900}, 0.9f);
  auto wrapper = MakeContext();
  auto source = wrapper->GetD2DBitmapFromDIB(photo, false, false, true);
  auto target =
      wrapper->GetBlankD2DBitmap({60, 40}, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
  // Draws into the one target that all drawings share, hence the Clear. The pixels are read only
  // after EndDraw, as Direct2D may hold back drawing commands until then.
  auto draw = [&](ID2D1Effect& effect) {
    ComPtr<ID2D1Image> output;
    effect.GetOutput(output.Put());
    wrapper->BeginDraw();
    wrapper->GetDeviceContext()->SetTarget(target.Get());
    wrapper->GetDeviceContext()->Clear();
    wrapper->GetDeviceContext()->DrawImage(output.Get());
    EXPECT_EQ(wrapper->EndDraw(), S_OK);
    return wrapper->GetDIBFromD2DBitmap(target);
  };
  for (size_t i = 0; i < before.size(); ++i) {
    ComPtr<ID2D1Effect> effect = MakeEffect(*wrapper, before[i].settings);
    ASSERT_TRUE(effect) << before[i].name;
    effect->SetInput(0, source.Get());
    // The result is dropped. This drawing makes the effect work with its first settings, so that
    // anything it kept from them would show in the next one.
    draw(*effect.Get());
    SetValues(*effect.Get(), after[i].settings.values);
    // ApplyEffect makes an effect that never had the earlier settings, which is what the changed
    // one must equal.
    EXPECT_TRUE(SamePixels(draw(*effect.Get()), ApplyEffect(photo, after[i].settings))) << before[i].name;
  }
}

TEST_F(EffectsOnPhotosTest, AThousandDrawingsTakeNoMoreMemoryThanAHundred) {
  if (!kIsMemoryFreed) GTEST_SKIP();
  const ColorCube sameColors([](Bgr24 color) { return color; });
  CDIBHandle photo = MakePattern({.width = 60, .height = 40});
  // Made once, before the measurement; the calls below take the effects in turn.
  const auto effects = MakeEffects(SizeOf(photo), 0.5f);
  EXPECT_LE(GrowthOver1000(
                [&](size_t i) { EXPECT_TRUE(ApplyEffect(photo, effects[i % effects.size()].settings)); }),
            4);
}

// How alike two photos are, in decibels.
double PeakSignalToNoise(const CDIBHandle& a, const CDIBHandle& b) {
  double sum = 0;
  for (int y = 0; y < a->GetHeight(); ++y) {
    for (int x = 0; x < a->GetWidth(); ++x) {
      const Bgr24 &p = PixelRow<Bgr24>(*a, y)[x], &q = PixelRow<Bgr24>(*b, y)[x];
      // Bytes become int before they are subtracted, so the differences can be negative.
      for (int away : {p.blue - q.blue, p.green - q.green, p.red - q.red}) sum += away * away;
    }
  }
  // The largest possible square over the mean square of the differences: if each channel is off by
  // 8, that is 65025 / 64, about 30 dB. Equal photos have a sum of 0 and give infinity. Both
  // photos must have 24 bits and the same size.
  return 10 * std::log10(255.0 * 255 * 3 * a->GetWidth() * a->GetHeight() / sum);
}

class EffectsCorpusTest : public DrawingTest {};

TEST_F(EffectsCorpusTest, SpoiledPhotosAreRestored) {
  CDIBHandle photo = ReadPhoto(CORPUS "/photo/flower_small.rgb.depth8.ppm");
  if (!photo) GTEST_SKIP() << "no photo";
  const D2D1_VECTOR_2F size = SizeOf(photo);
  // Makes a changed copy and leaves the photo alone. The function given is called for each channel
  // of each pixel, so noise differs between the channels too.
  auto spoil = [&](const std::function<double(double value, double away)>& change) {
    CDIBHandle spoiled = NewDIB({.width = photo->GetWidth(), .height = photo->GetHeight()});
    for (int y = 0; y < photo->GetHeight(); ++y) {
      for (int x = 0; x < photo->GetWidth(); ++x) {
        // 0 in the middle and 1 at the top left corner, whatever the shape of the photo.
        const double away = std::hypot(x / size.x - 0.5, y / size.y - 0.5) / std::sqrt(0.5);
        for (int i = 0; i < 3; ++i) {
          const double value = change(photo->GetRow(y)[3 * x + i], away);
          // Limited before the cast, since noise can push a value below 0 or above 255, which a
          // byte cannot hold.
          spoiled->GetRow(y)[3 * x + i] = static_cast<BYTE>(std::lround(std::clamp(value, 0.0, 255.0)));
        }
      }
    }
    return spoiled;
  };
  // A fixed seed, so that repeated runs get the same noise and the limits below can be close.
  std::mt19937 random(1);
  std::normal_distribution<double> noise(0, 8);
  // Haze mixes in 40 percent of a light grey, so 0 becomes 94 and 255 becomes 247. The dark
  // corners keep 30 percent: 200 becomes 60 there.
  const CDIBHandle noisy = spoil([&](double value, double) { return value + noise(random); }),
                   hazy = spoil([](double value, double) { return 0.6 * value + 0.4 * 235; }),
                   dark = spoil([](double value, double away) { return value * (1 - 0.7 * away * away); });
  struct {
    const char* name;
    CDIBHandle spoiled;
    EffectSettings settings;
    double reached;  // decibels
  } rows[] = {
      {"noise", noisy, EffectSettings::Of<CD2DEffectDenoise>({0.5, 0.5, size}), 33},
      {"noise, strongly", noisy, EffectSettings::Of<CD2DEffectDenoise>({1, 1, size}), 35.5},
      {"haze", hazy, EffectSettings::Of<CD2DEffectDehaze>({0.75, size}), 24},
      {"dark corners", dark, EffectSettings::Of<CD2DEffectLCE>({0.6, 0, 0, 0, 0, 0, 0, size}), 19.5},
  };
  for (auto& row : rows) {
    // Back to 24 bits, because PeakSignalToNoise reads pixels of three bytes.
    CDIBHandle result = ConvertDIBToFormat(ApplyEffect(row.spoiled, row.settings), kFormat24);
    ASSERT_TRUE(result) << row.name;
    const double before = PeakSignalToNoise(photo, row.spoiled), after = PeakSignalToNoise(photo, result);
    // The limit is an absolute one; the value before the effect only appears in the message and
    // the record.
    EXPECT_GT(after, row.reached) << row.name << ", was " << before;
    RecordProperty(row.name, std::to_string(before) + " to " + std::to_string(after));
    if (std::getenv("SHOW")) std::printf("%s: %.2f > %.2f\n", row.name, before, after);
  }
}

}  // namespace
