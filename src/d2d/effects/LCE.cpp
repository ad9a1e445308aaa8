/*
 * Changes each tone by the brightness around it, with a table worked out beforehand. SetGraph lets
 * the local tone map smooth the photo and gives the effect's own shader the photo as input 0 and
 * the smoothed one as input 1. PrepareForRender makes the table from the current values and sets
 * it at 2, behind both inputs.
 */
#include "d2d/effects/LCE.h"

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectLCE::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  // SetGraph creates the local tone map by its id, which Direct2D can do only for a registered
  // effect.
  return InitializeWith({CD2DEffectLocalToneMap::Register}, context, graph);
}

HRESULT CD2DEffectLCE::PrepareForRender(D2D1_CHANGE_TYPE change) {
  HRESULT result = CustomEffect::PrepareForRender(change);
  if (SUCCEEDED(result)) result = UpdateLUTResourceTexture();
  if (SUCCEEDED(result)) result = SetTable(2, m_table.Get());
  Here("PrepareForRender").Succeeded(result);
  return result;
}

HRESULT CD2DEffectLCE::SetGraph(ID2D1TransformGraph* graph) {
  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  const float radius = HalfDiagonal(GetValues().ImageSize) * 0.1f;
  // Property 0 is the radius because it comes first in the kProperties of the local tone map.
  auto toneMap = builder.Create(CD2DEffectLocalToneMap::kInfo.id, GraphBuilder::Property{0u, radius});
  auto around = builder.Add(toneMap.Get(), {{}});
  builder.SetOutput(builder.Add(this, {{}, around}));
  return builder.GetResult();
}

HRESULT CD2DEffectLCE::UpdateLUTResourceTexture() {
  const float brightening = GetValues().Brightening, darkening = GetValues().Darkening;
  auto tone = [&](float x, float around) {
    // Up where it is dark, and down where it is bright. Black and white stay.
    float dark = 1 - std::pow(around, 0.5f), bright = around * around;
    // With x = 0.5, around = 0.25 and both values at 0.5, dark is 0.5 and the tone rises to 0.75.
    // The next step, with bright = 0.0625, takes it down to about 0.73.
    float value = x + (dark * brightening * 4) * ((1 - (1 - x) * (1 - x)) - x);
    value += (bright * darkening * 3) * (value * value - value);
    // The factor of 4 can overshoot: at full brightening in black surroundings 0.5 would become
    // 1.5.
    return value > 0 ? std::min(value, 1.0f) : 0;
  };
  return CreateResourceTextureLUT2DFromFunction(GetContext(), 256, 16, tone, m_table);
}
