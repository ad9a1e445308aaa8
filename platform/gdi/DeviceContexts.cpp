#include "platform/gdi/DeviceContexts.h"

#include <atomic>

#include "platform/Setup.h"
#include "platform/gdi/Objects.h"

using namespace platform;

static std::atomic<int> s_screenDepth = 32, s_screenDpi = 96;

void platform::SetScreenDepth(int bitsPerPixel) { s_screenDepth = bitsPerPixel; }
void platform::SetScreenDpi(int dpi) { s_screenDpi = dpi; }
int platform::ScreenDpi() { return s_screenDpi ? s_screenDpi.load() : 96; }

namespace {

// The objects that every context starts with. Their handles last as long as the process.
struct Stock {
  template <class T>
  static Selected<T> Keep(std::shared_ptr<T> object) {
    object->isStock = true;
    return {NewHandle(object), object};
  }

  static std::shared_ptr<Palette> SystemColors() {
    static constexpr DWORD kColors[] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080,
                                        0xC0C0C0, 0xC0DCC0, 0xA6CAF0, 0xFFFBF0, 0xA0A0A4, 0x808080, 0xFF0000,
                                        0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
    auto palette = std::make_shared<Palette>();
    for (DWORD c : kColors)
      palette->colors.push_back(
          {static_cast<BYTE>(c), static_cast<BYTE>(c >> 8), static_cast<BYTE>(c >> 16), 0});
    return palette;
  }

  Selected<Brush> white = Keep(std::make_shared<Brush>(RGB(255, 255, 255)));
  Selected<Brush> black = Keep(std::make_shared<Brush>(RGB(0, 0, 0)));
  Selected<Pen> blackPen = Keep(std::make_shared<Pen>(RGB(0, 0, 0)));
  Selected<Palette> palette = Keep(SystemColors());
  // What a memory context holds until the caller selects a bitmap.
  Selected<Bitmap> onePixel =
      Keep(NewBitmap({1, 1, true, PixelLayout::Index1, {{0, 0, 0, 0}, {255, 255, 255, 0}}}));
};

const Stock& TheStock() {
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

DeviceContext::DeviceContext()
    : brush(TheStock().white), pen(TheStock().blackPen), palette(TheStock().palette) {}

HDC GetDC(HWND window) {
  if (window || s_screenDpi == 0) return Fail(ERROR_INVALID_HANDLE, nullptr);
  return NewHandle<HDC>(std::make_shared<DeviceContext>());
}

int ReleaseDC(HWND, HDC context) { return DeleteDC(context); }

HDC CreateCompatibleDC(HDC context) {
  if (context && !FromHandle<DeviceContext>(context)) return nullptr;
  auto dc = std::make_shared<DeviceContext>();
  dc->bitmap = TheStock().onePixel;
  dc->surface = dc->bitmap.object->surface;
  return NewHandle<HDC>(std::move(dc));
}

BOOL DeleteDC(HDC context) {
  if (!FromHandle<DeviceContext>(context)) return FALSE;
  TakeObject(context);
  return TRUE;
}

int GetDeviceCaps(HDC context, int index) {
  if (!FromHandle<DeviceContext>(context)) return 0;
  switch (index) {
    case BITSPIXEL: return s_screenDepth;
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
  auto bitmap = std::dynamic_pointer_cast<Bitmap>(object);
  if (!bitmap || !dc->bitmap.object) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  dc->surface = bitmap->surface;
  return Exchange(dc->bitmap, handle, std::move(bitmap));
}

HGDIOBJ GetCurrentObject(HDC context, UINT kind) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc && kind == OBJ_PAL ? dc->palette.handle : nullptr;
}

HGDIOBJ GetStockObject(int index) {
  switch (index) {
    case WHITE_BRUSH: return TheStock().white.handle;
    case BLACK_BRUSH: return TheStock().black.handle;
    case BLACK_PEN: return TheStock().blackPen.handle;
    case DEFAULT_PALETTE: return TheStock().palette.handle;
    default: return nullptr;
  }
}

BOOL DeleteObject(HGDIOBJ handle) {
  auto object = FromHandle<GdiObject>(handle);
  if (object && !object->isStock) TakeObject(handle);
  return object != nullptr;
}
