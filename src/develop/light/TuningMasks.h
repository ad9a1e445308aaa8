// The masks of a development's tuning tools, as the pixels of a picture find them.
#pragma once

#include "develop/corrections/LocalAmounts.h"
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
  TuningMasks(const DevelopTuningPartIIIFields& settings, const TuningPlace& place, int width,
              POINT maskOffset = {});

  bool HasClarity() const { return m_hasClarity; }
  // Adds what the masks ask for, in per cent, at so many pixels of a row, counted from the top.
  void AddClarities(int y, int first, int count, double* perCents) const {
    m_clarities.Add(m_places, y, first, count, perCents);
  }

  // Paints the mask that is to be shown over a row's pixels, of which the first is given.
  template <class Pixel>
  void PaintOver(int y, int first, int count, Pixel* pixels) const {
    if (!m_shown) return;
    const uint8_t* mask = m_places.GetRow(*m_shown, y);
    for (int x = 0; x < count; ++x)
      if (uint8_t weight = mask[m_places.GetColumn(*m_shown, first + x)]) Paint(pixels[x], weight);
  }

 private:
  void Paint(Bgr24& pixel, int weight) const;
  void Paint(Rgba64& pixel, int weight) const;

  LocalAmounts m_clarities;
  bool m_hasClarity = false;
  CDIBHandle m_shown;
  Bgr24 m_color8 = {};
  Rgba64 m_color16 = {};
  MaskPlaces m_places;
};
