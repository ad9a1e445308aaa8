/*
 * Loads the enlarging shader and tells Direct2D which part of the photo and of the two smaller
 * copies an output rectangle needs.
 */
#include "d2d/effects/EnlargeSmoothed.h"

#include <cmath>

#include "d2d/effects/ShaderFiles.h"

CD2DTransformEnlargeSmoothed::CD2DTransformEnlargeSmoothed(ID2D1EffectContext* context, float scaleOfCopy)
    : ShaderTransform("D2DTransformEnlargeSmoothed",
                      {u"D2DTransformEnlargeSmoothed.cso",
                       {0x5C1E7B90, 0x2D64, 0x4A0F, {0x93, 0x7A, 0x18, 0xE2, 0xC6, 0x4D, 0x05, 0xB7}},
                       3}),
      m_scale(scaleOfCopy) {
  BindConstants(m_scale);
  Here("CD2DTransformEnlargeSmoothed")
      .Succeeded(LoadPixelShaderFromCustomEffectsFolder(context, GetShader().id, GetShader().file));
}

HRESULT CD2DTransformEnlargeSmoothed::MapOutputRectToInputRects(const D2D1_RECT_L* output,
                                                                D2D1_RECT_L* inputs,
                                                                uint32_t inputCount) const {
  HRESULT result = ShaderTransform::MapOutputRectToInputRects(output, inputs, inputCount);
  if (FAILED(result)) return result;
  // Rounds down on both sides of zero. A cast alone would take -3 at a scale of 0.5 to -1, not to
  // -2.
  auto scaled = [&](LONG side) { return static_cast<LONG>(std::floor(static_cast<float>(side) * m_scale)); };
  // The copies have coordinates of their own, so what the base class wrote for them is replaced.
  // At a scale of 0.5 an output from 10 to 20 reads from 4 to 12.
  inputs[1] = inputs[2] = {scaled(output->left) - 1, scaled(output->top) - 1, scaled(output->right) + 2,
                           scaled(output->bottom) + 2};
  return S_OK;
}
