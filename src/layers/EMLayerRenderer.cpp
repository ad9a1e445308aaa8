/*
 * Draws a stack of layers into Direct2D bitmaps or images in memory and avoids drawing where a
 * finished result exists. Render is the core: it takes a snapshot of the stack, resumes from a
 * cached composite if one fits, and walks up through the layers. RenderViewD2D and
 * RenderFlattenedImage look for ready results before they call it. Bitmaps under edit go to the
 * walk as options, and composites that contain them stay out of the caches. Results are stored
 * only through IfUnchanged, so nothing drawn from an outdated snapshot is kept.
 */
#include "layers/EMLayerRenderer.h"

#include <algorithm>

#include "foundation/system/DeltaTimer.h"
#include "imaging/core/DIB.h"
#include "layers/LayerDevice.h"
#include "layers/LayerWalk.h"

namespace {

using Composite = CLayerCompositeCache::Composite;

// No bitmap fits no size, not even 0 x 0, hence the second test. Direct2D reports sizes in
// device-independent units, which equal pixels at 96 DPI.
bool HasSize(const ComPtr<ID2D1Bitmap1>& bitmap, SIZE size) {
  const D2D1_SIZE_F own = bitmap ? bitmap->GetSize() : D2D1_SIZE_F{};
  return bitmap && static_cast<LONG>(own.width) == size.cx && static_cast<LONG>(own.height) == size.cy;
}

LayerView WholeView(SIZE size) { return {size, {0, 0, size.cx, size.cy}}; }

LayerView Scaled(const LayerView& view, float scale) {
  // Rounds to the nearest pixel: 101 at a scale of 0.5 gives 50.5 + 0.5, so 51. Each edge is
  // rounded by itself, not the width, so that parts which share an edge still meet after scaling.
  // A negative scale counts as 0.
  auto by = [&](LONG side) { return static_cast<LONG>(side * std::max(double{scale}, 0.0) + 0.5); };
  const RECT& part = view.part;
  return {{by(view.size.cx), by(view.size.cy)},
          {by(part.left), by(part.top), by(part.right), by(part.bottom)}};
}

// What a caller edits while it shows another view stays out of this one.
ComPtr<ID2D1Bitmap1> OfView(const ComPtr<ID2D1Bitmap1>& edited, const LayerView& view) {
  return view.IsDrawable() && HasSize(edited, view.GetPartSize()) ? edited : ComPtr<ID2D1Bitmap1>();
}

}  // namespace

// Bitmaps.

bool CEMLayerRenderer::IsEdited(const LayerView& view) const {
  return OfView(m_currentTargetBitmap, view) || OfView(m_currentMaskBitmap, view);
}

