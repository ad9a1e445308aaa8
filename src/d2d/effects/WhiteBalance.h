// Takes the colour of the light out of a photo, as the filter of that name does on the processor.
#pragma once

#include "d2d/effects/CustomEffect.h"

// What the user sets; the shader gets the factors derived from it instead.
struct WhiteBalanceValues {
  float TemperatureOffset = 0, TintOffset = 0;
};

class CD2DEffectWhiteBalance : public CustomEffect<CD2DEffectWhiteBalance, WhiteBalanceValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0x1C53EE20, 0xF664, 0x494E, {0xBA, 0x11, 0x04, 0xC9, 0x29, 0x67, 0x1C, 0xC0}},
      .displayName = u"White Balance",
      .shader = {u"D2DEffectWhiteBalance.cso",
                 {0x39EF7043, 0x42D1, 0x43AD, {0xB9, 0xE0, 0x6C, 0x0A, 0x1E, 0xA5, 0x5E, 0xDE}}},
      .texts = {u"Adds a color cast correction"},
      .unit = "D2DEffectWhiteBalance"};
  // The order matters: the setters below name a property by its place here, 0 for the temperature
  // and 1 for the tint.
  static constexpr std::tuple kProperties = {EffectProperty{u"TemperatureOffset",
                                                            &WhiteBalanceValues::TemperatureOffset,
                                                            Limit{-1, 1},
                                                            {u"Temperature Offset", u"-1.0", u"1.0", u"0.0"}},
                                             EffectProperty{u"TintOffset",
                                                            &WhiteBalanceValues::TintOffset,
                                                            Limit{-1, 1},
                                                            {u"Tint Offset", u"-1.0", u"1.0", u"0.0"}}};

  // Binds the three factors, not the two offsets. Just their address is kept, so they have to be a
  // member that lives as long as the effect.
  CD2DEffectWhiteBalance() { BindConstants(m_factors); }

  // Changes the stored offset; m_factors follows in UpdateChannelFactors.
  HRESULT SetTemperatureOffset(float offset) { return Set<0>(offset); }
  float GetTemperatureOffset() const { return GetValues().TemperatureOffset; }
  HRESULT SetTintOffset(float offset) { return Set<1>(offset); }
  float GetTintOffset() const { return GetValues().TintOffset; }

  // Fails without the shader's file.
  HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) override;
  // The kind of change is ignored: the factors are computed and sent anew each time, so offsets
  // set since the last drawing are taken in.
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE) override { return UpdateChannelFactors(); }

 private:
  // Fails with E_FAIL before SetDrawInfo, though the factors are already new then.
  HRESULT UpdateChannelFactors();

  // Ones are neutral for factors, and stand here until the first computation.
  D2D1_VECTOR_3F m_factors = {1, 1, 1};  // of red, green and blue
};
