/*
 * Holds a layer's pictures, masks, settings and link behind three mutexes, so that threads can
 * exchange them while others draw. Getters lock too, because asking for a version may create and
 * store it. What they return is a handle or shared pointer of the caller's own, which stays valid
 * when the layer gets something else. Methods that need several of these take the locks one after
 * another, never nested, so no order of locks has to be kept. The inherited LayerProperties are
 * outside these locks.
 */
#include "layers/EMLayer.h"

#include "imaging/scaling/ResampleDIB.h"
#include "layers/BlankDIB.h"

void CEMLayer::SetImage(const CDIBHandle& image) {
  std::lock_guard guard(m_imageLock);
  m_image.SetDIB(image);
  // A processed version of the old image would otherwise still be shown in place of the new one.
  m_processedImage.SetDIB({});
}
CDIBHandle CEMLayer::GetImage(bool fast) const {
  std::lock_guard guard(m_imageLock);
  return m_image.GetDIB(fast);
}
CDIBHandle CEMLayer::GetScaledImage(SIZE size, bool fast) const {
  std::lock_guard guard(m_imageLock);
  return m_image.GetScaledDIB(size, fast);
}
CDIBHandle CEMLayer::GetScaledCroppedImage(SIZE size, const RECT& part, bool fast) const {
  std::lock_guard guard(m_imageLock);
  return m_image.GetScaledCroppedDIB(size, part, fast);
}
CDIBHandle CEMLayer::GetImageThumbnail(int longSide) const {
  std::lock_guard guard(m_imageLock);
  return m_image.GetThumbnail(longSide);
}
void CEMLayer::SetProcessedImage(const CDIBHandle& image) {
  std::lock_guard guard(m_imageLock);
  m_processedImage.SetDIB(image);
}
CDIBHandle CEMLayer::GetProcessedImage() const {
  std::lock_guard guard(m_imageLock);
  return m_processedImage.GetDIB(false);
}

void CEMLayer::SetMask(const CDIBHandle& mask) {
  std::lock_guard guard(m_maskLock);
  m_mask.SetDIB(mask);
  m_processedMask.SetDIB({});
}
CDIBHandle CEMLayer::GetMask() const {
  std::lock_guard guard(m_maskLock);
  return m_mask.GetDIB(false);
}
CDIBHandle CEMLayer::GetScaledMask(SIZE size) const {
  std::lock_guard guard(m_maskLock);
  return m_mask.GetScaledDIB(size, false);
}
CDIBHandle CEMLayer::GetScaledCroppedMask(SIZE size, const RECT& part) const {
  std::lock_guard guard(m_maskLock);
  return m_mask.GetScaledCroppedDIB(size, part, false);
}
CDIBHandle CEMLayer::GetMaskThumbnail(int longSide) const {
  std::lock_guard guard(m_maskLock);
  return m_mask.GetThumbnail(longSide);
}
void CEMLayer::SetProcessedMask(const CDIBHandle& mask) {
  std::lock_guard guard(m_maskLock);
  m_processedMask.SetDIB(mask);
}
CDIBHandle CEMLayer::GetProcessedMask() const {
  std::lock_guard guard(m_maskLock);
  return m_processedMask.GetDIB(false);
}

SIZE CEMLayer::GetShownSize() const {
  std::lock_guard guard(m_imageLock);
  // The layer's own image comes first here, unlike in IsTranslucent and GetShownPart, since a
  // processed one is stretched over it: 800 x 600 with a processed 400 x 300 gives 800 x 600.
  for (auto* image : {&m_image, &m_processedImage})
    if (const CDIBHandle dib = image->GetDIB(false)) return dib->GetSize();
  return {0, 0};
}
bool CEMLayer::IsTranslucent() const {
  std::lock_guard guard(m_imageLock);
  // Chooses between the members themselves, not copies, so the answer stays cached in the one that
  // was asked.
  return (m_processedImage.GetDIB(false) ? m_processedImage : m_image).IsTranslucent();
}
// Both getters take the mask's lock, which isn't recursive, so this must not be called while
// holding it.
bool CEMLayer::HasShownMask() const { return GetProcessedMask() || GetMask(); }
CDIBHandle CEMLayer::GetShownPart(EditTarget target, SIZE size, const RECT& part, bool fast) const {
  const bool isMask = target == kEditMask;
  // One lock spans the choice and the request, so the processed version can't be replaced between
  // them.
  std::lock_guard guard(isMask ? m_maskLock : m_imageLock);
  auto& processed = isMask ? m_processedMask : m_processedImage;
  return (processed.GetDIB(false) ? processed
          : isMask                ? m_mask
                                  : m_image)
      .GetScaledCroppedDIB(size, part, fast);
}

