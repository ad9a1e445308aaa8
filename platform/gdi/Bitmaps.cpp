/*
 * Creates bitmaps and copies their descriptions, pixels and colour tables in and out. The creating
 * calls check their arguments, build a shape and pass it to NewBitmap, which allocates the pixels
 * and fills in the description; CreateDIBSection then replaces that description with a fuller one.
 * The reading calls find the bitmap by its handle, or through the device context it is selected
 * into, and work on the same shape, surface and description.
 */
#include "platform/gdi/Bitmaps.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/PixelBlocks.h"
#include "platform/gdi/Objects.h"

using namespace platform;

std::shared_ptr<Bitmap> platform::NewBitmap(BitmapShape shape) {
  auto bitmap = std::make_shared<Bitmap>();
  auto size = static_cast<size_t>(shape.height * shape.RowBytes());
  // calloc takes large blocks as pages that are clear already.
  bitmap->pixels.reset(static_cast<BYTE*>(AllocateLarge(size, [size] { return std::calloc(size, 1); })));
  if (!bitmap->pixels) return nullptr;
  // The size had to be computed before this move, and the surface has to be made after it, from
  // the shape that the bitmap now owns.
  bitmap->shape = std::move(shape);
  bitmap->surface = bitmap->shape.SurfaceAt(bitmap->pixels.get());
  int64_t bits = static_cast<int>(bitmap->shape.layout);
  // Rows are described as rounded up to 16 bits, whatever RowBytes says: 17 pixels of 1 bit take
  // (17 + 15) / 16 * 2 = 4 bytes, and 16 pixels take 2. CreateBitmap reads its caller's rows by
  // this width.
  bitmap->description.dsBm = {.bmWidth = bitmap->shape.width,
                              .bmHeight = bitmap->shape.height,
                              .bmWidthBytes = static_cast<LONG>((bitmap->shape.width * bits + 15) / 16 * 2),
                              .bmPlanes = 1,
                              .bmBitsPixel = static_cast<WORD>(bits)};
  return bitmap;
}

namespace {

DIBSECTION Describe(const BITMAPINFO* info, const Bitmap& bitmap) {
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
  // The caller's height may be negative to mean rows from the top down; the shape keeps that
  // direction apart in topDown.
  section.dsBmih.biHeight = shape.height;
  section.dsBmih.biSizeImage = static_cast<DWORD>(shape.RowBytes() * shape.height);
  // With BI_BITFIELDS the three colour masks stand where the colour table would otherwise begin.
  if (info->bmiHeader.biCompression == BI_BITFIELDS)
    std::memcpy(section.dsBitfields, info->bmiColors, sizeof section.dsBitfields);
  return section;
}

}  // namespace

HBITMAP CreateDIBSection(HDC context, const BITMAPINFO* info, UINT usage, void** bits, HANDLE section,
                         DWORD) {
  if (bits) *bits = nullptr;
  std::span<const RGBQUAD> palette;
  // Declared out here because `palette` only points into the colours that this context holds; it
  // must live until the shape has been read.
  std::shared_ptr<DeviceContext> dc;
  if (usage == DIB_PAL_COLORS) {
    dc = FromHandle<DeviceContext>(context);
    if (!dc) return nullptr;
    palette = dc->palette.object->colors;
  }
  auto shape = ReadBitmapInfo(info, usage, palette);
  // Bitmaps inside a caller's file mapping aren't supported, so any `section` is refused.
  if (!shape || section) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto bitmap = NewBitmap(std::move(*shape));
  if (!bitmap) return Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  bitmap->isSection = true;
  bitmap->description = Describe(info, *bitmap);
  // This must come before the handle takes over `bitmap`. The pixels still belong to the bitmap,
  // so the pointer is good only as long as that exists.
  if (bits) *bits = bitmap->pixels.get();
  return NewHandle<HBITMAP>(std::move(bitmap));
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits) {
  bool isMask = bitsPerPixel == 1;
  if (width <= 0 || height <= 0 || planes != 1 || (!isMask && bitsPerPixel != 32))
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  BitmapShape shape{width, height, true, isMask ? PixelLayout::Index1 : PixelLayout::Rgb32, {}};
  // In a mask, a 0 bit is black and a 1 bit is white.
  if (isMask) shape.colors = {{0, 0, 0, 0}, {255, 255, 255, 0}};
  // Larger bitmaps are turned away before anything is allocated, and the null pointer is then
  // reported as a lack of memory.
  auto bitmap = shape.RowBytes() * height <= INT32_MAX ? NewBitmap(std::move(shape)) : nullptr;
  if (!bitmap) return Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  ptrdiff_t rowBytes = bitmap->description.dsBm.bmWidthBytes;
  // The caller's rows and the bitmap's own may have different spacing, so they are copied one by
  // one. Without `bits` the pixels stay zero.
  for (int y = 0; bits && y < height; ++y)
    std::memcpy(bitmap->surface.Row(y), static_cast<const BYTE*>(bits) + rowBytes * y,
                static_cast<size_t>(rowBytes));
  return NewHandle<HBITMAP>(std::move(bitmap));
}