ComPtr<ID2D1Bitmap1> CEMLayerRenderer::Render(const Wrapper& wrapper, LayerView view, bool keepPartial) {
  const auto manager = GetLayers();
  if (!manager || !wrapper || !wrapper->GetDeviceContext() || !view.IsDrawable()) return {};
  CLayerCompositeCache& cache = manager->GetPartialCompositeCache();
  // The caller's wish is noted here because the loop overwrites view.fullDepth. Each attempt has
  // to decide the depth again from its own snapshot, as the stack may have gained or lost a 16-bit
  // layer.
  const bool isEdited = IsEdited(view), isFlat = !view.fullDepth;
  for (int attempts = 3; attempts > 0; --attempts) {
    const LayerStack stack = manager->GetStack();
    const int current = stack.current;
    // All layers alike: what was kept at 8 bits is none for adjustments that need more.
    if (isFlat)
      view.fullDepth =
          manager->HasSixteenBitLayer() && std::ranges::any_of(stack.layers, &StackedLayer::needsFullDepth);
    const LayerWalk::Options options = {.editedTarget = OfView(m_currentTargetBitmap, view),
                                        .editedMask = OfView(m_currentMaskBitmap, view),
                                        .fullDepth = view.fullDepth};
    try {
      LayerWalk walk(stack, wrapper, view.GetArea(stack.size), options);
      // Callers paint on what is edited, and no cache hears of it.
      auto holdsEdited = [&](int last) { return isEdited && current >= 0 && current <= last; };
      // The cached composite is only usable if it belongs to the snapshot that the walk goes
      // through. If the stack has changed, the walk starts at the bottom instead.
      manager->IfUnchanged(stack, [&] {
        const Composite kept = cache.Lookup(wrapper, view);
        // The kept index names the lowest layer of a clipped group, so the layers clipped to it
        // are added to find the last one inside. With index 1, one layer clipped above and layer 2
        // under edit, 1 + 1 reaches 2 and the composite is passed over.
        if (kept.bitmap &&
            !holdsEdited(kept.layerIndex + stack.layers[static_cast<size_t>(kept.layerIndex)].clippedAbove))
          walk.Resume(kept.bitmap, kept.layerIndex);
      });
      while (walk.Next()) {
        const int index = walk.GetIndex(), last = walk.GetLastIndex();
        // Keeps what lies directly below the current layer, so that the next drawing can resume
        // there while that layer changes. For a step from index 1 to 3, current may be 2 or 4. If
        // layer 2 is being edited, the composite already contains it and isn't stored; with layer
        // 4 it is.
        if (keepPartial && walk.GetComposite() && (current == index + 1 || current == last + 1) &&
            !holdsEdited(last))
          manager->IfUnchanged(stack, [&] {
            cache.Store(wrapper, {walk.GetComposite(), index}, view, false);
          });
      }
      return walk.TakeComposite();
    } catch (const LayerDrawingFailed&) {
      // A layer may have been changed half-way by somebody else.
      bool isSame = false;
      // The callback runs only while the stack is the same. Then another attempt would meet the
      // same failure, so the loop ends; a changed stack gets a new snapshot, up to three attempts
      // in all.
      manager->IfUnchanged(stack, [&] { isSame = true; });
      if (isSame) break;
    }
  }
  return {};
}

ComPtr<ID2D1Bitmap1> CEMLayerRenderer::RenderStackD2D(const Wrapper& wrapper, const LayerView& view,
                                                      bool keepPartial) try {
  // Full depth is asked for outright, so Render doesn't lower it to suit the layers.
  return Render(wrapper, {view.size, view.part, true}, keepPartial);
} catch (const std::bad_alloc&) {
  return {};
}

ComPtr<ID2D1Bitmap1> CEMLayerRenderer::RenderViewD2D(const Wrapper& wrapper, const LayerView& view,
                                                     uint32_t keep, float& scale) try {
  const auto manager = GetLayers();
  if (!manager) return {};
  CLayerCompositeCache& cache = manager->GetFullCompositeCache();
  const LayerStack stack = manager->GetStack();
  const bool isEdited = IsEdited(view);
  if (stack.firstVisible < 0 || isEdited) scale = 1;  // there is nothing to save, or to make smaller
  const LayerView drawn = scale < 1 ? Scaled(view, scale) : view;
  // The unscaled view is tried first, since it is the better picture if it is kept, and scale then
  // goes back to 1 to tell the caller what it got. At 0.5, a view of 2000 x 1000 is looked up as
  // such and then as 1000 x 500.
  for (const LayerView& wanted : {view, drawn}) {
    const Composite kept = isEdited ? Composite() : cache.Lookup(wrapper, wanted);
    if (!kept.bitmap) continue;
    if (wanted == view) scale = 1;
    return kept.bitmap;
  }
  const ComPtr<ID2D1Bitmap1> bitmap = Render(wrapper, drawn, keep & kKeepPartial);
  // The snapshot dates from before the lookup and the drawing, so a change during either keeps the
  // bitmap out of the cache.
  if (bitmap && keep & kKeepFull && !isEdited)
    manager->IfUnchanged(stack, [&] {
      // Only widths are compared: with a preview 1000 wide, a drawing 1200 wide is sharp and one
      // of 800 isn't, unless that is the stack's full size.
      const bool isSharp = drawn.size == stack.size || drawn.size.cx >= GetLayerPreviewSize(stack.size).cx;
      // The composite reaches through the top layer, so a stack of five is stored with index 4.
      cache.Store(wrapper, {bitmap, static_cast<int>(stack.layers.size()) - 1}, drawn,
                  drawn.IsWhole() && isSharp);
    });
  return bitmap;
} catch (const std::bad_alloc&) {
  return {};
}

