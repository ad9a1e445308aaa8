// The picture as it comes: a sensor's mosaic gets its colours, and the warp of its lens goes, as far as the
// file tells of it.
#pragma once

#include "develop/corrections/DNGLensCorrection.h"
#include "develop/detail/Demosaik.h"
#include "develop/render/DevelopRenderRequest.h"
#include "develop/render/RenderKey.h"

class SourceStage {
 public:
  explicit SourceStage(const DevelopRenderRequest& request) : m_request(request) {}

  CDIBHandle Demosaic(const CDIBHandle& source, const RECT& region, bool inPlace, const Progress& progress);
  bool IsWarped(const CDIBHandle& image) const;
  // The image may be that part of a picture of the full size.
  CDIBHandle Unwarp(const CDIBHandle& image, const Progress& progress, const RECT& part = {},
                    SIZE fullSize = {});
  // Does both for a part of the source, and no more.
  CDIBHandle Cut(const CDIBHandle& source, const RECT& part, const Progress& progress);

  // What all results depend on. The source is known by its size only: copies of it are the same picture.
  RenderKey MakeKey(const CDIBHandle& source) const;

 private:
  const DevelopRenderRequest& m_request;
  CDemosaik m_demosaic;
  CDNGLensCorrection m_lensCorrection;
};
