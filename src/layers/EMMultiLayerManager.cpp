/*
 * Keeps a document's layers, their selection and their properties, and hands out their images.
 * Index 0 is the lowest layer; an index outside the stack gives an empty or neutral answer, and
 * setters then change nothing. Readers fetch a counted reference under the stack's lock, so the
 * layer lives on even when it is removed meanwhile. Many setters go through ChangeLayer, Change or
 * ChangeSizes, which drop composites from that layer up both before and after the work. The lock
 * is recursive, so methods that hold it can call each other and see one state throughout.
 */
#include "layers/EMMultiLayerManager.h"

#include "imaging/core/DIB.h"

namespace {

using Layer = CountedRef<CEMLayer>;

// A null layer, or a target that is neither image nor mask, gives an empty handle. `fast` reaches
// images alone; for masks it is ignored.
CDIBHandle DIBOf(const Layer& layer, EditTarget target, bool fast) {
  if (layer && target == kEditImage) return layer->GetImage(fast);
  return layer && target == kEditMask ? layer->GetMask() : CDIBHandle();
}
CDIBHandle ScaledDIBOf(const Layer& layer, EditTarget target, SIZE size, bool fast) {
  if (layer && target == kEditImage) return layer->GetScaledImage(size, fast);
  return layer && target == kEditMask ? layer->GetScaledMask(size) : CDIBHandle();
}
CDIBHandle ScaledCroppedDIBOf(const Layer& layer, EditTarget target, SIZE size, const RECT& part, bool fast) {
  if (layer && target == kEditImage) return layer->GetScaledCroppedImage(size, part, fast);
  return layer && target == kEditMask ? layer->GetScaledCroppedMask(size, part) : CDIBHandle();
}
// Passes null on, so callers can chain it to GetLayer without checking the index first.
Layer LinkedTo(const Layer& layer) { return layer ? layer->GetLinkedLayer() : Layer(); }

}  // namespace

// Layers and what is selected.

Layer CEMMultiLayerManager::GetLayer(int index) const {
  std::lock_guard guard(m_lock);
  // The check and the access share one guard; otherwise a layer removed in between could leave the
  // index past the end. IsValidIndex locks once more through GetLayerCount, which needs the
  // recursive mutex.
  return IsValidIndex(index) ? m_layers[static_cast<size_t>(index)] : Layer();
}
int CEMMultiLayerManager::IndexOfLayer(const Layer& layer) const {
  std::lock_guard guard(m_lock);
  // Null ends the loop before its first round, so it is answered with -1 like a layer that isn't
  // in the stack.
  for (size_t i = 0; layer && i < m_layers.size(); ++i)
    if (m_layers[i] == layer) return static_cast<int>(i);
  return -1;
}
int CEMMultiLayerManager::GetLayerCount() const {
  std::lock_guard guard(m_lock);
  return static_cast<int>(m_layers.size());
}
bool CEMMultiLayerManager::IsValidIndex(int index) const { return index >= 0 && index < GetLayerCount(); }

// The selection is a flag in the layer, not a stored index, so it stays with its layer when others
// are inserted below or the order changes. Without a flagged layer the answer is -1, which
// GetLayer turns into null.
int CEMMultiLayerManager::GetCurrentLayerIndex() const {
  std::lock_guard guard(m_lock);
  for (size_t i = 0; i < m_layers.size(); ++i)
    if (m_layers[i]->isCurrent) return static_cast<int>(i);
  return -1;
}
Layer CEMMultiLayerManager::GetCurrentLayer() const {
  // Held over both calls, so the index still means the same layer when it is looked up.
  std::lock_guard guard(m_lock);
  return GetLayer(GetCurrentLayerIndex());
}
void CEMMultiLayerManager::ClearCurrentFlags() {
  std::lock_guard guard(m_lock);
  for (const Layer& layer : m_layers) layer->isCurrent = false;
}
void CEMMultiLayerManager::SelectLayer(const Layer& layer, EditTarget target) {
  std::lock_guard guard(m_lock);
  if (IndexOfLayer(layer) < 0) return;  // one that has left would take the picture with it
  // The old flag has to go first: GetCurrentLayerIndex answers the lowest flagged layer, so with 1
  // and 3 both flagged, selecting 3 would still give 1.
  ClearCurrentFlags();
  layer->isCurrent = true;
  layer->SetEditTarget(target);
  // The target is kept in the layer and here as well; the methods for the current layer read this
  // one.
  m_editTarget = target;
}
bool CEMMultiLayerManager::SelectLayerAt(int index, EditTarget target) {
  const Layer layer = GetLayer(index);
  // A bad index arrives as null, which SelectLayer ignores, so the earlier selection stays and the
  // answer is false.
  SelectLayer(layer, target);
  return layer != nullptr;
}
void CEMMultiLayerManager::SelectTopLayer() {
  std::lock_guard guard(m_lock);
  // An empty stack gives index -1, and nothing is selected.
  SelectLayerAt(GetLayerCount() - 1, kEditImage);
}
EditTarget CEMMultiLayerManager::GetEditTarget() const {
  std::lock_guard guard(m_lock);
  return m_editTarget;
}

