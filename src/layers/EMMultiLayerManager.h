// The stack of layers of a document. Any thread may change it or ask for something.
#pragma once

#include <algorithm>
#include <functional>
#include <mutex>

#include "layers/IEMLayerManager.h"
#include "layers/LayerCompositeCache.h"

// A layer as it lies in the stack, for whoever draws it.
struct StackedLayer : LayerProperties {
  CountedRef<CEMLayer> layer;
  std::shared_ptr<CAdjustmentLayerSettings> settings;  // of an adjustment
  CountedRef<CEMLayer> linked;
  D2D1_MATRIX_3X2_F linkedTransform;
  int clippedAbove;     // how many layers show only where this one does; on the lowest picture all show
  bool needsFullDepth;  // for the adjustments above
};
// The stack at one moment.
struct LayerStack {
  std::vector<StackedLayer> layers;
  int current = -1, firstVisible = -1;  // of the pictures; adjustments don't count
  EditTarget editTarget = kEditImage;
  SIZE size = {};
  uint64_t change = 0;  // a number that no other moment has

  bool Has(int index) const { return index >= 0 && index < static_cast<int>(layers.size()); }
  // A stack of that picture alone, which shows; no layers when it is none.
  LayerStack Only(int index, bool ignoreOpacity) const;
};

class CEMMultiLayerManager : public IEMLayerManager {
 public:
  void SetCurrentLayerDIB(const CDIBHandle& image) override;
  void SelectTopLayer() override;
  void SetLayerDIB(const CDIBHandle& image, int index, EditTarget target) override;
  CDIBHandle GetCurrentLayerScaledCroppedDIB(SIZE size, const RECT& part, bool fast) const override;
  CDIBHandle GetCurrentLayerScaledDIB(SIZE size, bool fast) const override;
  CDIBHandle GetCurrentLayerDIB(bool fast) const override;
  CDIBHandle GetLayerDIB(int index, EditTarget target, bool fast) const override;
  CDIBHandle GetLinkedLayerDIB(int index, EditTarget target, bool fast) const override;
  SIZE GetLayerSize(int index) const override;
  SIZE GetCurrentLayerSize() const override;
  void RemoveAllLayers() override;
  void ClearProcessedVersions() override;
  CDIBHandle GetCurrentLayerThumbnail(int longSide) const override;
  int GetCurrentLayerIndex() const override;
  int GetFirstLinkedLayerIndex() const override;
  EditTarget GetEditTarget() const override;
  int RemoveLayer(int index) override;
  int UnlinkLayer(int index) override;
  int AddBlankLayer(int index) override;
  void SetLayerBlendMode(int index, uint32_t mode) override;
  uint32_t GetLayerBlendMode(int index) const override;
  void SetLayerOpacity(int index, uint32_t opacity) override;
  uint32_t GetLayerOpacity(int index) const override;
  void SetLayerClipToBelow(int index, uint32_t clip) override;
  uint32_t GetLayerClipToBelow(int index) const override;
  std::shared_ptr<CAdjustmentLayerSettings> GetCurrentLayerAdjustmentSettings() const override;
  std::shared_ptr<CAdjustmentLayerSettings> GetLayerAdjustmentSettings(int index) const override;
  void SetLayerAdjustmentSettings(int index, std::shared_ptr<CAdjustmentLayerSettings> settings) override;
  int CheckAdjustmentsAbove(int index) const override;
  void SetLinkedLayerBlendMode(int index, uint32_t mode) override;
  uint32_t GetLinkedLayerBlendMode(int index) const override;
  void SetLinkedLayerOpacity(int index, uint32_t opacity) override;
  uint32_t GetLinkedLayerOpacity(int index) const override;
  int GetLayerCount() const override;
  void MoveLayer(int from, int to) override;
  void Reset() override;
  void SetDocumentPixelFormat(uint32_t format) override;
  uint32_t GetDocumentPixelFormat() const override;
  bool IsGreyDocument() const override;
  void SetStackImage(const CDIBHandle& image) override;
  CDIBHandle GetStackImage() const override;
  SIZE GetStackSize() const override;
  bool IsSingleUntransformedLayer() const override;
  std::shared_ptr<CEMMultiLayerManager> CreateScaledCopy(SIZE most) override;
  std::shared_ptr<std::vector<LayerType>> GetLayerTypes() const override;
  bool HasSixteenBitLayer() const override;