void CEMLayer::SetAdjustmentSettings(std::shared_ptr<CAdjustmentLayerSettings> settings) {
  // Noted before the swap, which leaves the old settings in the parameter. They are released with
  // it, after the locks are gone.
  const bool isAdjustment = settings != nullptr;
  {
    std::lock_guard guard(m_maskLock);
    m_adjustmentSettings.swap(settings);
  }
  if (!isAdjustment) return;
  std::lock_guard guard(m_imageLock);
  const CDIBHandle image = m_image.GetDIB(false);
  // An image of 1 bit counts as blank already, so exchanging one adjustment for another leaves it
  // alone.
  if (!image || image->GetBitCount() == 1) return;
  if (CDIBHandle blank = NewBlankDIB({.width = image->GetWidth(), .height = image->GetHeight(), .bits = 1}))
    m_image.SetDIB(blank);
  m_processedImage.SetDIB({});
}
std::shared_ptr<CAdjustmentLayerSettings> CEMLayer::GetAdjustmentSettings() const {
  std::lock_guard guard(m_maskLock);
  return m_adjustmentSettings;
}
LayerType CEMLayer::GetAdjustmentType() const {
  const auto settings = GetAdjustmentSettings();
  return settings ? settings->GetType() : LayerType::Pixels;
}

void CEMLayer::SetLinkedLayer(CountedRef<CEMLayer> layer) {
  std::lock_guard guard(m_linkLock);
  m_linkedLayer.swap(layer);
}
CountedRef<CEMLayer> CEMLayer::GetLinkedLayer() const {
  std::lock_guard guard(m_linkLock);
  return m_linkedLayer;
}
D2D1_MATRIX_3X2_F CEMLayer::GetLinkedLayerTransform() const {
  // The local reference keeps the linked layer alive while its transform is read, even if another
  // thread clears the link.
  const auto linked = GetLinkedLayer();
  return linked ? linked->transform : kIdentityMatrix;
}

CountedRef<CEMLayer> CEMLayer::Clone() const {
  auto copy = std::make_shared<CEMLayer>();
  // The mutexes make a layer uncopyable as a whole, so only the properties are assigned at once.
  // isCurrent and the edit target keep their defaults.
  static_cast<LayerProperties&>(*copy) = *this;
  copy->name = name;
  const CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  if (CDIBHandle image = GetImage(false)) copy->SetImage(factory->CopyDIB(image));
  if (CDIBHandle mask = GetMask()) copy->SetMask(factory->CopyDIB(mask));
  copy->SetAdjustmentSettings(GetAdjustmentSettings());
  return copy;
}

CountedRef<CEMLayer> CEMLayer::CreateScaledCopy(SIZE size) const {
  auto copy = std::make_shared<CEMLayer>();
  static_cast<LayerProperties&>(*copy) = *this;
  // Has to follow the assignment above, which copies this flag as well.
  copy->clipToBelow = false;
  copy->name = name;
  copy->isCurrent = isCurrent;
  copy->SetLinkedLayer(GetLinkedLayer());
  if (CDIBHandle image = GetImage(false)) copy->SetImage(ResampleDIBAsSeen(image, size));
  if (CDIBHandle mask = GetMask()) copy->SetMask(ResampleDIBAsSeen(mask, size));
  copy->SetAdjustmentSettings(GetAdjustmentSettings());
  return copy;
}