// Images.

void CEMMultiLayerManager::SetCurrentLayerDIB(const CDIBHandle& image) {
  std::lock_guard guard(m_lock);
  // With layers but none selected, the index is -1 and the image is dropped. In an empty stack the
  // image becomes the first layer, which has to be selected here because InsertLayer doesn't do
  // so; a negative answer from it leaves nothing to select.
  if (GetLayerCount() > 0)
    SetLayerDIB(image, GetCurrentLayerIndex(), m_editTarget);
  else if (InsertLayer(image) >= 0)
    SelectLayerAt(0, kEditImage);
}
void CEMMultiLayerManager::SetLayerDIB(const CDIBHandle& image, int index, EditTarget target) {
  std::lock_guard guard(m_lock);
  const Layer layer = GetLayer(index);
  if (!layer) return;
  // Measured before the work, to tell whether the layer's image changes size. GetLayerSize looks
  // at the image even when a mask is set, so a new mask doesn't make the stack follow.
  const SIZE before = GetLayerSize(index);
  ChangeSizes(index, [&] {
    // Just the image is matched to the document's colours; a mask is stored as it comes.
    if (target == kEditImage) layer->SetImage(MatchDocument(image));
    if (target == kEditMask) layer->SetMask(image);
    if (GetLayerSize(index) != before) FollowLayerSizes();
    // Has to come after FollowLayerSizes, since it compares with the stack's new size. When a lone
    // 800x600 layer gets a 400x300 image, the stack shrinks to 400x300 and the flag is false;
    // compared earlier, it would be true. A null image clears the flag.
    layer->sizeDiffers = image && image->GetSize() != GetStackSize();
  });
}

// GetLayer has released its guard by the time the image is fetched, so a slow fetch doesn't hold
// up other threads, unless the caller holds the lock itself, as GetCurrentLayerDIB does.
CDIBHandle CEMMultiLayerManager::GetLayerDIB(int index, EditTarget target, bool fast) const {
  return DIBOf(GetLayer(index), target, fast);
}
CDIBHandle CEMMultiLayerManager::GetLayerScaledDIB(int index, EditTarget target, SIZE size, bool fast) const {
  return ScaledDIBOf(GetLayer(index), target, size, fast);
}
CDIBHandle CEMMultiLayerManager::GetLayerScaledCroppedDIB(int index, EditTarget target, SIZE size,
                                                          const RECT& part, bool fast) const {
  return ScaledCroppedDIBOf(GetLayer(index), target, size, part, fast);
}
CDIBHandle CEMMultiLayerManager::GetLinkedLayerDIB(int index, EditTarget target, bool fast) const {
  return DIBOf(LinkedTo(GetLayer(index)), target, fast);
}
CDIBHandle CEMMultiLayerManager::GetLinkedLayerScaledDIB(int index, EditTarget target, SIZE size,
                                                         bool fast) const {
  return ScaledDIBOf(LinkedTo(GetLayer(index)), target, size, fast);
}
CDIBHandle CEMMultiLayerManager::GetLinkedLayerScaledCroppedDIB(int index, EditTarget target, SIZE size,
                                                                const RECT& part, bool fast) const {
  return ScaledCroppedDIBOf(LinkedTo(GetLayer(index)), target, size, part, fast);
}
CDIBHandle CEMMultiLayerManager::GetLayerThumbnail(int index, EditTarget target, int longSide) const {
  const Layer layer = GetLayer(index);
  if (layer && target == kEditImage) return layer->GetImageThumbnail(longSide);
  return layer && target == kEditMask ? layer->GetMaskThumbnail(longSide) : CDIBHandle();
}

