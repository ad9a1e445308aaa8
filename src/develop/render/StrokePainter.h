// Draws strokes of the clone and heal tools into an image. All are painted into one mask, one after the
// other.
#pragma once

#include <algorithm>

#include "develop/corrections/DevelopGeometryMapper.h"
#include "develop/retouch/BrushTipCache.h"
#include "develop/retouch/DrawingInstruction.h"
#include "imaging/core/Progress.h"

class StrokePainter {
 public:
  // The image may be a part of the whole.
  StrokePainter(CDIBHandle image, SIZE whole, SIZE inputSize, CDevelopGeometryMapper& mapper)
      : m_image(std::move(image)),
        m_inputSize(inputSize),
        m_size(m_image->GetSize()),
        m_largestBrush(std::min(whole.cx, whole.cy)),
        m_mapper(mapper) {}

  const CDIBHandle& GetImage() const { return m_image; }

  // False when it fails or is stopped; strokes that reach nothing are done at once.
  bool Draw(const std::u16string& text, const Progress& progress);

 private:
  POINT Map(FloatPoint point) const;
  void PlacePoints(const CRepairToolInstructions& stroke);
  bool PaintMask();
  bool Heal(POINT offset, const Progress& progress);
  bool Clone(POINT source, POINT target);

  CDIBHandle m_image, m_mask;
  const SIZE m_inputSize, m_size;
  const int m_largestBrush;
  CDevelopGeometryMapper& m_mapper;
  CBrushTipCache m_tips;

  // Of the stroke that is being drawn.
  std::vector<POINT> m_points;
  RECT m_box = {};
  int m_diameter = 0, m_feather = 0;
};
