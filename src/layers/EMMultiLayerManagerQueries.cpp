// What the layers of a stack amount to together.
#include <algorithm>

#include "imaging/core/DIB.h"
#include "layers/EMMultiLayerManager.h"

namespace {

// A matrix that cannot be inverted counts as no move at all, just like the identity.
bool Moves(const D2D1_MATRIX_3X2_F& m) { return m != kIdentityMatrix && IsInvertible(m); }

}  // namespace

int CEMMultiLayerManager::CheckAdjustmentsAbove(int index) const {
  std::lock_guard guard(m_lock);
  // Walks up until a layer decides. A layer with pixels, or settings that allow reduced depth, end
  // the search with 0; settings that need full depth end it with 1; those that claim neither are
  // passed over. Reaching the top gives 0.
  for (int i = Above(index); IsValidIndex(i); ++i) {
    const auto settings = GetLayerAdjustmentSettings(i);
    if (!settings || settings->AllowsReducedDepth()) return 0;
    if (settings->NeedsFullDepth()) return 1;
  }
  return 0;
}

bool CEMMultiLayerManager::AllAdjustmentsAboveHaveFlag(int index) const {
  std::lock_guard guard(m_lock);
  for (int i = Above(index); IsValidIndex(i); ++i) {
    const auto settings = GetLayerAdjustmentSettings(i);
    // Layers with pixels are skipped here and do not end the walk as in CheckAdjustmentsAbove, so
    // adjustments count up to the top of the stack. With none above, the answer is true.
    if (settings && !settings->HasRendererFlag()) return false;
  }
  return true;
}

bool CEMMultiLayerManager::AreOtherLayersAdjustments(int index) const {
  std::lock_guard guard(m_lock);
  for (int i = 0; IsValidIndex(i); ++i)
    if (i != index && !IsAdjustmentLayerAt(i)) return false;
  return true;
}

bool CEMMultiLayerManager::IsClippingBase(int index) const {
  std::lock_guard guard(m_lock);
  // At the top, index + 1 is no layer and answers as a fresh one would, so the top layer is no
  // base.
  return IsValidIndex(index) && !GetLayerClipToBelow(index) && GetLayerClipToBelow(index + 1) &&
         !IsAdjustmentLayerAt(index);
}
int CEMMultiLayerManager::CountClippedLayersAbove(int index) const {
  std::lock_guard guard(m_lock);
  if (!IsClippingBase(index)) return 0;
  // With a base at 1, clipped layers at 2 and 3 and a plain one at 4, the count is 2. The loop
  // also ends past the top, where no layer answers as clipped.
  int count = 0;
  while (GetLayerClipToBelow(index + 1 + count)) ++count;
  return count;
}
bool CEMMultiLayerManager::ClippingGroupReachesTop(int index) const {
  std::lock_guard guard(m_lock);
  const int count = CountClippedLayersAbove(index);
  // Base 1 with 2 clipped layers reaches the top of a stack of 4, as 1 + 2 + 1 = 4. A top layer
  // without clipped ones is no group.
  return count > 0 && index + count + 1 == GetLayerCount();
}

bool CEMMultiLayerManager::IsLayerTransformed(int index, bool ignoreSize) const {
  return Ask(index, false, [&](const CEMLayer& layer) {
    return Moves(layer.transform) || (layer.sizeDiffers && !ignoreSize) ||
           Moves(layer.GetLinkedLayerTransform());
  });
}
bool CEMMultiLayerManager::AnyLayerTransformed(bool ignoreSize) const {
  std::lock_guard guard(m_lock);
  for (int i = 0; IsValidIndex(i); ++i)
    if (IsLayerTransformed(i, ignoreSize)) return true;
  return false;
}

int CEMMultiLayerManager::GetFirstVisiblePixelLayer() const {
  std::lock_guard guard(m_lock);
  for (int i = 0; IsValidIndex(i); ++i)
    if (IsLayerVisible(i) && !IsAdjustmentLayerAt(i)) return i;
  return -1;
}

bool CEMMultiLayerManager::IsSingleUntransformedLayer() const {
  std::lock_guard guard(m_lock);
  const int current = GetCurrentLayerIndex();
  // Visible adjustment layers count here too, so one above the picture makes this false. In an
  // empty stack -1 equals -1 in the comparison with the current index, and it is IsValidIndex that
  // turns it down. Hidden layers still matter to AnyLayerTransformed.
  return std::ranges::count_if(m_layers, [](auto& layer) { return layer->visible; }) <= 1 &&
         (m_layers.size() == 1 || GetFirstVisiblePixelLayer() == current) && IsValidIndex(current) &&
         !IsAdjustmentLayerAt(current) && GetLayerOpacity(current) == 100 && !LayerHasMask(current) &&
         !AnyLayerTransformed(false);
}

