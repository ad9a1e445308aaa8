/*
 * Maps pixels of a picture to places in the masks and adds up what the masks ask for there.
 * Columns are worked out once in the constructor, rows anew in each GetRow.
 */
#include "develop/corrections/LocalAmounts.h"

#include "imaging/core/SaturateToInt.h"

namespace {

// Places that would leave the mask stay.
int Move(int place, int offset, int count) {
  // The sum is taken in 64 bits so that it cannot overflow. Place 0 cannot be moved to either: 5
  // with an offset of -5 stays 5.
  const int64_t moved = int64_t{place} + offset;
  return moved > 0 && moved < count ? static_cast<int>(moved) : place;
}

}  // namespace

MaskPlaces::MaskPlaces(const DevelopSettings& settings, SIZE frame, POINT corner, int width, POINT offset)
    : m_top(corner.y), m_offset(offset.y) {
  SIZE size = {};
  GetLocalAdjustmentMaskSize(kTuningMasks, settings, size);
  m_height = size.cy;
  m_rowScale = static_cast<double>(size.cy) / frame.cy;
  const double columnScale = static_cast<double>(size.cx) / frame.cx;
  for (int x = 0; x < width; ++x) {
    const auto place = static_cast<float>((double{1} * corner.x + x) * columnScale);
    const int column = SaturateToInt(std::nearbyint(place));
    m_columns.push_back(std::max(Move(column, offset.x, size.cx), 0));
  }
}

const uint8_t* MaskPlaces::GetRow(const CDIB& mask, int y) const {
  int row = Move(SaturateToInt((double{1} * m_top + y) * m_rowScale), m_offset, m_height);
  row = std::clamp(row, 0, std::max(m_height - 1, 0));
  // Rows are counted from the other end: in a mask 100 high, row 0 reads row 99.
  return mask.GetRow(std::max(mask.GetHeight() - 1 - row, 0));
}

bool LocalAmounts::Add(const MaskPlaces& places, int y, int first, int count, double* sums) const {
  bool isAny = false;
  for (const auto& [mask, amount] : m_entries) {
    const uint8_t* row = places.GetRow(*mask, y);
    if (std::all_of(row, row + mask->GetWidth(), [](uint8_t weight) { return weight == 0; })) continue;
    isAny = true;
    // Weight 255 stands for the full amount; an amount of 50 at weight 51 adds 10.
    for (int x = 0; x < count; ++x) sums[x] += amount * row[places.GetColumn(*mask, first + x)] / 255;
  }
  return isAny;
}