CDIBHandle CEMMultiLayerManager::GetCurrentLayerDIB(bool fast) const {
  // Keeps the index and the edit target from the same moment; a selection made in between could
  // otherwise pair one layer with another's target.
  std::lock_guard guard(m_lock);
  return GetLayerDIB(GetCurrentLayerIndex(), m_editTarget, fast);
}
CDIBHandle CEMMultiLayerManager::GetCurrentLayerScaledDIB(SIZE size, bool fast) const {
  return ScaledDIBOf(GetCurrentLayer(), GetEditTarget(), size, fast);
}
CDIBHandle CEMMultiLayerManager::GetCurrentLayerScaledCroppedDIB(SIZE size, const RECT& part,
                                                                 bool fast) const {
  return ScaledCroppedDIBOf(GetCurrentLayer(), GetEditTarget(), size, part, fast);
}
CDIBHandle CEMMultiLayerManager::GetCurrentLayerThumbnail(int longSide) const {
  return GetLayerThumbnail(GetCurrentLayerIndex(), GetEditTarget(), longSide);
}
// Asks for the image itself and measures it, so a missing layer or one without an image gives 0x0.
SIZE CEMMultiLayerManager::GetLayerSize(int index) const {
  const CDIBHandle image = GetLayerDIB(index, kEditImage, false);
  return image ? image->GetSize() : SIZE{0, 0};
}
SIZE CEMMultiLayerManager::GetCurrentLayerSize() const { return GetLayerSize(GetCurrentLayerIndex()); }

// Properties.

void CEMMultiLayerManager::SetLayerName(const std::u16string& name, int index) {
  std::lock_guard guard(m_lock);
  // An empty name is ignored and the old one stays. Composites are kept, since a name doesn't show
  // in the picture.
  if (IsValidIndex(index) && !name.empty()) GetLayer(index)->name = name;
}
std::u16string CEMMultiLayerManager::GetLayerName(int index) const {
  return Ask(index, std::u16string(), &CEMLayer::name);
}
void CEMMultiLayerManager::SetLayerBlendMode(int index, uint32_t mode) {
  ChangeLayer(index, [&](CEMLayer& layer) { layer.blendMode = mode; });
}
uint32_t CEMMultiLayerManager::GetLayerBlendMode(int index) const {
  return Ask(index, 0u, &CEMLayer::blendMode);
}
void CEMMultiLayerManager::SetLayerOpacity(int index, uint32_t opacity) {
  ChangeLayer(index, [&](CEMLayer& layer) { layer.opacity = opacity; });
  // A linked layer takes on the same value: after setting 40 both have 40, whatever the linked one
  // had before.
  SetLinkedLayerOpacity(index, opacity);
}
uint32_t CEMMultiLayerManager::GetLayerOpacity(int index) const {
  return Ask(index, 100u, &CEMLayer::opacity);
}
void CEMMultiLayerManager::SetLayerClipToBelow(int index, uint32_t clip) {
  // Any number but 0 counts as yes, so a 5 set here is read back as 1.
  ChangeLayer(index, [&](CEMLayer& layer) { layer.clipToBelow = clip != 0; });
}
uint32_t CEMMultiLayerManager::GetLayerClipToBelow(int index) const {
  return Ask(index, 0u, &CEMLayer::clipToBelow);
}
void CEMMultiLayerManager::SetLayerVisible(int index, bool visible) {
  ChangeLayer(index, [&](CEMLayer& layer) { layer.visible = visible; });
}
bool CEMMultiLayerManager::IsLayerVisible(int index) const { return Ask(index, false, &CEMLayer::visible); }
bool CEMMultiLayerManager::GetLayerSizeDiffers(int index) const {
  return Ask(index, false, &CEMLayer::sizeDiffers);
}

void CEMMultiLayerManager::SetLayerTransform(int index, const D2D1_MATRIX_3X2_F& transform) {
  ChangeLayer(index, [&](CEMLayer& layer) { layer.transform = transform; });
}
D2D1_MATRIX_3X2_F CEMMultiLayerManager::GetLayerTransform(int index) const {
  return Ask(index, kIdentityMatrix, &CEMLayer::transform);
}
void CEMMultiLayerManager::SetLinkedLayerTransform(int index, const D2D1_MATRIX_3X2_F& transform) {
  std::lock_guard guard(m_lock);
  // Without a linked layer Change isn't called, so the composites stay usable.
  if (const Layer linked = LinkedTo(GetLayer(index))) Change(index, [&] { linked->transform = transform; });
}
D2D1_MATRIX_3X2_F CEMMultiLayerManager::GetLinkedLayerTransform(int index) const {
  return Ask(index, kIdentityMatrix, &CEMLayer::GetLinkedLayerTransform);
}
void CEMMultiLayerManager::ResetAllTransforms() {
  Change(0, [&] {
    for (const Layer& layer : m_layers)
      for (const Layer& each : {layer, layer->GetLinkedLayer()})
        if (each) each->transform = kIdentityMatrix;
  });
}

