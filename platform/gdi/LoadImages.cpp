/*
 * Turns the bytes of a module's resources into bitmaps, icons and cursors. For an icon or cursor,
 * the group found by name yields the number of the best picture, that picture's resource becomes a
 * section for the colours and one for the mask, and the finished icon is resized if need be. A
 * bitmap has no group and becomes a section at once. Cursors without a module come from a table
 * that all callers share.
 */
#include "platform/gdi/LoadImages.h"

#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <tuple>

#include "platform/ByteReader.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/IconPicture.h"
#include "platform/gdi/Icons.h"
#include "platform/modules/Modules.h"
#include "platform/modules/ResourceFile.h"
#include "platform/text/Numbers.h"

using namespace platform;

namespace {

// A missing resource gives an empty reader, so callers need no test of their own: ChoosePicture
// then counts no entries, and MakeIcon finds no header.
ByteReader ReadResource(const ResourceFile& file, const char16_t* name, const char16_t* type) {
  const Resource* resource = file.Find(type, name);
  if (!resource) return Fail(ERROR_RESOURCE_NAME_NOT_FOUND, ByteReader({}));
  return ByteReader({resource->data, resource->size});
}

// A bitmap as resources hold it: header, colours, pixels. `header` has room for all colours of 8 bits.
struct PackedBitmap {
  // The colours must follow the header directly, as Info() passes both off as one BITMAPINFO.
  struct {
    BITMAPINFOHEADER header = {};
    RGBQUAD colors[256] = {};
  } info;
  // Only a view of the bytes that were read, which must outlive this.
  std::span<const BYTE> pixels;

  const BITMAPINFO* Info() const { return reinterpret_cast<const BITMAPINFO*>(&info); }

  static std::optional<PackedBitmap> Read(const ByteReader& reader, size_t at) {
    PackedBitmap packed;
    auto header = reader.Get<BITMAPINFOHEADER>(at);
    if (!header || header->biSize != sizeof *header || header->biCompression != BI_RGB) return {};
    // Up to 8 bits a count of 0 stands for the full table: 4 bits give 16 colours. Deeper pictures
    // are read as having no table.
    size_t colors = header->biBitCount > 8 ? 0
                    : header->biClrUsed    ? header->biClrUsed
                                           : size_t{1} << header->biBitCount;
    // More than 256 colours would not fit into `colors`, so such a header counts as broken.
    auto table = colors <= 256 ? reader.Part(at + sizeof *header, colors * sizeof(RGBQUAD)) : std::nullopt;
    if (!table) return {};
    packed.info.header = *header;
    std::copy(table->begin(), table->end(), reinterpret_cast<BYTE*>(packed.info.colors));
    size_t begin = at + sizeof *header + table->size();
    // The table was found inside the reader, so `begin` is at most its size: the difference can't
    // wrap, and the part exists even if it is empty.
    packed.pixels = *reader.Part(begin, reader.Size() - begin);
    return packed;
  }
};

HBITMAP MakeSection(const PackedBitmap& packed) {
  void* bits;
  HBITMAP bitmap = CreateDIBSection(nullptr, packed.Info(), DIB_RGB_COLORS, &bits, nullptr, 0);
  if (!bitmap) return nullptr;
  DIBSECTION section;
  GetObjectW(bitmap, sizeof section, &section);
  // The section tells how many bytes its rows take. Fewer in the resource would make the copy
  // below read past their end; more are ignored.
  if (section.dsBmih.biSizeImage > packed.pixels.size()) {
    DeleteObject(bitmap);
    return Fail(ERROR_INVALID_DATA, nullptr);
  }
  std::memcpy(bits, packed.pixels.data(), section.dsBmih.biSizeImage);
  return bitmap;
}

// One picture of an icon: the colours, and in as many rows behind them the mask.
HICON MakeIcon(const ByteReader& reader, bool isCursor) {
  size_t at = isCursor ? 4 : 0;  // the hot spot comes first
  auto color = PackedBitmap::Read(reader, at);
  if (!color || color->info.header.biHeight <= 0) return Fail(ERROR_INVALID_DATA, nullptr);
  // The header counts the rows of colours and mask together: 32 by 64 describes a picture of 32 by
  // 32.
  color->info.header.biHeight /= 2;
  PackedBitmap mask;
  mask.info.header = color->info.header;
  mask.info.header.biBitCount = 1;
  mask.info.header.biClrUsed = 0;
  // A set bit becomes white, and a clear one stays black from the zeroed table.
  mask.info.colors[1] = {255, 255, 255, 0};

  ICONINFO info = {.fIcon = !isCursor, .hbmColor = MakeSection(*color)};
  DIBSECTION section;
  if (GetObjectW(info.hbmColor, sizeof section, &section)) {
    // MakeSection has already found this many bytes, so the mask begins inside the span or right
    // at its end.
    mask.pixels = color->pixels.subspan(section.dsBmih.biSizeImage);
    info.hbmMask = MakeSection(mask);
  }
  // The header was read from behind these four bytes, so both numbers are there.
  if (isCursor) info.xHotspot = *reader.U16(0), info.yHotspot = *reader.U16(2);
  HICON icon = info.hbmMask ? CreateIconIndirect(&info) : nullptr;
  // The icon has its own copies, so both sections go, whether or not it was made.
  DeleteObject(info.hbmColor);
  DeleteObject(info.hbmMask);
  return icon;
}

// The number of the picture in the group that is nearest to the size: of two that are equally near the larger
// one, which stays sharp, and then the one with most colours. Without a size the first one.
std::optional<int> ChoosePicture(const ByteReader& group, bool isCursor, int width) {
  constexpr size_t kHeader = 6, kEntry = 14;
  std::optional<int> best;
  std::tuple<int, int, int> bestRank;
  for (size_t i = 0, count = group.U16(4).value_or(0); i < count; ++i) {
    auto entry = group.Part(kHeader + i * kEntry, kEntry);
    // A group that is cut short still offers the entries before the cut.
    if (!entry) break;
    ByteReader reader(*entry);
    // Icons keep their width in one byte, where 0 stands for 256; cursors have two bytes for it.
    int has = isCursor ? *reader.U16(0) : (*entry)[0] ? (*entry)[0] : 256;
    int distance = width ? std::abs(has - width) : static_cast<int>(i), bits = *reader.U16(6);
    // The smallest rank wins, hence the minus signs. For a width of 40, pictures of 32 and 48 are
    // both 8 away, and -48 puts the larger one first. Without a width the distance is the entry's
    // place, so the first one wins.
    std::tuple rank(distance, -has, -bits);
    if (best && rank >= bestRank) continue;
    best = *reader.U16(12);
    bestRank = rank;
  }
  return best;
}

HICON LoadPicture(const ResourceFile& file, const char16_t* name, bool isCursor, int width, int height) {
  ByteReader group = ReadResource(file, name, isCursor ? RT_GROUP_CURSOR : RT_GROUP_ICON);
  auto picture = ChoosePicture(group, isCursor, width);
  if (!picture) return nullptr;
  HICON handle =
      MakeIcon(ReadResource(file, MAKEINTRESOURCEW(*picture), isCursor ? RT_CURSOR : RT_ICON), isCursor);
  auto icon = FromHandle<Icon>(handle);
  // A failed load leaves here too, with its null handle.
  if (!icon || (!width && !height)) return handle;
  // A side that is 0 keeps the picture's own length, so only the other one changes.
  if (!width) width = icon->Width();
  if (!height) height = icon->Height();
  if (width != icon->Width() || height != icon->Height()) ResizeIcon(*icon, width, height);
  return handle;
}

}  // namespace

