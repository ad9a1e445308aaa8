#include "imaging/core/DIBHandle.h"

#include "imaging/core/DIBFactory.h"

void CDIBHandle::Reset(CDIB* dib) {
  Release();
  if (dib) m_block = new ControlBlock{dib, 1};
}

void CDIBHandle::Release() {
  ControlBlock* block = std::exchange(m_block, nullptr);
  if (!block) return;
  int count = block->count.load(std::memory_order_relaxed);
  while (count > 1)
    if (block->count.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel)) return;
  // The registry may give the image to somebody until it has let go of it.
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  bool gone =
      factory ? factory->OnDIBReleased(block) : block->count.fetch_sub(1, std::memory_order_acq_rel) == 1;
  if (!gone) return;
  delete block->dib;
  delete block;
}