SIZE CEMMultiLayerManager::GetMinLayerSize() const {
  std::lock_guard guard(m_lock);
  SIZE least = {INT32_MAX, INT32_MAX};
  for (auto& layer : m_layers)
    if (CDIBHandle image = layer->GetImage(false))
      least = {std::min<LONG>(least.cx, image->GetWidth()), std::min<LONG>(least.cy, image->GetHeight())};
  return least;
}
SIZE CEMMultiLayerManager::GetMaxLayerSize() const {
  std::lock_guard guard(m_lock);
  SIZE most = {};
  for (auto& layer : m_layers)
    if (CDIBHandle image = layer->GetImage(false))
      most = {std::max<LONG>(most.cx, image->GetWidth()), std::max<LONG>(most.cy, image->GetHeight())};
  return most;
}
SIZE CEMMultiLayerManager::GetStackSize() const {
  std::lock_guard guard(m_lock);
  // A stored size with a zero side counts as none, and the layers decide.
  return m_stackSize.cx && m_stackSize.cy ? m_stackSize : GetMinLayerSize();
}
void CEMMultiLayerManager::SetStoredStackSize(SIZE size) {
  std::lock_guard guard(m_lock);
  // Compares the sizes in effect, not the stored ones: storing 100x100 where the layers already
  // amount to that leaves the composites valid.
  const SIZE before = GetStackSize();
  m_stackSize = size.cx == INT32_MAX ? SIZE{} : size;  // nothing has one
  if (GetStackSize() != before) Invalidate(0);
}
void CEMMultiLayerManager::FollowLayerSizes() {
  // Must come before the loop, which measures each image against the stored size. The caller holds
  // m_lock for the loop, as RemoveLayer does. Layers without an image keep their mark.
  SetStoredStackSize(GetMinLayerSize());
  for (const Layer& layer : m_layers)
    if (CDIBHandle image = layer->GetImage(false)) layer->sizeDiffers = image->GetSize() != m_stackSize;
}
void CEMMultiLayerManager::RefreshStoredStackSize() {
  std::lock_guard guard(m_lock);
  // Unlike FollowLayerSizes, this leaves sizeDiffers as it is. An empty stack keeps its stored
  // size.
  if (!m_layers.empty()) SetStoredStackSize(GetMinLayerSize());
}

std::shared_ptr<std::vector<LayerType>> CEMMultiLayerManager::GetLayerTypes() const {
  std::lock_guard guard(m_lock);
  if (m_layers.empty()) return {};
  auto types = std::make_shared<std::vector<LayerType>>();
  for (auto& layer : m_layers) types->push_back(layer->GetAdjustmentType());
  return types;
}
bool CEMMultiLayerManager::HasSixteenBitLayer() const {
  std::lock_guard guard(m_lock);
  return std::ranges::any_of(m_layers, [](auto& layer) {
    const CDIBHandle image = layer->GetImage(false);
    return image && image->Is16BitPerChannel();
  });
}

LayerStack CEMMultiLayerManager::GetStack() const {
  std::lock_guard guard(m_lock);
  // The lock is held throughout, so the entries belong together. Invalidate raises m_change, so a
  // different number tells of a change since.
  LayerStack stack = {.current = GetCurrentLayerIndex(),
                      .firstVisible = GetFirstVisiblePixelLayer(),
                      .editTarget = m_editTarget,
                      .size = GetStackSize(),
                      .change = m_change};
  for (int i = 0; IsValidIndex(i); ++i) {
    const Layer& layer = m_layers[static_cast<size_t>(i)];
    // The lowest visible layer with pixels is entered with 0 clipped layers even if it is a
    // clipping base; the others get their count.
    stack.layers.push_back({*layer, layer, layer->GetAdjustmentSettings(), layer->GetLinkedLayer(),
                            layer->GetLinkedLayerTransform(),
                            i == stack.firstVisible ? 0 : CountClippedLayersAbove(i),
                            CheckAdjustmentsAbove(i) != 0});
  }
  return stack;
}

LayerStack LayerStack::Only(int index, bool ignoreOpacity) const {
  // A wrong index or an adjustment layer gives an empty stack. Otherwise a copy of the entry is
  // shown alone, even if it was hidden, and this stack keeps its own values.
  if (!Has(index) || layers[static_cast<size_t>(index)].settings) return {};
  LayerStack only = {.layers = {layers[static_cast<size_t>(index)]}, .firstVisible = 0, .size = size};
  StackedLayer& layer = only.layers.front();
  layer.visible = true;
  layer.clippedAbove = 0;
  if (ignoreOpacity) layer.opacity = 100;
  return only;
}

// The renderer's composites.

void CEMMultiLayerManager::Invalidate(int index) {
  // What lies below the index can stay in the partial composite, except under a clipped layer,
  // where the next call reaches further down. The full composite holds all layers and goes
  // entirely.
  m_partialComposite.InvalidateFrom(index);
  InvalidateClippingBase(index);
  m_fullComposite.Clear();
  ++m_change;
}
// A composite that ends with a base holds the layers that are clipped to it.
void CEMMultiLayerManager::InvalidateClippingBase(int index) {
  std::lock_guard guard(m_lock);
  if (!GetLayerClipToBelow(index)) return;
  while (--index >= 0 && !IsClippingBase(index)) continue;
  // If layer 3 is clipped to base 1, a change to 3 drops the composites from 1 upwards. Without a
  // base below, index ends at -1 and there is nothing more to drop.
  if (index >= 0) m_partialComposite.InvalidateFrom(index);
}