HICON platform::LoadIconFrom(const ResourceFile& file, const char16_t* name, int size) {
  return LoadPicture(file, name, false, size, size);
}

HBITMAP platform::ReadBitmapResource(std::span<const BYTE> bytes) {
  auto packed = PackedBitmap::Read(ByteReader(bytes), 0);
  return packed ? MakeSection(*packed) : nullptr;
}

HANDLE LoadImageW(HMODULE module, const char16_t* name, UINT kind, int width, int height, UINT flags) {
  if (width < 0 || height < 0 || width > 4096 || height > 4096) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto file = ResourcesOf(module);
  if (!file) return nullptr;
  if (kind == IMAGE_BITMAP) {
    const Resource* resource = file->Find(RT_BITMAP, name);
    if (!resource) return Fail(ERROR_RESOURCE_NAME_NOT_FOUND, nullptr);
    return ReadBitmapResource({resource->data, resource->size});
  }
  if (kind != IMAGE_ICON && kind != IMAGE_CURSOR) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  // 32 pixels at 96 dots per inch, scaled to the screen: at 144 they become 48.
  int usual = flags & LR_DEFAULTSIZE ? MulDiv(32, ScreenDpi(), 96) : 0;
  return LoadPicture(*file, name, kind == IMAGE_CURSOR, width ? width : usual, height ? height : usual);
}

HICON LoadIconW(HMODULE module, const char16_t* name) {
  return static_cast<HICON>(LoadImageW(module, name, IMAGE_ICON, 0, 0, LR_DEFAULTSIZE));
}

HCURSOR LoadCursorW(HMODULE module, const char16_t* name) {
  if (module) return static_cast<HCURSOR>(LoadImageW(module, name, IMAGE_CURSOR, 0, 0, LR_DEFAULTSIZE));
  // From here on the name serves as a number and as the map's key, which a pointer to text could
  // not.
  if (!IS_INTRESOURCE(name)) return Fail(ERROR_RESOURCE_NAME_NOT_FOUND, nullptr);
  static std::mutex s_lock;
  // Never deleted, so the table outlasts the destruction of static objects at exit.
  static auto* s_cursors = new std::map<const char16_t*, HCURSOR>;
  // Held over both search and creation, so two threads can't make the same cursor twice.
  std::lock_guard guard(s_lock);
  HCURSOR& cursor = (*s_cursors)[name];
  if (!cursor) {
    auto icon = std::make_shared<Icon>();
    icon->isCursor = true;
    icon->systemCursor = static_cast<int>(reinterpret_cast<uintptr_t>(name));
    cursor = NewHandle<HCURSOR>(std::move(icon));
  }
  return cursor;
}
