// A stack of layers as hosts use it. Indices count from the lowest layer; -1 stands for none. A wrong index
// changes nothing and answers what a fresh layer would.
#pragma once

#include <memory>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "layers/EMLayer.h"

class CEMMultiLayerManager;

// Hosts call these in their order. `fast` asks for 8 bits per channel, and alpha may be lost then.
class IEMLayerManager {
 public:
  virtual ~IEMLayerManager() = default;

  // In an empty stack the image becomes the first layer.
  virtual void SetCurrentLayerDIB(const CDIBHandle& image) = 0;
  virtual void SelectTopLayer() = 0;
  virtual void SetLayerDIB(const CDIBHandle& image, int index, EditTarget target) = 0;
  // Those of the current layer answer what is edited, which may be its mask.
  virtual CDIBHandle GetCurrentLayerScaledCroppedDIB(SIZE size, const RECT& part, bool fast) const = 0;
  virtual CDIBHandle GetCurrentLayerScaledDIB(SIZE size, bool fast) const = 0;
  virtual CDIBHandle GetCurrentLayerDIB(bool fast) const = 0;
  virtual CDIBHandle GetLayerDIB(int index, EditTarget target, bool fast) const = 0;
  virtual CDIBHandle GetLinkedLayerDIB(int index, EditTarget target, bool fast) const = 0;
  virtual SIZE GetLayerSize(int index) const = 0;
  virtual SIZE GetCurrentLayerSize() const = 0;
  virtual void RemoveAllLayers() = 0;
  virtual void ClearProcessedVersions() {}
  virtual CDIBHandle GetCurrentLayerThumbnail(int longSide) const = 0;
  virtual int GetCurrentLayerIndex() const = 0;
  virtual int GetFirstLinkedLayerIndex() const = 0;
  virtual EditTarget GetEditTarget() const = 0;
  virtual int RemoveLayer(int index) = 0;    // answers the layer that is current then
  virtual int UnlinkLayer(int index) = 0;    // 1 when it had a linked layer
  virtual int AddBlankLayer(int index) = 0;  // above the given one
  virtual void SetLayerBlendMode(int index, uint32_t mode) = 0;
  virtual uint32_t GetLayerBlendMode(int index) const = 0;
  virtual void SetLayerOpacity(int index, uint32_t opacity) = 0;  // the linked layer's as well
  virtual uint32_t GetLayerOpacity(int index) const = 0;
  virtual void SetLayerClipToBelow(int index, uint32_t clip) = 0;
  virtual uint32_t GetLayerClipToBelow(int index) const = 0;
  virtual std::shared_ptr<CAdjustmentLayerSettings> GetCurrentLayerAdjustmentSettings() const = 0;
  virtual std::shared_ptr<CAdjustmentLayerSettings> GetLayerAdjustmentSettings(int index) const = 0;
  // Also after a change of settings that a layer has already: only then does it show.
  virtual void SetLayerAdjustmentSettings(int index, std::shared_ptr<CAdjustmentLayerSettings> settings) = 0;
  // Whether the adjustments right above the layer need all of its 16 bits.
  virtual int CheckAdjustmentsAbove(int index) const = 0;
  virtual void SetLinkedLayerBlendMode(int index, uint32_t mode) = 0;
  virtual uint32_t GetLinkedLayerBlendMode(int index) const = 0;
  virtual void SetLinkedLayerOpacity(int index, uint32_t opacity) = 0;
  virtual uint32_t GetLinkedLayerOpacity(int index) const = 0;
  virtual int GetLayerCount() const = 0;
  virtual void MoveLayer(int from, int to) = 0;
  virtual void Reset() = 0;
  virtual void SetDocumentPixelFormat(uint32_t format) = 0;  // greys take the colours from new pictures
  virtual uint32_t GetDocumentPixelFormat() const = 0;
  virtual bool IsGreyDocument() const = 0;
  virtual void SetStackImage(const CDIBHandle& image) = 0;  // the host's own
  virtual CDIBHandle GetStackImage() const = 0;
  virtual SIZE GetStackSize() const = 0;  // INT32_MAX for both sides when nothing has a size
  // Whether the current layer's image is the whole picture.
  virtual bool IsSingleUntransformedLayer() const = 0;
  virtual std::shared_ptr<CEMMultiLayerManager> CreateScaledCopy(SIZE most) = 0;  // inside that size
  virtual std::shared_ptr<std::vector<LayerType>> GetLayerTypes() const = 0;      // null without layers
  virtual bool HasSixteenBitLayer() const = 0;
};