  // Selection.
  void SelectLayer(const CountedRef<CEMLayer>& layer, EditTarget target);
  bool SelectLayerAt(int index, EditTarget target);
  void ClearCurrentFlags();
  CountedRef<CEMLayer> GetCurrentLayer() const;

  // Layers and their properties.
  CountedRef<CEMLayer> GetLayer(int index) const;
  int IndexOfLayer(const CountedRef<CEMLayer>& layer) const;
  bool IsValidIndex(int index) const;
  void SetLayerName(const std::u16string& name, int index);
  std::u16string GetLayerName(int index) const;
  std::u16string GetCurrentLayerName() const { return GetLayerName(GetCurrentLayerIndex()); }
  void SetLayerVisible(int index, bool visible);
  bool IsLayerVisible(int index) const;
  void SetLayerTransform(int index, const D2D1_MATRIX_3X2_F& transform);
  D2D1_MATRIX_3X2_F GetLayerTransform(int index) const;
  void SetLinkedLayerTransform(int index, const D2D1_MATRIX_3X2_F& transform);
  D2D1_MATRIX_3X2_F GetLinkedLayerTransform(int index) const;
  void ResetAllTransforms();
  bool GetLayerSizeDiffers(int index) const;
  bool LayerHasLinkedLayer(int index) const;
  bool IsAdjustmentLayerAt(int index) const;
  CDIBHandle GetLayerScaledDIB(int index, EditTarget target, SIZE size, bool fast) const;
  CDIBHandle GetLayerScaledCroppedDIB(int index, EditTarget target, SIZE size, const RECT& part,
                                      bool fast) const;
  CDIBHandle GetLinkedLayerScaledDIB(int index, EditTarget target, SIZE size, bool fast) const;
  CDIBHandle GetLinkedLayerScaledCroppedDIB(int index, EditTarget target, SIZE size, const RECT& part,
                                            bool fast) const;
  CDIBHandle GetLayerThumbnail(int index, EditTarget target, int longSide) const;

  // The stack as a whole.
  bool AreOtherLayersAdjustments(int index) const;
  // Whether a part of the picture comes out as it does in the whole.
  bool AllAdjustmentsAboveHaveFlag(int index) const;
  // A clipping base is a picture whose neighbours above show only where it does.
  bool IsClippingBase(int index) const;
  bool ClippingGroupReachesTop(int index) const;
  int CountClippedLayersAbove(int index) const;
  bool IsLayerTransformed(int index, bool ignoreSize) const;
  bool AnyLayerTransformed(bool ignoreSize) const;
  int GetFirstVisiblePixelLayer() const;
  SIZE GetMinLayerSize() const;  // INT32_MAX for both sides without images
  SIZE GetMaxLayerSize() const;
  void SetStoredStackSize(SIZE size);
  void RefreshStoredStackSize();

  // What the renderer works from, and where it keeps its composites: only while the stack is what it was
  // then.
  LayerStack GetStack() const;
  template <class Work>
  void IfUnchanged(const LayerStack& stack, const Work& work) {
    std::lock_guard guard(m_lock);
    if (stack.change == m_change) work();
  }
  CLayerCompositeCache& GetPartialCompositeCache() { return m_partialComposite; }
  CLayerCompositeCache& GetFullCompositeCache() { return m_fullComposite; }

  // Adding and rearranging layers. What is inserted gets the size and the format of the lowest layer that has
  // the stack's size, and isn't selected. These answer where the layer is then, or -1.
  struct Scale {
    float x = 1, y = 1;
  };
  int InsertLayer(const CDIBHandle& image, int index = -1,
                  Scale scale = {1, 1});  // -1: above the current one
  int DuplicateLayer(int index);
  int DuplicateCurrentLayer() { return DuplicateLayer(GetCurrentLayerIndex()); }
  // These answer which layer is current then.
  int RemoveCurrentLayer() { return RemoveLayer(GetCurrentLayerIndex()); }
  int ExchangeLayerWithAbove(int index);
  int ExchangeLayerWithBelow(int index);
  int MoveCurrentLayerUp() { return ExchangeLayerWithAbove(GetCurrentLayerIndex()); }
  int MoveCurrentLayerDown() { return ExchangeLayerWithBelow(GetCurrentLayerIndex()); }
  // The layer below becomes what the caller has made of both. Answers where that is; the index itself when
  // nothing happened.
  int MergeLayerDown(int index, const CDIBHandle& image, const CDIBHandle& mask);
  int MergeCurrentLayerDown(const CDIBHandle& image) {
    return MergeLayerDown(GetCurrentLayerIndex(), image, {});
  }
  // A layer that is selected until EndTemporaryLayer takes it away: a blank one on top, or the image above
  // the current layer.
  void BeginTemporaryLayer();
  int BeginTemporaryLayer(const CDIBHandle& image);
  void EndTemporaryLayer();
  // What reaches beyond the stack at its upper and right side is lost.
  void CropOversizedLayers();

