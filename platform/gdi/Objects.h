// What stands behind the handles of drawing. For the layer's own files.
#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/Handles.h"
#include "platform/gdi/LogFont.h"
#include "platform/gdi/RectList.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Surface.h"

namespace platform {

// Everything that DeleteObject ends.
struct GdiObject : Object {
  bool isStock = false;
};

struct Bitmap : GdiObject {
  BitmapShape shape;
  std::unique_ptr<BYTE, decltype(&std::free)> pixels{nullptr, &std::free};
  Surface surface;
  DIBSECTION description = {};
  bool isSection = false;

  // A mask: its bits mean no colours of their own.
  bool IsMonochrome() const { return !isSection && surface.layout == PixelLayout::Index1; }
};

struct Brush : GdiObject {
  explicit Brush(COLORREF value) : color(value) {}
  COLORREF color;
  bool isHollow = false;
  std::shared_ptr<Bitmap> pattern;  // in place of the colour
  bool isHatched = false;           // the pattern's lines have the colour
};

struct Pen : GdiObject {
  explicit Pen(COLORREF value) : color(value) {}
  COLORREF color;
  bool isWide = false;  // two pixels in place of one
};

struct Font : GdiObject {
  explicit Font(const LOGFONTW& value);
  LOGFONTW description;
  // In pixels: the letters' height (the em), and how far a line reaches above and below its base.
  int letters, ascent, descent;
};

struct Palette : GdiObject {
  std::vector<RGBQUAD> colors;
};

struct Region : GdiObject {
  RectList area;
};

// What a recording context has drawn, in the order of drawing.
struct Metafile : Object {
  struct Shape {
    RECT area;
    COLORREF color;
  };
  std::vector<Shape> shapes;
};

// Keeps the object alive while it is selected, and the handle that a caller gets back for it.
template <class T>
struct Selected {
  HGDIOBJ handle = nullptr;
  std::shared_ptr<T> object;
};

// The stock font of dialogs and menus, in the size that goes with the screen.
Selected<Font> UsualFont();

// All that SaveDC keeps. A window's context draws on its top-level window's picture: DrawOn(picture,
// nullptr), then `corner` and `clip` say where the window lies and what of it shows.
struct DrawingState {
  DrawingState();

  Surface surface;              // no pixels: the context only answers questions
  Selected<Bitmap> bitmap;      // without a handle it is a window's picture, which can't be exchanged
  RectList clip;                // the places on the surface that drawing may change
  POINT corner = {0, 0};        // where the context's upper left corner lies on the surface
  POINT windowOrigin = {0, 0};  // what callers call that corner

  Selected<Brush> brush;
  Selected<Pen> pen;
  Selected<Font> font;  // none: the usual one, made when it is first asked for
  Selected<Palette> palette;
  COLORREF textColor = RGB(0, 0, 0), backColor = RGB(255, 255, 255);
  int backMode = 2;  // opaque
  POINT position = {0, 0};
  int stretchMode = 1;
  int lineMode = R2_COPYPEN;
  int graphicsMode = GM_COMPATIBLE;
  XFORM transform = {1, 0, 0, 1, 0, 0};
  std::shared_ptr<Metafile> recording;  // takes what is painted
  std::shared_ptr<RECT> drawn;          // grows around what is painted on the screen itself

  // Draws on this picture from now on, all of it.
  void DrawOn(std::shared_ptr<Bitmap> picture, HGDIOBJ handle);

  Selected<Font> GetFont() const { return font.object ? font : UsualFont(); }

  POINT ToSurface(int64_t x, int64_t y) const;
  RECT ToSurface(const RECT& r) const;
};

struct DeviceContext : Object, DrawingState {
  std::vector<DrawingState> saved;
  bool isScreen = false;  // its picture comes with the first drawing
};

// The context to draw on, or null with the reason as the last error.
std::shared_ptr<DeviceContext> DrawingTarget(HDC context);

int ScreenDpi();

// A bitmap with cleared pixels, or null without memory.
std::shared_ptr<Bitmap> NewBitmap(BitmapShape shape);

}  // namespace platform
