// What stands behind the handles of drawing. For the layer's own files.
#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/Handles.h"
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
};

struct Brush : GdiObject {
  explicit Brush(COLORREF value) : color(value) {}
  COLORREF color;
};

// One pixel wide.
struct Pen : GdiObject {
  explicit Pen(COLORREF value) : color(value) {}
  COLORREF color;
};

struct Palette : GdiObject {
  std::vector<RGBQUAD> colors;
};

// Keeps the object alive while it is selected, and the handle that a caller gets back for it.
template <class T>
struct Selected {
  HGDIOBJ handle = nullptr;
  std::shared_ptr<T> object;
};

struct DeviceContext : Object {
  DeviceContext();

  Surface surface;  // no pixels: the context only answers questions
  Selected<Bitmap> bitmap;
  Selected<Brush> brush;
  Selected<Pen> pen;
  Selected<Palette> palette;
  int stretchMode = 1;
  int graphicsMode = GM_COMPATIBLE;
  XFORM transform = {1, 0, 0, 1, 0, 0};
};

int ScreenDpi();

// A bitmap with cleared pixels, or null without memory.
std::shared_ptr<Bitmap> NewBitmap(BitmapShape shape);

}  // namespace platform
