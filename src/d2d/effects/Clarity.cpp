#include "d2d/effects/Clarity.h"

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectClarity::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  return InitializeWith({CD2DEffectLocalToneMap::Register}, context, graph);
}

HRESULT CD2DEffectClarity::SetGraph(ID2D1TransformGraph* graph) {
  const ClarityValues& values = GetValues();
  const float radius = HalfDiagonal(values.ImageSize) * values.Radius;
  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  GraphBuilder::Source smoothed;
  if (values.EnhancedEdgeProcessing) {
    auto toneMap = builder.Create(CD2DEffectLocalToneMap::kInfo.id, GraphBuilder::Property{1u, BOOL{FALSE}},
                                  GraphBuilder::Property{2u, values.Clarity > 0 ? 4u : 1u},
                                  GraphBuilder::Property{0u, 2 * radius});
    smoothed = builder.Add(toneMap.Get(), {{}});
  } else {
    smoothed = builder.AddBlur({}, radius, D2D1_GAUSSIANBLUR_OPTIMIZATION_BALANCED);
  }
  builder.SetOutput(builder.Add(this, {{}, smoothed}));
  return builder.GetResult();
}

HRESULT CD2DEffectClarity::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  UpdateConstantBuffer();
  return CustomEffect::SetDrawInfo(drawInfo);
}

HRESULT CD2DEffectClarity::UpdateConstantBuffer() {
  const ClarityValues& values = GetValues();
  m_constants = {values.Clarity * (values.EnhancedEdgeProcessing ? 1.25f : 1), values.Orton, values.SoftLight,
                 values.TonalWidth * values.TonalWidth};
  return SendConstants();
}