// Follows the bitmap selected into the context: 1 bit if that is monochrome, otherwise 32, also
// when none is selected. CreateBitmap checks the size.
HBITMAP CreateCompatibleBitmap(HDC context, int width, int height) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return nullptr;
  bool isMask = dc->bitmap.object && dc->bitmap.object->IsMonochrome();
  return CreateBitmap(width, height, 1, isMask ? 1 : 32, nullptr);
}

int GetObjectW(HGDIOBJ object, int size, void* description) {
  auto found = FromHandle<GdiObject>(object);
  if (auto font = std::dynamic_pointer_cast<Font>(found)) {
    // A font's description may be cut to the size that the caller has; a bitmap's is copied whole
    // or not at all.
    int length = description ? std::clamp<int>(size, 0, sizeof(LOGFONTW)) : sizeof(LOGFONTW);
    if (description) std::memcpy(description, &font->description, static_cast<size_t>(length));
    return length;
  }
  auto bitmap = std::dynamic_pointer_cast<Bitmap>(found);
  if (!bitmap) return 0;
  // A section described with too little room for DIBSECTION is treated as a plain BITMAP. One copy
  // serves both, because dsBm is the first member.
  int length = bitmap->isSection && size >= int{sizeof(DIBSECTION)} ? sizeof(DIBSECTION) : sizeof(BITMAP);
  if (!description) return length;
  if (size < length) return Fail(ERROR_INVALID_PARAMETER, 0);
  std::memcpy(description, &bitmap->description, length);
  return length;
}

int GetDIBits(HDC context, HBITMAP handle, UINT first, UINT count, void* bits, BITMAPINFO* info, UINT usage) {
  auto bitmap = FromHandle<Bitmap>(handle);
  if (!bitmap || !FromHandle<DeviceContext>(context)) return 0;
  if (!info || !bits || usage != DIB_RGB_COLORS) return Fail(ERROR_INVALID_PARAMETER, 0);
  const Surface& source = bitmap->surface;
  // Up to 8 bits the pixels are indices, so only the bitmap's own depth is accepted. Its colours
  // go into the caller's table before ReadBitmapInfo reads that table.
  if (info->bmiHeader.biBitCount <= 8) {
    if (info->bmiHeader.biBitCount != static_cast<int>(source.layout))
      return Fail(ERROR_INVALID_PARAMETER, 0);
    std::ranges::copy(source.colors, info->bmiColors);
  }
  auto shape = ReadBitmapInfo(info, usage, {});
  // Nothing is scaled, so both sizes must match. The test of `first` also keeps the subtraction
  // below from wrapping around.
  if (!shape || shape->width != source.width || shape->height != source.height ||
      first >= UINT(source.height))
    return Fail(ERROR_INVALID_PARAMETER, 0);
  count = std::min(count, UINT(source.height) - first);
  info->bmiHeader.biSizeImage = static_cast<DWORD>(shape->RowBytes() * shape->height);

  // `bits` begins with the row that is asked for.
  shape->height = static_cast<int>(count);
  Surface target = shape->SurfaceAt(bits);
  // Rows count from the bottom unless the target is top-down. With height 10, first 2 and count 3,
  // the source rows are 5 to 7 from the top, or 2 to 4 if top-down.
  int top = static_cast<int>(shape->topDown ? first : source.height - first - count);
  // Each row passes through Argb, which lets source and target have different layouts.
  std::vector<Argb> row(static_cast<size_t>(source.width));
  for (int y = 0; y < target.height; ++y) {
    ReadPixels(source, 0, top + y, row);
    WritePixels(target, 0, y, row);
  }
  return target.height;
}

namespace {

// The entries that are there of those that are asked for.
std::span<RGBQUAD> FindColors(HDC context, UINT first, UINT count) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || !dc->bitmap.object) return {};
  // The span lies over the bitmap's own table, so what SetDIBColorTable writes through it changes
  // the bitmap.
  std::span<RGBQUAD> table = dc->bitmap.object->shape.colors;
  if (first >= table.size()) return {};
  // Of 20 entries asked for from 250 on, a table of 256 gives 6.
  return table.subspan(first, std::min<size_t>(count, table.size() - first));
}

}  // namespace

UINT GetDIBColorTable(HDC context, UINT first, UINT count, RGBQUAD* colors) {
  // Without a buffer the span is empty, so nothing is copied and the answer is 0.
  std::span<RGBQUAD> found = colors ? FindColors(context, first, count) : std::span<RGBQUAD>();
  std::ranges::copy(found, colors);
  return static_cast<UINT>(found.size());
}

UINT SetDIBColorTable(HDC context, UINT first, UINT count, const RGBQUAD* colors) {
  auto dc = FromHandle<DeviceContext>(context);
  // Only bitmaps from CreateDIBSection let their colours be changed; for others the answer is 0
  // and the table stays.
  bool isSection = dc && dc->bitmap.object && dc->bitmap.object->isSection;
  std::span<RGBQUAD> found = isSection && colors ? FindColors(context, first, count) : std::span<RGBQUAD>();
  std::copy_n(colors, found.size(), found.begin());
  return static_cast<UINT>(found.size());
}
