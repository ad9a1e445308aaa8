// What stands behind an icon's or a cursor's handle. For the layer's own files.
#pragma once

#include <span>
#include <vector>

#include "platform/gdi/Objects.h"

namespace platform {

class ResourceFile;

struct Icon : Object {
  std::shared_ptr<Bitmap> color, mask;
  bool hasAlpha = false;  // else the mask tells what shows
  bool isCursor = false;
  POINT hotSpot = {0, 0};
  int systemCursor = 0;  // the number of one that the desktop draws by itself; it has no bitmaps

  int Width() const { return color ? color->surface.width : 0; }
  int Height() const { return color ? color->surface.height : 0; }
};

// Colours multiplied by their alpha, row by row: what cairo and desktops take.
struct Picture {
  int width = 0, height = 0;
  std::vector<Argb> pixels;
};

// The icon brought to that size.
Picture ReadIcon(const Icon& icon, int width, int height);
// An icon that the file carries, as LoadImageW gives it.
HICON LoadIconFrom(const ResourceFile& file, const char16_t* name, int size);
// Changes the icon itself.
void ResizeIcon(Icon& icon, int width, int height);
// An icon that has the picture for its own.
std::shared_ptr<Icon> MakeIcon(Picture picture);
// Lays the picture over what is there.
void PaintPicture(const DrawingState& dc, POINT corner, const Picture& picture);

}  // namespace platform
