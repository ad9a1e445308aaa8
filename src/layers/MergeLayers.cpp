// The renderer's way to make one layer of two.
#include <algorithm>

#include "layers/EMLayerRenderer.h"
#include "layers/LayerDevice.h"
#include "layers/LayerWalk.h"

namespace {

// As a stack of their own, whose lowest layer keeps its blend mode for later.
CDIBHandle Draw(const LayerStack& stack, bool has16Bits, bool withoutMasks) {
  const SIZE lower = stack.layers.front().layer->GetShownSize();
  const SIZE size = {std::max(lower.cx, stack.size.cx), std::max(lower.cy, stack.size.cy)};
  const LayerWalk::Options options = {.fullDepth = true, .allMustShow = true, .withoutMasks = withoutMasks};
  auto draw = [&](const CEMLayerRenderer::Wrapper& wrapper, const RECT& part) {
    return DrawLayers(stack, wrapper, LayerView{size, part}.GetArea(size), options);
  };
  const auto& upper = stack.layers.back().settings;
  return DrawOnDevice({.size = size,
                       .has16Bits = has16Bits,
                       .isDivisible = !upper || upper->HasRendererFlag(),
                       .draw = draw});
}

}  // namespace

CDIBHandle CEMLayerRenderer::MergeLayersToDIB(int upper, int lower) try {
  const auto manager = GetLayers();
  if (!manager || !HasCurrentLayerImage()) return {};
  const LayerStack stack = manager->GetStack();
  if (!stack.Has(upper) || !stack.Has(lower)) return {};
  LayerStack pair = {.size = stack.size};
  for (int index : {lower, upper}) {
    StackedLayer layer = stack.layers[static_cast<size_t>(index)];
    if (!layer.visible) continue;
    layer.linked.reset();
    layer.clippedAbove = index == lower && upper == lower + 1 && layer.clippedAbove;
    pair.layers.push_back(layer);
  }
  if (pair.layers.empty() || pair.layers.front().settings) return {};
  pair.firstVisible = 0;
  if (pair.layers.size() == 1) pair.layers.front().clippedAbove = 0;
  CDIBHandle image = Draw(pair, manager->HasSixteenBitLayer(), false);
  if (image) manager->SetLayerOpacity(lower, 100);
  return image;
} catch (const std::bad_alloc&) {
  return {};
}

CDIBHandle CEMLayerRenderer::MergeLinkedLayerToDIB(int index, bool ignoreOpacity, bool noMask) try {
  const auto manager = GetLayers();
  if (!manager) return {};
  const LayerStack one = manager->GetStack().Only(index, ignoreOpacity);
  if (one.layers.empty() || !one.layers.front().linked) return {};
  CDIBHandle image = Draw(one, manager->HasSixteenBitLayer(), noMask);
  if (image && !ignoreOpacity) manager->SetLayerOpacity(index, 100);
  return image;
} catch (const std::bad_alloc&) {
  return {};
}
