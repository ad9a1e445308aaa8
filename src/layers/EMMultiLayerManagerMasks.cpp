// What a layer has beside its image: a mask, a linked layer, and versions that a host has processed.
#include <algorithm>

#include "imaging/conversion/ConvertDIB.h"
#include "layers/BlankDIB.h"
#include "layers/EMMultiLayerManager.h"

bool CEMMultiLayerManager::LayerHasMask(int index) const {
  return static_cast<bool>(GetLayerDIB(index, kEditMask, false));
}

void CEMMultiLayerManager::CreateLayerMask(int index, bool fillWhite, bool select) {
  std::lock_guard guard(m_lock);
  // A layer that has a mask keeps it, and then the selection does not change either.
  if (!IsValidIndex(index) || LayerHasMask(index)) return;
  const CDIBHandle image = GetLayerDIB(index, kEditImage, false);
  // The mask takes the depth and size of the image. A layer without an image gets an 8-bit mask of
  // 100x100, the size AddBlankLayer falls back on.
  const bool isDeep = image && image->Is16BitPerChannel();
  const SIZE size = image ? image->GetSize() : SIZE{100, 100};
  const CDIBHandle mask =
      NewBlankDIB(MakeShape(isDeep ? kFormatGrey16 : kFormatGrey8, size), fillWhite ? 255 : 0);
  ChangeLayer(index, [&](CEMLayer& layer) { layer.SetMask(mask); });
  if (select) SelectLayerAt(index, kEditMask);
}

void CEMMultiLayerManager::SetLayerMask(int index, const CDIBHandle& mask, bool select) {
  std::lock_guard guard(m_lock);
  // An existing mask is not replaced: RemoveLayerMask has to come first.
  if (!mask || !IsValidIndex(index) || LayerHasMask(index)) return;
  CDIBHandle suited = mask;
  if (const CDIBHandle image = GetLayerDIB(index, kEditImage, false))
    suited = ConvertDIBToFormat(mask, image->Is16BitPerChannel() ? kFormatGrey16 : kFormatGrey8);
  if (!suited) return;
  ChangeLayer(index, [&](CEMLayer& layer) { layer.SetMask(suited); });
  if (select) SelectLayerAt(index, kEditMask);
}

void CEMMultiLayerManager::RemoveLayerMask(int index) {
  std::lock_guard guard(m_lock);
  if (!LayerHasMask(index)) return;
  ChangeLayer(index, [](CEMLayer& layer) { layer.SetMask({}); });
  // Otherwise the edit target would still be the mask that has just gone. Other layers, and a
  // current layer whose image is edited, keep their selection.
  if (index == GetCurrentLayerIndex() && m_editTarget == kEditMask) SelectLayerAt(index, kEditImage);
}

void CEMMultiLayerManager::AttachLinkedLayer(const CDIBHandle& image, const CDIBHandle& mask,
                                             uint32_t opacity, uint32_t blendMode) {
  auto linked = std::make_shared<CEMLayer>();
  linked->SetImage(image);
  linked->SetMask(mask);
  linked->opacity = opacity;
  linked->blendMode = blendMode;
  // Held across finding the current index and changing that layer, so that no other holder of the
  // lock can change the selection in between. The linked layer is filled before, while nobody else
  // can see it.
  std::lock_guard guard(m_lock);
  ChangeLayer(GetCurrentLayerIndex(), [&](CEMLayer& layer) { layer.SetLinkedLayer(linked); });
}

void CEMMultiLayerManager::SetLayerProcessedVersion(const CDIBHandle& image, int index, EditTarget target) {
  ChangeLayer(index, [&](CEMLayer& layer) {
    // The target picks which version is replaced; a null image takes it away, as
    // ClearProcessedVersions does for both.
    if (target == kEditImage) layer.SetProcessedImage(image);
    if (target == kEditMask) layer.SetProcessedMask(image);
  });
}
CDIBHandle CEMMultiLayerManager::GetLayerProcessedVersion(int index, EditTarget target) const {
  const Layer layer = GetLayer(index);
  if (layer && target == kEditImage) return layer->GetProcessedImage();
  // A wrong index and any other target answer with a null handle.
  return layer && target == kEditMask ? layer->GetProcessedMask() : CDIBHandle();
}
void CEMMultiLayerManager::ClearProcessedVersions() {
  Change(0, [&] {
    for (const Layer& layer : m_layers) {
      layer->SetProcessedImage({});
      layer->SetProcessedMask({});
    }
  });
}
void CEMMultiLayerManager::CommitProcessedVersions() {
  // As they were shown: stretched over the layer. Without memory for that they stay what they are.
  auto stretch = [](const Layer& layer, const CDIBHandle& version, EditTarget target) {
    if (!version) return version;
    // The version is brought to the size at which the layer is shown, so one of 50x50 on a layer
    // shown at 200x200 is fetched at 200x200. If the shown width is 0, the version's own size
    // serves.
    const SIZE own = layer->GetShownSize(), size = own.cx ? own : version->GetSize();
    return layer->GetShownPart(target, size, {0, 0, size.cx, size.cy}, false);
  };
  Change(0, [&] {
    for (const Layer& layer : m_layers) {
      if (const CDIBHandle image = stretch(layer, layer->GetProcessedImage(), kEditImage))
        layer->SetImage(MatchDocument(image));
      if (const CDIBHandle mask = stretch(layer, layer->GetProcessedMask(), kEditMask)) layer->SetMask(mask);
    }
  });
}
bool CEMMultiLayerManager::HasProcessedVersions() const {
  std::lock_guard guard(m_lock);
  // One version on one layer is enough, be it for the image or for the mask; an empty stack has
  // none.
  return std::ranges::any_of(
      m_layers, [](const Layer& layer) { return layer->GetProcessedImage() || layer->GetProcessedMask(); });
}
