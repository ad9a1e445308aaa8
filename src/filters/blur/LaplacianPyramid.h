// A grey picture as bands of detail, each of half the size of the one before, and a small rest. Whoever
// changes the bands and collapses them gets a picture again.
#pragma once

#include <algorithm>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/gdi/BitmapHeaders.h"

// Half of the level in both directions, blurred; empty for other images than greys of 8 and 16 bits, below 2
// pixels, and when stopped.
CDIBHandle DownsampleHalf(const CDIBHandle& level, const Progress& progress = {});

enum class LevelSum { kSubtract = 0, kAdd = 1 };

// Subtracts the enlarged coarse level from the fine one, or adds it, in place. Differences are stored around
// 127, or 32767 at 16 bits. False unless both are greys of one depth, and when stopped.
bool CombineLevels(const CDIBHandle& coarse, const CDIBHandle& fine, LevelSum mode,
                   const Progress& progress = {});

// Keeps the value within the limits and answers what it was.
inline int32_t ClampToRange(int32_t& value, int32_t low, int32_t high) {
  int32_t before = value;
  value = std::min(std::max(value, low), high);
  return before;
}

// Level 0 is the finest. One object serves one thread at a time.
class CLaplacianPyramid {
 public:
  // Level 0 takes the place of the source's pixels, of 8 or 16 bits, which stay the caller's. Any failure
  // leaves the pyramid empty, a count or a depth that can't be leaves it as it was.
  bool Build(const BITMAPINFOHEADER& header, uint8_t* pixels, int count, const Progress& progress = {});

  // The two steps of it: every level a blurred picture, then all but the last one what theirs has beyond
  // that.
  bool BuildLevels(const BITMAPINFOHEADER& header, uint8_t* pixels, int count, const Progress& progress = {});
  bool MakeBandPass(const Progress& progress = {});

  // The last level goes into the one before, which is a picture again and the answer.
  CDIBHandle CollapseTopLevel(const Progress& progress = {});
  CDIBHandle Collapse(const Progress& progress = {});  // until level 0 is the picture
  // One more level, made of the last one, which becomes a band.
  CDIBHandle AddLevel(const Progress& progress = {});

  int GetCount() const { return static_cast<int>(m_levels.size()); }
  CDIBHandle GetLevel(int index) const { return IsLevel(index) ? m_levels[index] : CDIBHandle(); }
  bool SetLevel(int index, const CDIBHandle& level);
  CDIBHandle CopyLevel(int index) const;
  void Clear() { m_levels.clear(); }

 private:
  bool IsLevel(int index) const { return index >= 0 && index < GetCount(); }

  std::vector<CDIBHandle> m_levels;
};