std::shared_ptr<CAdjustmentLayerSettings> CEMMultiLayerManager::GetLayerAdjustmentSettings(int index) const {
  const Layer layer = GetLayer(index);
  return layer ? layer->GetAdjustmentSettings() : nullptr;
}
std::shared_ptr<CAdjustmentLayerSettings> CEMMultiLayerManager::GetCurrentLayerAdjustmentSettings() const {
  return GetLayerAdjustmentSettings(GetCurrentLayerIndex());
}
void CEMMultiLayerManager::SetLayerAdjustmentSettings(int index,
                                                      std::shared_ptr<CAdjustmentLayerSettings> settings) {
  // The settings are moved inside the work, which runs at most once. With a bad index it doesn't
  // run, and the settings are released when the method returns.
  ChangeLayer(index, [&](CEMLayer& layer) { layer.SetAdjustmentSettings(std::move(settings)); });
}
bool CEMMultiLayerManager::IsAdjustmentLayerAt(int index) const {
  // Having settings is what makes a layer an adjustment; there is no separate type to keep in step
  // here.
  return GetLayerAdjustmentSettings(index) != nullptr;
}

// Linked layers.

int CEMMultiLayerManager::GetFirstLinkedLayerIndex() const {
  std::lock_guard guard(m_lock);
  for (size_t i = 0; i < m_layers.size(); ++i)
    if (m_layers[i]->HasLinkedLayer()) return static_cast<int>(i);
  return -1;
}
bool CEMMultiLayerManager::LayerHasLinkedLayer(int index) const {
  return LinkedTo(GetLayer(index)) != nullptr;
}
int CEMMultiLayerManager::UnlinkLayer(int index) {
  // Stays 0 for a bad index, such as the -1 that UnlinkFirstLinkedLayer passes on when no layer is
  // linked.
  int wasLinked = 0;
  ChangeLayer(index, [&](CEMLayer& layer) {
    // Read before the link is cleared, as it would be 0 afterwards.
    wasLinked = layer.HasLinkedLayer();
    layer.ClearLinkedLayer();
  });
  return wasLinked;
}
void CEMMultiLayerManager::SetLinkedLayerBlendMode(int index, uint32_t mode) {
  std::lock_guard guard(m_lock);
  if (const Layer linked = LinkedTo(GetLayer(index))) linked->blendMode = mode;
}
uint32_t CEMMultiLayerManager::GetLinkedLayerBlendMode(int index) const {
  std::lock_guard guard(m_lock);
  const Layer linked = LinkedTo(GetLayer(index));
  return linked ? linked->blendMode : 0;
}
void CEMMultiLayerManager::SetLinkedLayerOpacity(int index, uint32_t opacity) {
  std::lock_guard guard(m_lock);
  if (const Layer linked = LinkedTo(GetLayer(index))) linked->opacity = opacity;
}
uint32_t CEMMultiLayerManager::GetLinkedLayerOpacity(int index) const {
  std::lock_guard guard(m_lock);
  const Layer linked = LinkedTo(GetLayer(index));
  return linked ? linked->opacity : 100;
}

// The document.

void CEMMultiLayerManager::RemoveAllLayers() {
  // Declared outside the work so that it outlives Change: the references are released after Change
  // has given back its lock, and not while the stack is being altered. Within Reset the lock is
  // still held then.
  std::vector<Layer> old;
  Change(0, [&] {
    old.swap(m_layers);
    m_stackSize = {};  // what comes next has its own
  });
}
void CEMMultiLayerManager::Reset() {
  // Held to the end, so no other thread sees the format and size cleared while the old layers are
  // still there.
  std::lock_guard guard(m_lock);
  m_documentPixelFormat = 0;
  m_stackImage.Release();
  m_stackSize = {};
  RemoveAllLayers();
}
void CEMMultiLayerManager::SetDocumentPixelFormat(uint32_t format) {
  std::lock_guard guard(m_lock);
  // Layers already in the stack are left as they are; the format matters for images that
  // SetLayerDIB matches later.
  m_documentPixelFormat = format;
}
uint32_t CEMMultiLayerManager::GetDocumentPixelFormat() const {
  std::lock_guard guard(m_lock);
  return m_documentPixelFormat;
}
bool CEMMultiLayerManager::IsGreyDocument() const {
  const uint32_t format = GetDocumentPixelFormat();
  return format == kFormatGrey8 || format == kFormatGrey16;
}
void CEMMultiLayerManager::SetStackImage(const CDIBHandle& image) {
  std::lock_guard guard(m_lock);
  // Kept apart from the layers: RemoveAllLayers leaves it in place, while Reset releases it.
  m_stackImage = image;
}
CDIBHandle CEMMultiLayerManager::GetStackImage() const {
  std::lock_guard guard(m_lock);
  return m_stackImage;
}
