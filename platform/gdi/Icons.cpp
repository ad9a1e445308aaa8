/*
 * Creates, converts, resizes and draws icons and cursors. An Icon keeps a 32-bit colour bitmap and
 * a one-bit mask, with colours not multiplied by alpha; a Picture holds them multiplied. ReadIcon
 * goes from the first form to the second, scaling with cairo where needed, and SetPicture goes
 * back. The drawing calls pass through ReadIcon and then PaintPicture, which lays the result over
 * the surface within the clip.
 */
#include "platform/gdi/Icons.h"

#include <cairo.h>

#include <algorithm>

#include "platform/gdi/IconPicture.h"
#include "platform/gdi/Painting.h"
#include "platform/text/Numbers.h"

using namespace platform;

namespace {

constexpr Argb Multiply(Argb color, int alpha) {
  // The alpha goes on top and the colours are scaled by it: a channel of 255 at alpha 128 ends
  // near 128.
  return static_cast<Argb>(alpha) << 24 | Mix(0, color, alpha);
}

// Needs both bitmaps; ReadIcon turns away icons without them. Where there is no alpha, a set mask
// pixel becomes alpha 0 and a clear one 255.
Picture ReadOwnSize(const Icon& icon) {
  Picture picture{icon.Width(), icon.Height(), {}};
  std::vector<Argb> row(static_cast<size_t>(picture.width)), hidden(row.size());
  for (int y = 0; y < picture.height; ++y) {
    ReadPixels(icon.color->surface, 0, y, row);
    ReadPixels(icon.mask->surface, 0, y, hidden);
    for (size_t x = 0; x < row.size(); ++x)
      picture.pixels.push_back(Multiply(row[x], icon.hasAlpha ? row[x] >> 24 : hidden[x] ? 0 : 255));
  }
  return picture;
}

cairo_surface_t* SurfaceOf(Picture& picture) {
  // Cairo works on the vector's own memory and makes no copy, so the picture must outlive the
  // surface and its pixels must not be reallocated meanwhile.
  return cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.pixels.data()),
                                             CAIRO_FORMAT_ARGB32, picture.width, picture.height,
                                             picture.width * 4);
}

Picture Scale(Picture picture, int width, int height) {
  Picture scaled{width, height, std::vector<Argb>(static_cast<size_t>(width) * height)};
  cairo_surface_t *from = SurfaceOf(picture), *to = SurfaceOf(scaled);
  cairo_t* drawing = cairo_create(to);
  // Must come before the source is set, because cairo fixes a source to the scale in force at that
  // moment. Going from 32 to 48 pixels gives 1.5; the double keeps this from being a whole-number
  // division.
  cairo_scale(drawing, double{1} * width / picture.width, double{1} * height / picture.height);
  cairo_set_source_surface(drawing, from, 0, 0);
  cairo_pattern_set_filter(cairo_get_source(drawing), CAIRO_FILTER_GOOD);
  // What lies outside counts as the nearest pixel, or the rim would fade.
  cairo_pattern_set_extend(cairo_get_source(drawing), CAIRO_EXTEND_PAD);
  cairo_paint(drawing);
  cairo_destroy(drawing);
  // Both surfaces go before the vectors they point into are handed back or freed.
  cairo_surface_destroy(to);
  cairo_surface_destroy(from);
  return scaled;
}

// A copy in one of the two layouts that icons are kept in.
std::shared_ptr<Bitmap> Copy(const Bitmap& source, PixelLayout layout) {
  const Surface& from = source.surface;
  BitmapShape shape{from.width, from.height, true, layout, {}};
  if (layout == PixelLayout::Index1) shape.colors = {{0, 0, 0, 0}, {255, 255, 255, 0}};
  auto copy = NewBitmap(std::move(shape));
  std::vector<Argb> row(static_cast<size_t>(from.width));
  // If there was no memory for the copy, the loop is skipped and null is returned, which the
  // callers report.
  for (int y = 0; copy && y < from.height; ++y) {
    ReadPixels(from, 0, y, row);
    WritePixels(copy->surface, 0, y, row);
  }
  return copy;
}

bool HasAlpha(const Surface& surface) {
  std::vector<Argb> row(static_cast<size_t>(surface.width));
  for (int y = 0; y < surface.height; ++y) {
    ReadPixels(surface, 0, y, row);
    // One pixel with any alpha is enough. If all are 0, the bitmap is taken to carry none and the
    // mask decides; otherwise such an icon would be wholly invisible.
    if (std::ranges::any_of(row, [](Argb color) { return color >> 24 != 0; })) return true;
  }
  return false;
}

}  // namespace

