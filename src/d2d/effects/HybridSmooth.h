// Smooths a photo without its edges: the mean of a blurred copy around each pixel, as far as it is like the
// pixel.
#pragma once

#include "d2d/effects/ShaderTransform.h"

// Input 0 is the photo, input 1 the blurred copy.
class CD2DTransformHybridSmooth : public ShaderTransform<> {
 public:
  explicit CD2DTransformHybridSmooth(ID2D1EffectContext* context);

  void SetRadius(float radius);  // at least 1
  float GetRadius() const { return m_radius; }
  // Of the brightness, or of each channel for itself. Counts when the transform is put into a graph.
  void SetLuminanceMode(uint32_t isLuminance);
  uint32_t GetLuminanceMode() const { return m_isLuminance; }

 protected:
  float GetReach(uint32_t input) const override { return input == 1 ? m_radius : 0; }

 private:
  float m_radius = 40;
  uint32_t m_isLuminance = 1;
};
