#include "d2d/effects/LocalToneMap.h"

#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/HybridSmooth.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectLocalToneMap::SetGraph(ID2D1TransformGraph* graph) {
  constexpr float kLargest = 100;  // for larger radii a smaller copy is smoothed
  const float radius = std::min(GetRadius(), kLargestRadius);
  const float scale = radius > kLargest ? kLargest / radius : 1;

  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  GraphBuilder::Source level = builder.AddScale({}, {scale, scale});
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
  builder.SetOutput(builder.AddScale(level, {1 / scale, 1 / scale}));
  return builder.GetResult();
}
