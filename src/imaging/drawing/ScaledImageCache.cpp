/*
 * Keeps scaled copies of one picture, the latest used first, and scales anew only when no entry
 * fits. A full list loses its last entry.
 */
#include "imaging/drawing/ScaledImageCache.h"

#include <algorithm>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/scaling/ResampleDIB.h"
#include "imaging/scaling/ScaleDIB.h"

CDIBHandle CCachedScaledImageFactory::GetScaledImage(SIZE size, bool fast) {
  auto found = std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& entry) {
    // A fast request accepts any copy of its size, a careful one only those not made in haste.
    return entry.size.cx == size.cx && entry.size.cy == size.cy && (fast || !entry.fast);
  });
  if (found != m_entries.end()) {
    // Moves the hit to the front: A, B, C becomes C, A, B.
    std::rotate(m_entries.begin(), found, found + 1);
    return m_entries.front().dib;
  }
  // Only 16 bits per channel are scaled in another way when it has to be fast.
  bool inHaste = fast && m_source && m_source->Is16BitPerChannel();
  CDIBHandle dib = Scale(size, inHaste);
  // Without this exit, a limit of 0 would call pop_back on an empty list.
  if (m_maxEntries == 0) return dib;
  if (m_entries.size() >= m_maxEntries) m_entries.pop_back();
  m_entries.insert(m_entries.begin(), {dib, size, inHaste});
  return dib;
}

CDIBHandle CCachedScaledImageFactory::Scale(SIZE size, bool inHaste) const {
  if (!m_source) return {};
  if (inHaste) return ScaleDIBFast(ConvertDIBToFormat(m_source, kFormat24), size, true);
  if (m_source->GetBitCount() == 24 && !highQuality) return ScaleDIBFast(m_source, size, true);
  return highQuality ? ResampleDIBAsSeen(m_source, size) : ResampleDIB(m_source, size, kResizeNearest);
}