ComPtr<ID2D1Bitmap1> CEMLayerRenderer::RenderFullViewD2D(const Wrapper& wrapper, uint32_t keep,
                                                         float& scale) {
  return m_manager ? RenderViewD2D(wrapper, WholeView(m_manager->GetStackSize()), keep, scale)
                   : ComPtr<ID2D1Bitmap1>();
}

ComPtr<ID2D1Bitmap1> CEMLayerRenderer::DrawStep(const Wrapper& wrapper, int index, const LayerView& view,
                                                const Step& draw) const try {
  const auto manager = GetLayers();
  if (!manager || !wrapper || !wrapper->GetDeviceContext() || !view.IsDrawable()) return {};
  const LayerStack stack = manager->GetStack();
  // The index is only checked here. The callback receives the walk without it and has to bring its
  // own.
  if (!stack.Has(index)) return {};
  const LayerWalk::Options options = {.editedTarget = OfView(m_currentTargetBitmap, view),
                                      .editedMask = OfView(m_currentMaskBitmap, view),
                                      .fullDepth = true};
  try {
    // Tried once, unlike in Render: a layer that changes during the drawing gives an empty bitmap.
    return draw(LayerWalk(stack, wrapper, view.GetArea(stack.size), options));
  } catch (const LayerDrawingFailed&) {
    return {};
  }
} catch (const std::bad_alloc&) {
  return {};
}
ComPtr<ID2D1Bitmap1> CEMLayerRenderer::GetStackImageD2D(const Wrapper& wrapper) const {
  return m_manager && wrapper ? wrapper->GetD2DBitmapFromDIB(m_manager->GetStackImage(), false, false, true)
                              : ComPtr<ID2D1Bitmap1>();
}

