#include "imaging/core/DIBSectionOps.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/DIBSections.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

struct Pixels {
  explicit Pixels(const BITMAP& bitmap)
      : bits(static_cast<BYTE*>(bitmap.bmBits)),
        stride(bitmap.bmWidthBytes),
        width(bitmap.bmWidth),
        height(bitmap.bmHeight),
        depth(bitmap.bmBitsPixel) {}

  BYTE* Row(int y) const { return bits + stride * y; }

  BYTE* bits;
  ptrdiff_t stride;
  int width, height, depth;
};

int GetIndex(const BYTE* row, int x, int depth) {
  int bit = x * depth;
  return row[bit / 8] >> (8 - depth - bit % 8) & ((1 << depth) - 1);
}

// Into a row that is still clear.
void PutIndex(BYTE* row, int x, int depth, int index) {
  int bit = x * depth;
  row[bit / 8] |= static_cast<BYTE>(index << (8 - depth - bit % 8));
}

// Where the pixels of a row of the result lie in the source: a first place, and the way to the next.
struct Walk {
  int x, y, stepX, stepY;
};

Walk WalkOf(const Pixels& source, int angle, int row) {
  switch (angle) {
    case 90: return {source.width - 1 - row, 0, 0, 1};
    case 180: return {source.width - 1, source.height - 1 - row, -1, 0};
    default: return {row, source.height - 1, 0, -1};
  }
}

template <int bytes>
void CopyWalk(const Pixels& from, const Walk& walk, BYTE* to, int first, int end) {
  ptrdiff_t step = walk.stepX * bytes + walk.stepY * from.stride;
  const BYTE* pixel = from.Row(walk.y) + walk.x * bytes + step * first;
  for (int x = first; x < end; ++x, pixel += step) std::memcpy(to + x * bytes, pixel, bytes);
}

void CopyIndexWalk(const Pixels& from, const Walk& walk, BYTE* to, int first, int end) {
  for (int x = first; x < end; ++x) {
    const BYTE* row = from.Row(walk.y + walk.stepY * x);
    PutIndex(to, x, from.depth, GetIndex(row, walk.x + walk.stepX * x, from.depth));
  }
}

void Turn(const Pixels& from, const Pixels& to, int angle) {
  auto copy = from.depth == 32   ? CopyWalk<4>
              : from.depth == 24 ? CopyWalk<3>
              : from.depth == 16 ? CopyWalk<2>
              : from.depth == 8  ? CopyWalk<1>
                                 : CopyIndexWalk;
  // In narrow bands, so that the source rows of one band stay in the cache.
  constexpr int kBand = 64;
  for (int first = 0; first < to.width; first += kBand) {
    int end = std::min(first + kBand, to.width);
    for (int y = 0; y < to.height; ++y) copy(from, WalkOf(from, angle, y), to.Row(y), first, end);
  }
}

// A section whose colours are the first ones of the palette.
HBITMAP CreateWithPalette(SectionInfo info, HPALETTE palette) {
  auto* indices = reinterpret_cast<WORD*>(info.colors);
  for (int i = 0; i < 256; ++i) indices[i] = static_cast<WORD>(i);
  HDC context = GetDC(nullptr);
  HPALETTE previous = SelectPalette(context, palette, FALSE);
  HBITMAP bitmap = CreateDIBSection(context, info.Get(), DIB_PAL_COLORS, nullptr, nullptr, 0);
  if (previous) SelectPalette(context, previous, FALSE);
  ReleaseDC(nullptr, context);
  return bitmap;
}

Pixels PixelsOf(HBITMAP bitmap) {
  DIBSECTION section = {};
  GetObjectW(bitmap, sizeof section, &section);
  return Pixels(section.dsBm);
}

// How many of the samples in an area are set. They lie on a grid of at most some 30 by 30.
struct Samples {
  int set, all;
};

Samples CountSet(const Pixels& source, int left, int right, int top, int bottom) {
  int stepX = std::max(1, (right - left) / 15), stepY = std::max(1, (bottom - top) / 15);
  Samples samples = {0, 0};
  for (int y = top + stepY / 2; y < bottom; y += stepY) {
    for (int x = left + stepX / 2; x < right; x += stepX) {
      samples.set += GetIndex(source.Row(y), x, 1);
      ++samples.all;
    }
  }
  return samples;
}

}  // namespace

HBITMAP RotateDIBSection(HBITMAP bitmap, HPALETTE palette, int angle) {
  angle = (angle % 360 + 360) % 360;
  DIBSECTION section;
  SectionInfo info;
  if (angle == 0 || angle % 90 != 0 || !GetSectionInfo(bitmap, section, info)) return nullptr;
  if (angle != 180) std::swap(info.header.biWidth, info.header.biHeight);
  HBITMAP turned = palette ? CreateWithPalette(info, palette)
                           : CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, nullptr, nullptr, 0);
  if (turned) Turn(Pixels(section.dsBm), PixelsOf(turned), angle);
  return turned;
}

HBITMAP ReduceBilevelSectionToGrey(HBITMAP bitmap, HPALETTE palette, int width, int height) {
  DIBSECTION section;
  SectionInfo source;
  PALETTEENTRY entries[256];
  auto levels = static_cast<int>(GetPaletteEntries(palette, 0, 256, entries));
  if (levels == 0 || !GetSectionInfo(bitmap, section, source)) return nullptr;
  Pixels from(section.dsBm);
  if (from.depth != 1 || width <= 0 || height <= 0 || width > from.width || height > from.height)
    return nullptr;

  SectionInfo info{{.biSize = sizeof(BITMAPINFOHEADER), .biWidth = width, .biHeight = height, .biPlanes = 1}};
  info.header.biBitCount = 8;
  info.header.biClrUsed = info.header.biClrImportant = static_cast<DWORD>(levels);
  info.header.biXPelsPerMeter = info.header.biYPelsPerMeter = 72;
  HBITMAP reduced = CreateWithPalette(info, palette);
  if (!reduced) return nullptr;

  bool rises = source.colors[0].rgbGreen < source.colors[1].rgbGreen;
  bool sameOrder = rises == (entries[0].peGreen < entries[levels - 1].peGreen);
  Pixels to = PixelsOf(reduced);
  auto edge = [](int at, int size, int places) { return static_cast<int>(int64_t{at} * size / places); };
  for (int y = 0; y < height; ++y) {
    int top = edge(y, from.height, height), bottom = edge(y + 1, from.height, height);
    for (int x = 0; x < width; ++x) {
      auto [set, all] =
          CountSet(from, edge(x, from.width, width), edge(x + 1, from.width, width), top, bottom);
      int level = (levels - 1) * set / all;
      to.Row(y)[x] = static_cast<BYTE>(sameOrder ? level : levels - 1 - level);
    }
  }
  return reduced;
}
