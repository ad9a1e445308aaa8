// Makes one picture of a stack of layers, on the graphics device.
#pragma once

#include "layers/EMMultiLayerManager.h"

class LayerWalk;

// Serves one thread at a time, while others may change the stack. Null and empty results stand for failure,
// and for a stack without a selected layer that has an image. Callers bring a context for bitmaps, and begin
// and end the drawing; they may give the bitmaps back to it.
class CEMLayerRenderer {
 public:
  using Wrapper = std::shared_ptr<CDirect2DContextWrapper>;

  void SetLayerManager(std::shared_ptr<IEMLayerManager> manager) { m_manager = std::move(manager); }
  std::shared_ptr<IEMLayerManager> GetLayerManager() const { return m_manager; }

  // Images of the whole stack. With `force` they are small even when a single layer is the picture already.
  CDIBHandle RenderFlattenedPreviewSizeImage(bool force);
  SIZE GetPreviewSize(bool force) const;
  // `fast` does with 8 bits per channel.
  CDIBHandle RenderFlattenedImage(const LayerView& view, bool fast);
  CDIBHandle RenderFlattenedFullSizeImage();

  // Two layers, or a layer and its linked one, as they are to be seen. The lower one's opacity is part of the
  // image then, and is set to 100; nothing changes when it fails.
  CDIBHandle MergeLayersToDIB(int upper, int lower);
  CDIBHandle MergeLinkedLayerToDIB(int index, bool ignoreOpacity, bool noMask);

  enum Keep : uint32_t {
    kKeepPartial = 1,  // what lies below the current layer, for the next time
    kKeepFull = 2,     // the result as well
  };
  ComPtr<ID2D1Bitmap1> RenderStackD2D(const Wrapper& wrapper, const LayerView& view, bool keepPartial);
  // Below 1, `scale` has the view drawn smaller. It answers by how much that was done.
  ComPtr<ID2D1Bitmap1> RenderViewD2D(const Wrapper& wrapper, const LayerView& view, uint32_t keep,
                                     float& scale);
  ComPtr<ID2D1Bitmap1> RenderFullViewD2D(const Wrapper& wrapper, uint32_t keep, float& scale);

  // Single steps. A layer's image or mask as far as the view shows it, before it is moved.
  ComPtr<ID2D1Bitmap1> GetLayerBitmapD2D(const Wrapper& wrapper, int index, EditTarget target,
                                         const LayerView& view) const;
  ComPtr<ID2D1Bitmap1> GetCurrentLayerBitmapD2D(const Wrapper& wrapper, const LayerView& view) const;
  // A picture in its own size, with its opacity, its mask and its transform.
  ComPtr<ID2D1Bitmap1> RenderSingleLayerD2D(const Wrapper& wrapper, int index, bool ignoreOpacity,
                                            bool noMask) const;
  // A picture with its linked layer, or with those that are clipped to it, before they are moved.
  ComPtr<ID2D1Bitmap1> RenderLinkedLayerD2D(const Wrapper& wrapper, int index, const LayerView& view) const;
  ComPtr<ID2D1Bitmap1> RenderClippingGroupD2D(const Wrapper& wrapper, int index, const LayerView& view) const;
  // The layer, with those that are clipped to it, on what lies below in the view.
  ComPtr<ID2D1Bitmap1> CompositeScaledLayerD2D(const Wrapper& wrapper, int index,
                                               const ComPtr<ID2D1Bitmap1>& below,
                                               const LayerView& view) const;
  // Null for a picture.
  std::shared_ptr<CAdjustmentLayerEffectChain> GetLayerEffectChain(const Wrapper& wrapper, int index,
                                                                   const LayerEffectParams& params) const;
  ComPtr<ID2D1Bitmap1> GetStackImageD2D(const Wrapper& wrapper) const;

  // Bitmaps that cover a view and are drawn there in place of what is edited, and of the current layer's
  // mask. Callers paint in them. Views of another size show the layer as it was before.
  void SetCurrentTargetBitmap(const ComPtr<ID2D1Bitmap1>& bitmap) { m_currentTargetBitmap = bitmap; }
  void SetCurrentMaskBitmap(const ComPtr<ID2D1Bitmap1>& bitmap) { m_currentMaskBitmap = bitmap; }
  // Keeps a new bitmap for the caller; GetWorkBitmap answers it as long as the size is right.
  void CreateWorkBitmap(const Wrapper& wrapper, SIZE size);
  ComPtr<ID2D1Bitmap1> GetWorkBitmap(SIZE size) const;
  void ReleaseBitmaps();

  bool HasCurrentLayerImage() const;
  SIZE GetBottomLayerSize() const;
  SIZE GetStackImageSize() const;  // no sides without one
  // Whether a part can be drawn alone and looks as it does in the whole.
  bool AdjustmentsAboveBottomHaveFlag() const;
  bool IsCurrentAdjustmentMaskTarget() const;
  bool HasNonIdentityTransform() const;
  bool HasVisibleAdjustmentLayer() const;
  bool HasSeveralLayers() const;

 private:
  std::shared_ptr<CEMMultiLayerManager> GetLayers() const {
    return std::dynamic_pointer_cast<CEMMultiLayerManager>(m_manager);
  }
  // Whether the view shows what the caller paints.
  bool IsEdited(const LayerView& view) const;
  // The layer whose image is the picture, or null.
  CountedRef<CEMLayer> FindOnlyLayer(const LayerView& view) const;
  ComPtr<ID2D1Bitmap1> Render(const Wrapper& wrapper, LayerView view, bool keepPartial);
  using Step = std::function<ComPtr<ID2D1Bitmap1>(const LayerWalk& walk)>;
  ComPtr<ID2D1Bitmap1> DrawStep(const Wrapper& wrapper, int index, const LayerView& view,
                                const Step& draw) const;

  std::shared_ptr<IEMLayerManager> m_manager;
  ComPtr<ID2D1Bitmap1> m_currentTargetBitmap, m_currentMaskBitmap, m_workBitmap;
};
