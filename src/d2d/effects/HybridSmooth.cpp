/*
 * Smooths with one of two shaders, by brightness or by channel, which take the same two inputs and
 * the same constant, the radius.
 */
#include "d2d/effects/HybridSmooth.h"

#include <cmath>

#include "d2d/effects/ShaderFiles.h"

namespace {

constexpr ShaderInfo kLuminance = {
    u"D2DTransformHybridSmooth.cso",
    {0x12729A9F, 0x9AB3, 0x4C61, {0xBB, 0x48, 0x36, 0xB3, 0x6E, 0x7C, 0x6D, 0x8D}},
    2};
constexpr ShaderInfo kChannels = {
    u"D2DTransformHybridSmoothRGB.cso",
    {0xA0C580A8, 0x7E1A, 0x433A, {0x88, 0xDD, 0x8D, 0xB4, 0x02, 0x4A, 0xB2, 0x0E}},
    2};

}  // namespace

CD2DTransformHybridSmooth::CD2DTransformHybridSmooth(ID2D1EffectContext* context)
    : ShaderTransform("D2DTransformHybridSmooth", kLuminance) {
  BindConstants(m_radius);
  // Both are loaded at the start, as SetLuminanceMode later changes between them without a context
  // to load from.
  for (const ShaderInfo& shader : {kLuminance, kChannels})
    Here("CD2DTransformHybridSmooth")
        .Succeeded(LoadPixelShaderFromCustomEffectsFolder(context, shader.id, shader.file));
}

void CD2DTransformHybridSmooth::SetRadius(float radius) {
  // What is no number becomes 1 too, since fmax then returns its other argument. GetReach uses the
  // same radius for the blurred copy.
  m_radius = std::fmax(1.0f, radius);
  SendConstants();
}

void CD2DTransformHybridSmooth::SetLuminanceMode(uint32_t isLuminance) {
  m_isLuminance = isLuminance;
  SetShader(isLuminance ? kLuminance : kChannels);
}
