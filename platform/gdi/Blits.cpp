/*
 * Moves rectangles of pixels onto a device context, from another context or from a picture in
 * memory. Calls between two contexts describe the shared area in an Overlap and pass it to
 * MixPixels, which lays runs of source pixels beside the target's and lets a small function for
 * the operation combine them. Underneath, DrawPixels walks the visible parts row by row and writes
 * each finished row; the calls that draw from memory use it directly. A plain copy between 32-bit
 * surfaces and a blend with a single pixel go past this path to save work.
 */
#include "platform/gdi/Blits.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/gdi/Blending.h"
#include "platform/gdi/Painting.h"
#include "platform/gdi/Text.h"

using namespace platform;

namespace {

// In 64 bits, so that sums of a caller's coordinates, sizes and origins can't overflow before
// CutToSurface brings them back into range.
struct Place {
  int64_t x, y;
};

// A part of the surface that can be drawn on: what reaches over its edges is cut off.
RECT CutToSurface(const DrawingState& dc, Place first, Place end) {
  // On a surface 100 wide, -5 becomes 0 and 130 becomes 100. Each edge is clamped on its own, so a
  // rectangle whose end lies before its start comes out with no pixels, not repaired.
  auto cut = [](int64_t place, int size) { return static_cast<LONG>(std::clamp<int64_t>(place, 0, size)); };
  return {cut(first.x, dc.surface.width), cut(first.y, dc.surface.height), cut(end.x, dc.surface.width),
          cut(end.y, dc.surface.height)};
}

// Where the caller's (0, 0) lies.
Place Origin(const DrawingState& dc) {
  return {int64_t{dc.corner.x} - dc.windowOrigin.x, int64_t{dc.corner.y} - dc.windowOrigin.y};
}

// Draws the pixels that `read` gives for a run of places on the surface.
template <class Read>
void DrawPixels(const DrawingState& dc, const RECT& area, Read read) {
  ForVisible(dc, area, [&](const RECT& part) {
    // One buffer serves all rows of a part. It never holds the target's pixels by itself: `read`
    // must fill every element, and an operation that needs what is already on the surface has to
    // load it first.
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      read(part.left, y, row);
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

// One bit of the result for each way in which brush, source and target can meet.
Argb Combine(BYTE table, Argb brush, Argb source, Argb target) {
  Argb result = 0;
  // Each set bit of the table adds the places where its combination occurs. SRCAND has 0x88, bits
  // 3 and 7: source and target are both 1 there, whatever the brush is, which gives source &
  // target.
  for (int way = 0; way < 8; ++way)
    if (table >> way & 1)
      result |= (way & 4 ? brush : ~brush) & (way & 2 ? source : ~source) & (way & 1 ? target : ~target);
  // The inversions also set bits in the top byte, which is no colour.
  return result & 0xFFFFFF;
}

// Entries that differ only in the source bit are two apart, so the shift lays each pair over the
// other, and 0x33 keeps one result per pair. 0x55 gives 0x15 ^ 0x55 = 0x40, and nothing remains:
// no source. 0xCC gives 0xFF, and 0x33 remains.
constexpr bool UsesSource(BYTE table) { return ((table >> 2 ^ table) & 0x33) != 0; }

// A bitmap's part as the target takes it. Between colours and masks, the background colours decide.
void ReadSource(const DrawingState& source, const DrawingState& target, int x, int y,
                std::span<Argb> colors) {
  bool toMask = target.bitmap.object->IsMonochrome();
  if (!toMask) return ReadBitmap(target, *source.bitmap.object, x, y, colors);
  ReadPixels(source.surface, x, y, colors);
  // From mask to mask the pixels stay as they are; only colours have to be compared with the
  // background.
  if (source.bitmap.object->IsMonochrome()) return;
  Argb background = ToArgb(source.backColor);
  for (Argb& color : colors) color = (color & 0xFFFFFF) == background ? 0xFFFFFF : 0;
}

// Two contexts, the part of the target's surface that the source covers, and how far it is from there to the
// place on the source's.
struct Overlap {
  std::shared_ptr<DeviceContext> dc, source;  // null when they can't be drawn on
  RECT area = {};
  Place shift = {};

  Overlap(HDC context, int x, int y, int width, int height, HDC sourceContext, int xSource, int ySource)
      : dc(DrawingTarget(context)), source(DrawingTarget(sourceContext)) {
    // Without both contexts there are no origins to compute with; the area then stays empty.
    if (!*this) return;
    Place first = {Origin(*dc).x + x, Origin(*dc).y + y};
    // Added to a place on the target's surface, this gives the place on the source's. With both
    // origins at 0, x = 20 and xSource = -3, it is -23.
    shift = {Origin(*source).x + xSource - first.x, Origin(*source).y + ySource - first.y};
    // What the source lacks isn't drawn.
    Place from = {std::max(first.x, -shift.x), std::max(first.y, -shift.y)};
    // Continuing with a width of 20 and a source 10 wide: the start moves from 20 to 23, the end
    // from 40 to 33, and so columns 23 to 32 receive the source's 0 to 9.
    Place end = {std::min(first.x + width, source->surface.width - shift.x),
                 std::min(first.y + height, source->surface.height - shift.y)};
    area = CutToSurface(*dc, from, end);
  }
  explicit operator bool() const { return dc && source; }
  bool IsOnePicture() const { return source->surface.top == dc->surface.top; }
};

// Whole rows at once, where both pictures have the same form.
bool CopyRows(const Overlap& both) {
  const Surface &from = both.source->surface, &to = both.dc->surface;
  // Within one picture the rows could overlap, which memcpy doesn't allow and which would also
  // overwrite rows still to be read. MixPixels handles that case with its copy.
  if (from.layout != PixelLayout::Rgb32 || to.layout != PixelLayout::Rgb32 || both.IsOnePicture())
    return false;
  ForVisible(*both.dc, both.area, [&](const RECT& part) {
    auto bytes = 4 * static_cast<size_t>(part.right - part.left);
    for (int y = part.top; y < part.bottom; ++y)
      std::memcpy(to.Row(y) + 4 * part.left,
                  from.Row(static_cast<int>(y + both.shift.y)) + 4 * (part.left + both.shift.x), bytes);
  });
  return true;
}

// Calls `mix` with each run of the target's pixels and the source's that come to lie on them, and writes back
// what it has made of the target's.
template <class Mix>
BOOL MixPixels(const Overlap& both, Mix mix) {
  if (!both) return FALSE;
  const auto& [dc, source, area, shift] = both;
  // Nothing to draw counts as success. This has to come before the sizes below, where a negative
  // difference would turn into a huge size_t.
  if (IsEmpty(area)) return TRUE;

  // The casts lose nothing, since Overlap has cut the area to places that exist on the source's
  // surface.
  auto read = [&](int left, int row, std::span<Argb> colors) {
    ReadSource(*source, *dc, static_cast<int>(left + shift.x), static_cast<int>(row + shift.y), colors);
  };
  // A part that is moved within one picture is read before it is written over.
  std::vector<Argb> copy;
  auto columns = static_cast<size_t>(area.right - area.left);
  bool isSame = both.IsOnePicture();
  if (isSame) copy.resize(columns * static_cast<size_t>(area.bottom - area.top));
  // The copy holds the whole area without gaps between rows. With 5 columns, the place two rows
  // down and two to the right is element 5 * 2 + 2 = 12.
  auto copied = [&](int left, int row) {
    return &copy[columns * static_cast<size_t>(row - area.top) + (left - area.left)];
  };
  // All rows are read before the first is written, so the direction of the move doesn't matter.
  for (int row = area.top; isSame && row < area.bottom; ++row)
    read(area.left, row, {copied(area.left, row), columns});

  std::vector<Argb> colors;
  DrawPixels(*dc, area, [&](int left, int row, std::span<Argb> target) {
    // Visible parts may differ in width, so the buffer follows the run at hand.
    colors.resize(target.size());
    isSame ? static_cast<void>(std::copy_n(copied(left, row), colors.size(), colors.begin()))
           : read(left, row, colors);
    mix(*dc, left, row, target, std::span<const Argb>(colors));
  });
  return TRUE;
}

}  // namespace

BOOL BitBlt(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
            DWORD operation) {
  if (operation == SRCCOPY) {
    Overlap both(context, x, y, width, height, source, xSource, ySource);
    // When CopyRows declines, or a context is missing, MixPixels takes over; it answers FALSE for
    // the missing context.
    return (both && CopyRows(both)) ||
           MixPixels(both, [](auto&, int, int, std::span<Argb> target, std::span<const Argb> colors) {
             std::ranges::copy(colors, target.begin());
           });
  }
  // Keeps bits 16 to 23 only: DSTINVERT, 0x00550009, gives 0x55.
  BYTE table = static_cast<BYTE>(operation >> 16);
  // Where the source doesn't matter, the target stands in for it.
  if (!UsesSource(table)) source = context, xSource = x, ySource = y;
  std::vector<Argb> brush;
  return MixPixels(
      Overlap(context, x, y, width, height, source, xSource, ySource),
      [&](const DrawingState& dc, int left, int row, std::span<Argb> target, std::span<const Argb> colors) {
        brush.resize(target.size());
        ReadBrush(dc, *dc.brush.object, left, row, brush);
        // The row arrives without the surface's pixels, and the table may need them.
        ReadPixels(dc.surface, left, row, target);
        for (size_t i = 0; i < target.size(); ++i) target[i] = Combine(table, brush[i], colors[i], target[i]);
      });
}

BOOL TransparentBlt(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
                    int sourceWidth, int sourceHeight, UINT transparent) {
  if (width != sourceWidth || height != sourceHeight) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  Argb key = ToArgb(transparent);
  return MixPixels(
      Overlap(context, x, y, width, height, source, xSource, ySource),
      [&](const DrawingState& dc, int left, int row, std::span<Argb> target, std::span<const Argb> colors) {
        // The whole row is written back, so places where the source has the key colour must
        // already hold the target's pixels.
        ReadPixels(dc.surface, left, row, target);
        for (size_t i = 0; i < target.size(); ++i)
          if ((colors[i] & 0xFFFFFF) != key) target[i] = colors[i];
      });
}

BOOL AlphaBlend(HDC context, int x, int y, int width, int height, HDC source, int xSource, int ySource,
                int sourceWidth, int sourceHeight, BLENDFUNCTION how) {
  // A single pixel may cover a rectangle of another size; any other change of size is refused.
  bool isOne = sourceWidth == 1 && sourceHeight == 1;
  if (how.BlendOp != AC_SRC_OVER || how.AlphaFormat != 0 ||
      (!isOne && (width != sourceWidth || height != sourceHeight)))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  int opacity = how.SourceConstantAlpha;
  if (!isOne) {
    return MixPixels(
        Overlap(context, x, y, width, height, source, xSource, ySource),
        [&](const DrawingState& dc, int left, int row, std::span<Argb> target, std::span<const Argb> colors) {
          ReadPixels(dc.surface, left, row, target);
          BlendRow(target, colors, opacity);
        });
  }
  // Only tells whether both contexts can be drawn on, and keeps them alive. Its area of one pixel
  // isn't used, because the colour goes over the whole rectangle.
  Overlap pixel(context, x, y, 1, 1, source, xSource, ySource);
  if (!pixel) return FALSE;
  // Fails for a place outside the source's visible area, where there is no colour to spread.
  COLORREF color = GetPixel(source, xSource, ySource);
  if (color == CLR_INVALID) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  const DrawingState& dc = *pixel.dc;
  Place first = {Origin(dc).x + x, Origin(dc).y + y};
  ForVisible(dc, CutToSurface(dc, first, {first.x + width, first.y + height}), [&](const RECT& part) {
    auto columns = static_cast<size_t>(part.right - part.left);
    bool isDirect = dc.surface.layout == PixelLayout::Rgb32;
    std::vector<Argb> copy(isDirect ? 0 : columns);
    for (int row = part.top; row < part.bottom; ++row) {
      if (isDirect) {
        // Blended right on the surface, as its pixels already are Argb values; other layouts go
        // through `copy`. A channel of 100 under 200 at opacity 128 becomes (100 * 127 + 200 * 128
        // + 128) / 255, which is 150.
        BlendRow({reinterpret_cast<Argb*>(dc.surface.Row(row)) + part.left, columns}, ToArgb(color), opacity);
        continue;
      }
      ReadPixels(dc.surface, part.left, row, copy);
      BlendRow(copy, ToArgb(color), opacity);
      WritePixels(dc.surface, part.left, row, copy);
    }
  });
  return TRUE;
}

// The null source is never looked at as long as the operation ignores it: BitBlt then puts the
// context itself in its place.
BOOL PatBlt(HDC context, int x, int y, int width, int height, DWORD operation) {
  return BitBlt(context, x, y, width, height, nullptr, 0, 0, operation);
}

namespace {

// Whether the place can be drawn on, which it then holds as one on the surface.
bool FindPixel(const DrawingState& dc, int& x, int& y) {
  // Overwrites the caller's variables even when the answer is false, so whoever needs the original
  // coordinates must pass copies.
  POINT place = dc.ToSurface(x, y);
  x = place.x, y = place.y;
  return !IsEmpty(VisibleBounds(dc, {x, y, x + 1, y + 1}));
}

}  // namespace

COLORREF GetPixel(HDC context, int x, int y) {
  auto dc = DrawingTarget(context);
  if (!dc || !FindPixel(*dc, x, y)) return CLR_INVALID;
  Argb color;
  ReadPixels(dc->surface, x, y, {&color, 1});
  // Argb has red in bits 16 to 23, COLORREF has it in the lowest byte.
  return RGB(color >> 16, color >> 8, color);
}

COLORREF SetPixel(HDC context, int x, int y, COLORREF color) {
  auto dc = DrawingTarget(context);
  // Copies, because GetPixel below converts x and y itself and would otherwise shift them twice.
  int column = x, row = y;
  if (!dc || !FindPixel(*dc, column, row)) return CLR_INVALID;
  PaintColor(*dc, {column, row, column + 1, row + 1}, color);
  return GetPixel(context, x, y);
}

int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int xSource, int ySource,
                      UINT firstLine, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage) {
  auto dc = DrawingTarget(context);
  if (!dc) return 0;
  auto shape = ReadBitmapInfo(info, usage, dc->palette.object->colors);
  // With `firstLine` below the height, the subtraction that follows can't wrap around.
  if (!shape || !bits || lines == 0 || firstLine >= static_cast<UINT>(shape->height))
    return Fail(ERROR_INVALID_PARAMETER, 0);

  // `bits` is a picture of its own, which lies `firstLine` rows inside the whole one.
  shape->height = static_cast<int>(std::min<UINT>(lines, shape->height - firstLine));
  Surface source = shape->SurfaceAt(const_cast<void*>(bits));
  // Where the uppermost row that is there belongs within the rectangle.
  int64_t top =
      shape->topDown ? int64_t{firstLine} - ySource : int64_t{height} + ySource - firstLine - shape->height;

  Place corner = {Origin(*dc).x + x, Origin(*dc).y + y};
  // Where the first pixel in `bits` would land, possibly outside the rectangle. For a bottom-up
  // picture with height 100, ySource 0 and the first 10 lines, `top` is 100 + 0 - 0 - 10 = 90:
  // they are the lowest rows and fill the bottom of the rectangle.
  Place picture = {corner.x - xSource, corner.y + top};
  Place first = {std::max(corner.x, picture.x), std::max(corner.y, picture.y)};
  Place end = {std::min(corner.x + width, picture.x + source.width),
               std::min(corner.y + height, picture.y + source.height)};
  DrawPixels(*dc, CutToSurface(*dc, first, end), [&](int left, int row, std::span<Argb> colors) {
    ReadPixels(source, static_cast<int>(left - picture.x), static_cast<int>(row - picture.y), colors);
  });
  // Counts the rows supplied, even if clipping hid them.
  return source.height;
}

int StretchDIBits(HDC context, int x, int y, int width, int height, int xSource, int ySource, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation) {
  auto dc = DrawingTarget(context);
  if (!dc) return 0;
  auto shape = ReadBitmapInfo(info, usage, dc->palette.object->colors);
  // The signs are checked before the subtractions, which therefore can't overflow. Positive sizes
  // also rule out mirroring and keep `pick` from dividing by zero.
  if (!shape || !bits || operation != SRCCOPY || width <= 0 || height <= 0 || xSource < 0 || ySource < 0 ||
      sourceWidth <= 0 || sourceHeight <= 0 || sourceWidth > shape->width - xSource ||
      sourceHeight > shape->height - ySource)
    return Fail(ERROR_INVALID_PARAMETER, 0);

  Surface source = shape->SurfaceAt(const_cast<void*>(bits));
  // Counted from the uppermost row. Bottom-up with 100 rows, ySource 10 and sourceHeight 20, the
  // part begins at row 70.
  int top = shape->topDown ? ySource : shape->height - ySource - sourceHeight;
  Place corner = {Origin(*dc).x + x, Origin(*dc).y + y};
  // The source pixel under the middle of each place.
  auto pick = [](int64_t place, int64_t places, int pixels) {
    // Four pixels over eight places: place 3 gives 7 * 4 / 16 = 1, place 7 gives 15 * 4 / 16 = 3.
    // The result stays below `pixels` as long as the place is below `places`.
    return static_cast<int>((2 * place + 1) * pixels / (2 * places));
  };
  std::vector<Argb> from(static_cast<size_t>(sourceWidth));
  // No row is picked as -1, so the first one is always read. After that, a source row that repeats
  // in the target is read once per run of equal picks.
  int last = -1;
  RECT area = CutToSurface(*dc, corner, {corner.x + width, corner.y + height});
  DrawPixels(*dc, area, [&](int left, int row, std::span<Argb> colors) {
    int picked = top + pick(row - corner.y, height, sourceHeight);
    if (picked != last) ReadPixels(source, xSource, picked, from);
    last = picked;
    for (Argb& color : colors) color = from[static_cast<size_t>(pick(left++ - corner.x, width, sourceWidth))];
  });
  return shape->height;
}

int SetStretchBltMode(HDC context, int mode) {
  // The mode is only stored and handed back; StretchDIBits above doesn't consult it.
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? std::exchange(dc->stretchMode, mode) : 0;
}
