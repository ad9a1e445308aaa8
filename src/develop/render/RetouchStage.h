// What its user mends in a picture: spots and scratches under the strokes of the clone and heal tools, and
// red eyes.
#pragma once

#include "develop/render/DevelopRenderRequest.h"
#include "develop/render/RenderKey.h"
#include "imaging/core/Progress.h"

class RetouchStage {
 public:
  explicit RetouchStage(const DevelopRenderRequest& request) : m_request(request) {}

  // Draws all strokes. They were made for a picture of the input size; the crop takes the place of that in
  // the settings.
  CDIBHandle DrawStrokes(const CDIBHandle& image, const CDevelopParams& params, SIZE inputSize,
                         const Progress& progress, const CropSettings* crop = nullptr) const;
  // Only those that have come since the last time, when the image is the same.
  CDIBHandle DrawNewStrokes(const CDIBHandle& image, const CDevelopParams& params, const Progress& progress);
  // The picture for whose size the strokes of a preview were made.
  SIZE GetStrokeSize() const;
  // The region with the strokes that reach into it, and what they clone.
  RECT Extend(const RECT& region, const CDevelopParams& params, SIZE size) const;

  CDIBHandle MendRedEyes(const CDIBHandle& image, const CDevelopParams& params, const RECT& region,
                         SIZE sourceSize, SIZE fullSize, bool inPlace) const;

  // What the result depends on, besides the source and its shape.
  void AddKey(RenderKey& key, const CDevelopParams& params) const;
  // Drops what was drawn on another image, which the key stands for, and strokes that are no more.
  void Expect(RenderKey key, const CDevelopParams& params);
  void Forget() { m_drawn = std::make_shared<CCloneHealCacheMgr>(); }

 private:
  CDIBHandle Draw(const CountedRef<CCloneHealCacheMgr>& drawn, const CDevelopParams& params, SIZE inputSize,
                  const Progress& progress, const CropSettings* crop) const;

  const DevelopRenderRequest& m_request;
  CountedRef<CCloneHealCacheMgr> m_drawn = std::make_shared<CCloneHealCacheMgr>();
  RenderKey m_key;  // of the image under them
};