void CEMLayerRenderer::CreateWorkBitmap(const Wrapper& wrapper, SIZE size) {
  const D2D1_SIZE_U pixels = {static_cast<uint32_t>(size.cx), static_cast<uint32_t>(size.cy)};
  // Dropped before the new one is made, so the two needn't exist together, and without a wrapper
  // none of the old size remains.
  m_workBitmap.Reset();
  if (wrapper)
    m_workBitmap =
        wrapper->GetBlankD2DBitmap(pixels, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
}
ComPtr<ID2D1Bitmap1> CEMLayerRenderer::GetWorkBitmap(SIZE size) const {
  return HasSize(m_workBitmap, size) ? m_workBitmap : ComPtr<ID2D1Bitmap1>();
}
void CEMLayerRenderer::ReleaseBitmaps() {
  for (auto* bitmap : {&m_currentTargetBitmap, &m_currentMaskBitmap, &m_workBitmap}) bitmap->Reset();
}

// Images.

CountedRef<CEMLayer> CEMLayerRenderer::FindOnlyLayer(const LayerView& view) const {
  // Finds the single layer whose own picture already is the result, so that callers can skip the
  // drawing. Edits in progress, processed versions, a transform, a linked layer or a size other
  // than the stack's each rule it out.
  const auto manager = GetLayers();
  const bool isOnly =
      manager && !IsEdited(view) && manager->IsSingleUntransformedLayer() && !manager->HasProcessedVersions();
  const auto layer = isOnly ? manager->GetCurrentLayer() : nullptr;
  return layer && !layer->HasLinkedLayer() && layer->GetShownSize() == manager->GetStackSize() ? layer
                                                                                               : nullptr;
}

SIZE CEMLayerRenderer::GetPreviewSize(bool force) const {
  if (!HasCurrentLayerImage()) return {0, 0};
  const SIZE size = m_manager->GetStackSize();
  // A layer that can be handed out as it is costs no drawing, so it keeps its full size; anything
  // else is reduced to the preview size.
  return !force && FindOnlyLayer(WholeView(size)) ? size : GetLayerPreviewSize(size);
}

CDIBHandle CEMLayerRenderer::RenderFlattenedPreviewSizeImage(bool force) try {
  const DeltaTimer timer(u"************CEMLayerRenderer::RenderFlattenedPreviewSizeImage*****************");
  if (!HasCurrentLayerImage()) return {};
  const LayerView whole = WholeView(GetPreviewSize(force));
  // The cheapest answer comes first: the layer's own image, then the cached preview, then a
  // drawing. With force only the first is skipped, so a cached preview is still taken.
  if (const auto layer = force ? nullptr : FindOnlyLayer(whole)) return layer->GetImage(false);
  if (const auto manager = GetLayers(); manager && !IsEdited(whole))
    if (CDIBHandle preview = manager->GetFullCompositeCache().GetPreviewDIB()) return preview;
  return RenderFlattenedImage(whole, true);
} catch (const std::bad_alloc&) {
  return {};
}

CDIBHandle CEMLayerRenderer::RenderFlattenedImage(const LayerView& view, bool fast) try {
  const DeltaTimer timer(u"****************RenderFlattenedImage*****************");
  if (!HasCurrentLayerImage() || !view.IsDrawable()) return {};
  // The fast version may lose its alpha, so a translucent layer is taken at its own depth even
  // when speed is asked for.
  if (const auto layer = FindOnlyLayer(view))
    return layer->GetScaledCroppedImage(view.size, view.part, fast && !layer->IsTranslucent());
  // The rectangles count from the corner of the part, while Render wants them in the whole view.
  // With a part that starts at (100, 50), a piece at (0, 256) is drawn from (100, 306). Composites
  // of such pieces aren't kept.
  auto draw = [&](const Wrapper& wrapper, const RECT& r) {
    const auto [left, top, right, bottom] = view.part;
    return Render(wrapper, {view.size, {left + r.left, top + r.top, left + r.right, top + r.bottom}, !fast},
                  false);
  };
  // Drawing in pieces needs adjustments that treat a piece as they do the whole. Blur lacks that
  // flag, so one above the bottom layer makes the drawing indivisible.
  return DrawOnDevice({.size = view.GetPartSize(),
                       .has16Bits = m_manager->HasSixteenBitLayer(),
                       .isDivisible = AdjustmentsAboveBottomHaveFlag(),
                       .draw = draw});
} catch (const std::bad_alloc&) {
  return {};
}

CDIBHandle CEMLayerRenderer::RenderFlattenedFullSizeImage() {
  return m_manager ? RenderFlattenedImage(WholeView(m_manager->GetStackSize()), false) : CDIBHandle();
}

// Questions about the stack.

bool CEMLayerRenderer::HasCurrentLayerImage() const {
  return m_manager && m_manager->GetLayerDIB(m_manager->GetCurrentLayerIndex(), kEditImage, false);
}
SIZE CEMLayerRenderer::GetBottomLayerSize() const {
  return m_manager ? m_manager->GetLayerSize(0) : SIZE{0, 0};
}
SIZE CEMLayerRenderer::GetStackImageSize() const {
  const CDIBHandle image = m_manager ? m_manager->GetStackImage() : CDIBHandle();
  return image ? image->GetSize() : SIZE{0, 0};
}
bool CEMLayerRenderer::AdjustmentsAboveBottomHaveFlag() const {
  const auto manager = GetLayers();
  return manager && manager->AllAdjustmentsAboveHaveFlag(0);
}
bool CEMLayerRenderer::IsCurrentAdjustmentMaskTarget() const {
  return m_manager && m_manager->GetCurrentLayerAdjustmentSettings() &&
         m_manager->GetEditTarget() == kEditMask;
}
bool CEMLayerRenderer::HasNonIdentityTransform() const {
  const auto manager = GetLayers();
  return manager && std::ranges::any_of(manager->GetStack().layers, [](const StackedLayer& layer) {
           // A layer that isn't transformed itself still counts if its linked layer is.
           return layer.transform != kIdentityMatrix || layer.linkedTransform != kIdentityMatrix;
         });
}
bool CEMLayerRenderer::HasVisibleAdjustmentLayer() const {
  const auto manager = GetLayers();
  return manager && std::ranges::any_of(manager->GetStack().layers, [](const StackedLayer& layer) {
           // Hidden adjustments don't count, as they change nothing in the result.
           return layer.settings && layer.visible;
         });
}
bool CEMLayerRenderer::HasSeveralLayers() const { return m_manager && m_manager->GetLayerCount() > 1; }
