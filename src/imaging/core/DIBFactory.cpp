/*
 * Makes images and keeps a registry, keyed by the address of their pixel memory, of the images
 * that use it. A request on given memory asks FindOnMemory first and answers with the image found
 * or with one that shares its pixels; otherwise a new CDIB is filled inside Answer and entered by
 * Register. OnDIBReleased takes the entry out when the last holder goes. m_lock guards the
 * registry and isn't recursive, so no handle may drop its image while the lock is held.
 */
#include "imaging/core/DIBFactory.h"

#include <algorithm>
#include <cstring>

#include "foundation/system/DebugOutput.h"
#include "platform/GlobalMemory.h"

std::atomic<CDIBFactory*> CDIBFactory::s_instance = nullptr;

CDIBFactoryHandle::CDIBFactoryHandle(CDIBFactory* factory) : m_factory(factory) {
  if (m_factory) m_factory->m_references.fetch_add(1, std::memory_order_relaxed);
}

void CDIBFactoryHandle::Reset() {
  CDIBFactory* factory = std::exchange(m_factory, nullptr);
  if (factory && factory->m_references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete factory;
}

int CDIBFactory::Startup() {
  if (!s_instance) {
    auto* factory = new CDIBFactory;
    // This reference belongs to s_instance itself and keeps the allocator alive between calls
    // until Shutdown.
    factory->m_references = 1;
    s_instance = factory;
  }
  return 1;
}

int CDIBFactory::Shutdown() {
  CDIBFactoryHandle last;
  last.m_factory = s_instance.exchange(nullptr);  // takes over the reference that Startup made
  return 1;
}

CDIBFactoryHandle CDIBFactory::GetInstance() { return CDIBFactoryHandle(s_instance.load()); }

namespace {

DIBShape ShapeOf(const BITMAPINFOHEADER& header) {
  return {.width = std::abs(header.biWidth),
          .height = std::abs(header.biHeight),
          .bits = header.biBitCount,
          .grey16 = header.biCompression == kCompressionGrey16};
}

}  // namespace

// What the registry knows about the memory: the image of that shape, else the owner, else nothing.
CDIBHandle CDIBFactory::FindOnMemory(const void* memory, const DIBShape& shape) const {
  if (!memory) return {};
  std::lock_guard guard(m_lock);
  auto record = m_memory.find(memory);
  if (record == m_memory.end()) return {};
  const std::vector<Block*>& blocks = record->second;
  auto same = std::find_if(blocks.begin(), blocks.end(), [&](Block* b) { return b->dib->HasShape(shape); });
  // The handle adds its holder while the lock is still held, so OnDIBReleased can't drop the image
  // in between. front() counts on OnDIBReleased erasing lists that have run empty.
  return CDIBHandle(same == blocks.end() ? blocks.front() : *same);
}

CDIBHandle CDIBFactory::Register(std::unique_ptr<CDIB> dib, bool owned) {
  const void* memory = dib->GetMemoryKey();
  CDIBHandle known = FindOnMemory(memory, dib->GetShape());
  // An image that names a parent already skips this and is listed beside the others on its memory.
  if (known && !dib->m_parent) {
    // Somebody owns this memory already.
    owned = false;
    dib->m_ownsMemory = false;
    // m_ownsMemory had to be cleared first: the new image is destroyed on this return, while the
    // pixels belong to the known one.
    if (known->HasShape(dib->GetShape())) return known;
    dib->m_parent = known;
  }
  // The handle comes before release(), so that the image still has an owner if the control block
  // can't be allocated. It also stands before the guard: should the map throw, the lock is gone
  // before the handle goes and OnDIBReleased locks again.
  CDIBHandle handle(dib.get());
  dib.release();
  std::vector<Block*> first = {handle.GetControlBlock()};
  std::lock_guard guard(m_lock);
  auto [record, isNew] = m_memory.try_emplace(memory, std::move(first));
  if (!isNew) record->second.push_back(handle.GetControlBlock());
  handle->m_ownsMemory = owned;
  return handle;
}

bool CDIBFactory::OnDIBReleased(Block* block) {
  std::lock_guard guard(m_lock);
  // More than one holder here means that FindOnMemory gave the image out after Release saw only
  // one; the count drops, and the image stays.
  if (block->count.fetch_sub(1, std::memory_order_acq_rel) != 1) return false;
  auto record = m_memory.find(block->dib->GetMemoryKey());
  if (record == m_memory.end()) return true;
  std::erase(record->second, block);
  if (record->second.empty()) m_memory.erase(record);
  return true;
}

CDIBHandle CDIBFactory::GetDIB(int width, int height, int bits, int colors, const RGBQUAD* palette,
                               uint8_t* memory, bool grey16, DWORD userFlags) {
  return GetDIB({.width = width,
                 .height = height,
                 .bits = bits,
                 .colors = colors,
                 .palette = palette,
                 .grey16 = grey16},
                memory, userFlags);
}

CDIBHandle CDIBFactory::GetDIB(const DIBShape& shape, uint8_t* memory, DWORD userFlags) {
  return Make(shape, {.bits = memory, .mayStrip = MayStrip()}, userFlags);
}

CDIBHandle CDIBFactory::GetGreyDIB(int width, int height, uint8_t* memory) {
  return GetDIB({.width = width, .height = height, .bits = 8}, memory);
}

CDIBHandle CDIBFactory::GetDIBUnowned(const DIBShape& shape, uint8_t* memory) {
  // Without memory the image allocates its own pixels and has to own them.
  return Make(shape, {.bits = memory, .owned = !memory}, 0);
}

CDIBHandle CDIBFactory::Make(const DIBShape& shape, const Memory& memory, DWORD userFlags) {
  // Null memory finds nothing and goes on to a fresh allocation. FindOnMemory may answer with an
  // image of another shape, hence the second HasShape.
  if (CDIBHandle known = FindOnMemory(memory.bits, shape))
    return known->HasShape(shape) ? known : GetViewDIB(shape, known, 0);
  return Answer([&]() -> CDIBHandle {
    std::unique_ptr<CDIB> dib(new CDIB);
    if (dib->Create(shape, memory.bits, userFlags, memory.mayStrip))
      return Register(std::move(dib), memory.owned);
    // The leading double keeps the product from overflowing an int; 1024 x 1024 x 24 bits / 8192
    // gives 3072 KB, row padding not counted.
    DebugPrintf(u"CDIBFactory::GetDIB: DIB allocation failed (%d x %d x %d BPP - %.0f KB)\n", shape.width,
                shape.height, shape.bits, double{1} * shape.width * shape.bits * shape.height / 8192);
    Report();
    return {};
  });
}

CDIBHandle CDIBFactory::GetViewDIB(const DIBShape& shape, const CDIBHandle& parent, size_t offset) {
  return Answer([&] {
    std::unique_ptr<CDIB> dib(new CDIB);
    return dib->CreateView(shape, parent, offset) ? Register(std::move(dib)) : CDIBHandle();
  });
}

CDIBHandle CDIBFactory::GetDIBForMemory(BITMAPINFOHEADER* header, uint8_t* memory) {
  return MakeForHeader(header, memory, true);
}

CDIBHandle CDIBFactory::GetDIBForMemoryUnowned(BITMAPINFOHEADER* header, uint8_t* memory) {
  return MakeForHeader(header, memory, false);
}

CDIBHandle CDIBFactory::MakeForHeader(BITMAPINFOHEADER* header, uint8_t* memory, bool owned) {
  if (!memory) return {};
  CDIBHandle known = FindOnMemory(memory, ShapeOf(*header));
  if (known && known->HasShape(ShapeOf(*header))) {
    if (known->GetInfoHeader() != header) delete[] reinterpret_cast<uint8_t*>(header);
    return known;
  }
  return Answer([&]() -> CDIBHandle {
    std::unique_ptr<CDIB> dib(new CDIB);
    if (!(known ? dib->Share(header, known) : dib->Attach(header, memory))) return {};
    CDIBHandle result = Register(std::move(dib), owned);
    // Freed only after Register: on failure or a bad_alloc the header is still the caller's.
    delete[] reinterpret_cast<uint8_t*>(header);
    return result;
  });
}

CDIBHandle CDIBFactory::CreateFromGlobal(HGLOBAL block, bool copy) {
  return Answer([&]() -> CDIBHandle {
    std::unique_ptr<CDIB> dib(new CDIB);
    if (!dib->CreateFromGlobal(block, copy)) return {};
    // Layouts of others are copied even when the block is ours; then it goes, unless an image lives in it.
    bool isSpent = !copy && !dib->m_hGlobal && !HasImageIn(block);
    // isSpent is worked out before this, as dib is moved from here. The block is freed only
    // afterwards, so a bad_alloc leaves it with the caller.
    CDIBHandle result = Register(std::move(dib));
    if (isSpent) GlobalFree(block);
    return result;
  });
}

bool CDIBFactory::HasImageIn(HGLOBAL block) const {
  auto* start = static_cast<const uint8_t*>(GlobalLock(block));
  GlobalUnlock(block);
  std::lock_guard guard(m_lock);
  // The first key at or above the start decides: for a block of 500 bytes at 1000, a key of 1200
  // lies inside and 1500 doesn't.
  auto next = m_memory.lower_bound(start);
  return next != m_memory.end() && next->first < start + GlobalSize(block);
}

namespace {

void CopyRows(const CDIB& to, const CDIB& from) {
  // Strides may differ although the pixels match: 5 pixels of 32 bits take 20 bytes packed and 32
  // padded, and 20 are copied.
  auto length = std::min(from.GetStride(), to.GetStride());
  for (int y = 0; y < to.GetHeight(); ++y) std::memcpy(to.GetRow(y), from.GetRow(y), length);
}

}  // namespace

CDIBHandle CDIBFactory::CopyDIB(const CDIBHandle& source) {
  CDIBHandle copy = source ? GetDIB(source->GetShape()) : CDIBHandle();
  if (!copy) {
    m_allocationFailed = true;
    return {};
  }
  copy->AddFlags(source->GetFlags());
  CopyRows(*copy, *source);
  return copy;
}

uint8_t* CDIBFactory::DetachBits(CDIBHandle& dib) {
  if (!dib || !dib->GetBits()) return nullptr;
  uint8_t* bits;
  {
    // Held from the count to the detaching, so that FindOnMemory can't add a holder in between.
    std::lock_guard guard(m_lock);
    if (dib.GetControlBlock()->count > 1) {
      bits = AllocatePixels(dib->GetImageSize());
      if (bits) std::memcpy(bits, dib->GetBits(), dib->GetImageSize());
    } else {
      bits = dib->DetachBits();
    }
  }
  if (!bits) {
    m_allocationFailed = true;
    return nullptr;
  }
  // Outside the lock, because the release may end in OnDIBReleased, which takes it again.
  dib.Release();
  return bits;
}

bool CDIBFactory::HasAllocationFailed() const { return m_allocationFailed; }
void CDIBFactory::ClearAllocationFailed() { m_allocationFailed = false; }

void CDIBFactory::Report() const {
  int count = 0;
  float megabytes = 0;
  {
    std::lock_guard guard(m_lock);
    const uint8_t* counted = nullptr;  // the end of what was counted; addresses only rise
    for (auto& [memory, blocks] : m_memory) {
      for (Block* block : blocks) {
        auto* start = static_cast<const uint8_t*>(memory);
        // With 600 bytes counted from 1000, a view at 1300 is skipped and an image at 1600 counts.
        if (start < counted) continue;  // memory that several images share
        ++count;
        megabytes += block->dib->GetImageSize() / 1048576.0f;
        counted = start + block->dib->GetImageSize();
      }
    }
  }
  DebugPrintf(u"----------------------\n");
  DebugPrintf(u"CDIBFactory DIB Report\n");
  DebugPrintf(u"----------------------\n");
  DebugPrintf(u"Total: %d DIBs, %.1f MB\n", count, megabytes);
  DebugPrintf(u"----------------------\n\n");
}

CDIBHandle NewDIB(const DIBShape& shape) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  return factory ? factory->GetDIB(shape) : CDIBHandle();
}

CDIBHandle MakeDIBContiguous(const CDIBHandle& source) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  if (!source || !source->IsStriped()) return source;
  // Calls Make directly, since GetDIB would set mayStrip from the current settings.
  CDIBHandle copy =
      factory ? factory->Make(source->GetShape(), {.mayStrip = false}, source->GetFlags()) : CDIBHandle();
  if (copy) CopyRows(*copy, *source);
  return copy;
}

CDIBHandle MakeDIBStriped(const CDIBHandle& source) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  CDIBHandle copy =
      factory && source ? factory->GetDIB(source->GetShape(), nullptr, source->GetFlags()) : CDIBHandle();
  if (copy) CopyRows(*copy, *source);
  return copy;
}
