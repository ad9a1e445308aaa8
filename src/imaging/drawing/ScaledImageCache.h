// Keeps a few copies of one image at the sizes that were last asked for.
#pragma once

#include <vector>

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Serves one thread at a time. The owner makes a new one when the image changes.
class CCachedScaledImageFactory {
 public:
  CCachedScaledImageFactory(const CDIBHandle& source, size_t maxEntries)
      : m_source(source), m_maxEntries(maxEntries) {}

  // A fast request takes any copy of the size, others none that was made in haste. A failure is kept as well,
  // as an empty handle.
  CDIBHandle GetScaledImage(SIZE size, bool fast);

  bool highQuality = false;

 private:
  struct Entry {
    CDIBHandle dib;
    SIZE size;
    bool fast;
  };

  CDIBHandle Scale(SIZE size, bool inHaste) const;

  std::vector<Entry> m_entries;  // the last one used comes first
  CDIBHandle m_source;
  size_t m_maxEntries;
};
