#include "platform/gdi/Bitmaps.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstring>

#include "platform/gdi/Objects.h"

using namespace platform;

// calloc takes large blocks as pages that are clear already. Huge ones cost less to touch.
static BYTE* AllocateClear(size_t size) {
  constexpr uintptr_t kHugePage = 2 << 20;
  auto* block = static_cast<BYTE*>(std::calloc(size, 1));
  uintptr_t first = (reinterpret_cast<uintptr_t>(block) + kHugePage - 1) & ~(kHugePage - 1);
  uintptr_t end = (reinterpret_cast<uintptr_t>(block) + size) & ~(kHugePage - 1);
  if (block && first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
  return block;
}

std::shared_ptr<Bitmap> platform::NewBitmap(BitmapShape shape) {
  auto bitmap = std::make_shared<Bitmap>();
  bitmap->pixels.reset(AllocateClear(static_cast<size_t>(shape.height * shape.RowBytes())));
  if (!bitmap->pixels) return nullptr;
  bitmap->shape = std::move(shape);
  bitmap->surface = bitmap->shape.SurfaceAt(bitmap->pixels.get());
  return bitmap;
}

static DIBSECTION Describe(const BITMAPINFO* info, const Bitmap& bitmap) {
  const BitmapShape& shape = bitmap.shape;
  DIBSECTION section{
      .dsBm = {.bmWidth = shape.width,
               .bmHeight = shape.height,
               .bmWidthBytes = static_cast<LONG>(shape.RowBytes()),
               .bmPlanes = 1,
               .bmBitsPixel = info->bmiHeader.biBitCount,
               .bmBits = bitmap.pixels.get()},
      .dsBmih = info->bmiHeader,
  };
  section.dsBmih.biSize = sizeof(BITMAPINFOHEADER);
  section.dsBmih.biHeight = shape.height;
  section.dsBmih.biSizeImage = static_cast<DWORD>(shape.RowBytes() * shape.height);
  if (info->bmiHeader.biCompression == BI_BITFIELDS)
    std::memcpy(section.dsBitfields, info->bmiColors, sizeof section.dsBitfields);
  return section;
}

HBITMAP CreateDIBSection(HDC context, const BITMAPINFO* info, UINT usage, void** bits, HANDLE section,
                         DWORD) {
  if (bits) *bits = nullptr;
  std::span<const RGBQUAD> palette;
  std::shared_ptr<DeviceContext> dc;
  if (usage == DIB_PAL_COLORS) {
    dc = FromHandle<DeviceContext>(context);
    if (!dc) return nullptr;
    palette = dc->palette.object->colors;
  }
  auto shape = ReadBitmapInfo(info, usage, palette);
  if (!shape || section) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto bitmap = NewBitmap(std::move(*shape));
  if (!bitmap) return Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  bitmap->isSection = true;
  bitmap->description = Describe(info, *bitmap);
  if (bits) *bits = bitmap->pixels.get();
  return NewHandle<HBITMAP>(std::move(bitmap));
}

int GetObjectW(HGDIOBJ object, int size, void* description) {
  auto bitmap = FromHandle<Bitmap>(object);
  if (!bitmap) return 0;
  int length = bitmap->isSection && size >= int{sizeof(DIBSECTION)} ? sizeof(DIBSECTION) : sizeof(BITMAP);
  if (!description) return length;
  if (size < length) return Fail(ERROR_INVALID_PARAMETER, 0);
  std::memcpy(description, &bitmap->description, length);
  return length;
}

UINT GetDIBColorTable(HDC context, UINT first, UINT count, RGBQUAD* colors) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || !dc->bitmap.object || !colors) return 0;
  const std::vector<RGBQUAD>& table = dc->bitmap.object->shape.colors;
  if (first >= table.size()) return 0;
  count = std::min(count, static_cast<UINT>(table.size()) - first);
  std::copy_n(table.begin() + first, count, colors);
  return count;
}
