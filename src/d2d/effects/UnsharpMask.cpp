/*
 * Prepares the sharpening: a built-in Gaussian blur feeds the second input of the shader, and the
 * source the first. The blur is kept, so that OnSet can change its width without building the
 * graph again.
 */
#include "d2d/effects/UnsharpMask.h"

#include "d2d/effects/GraphBuilder.h"

HRESULT CD2DEffectUnsharpMask::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  // S_FALSE, for a missing file, stops here too; no graph is built then and m_blur stays null.
  if (HRESULT loaded = LoadShader(context); loaded != S_OK) return loaded;
  GraphBuilder builder(context, graph, Here("Initialize"));
  // The hard border keeps the blurred copy as large as the source, which MapInputRectsToOutputRect
  // insists on. The deviation is 10 until OnSet hears of a radius.
  m_blur = builder.Create(CLSID_D2D1GaussianBlur,
                          GraphBuilder::Property{D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, 10.0f},
                          GraphBuilder::Property{D2D1_GAUSSIANBLUR_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD});
  auto blurred = builder.Add(m_blur.Get(), {{}});
  builder.SetOutput(builder.Add(this, {{}, blurred}));
  return builder.GetResult();
}

HRESULT CD2DEffectUnsharpMask::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  HRESULT result = CustomEffect::SetDrawInfo(drawInfo);
  // Point filtering reads pixels unmixed. The first failure ends the loop and is returned.
  for (uint32_t input = 0; input < GetInputCount() && SUCCEEDED(result); ++input)
    result = drawInfo->SetInputDescription(input, {D2D1_FILTER_MIN_MAG_MIP_POINT, 1});
  return result;
}

HRESULT CD2DEffectUnsharpMask::MapInputRectsToOutputRect(const D2D1_RECT_L* inputs,
                                                         const D2D1_RECT_L* opaqueInputs, uint32_t inputCount,
                                                         D2D1_RECT_L* output, D2D1_RECT_L* opaqueOutput) {
  // The count is checked first, so that inputs[1] is read only if it exists; a wrong count is
  // refused by the call below.
  if (inputCount == GetInputCount() && inputs[0] != inputs[1]) return E_INVALIDARG;
  return CustomEffect::MapInputRectsToOutputRect(inputs, opaqueInputs, inputCount, output, opaqueOutput);
}

// The blur hears of the radius as it was given, beyond the limits too.
void CD2DEffectUnsharpMask::OnSet(float UnsharpMaskValues::*value, float given) {
  // A radius of 8 becomes a deviation of 4. Before Initialize there is no blur to tell.
  if (value == &UnsharpMaskValues::Radius && m_blur)
    m_blur->SetValue(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, given * 0.5f);
}
