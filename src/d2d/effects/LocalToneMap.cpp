/*
 * Builds a chain of levels, each of which smooths the result of the one before with the help of a
 * blurred copy of it. For a large radius the chain works on a smaller copy, which is enlarged
 * again at the end with the photo as its guide.
 */
#include "d2d/effects/LocalToneMap.h"

#include "d2d/effects/EnlargeSmoothed.h"
#include "d2d/effects/GraphBuilder.h"
#include "d2d/effects/HybridSmooth.h"
#include "d2d/effects/SmoothingRadii.h"

HRESULT CD2DEffectLocalToneMap::SetGraph(ID2D1TransformGraph* graph) {
  constexpr float kLargest = 100;  // for larger radii a smaller copy is smoothed
  // The property has no upper limit, and an infinite radius would make the scale 0.
  const float radius = std::min(GetRadius(), kLargestRadius);
  // A radius of 200 gives a scale of 0.5, so the levels work with at most 100 pixels.
  const float scale = radius > kLargest ? kLargest / radius : 1;

  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  const GraphBuilder::Source copy = builder.AddScale({}, {scale, scale});
  GraphBuilder::Source level = copy;
  for (float levelRadius : RadiiOfLevels(radius * scale, GetMultiscaleLevels())) {
    auto blurred = builder.AddBlur(level, levelRadius * 0.25f, D2D1_GAUSSIANBLUR_OPTIMIZATION_QUALITY);
    // The blurred picture ends at the photo's edge, but the smoothing reads up to levelRadius
    // beyond it. There the outermost pixels are repeated, so nothing transparent gets into the
    // mean.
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
