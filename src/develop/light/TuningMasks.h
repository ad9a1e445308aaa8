// The masks of a development's tuning tools, as the pixels of a picture find them.
#pragma once

#include <algorithm>
#include <vector>

#include "imaging/core/Pixels.h"

struct DevelopTuningPartIIIFields;

// Masks and vignettes lie over the whole picture, of which a part may be worked on.
struct TuningPlace {
  SIZE frame;  // the whole picture
  RECT part;
};

class TuningMasks {
 public:
  // Columns are asked for up to the width. Without a size of the whole picture in the settings there are no
  // masks.
  TuningMasks(const DevelopTuningPartIIIFields& settings, const TuningPlace& place, int width);

  bool HasClarity() const { return m_hasClarity; }
  // Adds what the masks ask for, in per cent, at so many pixels of a row, counted from the top.
  void AddClarities(int y, int first, int count, double* perCents) const;

  // Paints the mask that is to be shown over a row's pixels, of which the first is given.
  template <class Pixel>
  void PaintOver(int y, int first, int count, Pixel* pixels) const {
    if (!m_shown) return;
    const uint8_t* mask = GetMaskRow(*m_shown, y);
    const int last = m_shown->GetWidth() - 1;
    for (int x = 0; x < count; ++x)
      if (uint8_t weight = mask[std::min(m_columns[first + x], last)]) Paint(pixels[x], weight);
  }

 private:
  struct Adjustment {
    CDIBHandle mask;
    double clarity;
  };

  const uint8_t* GetMaskRow(const CDIB& mask, int y) const;
  void Paint(Bgr24& pixel, int weight) const;
  void Paint(Rgba64& pixel, int weight) const;

  std::vector<Adjustment> m_adjustments;
  bool m_hasClarity = false;
  CDIBHandle m_shown;
  Bgr24 m_color8 = {};
  Rgba64 m_color16 = {};

  int m_top = 0;     // of the part
  int m_height = 0;  // of the masks
  double m_rowScale = 0;
  std::vector<int> m_columns;  // of the masks, from 0 on; a mask of its own size may have fewer
};
