#include "d2d/effects/AdvancedColor.h"

#include "imaging/processing/ValueCurves.h"

HRESULT CD2DEffectAdvancedColor::PrepareForRender(D2D1_CHANGE_TYPE change) {
  HRESULT result = CustomEffect::PrepareForRender(change);
  if (SUCCEEDED(result)) result = UpdateLUTResourceTexture();
  if (SUCCEEDED(result)) result = SetTable(1, m_table.Get());
  Here("PrepareForRender").Succeeded(result);
  return result;
}

CD2DEffectAdvancedColor::Curve CD2DEffectAdvancedColor::BuildAdjustmentCurve(Channel channel) const {
  static constexpr struct {
    float centre, width;  // in turns of the hue circle
  } kBandPlaces[] = {{0.0f, 0.103f}, {0.0977f, 0.062f}, {0.1608f, 0.082f}, {0.3098f, 0.193f},
                     {0.494f, 0.1f}, {0.6594f, 0.177f}, {0.8272f, 0.141f}, {0.9099f, 0.082f}};
  const AdvancedColorValues& values = GetValues();
  const auto& bands = channel == kSaturation  ? values.Saturation
                      : channel == kLightness ? values.Lightness
                                              : values.Hue;
  std::array<double, 256> sum = {}, bell;
  auto add = [&](int centre, size_t band) {
    const float amplitude = bands[band] * -8, width = kBandPlaces[band].width * 10 * 15;
    FillGaussianCurve(centre, 128.0, amplitude, width, bell);
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += bell[i];
  };
  for (size_t band = 0; band < std::size(bands); ++band)
    add(static_cast<int>(kBandPlaces[band].centre * 256), band);
  add(255, 0);  // the circle ends where it starts

  Curve curve;
  for (size_t i = 0; i < sum.size(); ++i) curve[i] = static_cast<float>(sum[i] * (1 / 9.0));
  return curve;
}

HRESULT CD2DEffectAdvancedColor::UpdateLUTResourceTexture() {
  const Curve lightness = BuildAdjustmentCurve(kLightness), hue = BuildAdjustmentCurve(kHue),
              saturation = BuildAdjustmentCurve(kSaturation);
  auto value = [&](float x, float y) {
    const Curve& curve = y < 0.3f ? hue : y < 0.6f ? lightness : saturation;
    return 1 - curve[static_cast<size_t>(x * 255)] * (1 / 256.0f);
  };
  return CreateResourceTextureLUT2DFromFunction(GetContext(), 256, 3, value, m_table);
}
