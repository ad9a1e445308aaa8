// Stacks for tests of the renderer, with all that layers can be.
#pragma once

#include <cmath>
#include <random>

#include "imaging/conversion/ConvertDIB.h"
#include "layers/AdjustmentEffectChain.h"
#include "layers/AdjustmentKinds.h"
#include "layers/EMLayerRenderer.h"
#include "tests/d2d/DrawingTest.h"

// An adjustment that multiplies the picture with itself, after a blur by so many pixels in full size.
class DarkenSettings : public CAdjustmentLayerSettings {
 public:
  explicit DarkenSettings(float blur = 0, bool works = true) : m_blur(blur), m_works(works) {}
  LayerType GetType() const override { return m_blur > 0 ? LayerType::Blur : LayerType::Exposure; }
  std::shared_ptr<CAdjustmentLayerEffectChain> GetAdjustmentEffect(
      const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
      const LayerEffectParams* params) const override {
    auto chain = std::make_shared<CAdjustmentLayerEffectChain>();
    if (!m_works) return {};
    for (const GUID& id : {CLSID_D2D1GaussianBlur, CLSID_D2D1Blend}) {
      auto entry = std::make_shared<CAdjustmentLayerEffect>();
      entry->inputIndex = 0;
      if (FAILED(wrapper->GetDeviceContext()->CreateEffect(id, entry->effect.Put()))) return {};
      chain->entries.push_back(entry);
    }
    auto &soft = chain->entries[0]->effect, &dark = chain->entries[1]->effect;
    soft->SetValue(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, m_blur * params->scale);
    soft->SetValue(D2D1_GAUSSIANBLUR_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD);
    ComPtr<ID2D1Image> output;
    soft->GetOutput(output.Put());
    dark->SetValue(D2D1_BLEND_PROP_MODE, D2D1_BLEND_MODE_MULTIPLY);
    dark->SetInput(1, output.Get());
    return chain;
  }

 private:
  float m_blur;
  bool m_works;
};

// Soft waves, so that pictures at other sizes stay alike.
inline CDIBHandle Waves(SIZE size, int seed, int format, bool isTranslucent) {
  const CDIBHandle dib = NewDIB(MakeShape(kFormat32, size));
  for (int y = 0; y < size.cy; ++y)
    for (int x = 0; x < size.cx; ++x)
      for (int c = 0; c < 4; ++c) {
        const double wave =
            std::sin((x + 7 * seed) * (0.05 + 0.02 * c) + seed) * std::cos(y * 0.06 + c * seed);
        dib->GetRow(y)[4 * x + c] = c == 3 && !isTranslucent ? 255 : static_cast<uint8_t>(128 + 120 * wave);
      }
  return ConvertDIBToFormat(dib, format);
}

// An adjustment that fails when it is drawn.
class BrokenSettings : public CAdjustmentLayerSettings {
 public:
  std::shared_ptr<CAdjustmentLayerEffectChain> GetAdjustmentEffect(
      const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const LayerEffectParams*) const override {
    auto chain = std::make_shared<CAdjustmentLayerEffectChain>();
    chain->entries.push_back(std::make_shared<CAdjustmentLayerEffect>());
    chain->entries[0]->inputIndex = 0;
    wrapper->GetDeviceContext()->CreateEffect(CLSID_D2D1Scale, chain->entries[0]->effect.Put());
    chain->entries[0]->effect->SetValue(D2D1_SCALE_PROP_SCALE, D2D1_VECTOR_2F{0, 0});
    return chain;
  }
};

inline D2D1_MATRIX_3X2_F Turned(double degrees, float x, float y) {
  const double angle = degrees * 3.14159265358979 / 180;
  const auto sine = static_cast<float>(std::sin(angle)), cosine = static_cast<float>(std::cos(angle));
  return {cosine, sine, -sine, cosine, x, y};
}

inline constexpr SIZE kStackSize = {240, 160};

// From two to six layers that follow from the seed, one of them selected.
inline std::shared_ptr<CEMMultiLayerManager> MakeStack(unsigned seed, bool hasBlur = false) {
  std::mt19937 random(seed);
  auto pick = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  auto chance = [&](int percent) { return pick(100) < percent; };
  auto stack = std::make_shared<CEMMultiLayerManager>();
  auto transform = [&] {
    const auto x = static_cast<float>(pick(120) - 60), y = static_cast<float>(pick(80) - 40);
    return chance(50) ? D2D1_MATRIX_3X2_F{1, 0, 0, 1, x, y} : Turned(pick(90) - 45, x, y);
  };
  const int count = 2 + pick(5), formats[] = {kFormat32, kFormat32, kFormat24, kFormat64, kFormatGrey8};
  for (int i = 0; i < count; ++i) {
    const SIZE size =
        i > 0 && chance(25) ? SIZE{kStackSize.cx + pick(60), kStackSize.cy + pick(60)} : kStackSize;
    const int seedOfImage = pick(50), format = formats[pick(5)];
    const bool isTranslucent = chance(50);
    stack->InsertLayer(Waves(kStackSize, 0, kFormat32, true), i);
    const auto layer = stack->GetLayer(i);
    layer->SetImage(Waves(size, seedOfImage, format, isTranslucent));
    layer->sizeDiffers = size != kStackSize;
    if (chance(30)) layer->SetMask(Waves(size, pick(50), kFormatGrey8, false));
    if (chance(40)) stack->SetLayerOpacity(i, 30 + pick(70));
    if (chance(40)) stack->SetLayerBlendMode(i, pick(15));
    if (chance(30)) stack->SetLayerTransform(i, transform());
    if (i > 0 && chance(35)) stack->SetLayerClipToBelow(i, 1);
    if (i > 0 && chance(25)) {
      auto grey = std::make_shared<CAdjustmentLayerSaturationSettings>();
      grey->Saturation = 30;
      const std::shared_ptr<CAdjustmentLayerSettings> kinds[] = {
          std::make_shared<DarkenSettings>(hasBlur ? 3.f : 0.f), grey,
          std::make_shared<CAdjustmentLayerInvertSettings>()};
      stack->SetLayerAdjustmentSettings(i, kinds[pick(3)]);
    }
    if (chance(15)) {
      stack->SelectLayerAt(i, kEditImage);
      stack->AttachLinkedLayer(Waves(kStackSize, pick(50), kFormat32, true),
                               chance(50) ? Waves(kStackSize, pick(50), kFormatGrey8, false) : CDIBHandle(),
                               100, 0);
      if (chance(50)) stack->SetLinkedLayerTransform(i, transform());
    }
    if (chance(10)) stack->SetLayerVisible(i, false);
  }
  stack->SelectLayerAt(pick(count), kEditImage);
  return stack;
}

inline LayerView WholeOf(SIZE size) { return {size, {0, 0, size.cx, size.cy}}; }