  // A name that no other layer has, for a copy of the layer with that name, or for a new one.
  std::u16string MakeUniqueLayerName(const std::u16string& base, bool isCopy) const;
  void RenameAdjustmentLayer(int index);

  // Masks. A layer that has one keeps it. `select` makes it what is edited.
  bool LayerHasMask(int index) const;
  bool CurrentLayerHasMask() const { return LayerHasMask(GetCurrentLayerIndex()); }
  void CreateLayerMask(int index, bool fillWhite, bool select);
  void CreateCurrentLayerMask(bool fillWhite, bool select) {
    CreateLayerMask(GetCurrentLayerIndex(), fillWhite, select);
  }
  void SetLayerMask(int index, const CDIBHandle& mask, bool select);
  void SetCurrentLayerMask(const CDIBHandle& mask, bool select) {
    SetLayerMask(GetCurrentLayerIndex(), mask, select);
  }
  void RemoveLayerMask(int index);
  void RemoveCurrentLayerMask() { RemoveLayerMask(GetCurrentLayerIndex()); }

  // A second layer that is drawn with the current one.
  void AttachLinkedLayer(const CDIBHandle& image, const CDIBHandle& mask, uint32_t opacity,
                         uint32_t blendMode);
  int UnlinkFirstLinkedLayer() { return UnlinkLayer(GetFirstLinkedLayerIndex()); }

  // Images that are shown in place of a layer's own until they are taken over or thrown away.
  void SetLayerProcessedVersion(const CDIBHandle& image, int index, EditTarget target);
  CDIBHandle GetLayerProcessedVersion(int index, EditTarget target) const;
  void CommitProcessedVersions();
  bool HasProcessedVersions() const;

 private:
  using Layer = CountedRef<CEMLayer>;

  // What the layer says, or `otherwise` when there is none at the index.
  template <class Value, class Read>
  Value Ask(int index, Value otherwise, const Read& read) const {
    std::lock_guard guard(m_lock);
    const Layer layer = GetLayer(index);
    return layer ? static_cast<Value>(std::invoke(read, *layer)) : otherwise;
  }
  // Changes layers from the index up. What was composed with them goes, as they were before and as they are
  // then.
  template <class Work>
  void Change(int index, const Work& work) {
    std::lock_guard guard(m_lock);
    Invalidate(index);
    work();
    Invalidate(index);
  }
  // The same for work that may give the stack another size, with which nothing composed holds.
  template <class Work>
  void ChangeSizes(int index, const Work& work) {
    std::lock_guard guard(m_lock);
    const SIZE before = GetStackSize();
    Change(index, work);
    if (GetStackSize() != before) Invalidate(0);
  }
  template <class Work>
  void ChangeLayer(int index, const Work& work) {
    std::lock_guard guard(m_lock);
    if (IsValidIndex(index)) Change(index, [&] { work(*m_layers[static_cast<size_t>(index)]); });
  }
  // The neighbours of any number that callers bring.
  int Above(int index) const { return std::min(index, GetLayerCount()) + 1; }
  static int Below(int index) { return std::max(index, 0) - 1; }
  void Invalidate(int index);
  void InvalidateClippingBase(int index);
  // The stack becomes as large as its smallest layer.
  void FollowLayerSizes();
  // The image without colours when the document has none.
  CDIBHandle MatchDocument(const CDIBHandle& image) const;
  CDIBHandle MatchStack(const CDIBHandle& image, const CDIBHandle& reference) const;
  int Exchange(int lower, int index);

  // Taken before the lock of a layer or of a cache, and held by callers that change something themselves.
  mutable std::recursive_mutex m_lock;
  std::vector<Layer> m_layers;
  EditTarget m_editTarget = kEditImage;
  uint32_t m_documentPixelFormat = 0;
  CDIBHandle m_stackImage;
  SIZE m_stackSize = {};  // without sides the layers tell
  Layer m_temporaryLayer, m_rememberedLayer;
  EditTarget m_rememberedEditTarget = kEditImage;
  CLayerCompositeCache m_partialComposite, m_fullComposite;
  uint64_t m_change = 0;
};
