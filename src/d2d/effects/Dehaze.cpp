#include "d2d/effects/Dehaze.h"

#include "d2d/effects/DehazeClarity.h"
#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectDehaze::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  return InitializeWith({CD2DEffectLocalToneMap::Register, CD2DEffectDehazeClarity::Register}, context,
                        graph);
}

HRESULT CD2DEffectDehaze::SetGraph(ID2D1TransformGraph* graph) {
  using Property = GraphBuilder::Property<float>;
  const float diagonal = HalfDiagonal(GetImageSize());
  const uint32_t levels = GetQualityLevel();
  const auto quality = static_cast<float>(static_cast<int32_t>(levels));

  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  auto toneMap = builder.Create(CD2DEffectLocalToneMap::kInfo.id, Property{0, diagonal * 0.025f * quality},
                                GraphBuilder::Property{1u, BOOL{FALSE}}, GraphBuilder::Property{2u, levels});
  auto around = builder.Add(toneMap.Get(), {{}});
  // How bright it is far around, on a copy a tenth as large.
  auto blurred = builder.AddBlur(builder.AddScale(around, {0.1f, 0.1f}), diagonal * 0.1f,
                                 D2D1_GAUSSIANBLUR_OPTIMIZATION_QUALITY);
  auto farAround = builder.AddScale(blurred, {10, 10});
  auto clear = builder.Add(this, {{}, around, farAround});
  auto clarity =
      builder.Create(CD2DEffectDehazeClarity::kInfo.id, Property{0, GetAmount() * 0.5f},
                     Property{1, diagonal * 0.0025f * quality}, GraphBuilder::Property{2u, levels});
  builder.SetOutput(builder.Add(clarity.Get(), {clear, farAround}));
  return builder.GetResult();
}
