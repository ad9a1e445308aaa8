// Where a parsed document keeps its nodes and texts: taken piece by piece, given back all at once.
#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

class XmlMemory {
 public:
  // Room for `count` of T, which aren't built yet.
  template <class T>
  T* Take(size_t count = 1) {
    static_assert(alignof(T) <= alignof(void*));
    size_t size = (count * sizeof(T) + alignof(void*) - 1) / alignof(void*) * alignof(void*);
    if (size > m_left) AddBlock(size);
    m_left -= size;
    return reinterpret_cast<T*>(std::exchange(m_next, m_next + size));
  }

 private:
  void AddBlock(size_t size) {
    // Small enough for the heap to keep; larger blocks would be fresh pages each time, which cost more than
    // parsing.
    size = std::max(size, size_t{64} << 10);
    m_next = m_blocks.emplace_back(std::make_unique_for_overwrite<std::byte[]>(size)).get();
    m_left = size;
  }

  std::vector<std::unique_ptr<std::byte[]>> m_blocks;
  std::byte* m_next = nullptr;
  size_t m_left = 0;
};
