// The allocator of all images, and its registry of pixel memory: whoever asks for an image on memory that an
// image already uses gets that image, or a view of it, and never a second owner.
#pragma once

#include <map>
#include <mutex>
#include <new>
#include <string>
#include <vector>

#include "imaging/core/DIB.h"

class CDIBFactory;

// Keeps the allocator alive while it is used; empty before Startup and after Shutdown.
class CDIBFactoryHandle {
 public:
  CDIBFactoryHandle() = default;
  explicit CDIBFactoryHandle(CDIBFactory* factory);
  CDIBFactoryHandle(const CDIBFactoryHandle& other) : CDIBFactoryHandle(other.m_factory) {}
  CDIBFactoryHandle(CDIBFactoryHandle&& other) noexcept
      : m_factory(std::exchange(other.m_factory, nullptr)) {}
  ~CDIBFactoryHandle() { Reset(); }
  CDIBFactoryHandle& operator=(CDIBFactoryHandle other) noexcept {
    std::swap(m_factory, other.m_factory);
    return *this;
  }

  void Reset();
  bool IsNull() const { return !m_factory; }
  explicit operator bool() const { return m_factory; }
  CDIBFactory* operator->() const { return m_factory; }

 private:
  friend class CDIBFactory;
  CDIBFactory* m_factory = nullptr;
};

class CDIBFactory {
 public:
  // Both run while no other thread uses images. Images that are still held at Shutdown live on until their
  // last handle goes.
  static int Startup();
  static int Shutdown();
  static CDIBFactoryHandle GetInstance();

  // Every request answers an empty handle when it fails, and HasAllocationFailed tells of it afterwards.

  // Memory that no image uses yet becomes the image's own: new[]'s, of rows as CDIB has them. On known memory
  // the answer is the image of that shape that is there already, or a view.
  CDIBHandle GetDIB(int width, int height, int bits, int colors = 0, const RGBQUAD* palette = nullptr,
                    uint8_t* memory = nullptr, bool grey16 = false, DWORD userFlags = 0);
  CDIBHandle GetDIB(const DIBShape& shape, uint8_t* memory = nullptr, DWORD userFlags = 0);
  CDIBHandle GetGreyDIB(int width, int height, uint8_t* memory = nullptr);
  // The memory stays the caller's and outlives the image.
  CDIBHandle GetDIBUnowned(const DIBShape& shape, uint8_t* memory);
  // An image over the parent's memory from the offset on, which the caller keeps inside it.
  CDIBHandle GetViewDIB(const DIBShape& shape, const CDIBHandle& parent, size_t offset);
  // Takes over header and memory, both new[]'s, unless it fails.
  CDIBHandle GetDIBForMemory(BITMAPINFOHEADER* header, uint8_t* memory);
  CDIBHandle GetDIBForMemoryUnowned(BITMAPINFOHEADER* header, uint8_t* memory);
  // A packed bitmap: taken over, unless it fails, or copied.
  CDIBHandle CreateFromGlobal(HGLOBAL block, bool copy);
  // Takes over a section, unless it fails. A section whose memory an image uses already stays with that one.
  CDIBHandle CreateFromHBITMAP(HBITMAP bitmap);
  // An image that was put aside in a file.
  CDIBHandle ReadDIBFromDisk(const std::u16string& path, bool useStrips);
  CDIBHandle CopyDIB(const CDIBHandle& source);
  CDIBHandle CreateEmpty() { return {}; }  // an image without pixels is never given out

  // Hands out the pixels, which the caller frees with delete[], and empties the handle; a copy when somebody
  // else still uses them. Null on failure, and the handle stays.
  uint8_t* DetachBits(CDIBHandle& dib);

  // Whether images of 48 bits and more may live in strips when one block can't be had. Off until set.
  void SetAllowStrips(bool allow) { m_allowStrips = allow; }

  // While anybody holds one of these, no image is made in strips.
  class WholeImages {
   public:
    explicit WholeImages(CDIBFactoryHandle factory) : m_factory(std::move(factory)) {
      ++m_factory->m_wholeImages;
    }
    ~WholeImages() { --m_factory->m_wholeImages; }
    WholeImages(const WholeImages&) = delete;
    WholeImages& operator=(const WholeImages&) = delete;

   private:
    CDIBFactoryHandle m_factory;
  };

  bool HasAllocationFailed() const;
  void ClearAllocationFailed();
  void Report() const;

 private:
  friend class CDIBFactoryHandle;
  friend class CDIBHandle;

  using Block = CDIBHandle::ControlBlock;
  struct Memory {
    uint8_t* bits = nullptr;
    bool owned = true;
    bool mayStrip = false;
  };

  bool MayStrip() const { return m_allowStrips && !m_wholeImages; }
  CDIBHandle Make(const DIBShape& shape, const Memory& memory, DWORD userFlags);
  CDIBHandle MakeForHeader(BITMAPINFOHEADER* header, uint8_t* memory, bool owned);
  CDIBHandle FindOnMemory(const void* memory, const DIBShape& shape) const;
  bool HasImageIn(HGLOBAL block) const;
  // Memory that was handed in becomes the image's own here, as the last thing that happens.
  CDIBHandle Register(std::unique_ptr<CDIB> dib, bool owned = true);
  // Every request is made in here, since the smallest blocks may fail, too.
  template <class Request>
  CDIBHandle Answer(const Request& request) {
    try {
      if (CDIBHandle dib = request()) return dib;
    } catch (const std::bad_alloc&) {
    }
    m_allocationFailed = true;
    return {};
  }
  // The last handle of an image is going; false when the registry has given it to somebody meanwhile.
  bool OnDIBReleased(Block* block);

  static std::atomic<CDIBFactory*> s_instance;

  std::atomic<int> m_references = 0;
  mutable std::mutex m_lock;
  std::atomic<bool> m_allocationFailed = false;
  std::map<const void*, std::vector<Block*>> m_memory;  // the image that brought the memory comes first
  std::atomic<bool> m_allowStrips = false;
  std::atomic<int> m_wholeImages = 0;  // who wants them

  friend CDIBHandle MakeDIBContiguous(const CDIBHandle& source);
};

// An image of the shape, or an empty handle when there is no memory or no allocator.
CDIBHandle NewDIB(const DIBShape& shape);

// The source itself when its pixels lie in one block, else a copy that has them so.
CDIBHandle MakeDIBContiguous(const CDIBHandle& source);
// A copy that may live in strips.
CDIBHandle MakeDIBStriped(const CDIBHandle& source);
