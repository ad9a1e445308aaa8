/*
 * Gives the night shader its constants and a table of the curve. The constructor sets a bluish
 * white, and PrepareForRender makes the table from the current curve and sets it in place of the
 * second input.
 */
#include "d2d/effects/LowLight.h"

#include "d2d/effects/LabToXYZ.h"

CD2DEffectLowLight::CD2DEffectLowLight() {
  // The constants end before Curve, whose 256 floats reach the shader as a table.
  BindConstants(GetValues(), offsetof(LowLightValues, Curve));
  // In LabToXYZ the -50 gives 1.25 for Z, whose cube times 0.82521 is about 1.61, while X and Y
  // stay those of D50.
  constexpr float kBlueWhite[] = {100, 0, -50}, kD50[] = {0.96422f, 1, 0.82521f};
  float xyz[3];
  LabToXYZ(kBlueWhite, xyz, kD50);
  SetScotopicWhite({xyz[0], xyz[1], xyz[2]});
}

HRESULT CD2DEffectLowLight::SetCurve(const uint8_t* data, uint32_t size) {
  return SetProperty<1>(static_cast<ID2D1EffectImpl*>(this), data, size);
}

HRESULT CD2DEffectLowLight::GetCurve(uint8_t* data, uint32_t size, uint32_t* actualSize) const {
  return GetProperty<1>(static_cast<const ID2D1EffectImpl*>(this), data, size, actualSize);
}

HRESULT CD2DEffectLowLight::PrepareForRender(D2D1_CHANGE_TYPE change) {
  HRESULT result = CustomEffect::PrepareForRender(change);
  if (SUCCEEDED(result)) result = UpdateLUT();
  if (SUCCEEDED(result)) result = SetTable(1, m_table.Get());
  Here("PrepareForRender").Succeeded(result);
  return result;
}

HRESULT CD2DEffectLowLight::UpdateLUT() {
  // The index is not checked, so x must lie between 0 and 1.
  auto value = [&](float x, float) { return GetValues().Curve[static_cast<size_t>(x * 255)]; };
  return CreateResourceTextureLUT2DFromFunction(GetContext(), 256, 1, value, m_table);
}
