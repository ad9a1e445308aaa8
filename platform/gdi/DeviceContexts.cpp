/*
 * Keeps the state of GDI device contexts behind handles: the selected objects, the surface, the
 * window origin and the clip. A caller gets a context from GetDC or CreateCompatibleDC, changes it
 * through the calls here, and ends with ReleaseDC or DeleteDC. Code that touches pixels resolves
 * the handle with DrawingTarget, which also finds something to draw on for the screen's context;
 * calls that only read or set state use FromHandle. Stock objects are made once and shared by all
 * contexts.
 */
#include "platform/gdi/DeviceContexts.h"

#include <algorithm>
#include <atomic>

#include "platform/Setup.h"
#include "platform/gdi/Objects.h"
#include "platform/gdi/ScreenPicture.h"
#include "platform/window/WindowContext.h"

using namespace platform;

namespace {

// A dpi of 0 makes GetDC(nullptr) fail, yet ScreenDpi still answers 96, so sizes can be worked out
// without a screen.
std::atomic<int> s_screenDepth = 32, s_screenDpi = 96;

}  // namespace

void platform::SetScreenDepth(int bitsPerPixel) { s_screenDepth = bitsPerPixel; }
void platform::SetScreenDpi(int dpi) { s_screenDpi = dpi; }
int platform::ScreenDpi() { return s_screenDpi ? s_screenDpi.load() : 96; }

namespace {

// The objects that every context starts with. Their handles last as long as the process.
struct Stock {
  template <class T>
  static Selected<T> Keep(std::shared_ptr<T> object) {
    // Set before the handle exists, since DeleteObject goes by it to leave the object in place.
    object->isStock = true;
    return {NewHandle(object), object};
  }

  static std::shared_ptr<Brush> HollowBrush() {
    auto brush = std::make_shared<Brush>(0);
    brush->isHollow = true;
    return brush;
  }

  static std::shared_ptr<Palette> SystemColors() {
    static constexpr DWORD kColors[] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080,
                                        0xC0C0C0, 0xC0DCC0, 0xA6CAF0, 0xFFFBF0, 0xA0A0A4, 0x808080, 0xFF0000,
                                        0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
    auto palette = std::make_shared<Palette>();
    // The lowest byte goes in first: 0xA6CAF0 becomes 0xF0, 0xCA, 0xA6 and 0.
    for (DWORD c : kColors)
      palette->colors.push_back(
          {static_cast<BYTE>(c), static_cast<BYTE>(c >> 8), static_cast<BYTE>(c >> 16), 0});
    return palette;
  }

  Selected<Brush> white = Keep(std::make_shared<Brush>(RGB(255, 255, 255)));
  Selected<Brush> black = Keep(std::make_shared<Brush>(RGB(0, 0, 0)));
  Selected<Brush> hollow = Keep(HollowBrush());
  Selected<Pen> blackPen = Keep(std::make_shared<Pen>(RGB(0, 0, 0)));
  Selected<Palette> palette = Keep(SystemColors());
  // What a memory context holds until the caller selects a bitmap.
  Selected<Bitmap> onePixel =
      Keep(NewBitmap({1, 1, true, PixelLayout::Index1, {{0, 0, 0, 0}, {255, 255, 255, 0}}}));
};

const Stock& TheStock() {
  // Made on first use and never freed, so references to it stay good while other statics are torn
  // down at exit.
  static const auto* stock = new Stock;
  return *stock;
}

template <class T>
HGDIOBJ Exchange(Selected<T>& slot, HGDIOBJ handle, std::shared_ptr<T> object) {
  HGDIOBJ previous = slot.handle;
  slot = {handle, std::move(object)};
  return previous;
}

}  // namespace

DrawingState::DrawingState()
    : brush(TheStock().white), pen(TheStock().blackPen), palette(TheStock().palette) {}

void DrawingState::DrawOn(std::shared_ptr<Bitmap> picture, HGDIOBJ handle) {
  // Copied first, because the next line moves `picture` away. The clip then covers the whole
  // bitmap, whatever it was before.
  surface = picture->surface;
  bitmap = {handle, std::move(picture)};
  clip = {{0, 0, surface.width, surface.height}};
}

POINT DrawingState::ToSurface(int64_t x, int64_t y) const {
  // Far outside is far enough: what is added to a place later must not run over.
  auto limit = [](int64_t place) { return static_cast<LONG>(std::clamp<int64_t>(place, -1 << 30, 1 << 30)); };
  // With a window origin of 100 and a corner of 20, x = 130 becomes 50. The sum is done in 64
  // bits, so coordinates near the ends of int do not overflow.
  return {limit(x - windowOrigin.x + corner.x), limit(y - windowOrigin.y + corner.y)};
}

RECT DrawingState::ToSurface(const RECT& r) const {
  POINT first = ToSurface(r.left, r.top), end = ToSurface(r.right, r.bottom);
  return {first.x, first.y, end.x, end.y};
}

std::shared_ptr<DeviceContext> platform::DrawingTarget(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  // From here on `dc` may be another context than the one behind the handle, so callers must draw
  // on the answer.
  if (dc && dc->isScreen) dc = DrawOnScreen(std::move(dc));
  return dc && dc->surface.top ? dc : Fail(ERROR_INVALID_HANDLE, nullptr);
}

HDC GetDC(HWND window) {
  if (window) return GetWindowContext(window);
  if (s_screenDpi == 0) return Fail(ERROR_INVALID_HANDLE, nullptr);
  // No bitmap is selected into this one, so SelectObject refuses bitmaps for it.
  auto screen = std::make_shared<DeviceContext>();
  screen->isScreen = true;
  screen->clip = {{0, 0, 1 << 30, 1 << 30}};  // callers can cut it before there is a picture
  return NewHandle<HDC>(std::move(screen));
}

