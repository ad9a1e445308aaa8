// A picture that the renderer has made of a stack's layers up to one of them, for a certain view.
#pragma once

#include <memory>
#include <mutex>

#include "imaging/core/DIBHandle.h"
#include "layers/LayerView.h"

class CDirect2DContextWrapper;
using platform::ComPtr;

// For any thread.
class CLayerCompositeCache {
 public:
  struct Composite {
    ComPtr<ID2D1Bitmap1> bitmap;
    int layerIndex = -1;  // the uppermost layer that it holds
  };

  void Clear();
  // A layer has changed: what holds it goes.
  void InvalidateFrom(int index);
  // The caller draws with the wrapper. The preview is a small copy of the composite.
  void Store(const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const Composite& composite,
             const LayerView& view, bool makePreview);
  // No bitmap when it was made for another context or view.
  Composite Lookup(const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const LayerView& view) const;
  int GetLayerIndex() const;  // -1 when it is empty
  CDIBHandle GetPreviewDIB() const;

 private:
  struct Content {
    Composite composite;
    std::shared_ptr<CDirect2DContextWrapper> wrapper;
    LayerView view = {};
    CDIBHandle preview;
  };

  mutable std::mutex m_lock;
  Content m_content;
};

// The size of small copies: the shorter side has 300 pixels, unless the longer one would be more than every
// device can draw.
SIZE GetLayerPreviewSize(SIZE size);
