// How much the masks of local adjustments ask for at each pixel of a picture.
#pragma once

#include <algorithm>
#include <cmath>

#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "imaging/core/DIB.h"

// Where pixels lie in the masks of the tuning tools: these lie over the whole picture, of which a part may be
// worked on.
class MaskPlaces {
 public:
  MaskPlaces() = default;
  // The part begins at the corner and has so many columns. The offset moves places within the masks.
  MaskPlaces(const DevelopSettings& settings, SIZE frame, POINT corner, int width, POINT offset = {});

  // Both count from the corner.
  const uint8_t* GetRow(const CDIB& mask, int y) const;
  int GetColumn(const CDIB& mask, int x) const { return std::min(m_columns[x], mask.GetWidth() - 1); }

 private:
  int m_top = 0;
  int m_height = 0;  // of the masks
  int m_offset = 0;
  double m_rowScale = 0;
  std::vector<int> m_columns;  // from 0 on; a mask of its own size may have fewer
};

// Amounts come from documents. What is no number counts as 0, and long before the limits every pixel is at an
// end of its range.
inline double LimitAmount(double amount) {
  return std::isnan(amount) ? 0 : std::clamp(amount, -10000.0, 10000.0);
}

class LocalAmounts {
 public:
  LocalAmounts() = default;
  // Takes the amounts of the tuning groups that have something to render and change this property.
  template <class Value>
  LocalAmounts(const DevelopSettings& settings, int property, Value LocalAdjustmentValues::*amount) {
    for (auto* group : {&settings.TuningBrushes, &settings.TuningGradients, &settings.TuningRadialGradients})
      if (group->HasActiveAdjustment() && group->HasActiveProperty(property)) Gather(*group, amount);
  }

  template <class Value>
  void Gather(const LocalAdjustmentGroup& group, Value LocalAdjustmentValues::*amount) {
    auto set = GatherLocalAdjustments(group, amount);
    for (int i = 0; i < set.GetCount(); ++i)
      if (IsMaskReadable(set.Masks[i])) m_entries.push_back({set.Masks[i], LimitAmount(set.Values[i])});
  }

  bool IsEmpty() const { return m_entries.empty(); }

  // Adds them up for so many pixels of a row. False where there are none.
  bool Add(const MaskPlaces& places, int y, int first, int count, double* sums) const;

 private:
  struct Entry {
    CDIBHandle mask;
    double amount;
  };
  std::vector<Entry> m_entries;
};
