// Draws with a device context: images become bitmaps of the graphics device and come back, and bitmaps that
// are given back are used again.
#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "imaging/core/DIBHandle.h"
#include "platform/graphics/Direct2D.h"

using platform::ComPtr;

struct CDirect2DReusableBitmap {
  ComPtr<ID2D1Bitmap1> bitmap;
  bool inUse = false;        // handed out, or given back since the last drawing
  bool isGivenBack = false;  // while it still is in use
  uint32_t lastUsed = 0;     // in which drawing it was handed out or became free

  // Caches and callers may go on showing what was given back.
  bool IsFree() const;
};

// The bitmap's format for images of a pixel format; images of others are converted first.
DXGI_FORMAT GetDXGIFormatForPixelFormat(int format);
bool IsPixelFormatD2DCompatible(int format);

// Null and empty results stand for failure. Who shares a context draws in turn; the rest may be called from
// any thread.
class CDirect2DContextWrapper {
 public:
  explicit CDirect2DContextWrapper(const ComPtr<ID2D1DeviceContext>& context) : m_context(context) {}

  const ComPtr<ID2D1DeviceContext>& GetDeviceContext() const { return m_context; }
  void BeginDraw() { m_context->BeginDraw(); }
  HRESULT EndDraw(D2D1_TAG* tag1 = nullptr, D2D1_TAG* tag2 = nullptr);
  HRESULT Flush(D2D1_TAG* tag1 = nullptr, D2D1_TAG* tag2 = nullptr);

  // With `reuse` a bitmap comes from those that are free, and is to be given back; it is free again after the
  // next EndDraw or Flush.
  ComPtr<ID2D1Bitmap1> GetBlankD2DBitmap(D2D1_SIZE_U size, DXGI_FORMAT format, D2D1_BITMAP_OPTIONS options,
                                         bool reuse);
  // `grey16AsA8`: a 16-bit grey image is a mask.
  ComPtr<ID2D1Bitmap1> GetD2DBitmapFromDIB(const CDIBHandle& image, bool reuse, bool grey16AsA8,
                                           bool premultiply);
  CDIBHandle GetDIBFromD2DBitmap(const ComPtr<ID2D1Bitmap1>& bitmap);
  // Needs no memory, so that bitmaps can go back whatever has failed.
  void DeleteD2DBitmap(ComPtr<ID2D1Bitmap1>& bitmap);

  void ReleaseBitmapsInUse();
  void ClearBitmapPool();

 private:
  struct SizeHash {
    size_t operator()(const D2D1_SIZE_U& size) const;
  };
  struct Wanted {
    D2D1_SIZE_U size;
    DXGI_FORMAT format;
    D2D1_BITMAP_OPTIONS options;
  };
  using Record = std::shared_ptr<CDirect2DReusableBitmap>;

  // These run under the lock.
  Record FindFree(const Wanted& wanted) const;
  HRESULT CreateBitmap(const Wanted& wanted, const CDIBHandle& pixels, ComPtr<ID2D1Bitmap1>& bitmap);
  void AddToPool(D2D1_SIZE_U size, const ComPtr<ID2D1Bitmap1>& bitmap);
  void DropFreeBitmaps();
  ComPtr<ID2D1Bitmap1> HandOut(const Record& free);

  std::mutex m_lock;
  ComPtr<ID2D1DeviceContext> m_context;
  std::unordered_multimap<D2D1_SIZE_U, Record, SizeHash> m_pool;
  uint32_t m_drawing = 0;  // how many have ended
};

std::shared_ptr<CDirect2DContextWrapper> MakeSharedDirect2DContextWrapper(
    const ComPtr<ID2D1DeviceContext>& context);

// The bitmap as a mask of its greys.
ComPtr<ID2D1Bitmap1> GetA8BitmapFromD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                              const ComPtr<ID2D1Bitmap1>& bitmap);