int ReleaseDC(HWND, HDC context) {
  // Has to come first, while the handle still leads to the context; DeleteDC takes it out of use.
  GiveBackContext(context);
  return DeleteDC(context);
}

HDC CreateCompatibleDC(HDC context) {
  if (context && !FromHandle<DeviceContext>(context)) return nullptr;
  auto dc = std::make_shared<DeviceContext>();
  // The given context is only checked, nothing is copied from it. Having a bitmap handle from the
  // start is what lets SelectObject accept bitmaps later.
  dc->DrawOn(TheStock().onePixel.object, TheStock().onePixel.handle);
  return NewHandle<HDC>(std::move(dc));
}

BOOL DeleteDC(HDC context) {
  // Makes sure of the kind, so that a brush's or an icon's handle is not taken by mistake.
  if (!FromHandle<DeviceContext>(context)) return FALSE;
  TakeObject(context);
  return TRUE;
}

int GetDeviceCaps(HDC context, int index) {
  if (!FromHandle<DeviceContext>(context)) return 0;
  // The answers describe the screen, whichever context is asked about.
  switch (index) {
    case BITSPIXEL: return s_screenDepth;
    case RASTERCAPS: return s_screenDepth <= 8 ? RC_PALETTE : 0;
    case LOGPIXELSX:
    case LOGPIXELSY: return ScreenDpi();
    default: return 0;
  }
}

HGDIOBJ SelectObject(HDC context, HGDIOBJ handle) {
  auto dc = FromHandle<DeviceContext>(context);
  auto object = dc ? FromHandle<GdiObject>(handle) : nullptr;
  if (!object) return nullptr;
  if (auto brush = std::dynamic_pointer_cast<Brush>(object))
    return Exchange(dc->brush, handle, std::move(brush));
  if (auto pen = std::dynamic_pointer_cast<Pen>(object)) return Exchange(dc->pen, handle, std::move(pen));
  if (auto font = std::dynamic_pointer_cast<Font>(object)) {
    // The slot may not have been filled yet. Storing what GetFont answers first gives the caller a
    // handle that can be selected again.
    dc->font = dc->GetFont();
    return Exchange(dc->font, handle, std::move(font));
  }
  auto bitmap = std::dynamic_pointer_cast<Bitmap>(object);
  // Palettes end up here too, since no cast above fits them.
  if (!bitmap || !dc->bitmap.handle) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  HGDIOBJ previous = dc->bitmap.handle;
  dc->DrawOn(std::move(bitmap), handle);
  return previous;
}

HGDIOBJ GetCurrentObject(HDC context, UINT kind) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc && kind == OBJ_PAL ? dc->palette.handle : nullptr;
}

HGDIOBJ GetStockObject(int index) {
  switch (index) {
    case WHITE_BRUSH: return TheStock().white.handle;
    case BLACK_BRUSH: return TheStock().black.handle;
    case NULL_BRUSH: return TheStock().hollow.handle;
    case BLACK_PEN: return TheStock().blackPen.handle;
    case DEFAULT_PALETTE: return TheStock().palette.handle;
    // The answer changes with the screen's dpi, because UsualFont keeps one font for each.
    case SYSTEM_FONT:
    case DEFAULT_GUI_FONT: return UsualFont().handle;
    default: return nullptr;
  }
}

BOOL DeleteObject(HGDIOBJ handle) {
  auto object = FromHandle<GdiObject>(handle);
  // For a stock object the answer is TRUE as well, though it stays.
  if (object && !object->isStock) TakeObject(handle);
  return object != nullptr;
}

int SaveDC(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return 0;
  dc->saved.push_back(*dc);
  return static_cast<int>(dc->saved.size());
}

BOOL RestoreDC(HDC context, int saved) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return FALSE;
  int count = static_cast<int>(dc->saved.size());
  // Negative numbers count from the end: with three states kept, -1 becomes 3 and -3 becomes 1,
  // while -4 becomes 0 and is refused.
  if (saved < 0) saved += count + 1;
  if (saved < 1 || saved > count) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // Only the DrawingState part is put back. The restored state and all kept after it are then
  // dropped: restoring 2 of 3 leaves one.
  static_cast<DrawingState&>(*dc) = dc->saved[static_cast<size_t>(saved) - 1];
  dc->saved.resize(static_cast<size_t>(saved) - 1);
  return TRUE;
}

BOOL SetWindowOrgEx(HDC context, int x, int y, POINT* previous) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return FALSE;
  constexpr int kFar = 1 << 27;
  // Widened before std::abs, which has no answer for the lowest int. On failure neither the origin
  // nor `previous` is touched.
  if (std::abs(int64_t{x}) > kFar || std::abs(int64_t{y}) > kFar) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  if (previous) *previous = dc->windowOrigin;
  dc->windowOrigin = {x, y};
  return TRUE;
}

namespace {

int Reclip(DeviceContext& dc, RectList clip) {
  // The clip is kept in surface coordinates, so moving the window origin later does not move it.
  dc.clip = std::move(clip);
  return KindOf(dc.clip);
}

}  // namespace

int ExcludeClipRect(HDC context, int left, int top, int right, int bottom) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? Reclip(*dc, Without(dc->clip, dc->ToSurface({left, top, right, bottom}))) : 0;
}

int IntersectClipRect(HDC context, int left, int top, int right, int bottom) {
  auto dc = FromHandle<DeviceContext>(context);
  // Like ExcludeClipRect, this can only shrink the clip. To widen it again, callers put SaveDC and
  // RestoreDC around the change.
  return dc ? Reclip(*dc, Within(dc->clip, dc->ToSurface({left, top, right, bottom}))) : 0;
}
