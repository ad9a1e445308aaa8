// One layer of a stack: a picture with a mask, or an adjustment of what lies below.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "imaging/core/CountedRef.h"
#include "layers/AdjustmentSettings.h"
#include "layers/DIBAndCachedVersions.h"
#include "layers/LayerArea.h"

// What of a layer is edited.
enum EditTarget : uint32_t { kEditImage = 0, kEditMask = 1 };

// How a layer lies on those below. The stack's lock guards these.
struct LayerProperties {
  uint32_t opacity = 100;  // per cent
  uint32_t blendMode = 0;  // a number of the compositor's; 0 is normal
  bool visible = true;
  bool clipToBelow = false;                       // shows only where the layer below does
  bool sizeDiffers = false;                       // from the stack's
  D2D1_MATRIX_3X2_F transform = kIdentityMatrix;  // from the picture's lower left corner
};

// Images may be asked for and replaced from any thread; empty handles stand for what isn't there.
class CEMLayer : public LayerProperties {
 public:
  // Of an adjustment layer the image is a blank one, which only tells its size.
  void SetImage(const CDIBHandle& image);
  CDIBHandle GetImage(bool fast) const;
  CDIBHandle GetScaledImage(SIZE size, bool fast) const;
  CDIBHandle GetScaledCroppedImage(SIZE size, const RECT& part, bool fast) const;
  CDIBHandle GetImageThumbnail(int longSide) const;
  // Another image that a host keeps beside this one. A new image ends it.
  void SetProcessedImage(const CDIBHandle& image);
  CDIBHandle GetProcessedImage() const;

  void SetMask(const CDIBHandle& mask);
  CDIBHandle GetMask() const;
  CDIBHandle GetScaledMask(SIZE size) const;
  CDIBHandle GetScaledCroppedMask(SIZE size, const RECT& part) const;
  CDIBHandle GetMaskThumbnail(int longSide) const;
  void SetProcessedMask(const CDIBHandle& mask);
  CDIBHandle GetProcessedMask() const;

  // What is to be seen: a processed version goes before the layer's own. It is stretched over the layer's
  // image, and so is the mask.
  SIZE GetShownSize() const;  // of the image; no sides without one
  bool IsTranslucent() const;
  bool HasShownMask() const;
  CDIBHandle GetShownPart(EditTarget target, SIZE size, const RECT& part, bool fast) const;

  // Settings take the place of the picture, which doesn't come back without them.
  void SetAdjustmentSettings(std::shared_ptr<CAdjustmentLayerSettings> settings);
  std::shared_ptr<CAdjustmentLayerSettings> GetAdjustmentSettings() const;
  bool IsAdjustmentLayer() const { return GetAdjustmentSettings() != nullptr; }
  LayerType GetAdjustmentType() const;

  void SetEditTarget(EditTarget target) { m_editTarget = target; }
  EditTarget GetEditTarget() const { return IsAdjustmentLayer() ? kEditMask : m_editTarget; }

  // A second layer that is drawn together with this one.
  void SetLinkedLayer(CountedRef<CEMLayer> layer);
  CountedRef<CEMLayer> GetLinkedLayer() const;
  bool HasLinkedLayer() const { return GetLinkedLayer() != nullptr; }
  void ClearLinkedLayer() { SetLinkedLayer({}); }
  D2D1_MATRIX_3X2_F GetLinkedLayerTransform() const;

  // With images of its own, and without the linked layer.
  CountedRef<CEMLayer> Clone() const;
  // With images of this size, all else shared; it isn't clipped.
  CountedRef<CEMLayer> CreateScaledCopy(SIZE size) const;

  std::u16string name;
  bool isCurrent = false;

 private:
  EditTarget m_editTarget = kEditImage;
  // Nobody takes two of these at once.
  mutable std::mutex m_imageLock, m_maskLock, m_linkLock;
  mutable CDIBAndCachedVersions m_image, m_processedImage, m_mask, m_processedMask;
  std::shared_ptr<CAdjustmentLayerSettings> m_adjustmentSettings;  // the mask's lock guards it
  CountedRef<CEMLayer> m_linkedLayer;
};