Picture platform::ReadIcon(const Icon& icon, int width, int height) {
  // Cursors that the desktop draws have no bitmaps and give an empty picture, which SetPicture
  // refuses.
  if (!icon.color || width <= 0 || height <= 0) return {};
  Picture picture = ReadOwnSize(icon);
  if (width == picture.width && height == picture.height) return picture;
  return Scale(std::move(picture), width, height);
}

namespace {

// False without memory; the icon is as it was then.
bool SetPicture(Icon& icon, Picture picture) {
  // `picture` is this function's own copy, and its rows are rewritten in place below.
  const auto& [width, height, pixels] = picture;
  auto color = NewBitmap({width, height, true, PixelLayout::Rgb32, {}});
  auto mask = NewBitmap({width, height, true, PixelLayout::Index1, {{0, 0, 0, 0}, {255, 255, 255, 0}}});
  if (pixels.empty() || !color || !mask) return false;
  for (int y = 0; y < height; ++y) {
    std::span row(&picture.pixels[static_cast<size_t>(y) * width], static_cast<size_t>(width));
    std::vector<Argb> hidden(row.size());
    for (size_t x = 0; x < row.size(); ++x) {
      Argb alpha = row[x] >> 24;
      hidden[x] = alpha ? 0 : 0xFFFFFF;
      // Avoids dividing by 0; such a pixel is hidden by the mask and by its alpha alike.
      if (!alpha) continue;
      auto divide = [&](int shift) {
        // Undoes the multiplication, rounded: 64 at alpha 128 gives 16384 / 128 = 128. The limit
        // catches channels above their alpha, such as 130 at 128, which would give 259 and spill
        // into the next channel.
        return std::min(255u, ((row[x] >> shift & 0xFF) * 255 + alpha / 2) / alpha) << shift;
      };
      row[x] = alpha << 24 | divide(16) | divide(8) | divide(0);
    }
    WritePixels(color->surface, 0, y, row);
    WritePixels(mask->surface, 0, y, hidden);
  }
  // The icon is touched only from here on, when nothing can fail any more.
  icon.color = std::move(color);
  icon.mask = std::move(mask);
  icon.hasAlpha = true;
  return true;
}

}  // namespace

void platform::ResizeIcon(Icon& icon, int width, int height) {
  // Worked out before SetPicture changes the icon's size: 8 of 32 becomes 12 of 48. The icon must
  // have bitmaps, as their size is the divisor.
  POINT hotSpot = {icon.hotSpot.x * width / icon.Width(), icon.hotSpot.y * height / icon.Height()};
  if (SetPicture(icon, ReadIcon(icon, width, height))) icon.hotSpot = hotSpot;
}

std::shared_ptr<Icon> platform::MakeIcon(Picture picture) {
  auto icon = std::make_shared<Icon>();
  // Read before `picture` is moved away in the next line.
  icon->hotSpot = {picture.width / 2, picture.height / 2};
  return SetPicture(*icon, std::move(picture)) ? icon : nullptr;
}

void platform::PaintPicture(const DrawingState& dc, POINT corner, const Picture& picture) {
  RECT area = {corner.x, corner.y, corner.x + picture.width, corner.y + picture.height};
  ForVisible(dc, area, [&](const RECT& part) {
    std::vector<Argb> row(static_cast<size_t>(part.right - part.left));
    for (int y = part.top; y < part.bottom; ++y) {
      ReadPixels(dc.surface, part.left, y, row);
      // The surface position less the corner gives the place in the picture, whose rows follow
      // each other without gaps.
      const Argb* above =
          &picture.pixels[static_cast<size_t>(y - corner.y) * picture.width + part.left - corner.x];
      for (Argb& pixel : row) {
        // The picture's colours are multiplied already, so only what lies below is dimmed. White
        // under a grey of 64 at alpha 128 gives about 127 + 64 = 191. No channel runs over as long
        // as none in the picture exceeds its alpha.
        pixel = Mix(pixel, 0, *above >> 24) + (*above & 0xFFFFFF);
        ++above;
      }
      WritePixels(dc.surface, part.left, y, row);
    }
  });
}

