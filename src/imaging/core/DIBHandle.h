// The counted handle through which all images are held. Copying it adds a holder; the last one to go takes
// the image with it.
#pragma once

#include <atomic>
#include <cstddef>
#include <utility>

class CDIB;

class CDIBHandle {
 public:
  struct ControlBlock {
    CDIB* dib;
    std::atomic<int> count;  // holders; the allocator's registry only looks on
  };

  CDIBHandle() = default;
  CDIBHandle(std::nullptr_t) {}
  explicit CDIBHandle(CDIB* dib) { Reset(dib); }
  CDIBHandle(const CDIBHandle& other) : m_block(other.m_block) { AddRef(); }
  CDIBHandle(CDIBHandle&& other) noexcept : m_block(std::exchange(other.m_block, nullptr)) {}
  ~CDIBHandle() { Release(); }

  CDIBHandle& operator=(CDIBHandle other) noexcept {
    std::swap(m_block, other.m_block);
    return *this;
  }
  void Assign(const CDIBHandle& other) { *this = other; }

  // Takes over an image that no handle holds yet; null empties the handle.
  void Reset(CDIB* dib = nullptr);
  void Release();

  CDIB* Get() const { return m_block ? m_block->dib : nullptr; }
  CDIB* operator->() const { return m_block->dib; }
  CDIB& operator*() const { return *m_block->dib; }
  bool IsNull() const { return !m_block; }
  explicit operator bool() const { return m_block; }
  ControlBlock* GetControlBlock() const { return m_block; }

  bool operator==(const CDIBHandle& other) const { return m_block == other.m_block; }
  bool operator==(const CDIB* dib) const { return Get() == dib; }

 private:
  friend class CDIBFactory;
  explicit CDIBHandle(ControlBlock* block) : m_block(block) { AddRef(); }  // one more holder
  void AddRef() const {
    if (m_block) m_block->count.fetch_add(1, std::memory_order_relaxed);
  }

  ControlBlock* m_block = nullptr;
};
