// The renderer's steps one by one, for callers that put a picture together themselves.
#include "layers/AdjustmentEffectChain.h"
#include "layers/EMLayerRenderer.h"
#include "layers/LayerWalk.h"

using Bitmap = ComPtr<ID2D1Bitmap1>;

Bitmap CEMLayerRenderer::GetLayerBitmapD2D(const Wrapper& wrapper, int index, EditTarget target,
                                           const LayerView& view) const {
  return DrawStep(wrapper, index, view,
                  [&](const LayerWalk& walk) { return walk.DrawEditTarget(index, target); });
}
Bitmap CEMLayerRenderer::GetCurrentLayerBitmapD2D(const Wrapper& wrapper, const LayerView& view) const {
  return m_manager
             ? GetLayerBitmapD2D(wrapper, m_manager->GetCurrentLayerIndex(), m_manager->GetEditTarget(), view)
             : Bitmap();
}

Bitmap CEMLayerRenderer::RenderLinkedLayerD2D(const Wrapper& wrapper, int index,
                                              const LayerView& view) const {
  return DrawStep(wrapper, index, view, [&](const LayerWalk& walk) { return walk.DrawLinked(index); });
}

Bitmap CEMLayerRenderer::RenderClippingGroupD2D(const Wrapper& wrapper, int index,
                                                const LayerView& view) const {
  return DrawStep(wrapper, index, view, [&](const LayerWalk& walk) { return walk.DrawClippingGroup(index); });
}

Bitmap CEMLayerRenderer::CompositeScaledLayerD2D(const Wrapper& wrapper, int index, const Bitmap& below,
                                                 const LayerView& view) const {
  return DrawStep(wrapper, index, view, [&](const LayerWalk& walk) { return walk.DrawOn(below, index); });
}

Bitmap CEMLayerRenderer::RenderSingleLayerD2D(const Wrapper& wrapper, int index, bool ignoreOpacity,
                                              bool noMask) const try {
  const auto manager = GetLayers();
  if (!manager || !wrapper || !wrapper->GetDeviceContext()) return {};
  LayerStack only = manager->GetStack().Only(index, ignoreOpacity);
  if (only.layers.empty()) return {};
  only.layers.front().linked.reset();
  return DrawLayers(only, wrapper, {.size = only.layers.front().layer->GetShownSize()},
                    {.fullDepth = true, .allMustShow = true, .withoutMasks = noMask});
} catch (const std::bad_alloc&) {
  return {};
}

std::shared_ptr<CAdjustmentLayerEffectChain> CEMLayerRenderer::GetLayerEffectChain(
    const Wrapper& wrapper, int index, const LayerEffectParams& params) const try {
  const auto settings = m_manager && wrapper ? m_manager->GetLayerAdjustmentSettings(index) : nullptr;
  return settings ? settings->GetAdjustmentEffect(wrapper, &params) : nullptr;
} catch (const std::bad_alloc&) {
  return {};
}
