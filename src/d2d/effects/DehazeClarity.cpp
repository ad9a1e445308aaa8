#include "d2d/effects/DehazeClarity.h"

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/ShaderFiles.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectDehazeClarity::SetGraph(ID2D1TransformGraph* graph) {
  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  GraphBuilder::Source level;
  const GraphBuilder::Source mask = {.effectInput = 1};
  for (float radius : RadiiOfLevels(std::min(GetRadius(), kLargestRadius), GetMultiscaleLevels())) {
    auto blurred = builder.AddBlur(level, radius * 0.25f, D2D1_GAUSSIANBLUR_OPTIMIZATION_SPEED);
    platform::ComPtr clarity(new CD2DTransformDehazeClarity(GetContext()));
    clarity->SetRadius(radius);
    clarity->SetAmount(GetAmount());
    level = builder.Add(clarity.Get(), {level, blurred, mask});
  }
  builder.SetOutput(level);
  return builder.GetResult();
}

CD2DTransformDehazeClarity::CD2DTransformDehazeClarity(ID2D1EffectContext* context)
    : ShaderTransform("D2DTransformDehazeClarity",
                      {u"D2DTransformDehazeClarity.cso",
                       {0x07D8EE1C, 0xD91A, 0x4CD2, {0x8C, 0xC8, 0xEE, 0x39, 0x10, 0x8C, 0xC5, 0xF1}},
                       3}) {
  BindConstants(m_constants);
  Here("CD2DTransformDehazeClarity")
      .Succeeded(LoadPixelShaderFromCustomEffectsFolder(context, GetShader().id, GetShader().file));
}
