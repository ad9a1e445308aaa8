// What an adjustment layer draws with: effects, the first of which get the picture below the layer.
#pragma once

#include <memory>
#include <vector>

#include "platform/graphics/Direct2D.h"

struct CAdjustmentLayerEffect {
  platform::ComPtr<ID2D1Effect> effect;
  int32_t inputIndex = -1;  // where that picture goes; -1: nowhere
};

struct CAdjustmentLayerEffectChain {
  std::vector<std::shared_ptr<CAdjustmentLayerEffect>> entries;  // the last one's output is the result
};

// What the effects may want to know of the picture that they are made for.
struct LayerEffectParams {
  float scale;     // pixels that are drawn for each one of the layer
  SIZE layerSize;  // in its own pixels
};
