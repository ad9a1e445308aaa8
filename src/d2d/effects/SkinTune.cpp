/*
 * Smooths and brightens skin with a graph of three steps: a blur of the source, a smoothing guided
 * by that blur, and the effect's own shader, which gets the source and the smoothed picture. How
 * strongly a colour is treated comes from a table computed here and bound in SetDrawInfo.
 */
#include "d2d/effects/SkinTune.h"

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/HybridSmooth.h"
#include "d2d/effects/SmoothingRadii.h"
#include "imaging/core/HSL.h"

HRESULT CD2DEffectSkinTune::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  CustomEffect::Initialize(context, graph);
  // Without the file this is S_FALSE, a success code, so the missing shader alone doesn't make
  // Initialize fail.
  HRESULT loaded = LoadShader(context);
  Here("Initialize").Succeeded(loaded);
  return loaded;
}

HRESULT CD2DEffectSkinTune::SetGraph(ID2D1TransformGraph* graph) {
  // With the initial values the half diagonal is about 707 pixels, and 0.003 of it gives a blur of
  // 2.1. The smoothing below takes four times that, about 8.5.
  const float radius = HalfDiagonal(GetValues().ImageSize) * GetValues().Radius;
  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  auto blurred = builder.AddBlur({}, radius, D2D1_GAUSSIANBLUR_OPTIMIZATION_BALANCED);
  platform::ComPtr smooth(new CD2DTransformHybridSmooth(GetContext()));
  smooth->SetLuminanceMode(FALSE);
  smooth->SetRadius(radius * 4);
  auto smoothed = builder.Add(smooth.Get(), {{}, blurred});
  builder.SetOutput(builder.Add(this, {{}, smoothed}));
  return builder.GetResult();
}

HRESULT CD2DEffectSkinTune::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  // Has to come first: it keeps the draw info that SetTable needs.
  HRESULT result = CustomEffect::SetDrawInfo(drawInfo);
  if (FAILED(result)) return result;  // which has been reported
  result = UpdateLUTResourceTexture();
  // The shader's inputs take the slots 0 and 1, so the table follows in 2.
  if (SUCCEEDED(result)) result = SetTable(2, m_table.Get());
  Here("SetDrawInfo").Succeeded(result);
  return result;
}

HRESULT CD2DEffectSkinTune::UpdateLUTResourceTexture() {
  constexpr int kLevels = 16, kWidth = kLevels * kLevels;
  // Falls from 1 at distance 0 to about 0.61 at 0.1 and 0.01 at 0.3.
  auto bell = [](float distance) { return std::pow(2.7182817f, -50 * distance * distance); };
  std::vector<D2D1_VECTOR_4F> texels;
  texels.reserve(kWidth * kLevels);
  for (int green = 0; green < kLevels; ++green) {
    for (int column = 0; column < kWidth; ++column) {
      auto level = [](int index) { return static_cast<float>(index) * 0.06666667f; };
      float hue, saturation, lightness;
      // Red runs fastest along a row, and blue changes every 16 columns: column 37 is red 5 and
      // blue 2.
      RGBToHSLFloat(level(column % kLevels), level(green), level(column / kLevels), hue, saturation,
                    lightness);
      // Skin lies around red, and is never grey.
      const float isRed = std::min(1.0f, bell(0.999f - hue) + bell(hue));
      // Hue is a circle, so both its ends count as red. At saturation 0 the bell is 1 and skin
      // becomes 0; at 0.3 nearly all of isRed remains.
      const float skin = isRed * (1 - bell(saturation));
      const float place = static_cast<float>(column) * 0.003921569f;
      // The root lets the glow reach further than the smoothing: a skin of 0.25 glows by half.
      // Both settings are multiplied in here, so a new value takes effect only when the table is
      // built again.
      texels.push_back({skin * GetValues().Smoothing, std::sqrt(skin) * GetValues().Glow,
                        std::pow(2.7182817f, -8 * place * place), 1});
    }
  }
  return CreateOrUpdateResourceTextureLUT2D4(GetContext(), kWidth, kLevels, texels.data(), m_table);
}