HICON CreateIconIndirect(const ICONINFO* description) {
  if (!description) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto color = FromHandle<Bitmap>(description->hbmColor), mask = FromHandle<Bitmap>(description->hbmMask);
  if (!color || !mask) return nullptr;
  if (mask->surface.width != color->surface.width || mask->surface.height != color->surface.height)
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto icon = std::make_shared<Icon>();
  // The icon gets copies, so the caller keeps its bitmaps and may delete them.
  icon->color = Copy(*color, PixelLayout::Rgb32);
  icon->mask = Copy(*mask, PixelLayout::Index1);
  if (!icon->color || !icon->mask) return Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
  icon->hasAlpha = HasAlpha(icon->color->surface);
  icon->isCursor = !description->fIcon;
  // The given hot spot counts for cursors only; icons have theirs in the middle.
  icon->hotSpot = description->fIcon ? POINT{icon->Width() / 2, icon->Height() / 2}
                                     : POINT{static_cast<LONG>(description->xHotspot),
                                             static_cast<LONG>(description->yHotspot)};
  return NewHandle<HICON>(std::move(icon));
}

BOOL GetIconInfo(HICON handle, ICONINFO* description) {
  auto icon = FromHandle<Icon>(handle);
  if (!icon || !description || !icon->color) return FALSE;
  // Both copies are made before anything is written, so a failure leaves the description as it
  // was. On success the two new bitmaps belong to the caller, who has to delete them.
  auto color = Copy(*icon->color, PixelLayout::Rgb32), mask = Copy(*icon->mask, PixelLayout::Index1);
  if (!color || !mask) return Fail(ERROR_NOT_ENOUGH_MEMORY, FALSE);
  *description = {.fIcon = !icon->isCursor,
                  .xHotspot = static_cast<DWORD>(icon->hotSpot.x),
                  .yHotspot = static_cast<DWORD>(icon->hotSpot.y),
                  .hbmMask = NewHandle<HBITMAP>(std::move(mask)),
                  .hbmColor = NewHandle<HBITMAP>(std::move(color))};
  return TRUE;
}

BOOL DestroyIcon(HICON icon) {
  auto object = FromHandle<Icon>(icon);
  if (!object) return FALSE;
  // The desktop's cursors stay, like stock objects, and the answer is TRUE all the same.
  if (!object->systemCursor) TakeObject(icon);
  return TRUE;
}

BOOL DestroyCursor(HCURSOR cursor) { return DestroyIcon(cursor); }

BOOL DrawIconEx(HDC context, int x, int y, HICON handle, int width, int height, UINT, HBRUSH, UINT flags) {
  auto dc = DrawingTarget(context);
  auto icon = FromHandle<Icon>(handle);
  if (!dc || !icon) return FALSE;
  // Both bits of DI_NORMAL are required, so drawing the mask or the image alone fails. A width or
  // height of 0 passes and stands for the icon's own.
  if (!icon->color || (flags & DI_NORMAL) != DI_NORMAL || width < 0 || height < 0 || width > 4096 ||
      height > 4096)
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  PaintPicture(*dc, dc->ToSurface(x, y),
               ReadIcon(*icon, width ? width : icon->Width(), height ? height : icon->Height()));
  return TRUE;
}

BOOL DrawIcon(HDC context, int x, int y, HICON icon) {
  // 32 pixels at 96 dpi, 48 at 144.
  int size = MulDiv(32, ScreenDpi(), 96);
  return DrawIconEx(context, x, y, icon, size, size, 0, nullptr, DI_NORMAL);
}

BOOL DrawStateW(HDC context, HBRUSH, void* function, LPARAM handle, WPARAM, int x, int y, int, int,
                UINT flags) {
  auto dc = DrawingTarget(context);
  auto icon = FromHandle<Icon>(reinterpret_cast<HICON>(handle));
  if (!dc || !icon) return FALSE;
  // A callback or any other kind of content fails. The width and height arguments are not used;
  // the icon is drawn in its own size.
  if (function || (flags & ~DSS_DISABLED) != DST_ICON) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  Picture picture = ReadIcon(*icon, icon->Width(), icon->Height());
  if (flags & DSS_DISABLED) {
    for (Argb& color : picture.pixels) {
      // Half of everything, alpha included, since the colours are multiplied by it.
      Argb grey = ((color >> 16 & 0xFF) * 77 + (color >> 8 & 0xFF) * 150 + (color & 0xFF) * 29) / 512;
      // The weights add up to 256, so dividing by 512 halves the grey. Opaque white gives a grey
      // of 127 at alpha 127, which keeps each channel within its alpha, as PaintPicture needs.
      color = color >> 25 << 24 | grey * 0x010101;
    }
  }
  PaintPicture(*dc, dc->ToSurface(x, y), picture);
  return TRUE;
}
