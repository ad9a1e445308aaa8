#include "d2d/effects/LocalToneMap.h"

#include <cmath>

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/HybridSmooth.h"
#include "d2d/effects/ShaderFiles.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectLocalToneMap::SetGraph(ID2D1TransformGraph* graph) {
  constexpr float kLargest = 100;  // for larger radii a smaller copy is smoothed
  const float radius = std::min(GetRadius(), kLargestRadius);
  const float scale = radius > kLargest ? kLargest / radius : 1;

  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  const GraphBuilder::Source copy = builder.AddScale({}, {scale, scale});
  GraphBuilder::Source level = copy;
  for (float levelRadius : RadiiOfLevels(radius * scale, GetMultiscaleLevels())) {
    auto blurred = builder.AddBlur(level, levelRadius * 0.25f, D2D1_GAUSSIANBLUR_OPTIMIZATION_QUALITY);
    auto border = builder.Create(
        CLSID_D2D1Border, GraphBuilder::Property{D2D1_BORDER_PROP_EDGE_MODE_X, D2D1_BORDER_EDGE_MODE_CLAMP},
        GraphBuilder::Property{D2D1_BORDER_PROP_EDGE_MODE_Y, D2D1_BORDER_EDGE_MODE_CLAMP});
    auto extended = builder.Add(border.Get(), {blurred});
    platform::ComPtr smooth(new CD2DTransformHybridSmooth(GetContext()));
    smooth->SetRadius(levelRadius);
    smooth->SetLuminanceMode(static_cast<uint32_t>(GetLuminanceMode()));
    level = builder.Add(smooth.Get(), {level, extended});
  }
  if (scale < 1) {
    platform::ComPtr enlarge(new CD2DTransformEnlargeSmoothed(GetContext(), scale));
    level = builder.Add(enlarge.Get(), {{}, copy, level});
  }
  builder.SetOutput(level);
  return builder.GetResult();
}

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
  auto scaled = [&](LONG side) { return static_cast<LONG>(std::floor(static_cast<float>(side) * m_scale)); };
  inputs[1] = inputs[2] = {scaled(output->left) - 1, scaled(output->top) - 1, scaled(output->right) + 2,
                           scaled(output->bottom) + 2};
  return S_OK;
}
