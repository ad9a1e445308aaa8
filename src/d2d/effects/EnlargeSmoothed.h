// Makes a smaller copy that was smoothed as large and as sharp as its photo. Enlarged by itself it would have
// its edges beside the photo's, and wires against the sky a rim of beads.
#pragma once

#include "d2d/effects/ShaderTransform.h"

// Input 0 is the photo, inputs 1 and 2 are the copy before and after.
class CD2DTransformEnlargeSmoothed : public ShaderTransform<> {
 public:
  CD2DTransformEnlargeSmoothed(ID2D1EffectContext* context, float scaleOfCopy);
  HRESULT MapOutputRectToInputRects(const D2D1_RECT_L* output, D2D1_RECT_L* inputs,
                                    uint32_t inputCount) const override;

 private:
  float m_scale;
};
