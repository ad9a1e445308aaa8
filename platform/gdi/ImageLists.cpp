/*
 * Keeps lists of pictures behind handles, each picture an array of ARGB pixels in the list's own
 * size. Icons are scaled and strips are cut as they are added, so drawing and reading back work on
 * finished pixels. An index is a place in the vector: adding goes to the end and replacing stays
 * in place, so an index holds until the list is cleared.
 */
#include "platform/gdi/ImageLists.h"

#include <algorithm>

#include "platform/gdi/IconPicture.h"
#include "platform/gdi/Painting.h"

using namespace platform;

namespace {

struct ImageList : Object {
  int width = 0, height = 0;
  std::vector<Picture> pictures;

  bool Has(int index) const { return index >= 0 && index < static_cast<int>(pictures.size()); }
};

}  // namespace

HIMAGELIST ImageList_Create(int width, int height, UINT, int, int) {
  // The upper limits keep a picture at 4096 * 4096 = 16,777,216 pixels at most. AddMasked also
  // relies on the width being positive: its loop moves on by that much.
  if (width <= 0 || height <= 0 || width > 4096 || height > 4096)
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto list = std::make_shared<ImageList>();
  list->width = width;
  list->height = height;
  return NewHandle<HIMAGELIST>(std::move(list));
}

BOOL ImageList_Destroy(HIMAGELIST handle) {
  // The handle is taken only once it has proved to lead to an image list.
  if (!FromHandle<ImageList>(handle)) return FALSE;
  TakeObject(handle);
  return TRUE;
}

int ImageList_GetImageCount(HIMAGELIST handle) {
  auto list = FromHandle<ImageList>(handle);
  return list ? static_cast<int>(list->pictures.size()) : 0;
}

BOOL ImageList_GetIconSize(HIMAGELIST handle, int* width, int* height) {
  auto list = FromHandle<ImageList>(handle);
  if (!list || !width || !height) return FALSE;
  *width = list->width;
  *height = list->height;
  return TRUE;
}

int ImageList_ReplaceIcon(HIMAGELIST handle, int index, HICON icon) {
  auto list = FromHandle<ImageList>(handle);
  auto from = FromHandle<Icon>(icon);
  if (!list || !from) return -1;
  if (!from->color || (index != -1 && !list->Has(index))) return Fail(ERROR_INVALID_PARAMETER, -1);
  if (index == -1) {
    index = static_cast<int>(list->pictures.size());
    // An empty picture goes in first, so that adding and replacing share the assignment below.
    // With three pictures in the list the new index is 3.
    list->pictures.emplace_back();
  }
  list->pictures[static_cast<size_t>(index)] = ReadIcon(*from, list->width, list->height);
  return index;
}

int ImageList_AddMasked(HIMAGELIST handle, HBITMAP bitmap, COLORREF mask) {
  auto list = FromHandle<ImageList>(handle);
  auto strip = FromHandle<Bitmap>(bitmap);
  if (!list || !strip) return -1;
  const Surface& surface = strip->surface;
  int first = static_cast<int>(list->pictures.size()), width = list->width;
  if (surface.width < width) return Fail(ERROR_INVALID_PARAMETER, -1);
  // A rest narrower than a picture is dropped: a strip of 50 pixels at a width of 16 gives
  // pictures at 0, 16 and 32, and leaves out the last 2 columns.
  for (int left = 0; left + width <= surface.width; left += width) {
    Picture picture{width, list->height,
                    std::vector<Argb>(static_cast<size_t>(width) * static_cast<size_t>(list->height))};
    // Rows below a bitmap that is lower than the list keep the 0 they were made with, which is
    // transparent.
    for (int y = 0; y < std::min(list->height, surface.height); ++y) {
      std::span row(&picture.pixels[static_cast<size_t>(y) * static_cast<size_t>(width)],
                    static_cast<size_t>(width));
      ReadPixels(surface, left, y, row);
      // The bitmap's own alpha counts for nothing: a pixel becomes either 0 or fully opaque.
      for (Argb& color : row)
        color = (color & 0xFFFFFF) == ToArgb(mask) ? 0 : 0xFF000000 | (color & 0xFFFFFF);
    }
    list->pictures.push_back(std::move(picture));
  }
  return first;
}

HICON ImageList_GetIcon(HIMAGELIST handle, int index, UINT) {
  auto list = FromHandle<ImageList>(handle);
  if (!list) return nullptr;
  if (!list->Has(index)) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto icon = MakeIcon(list->pictures[static_cast<size_t>(index)]);
  return icon ? NewHandle<HICON>(std::move(icon)) : Fail(ERROR_NOT_ENOUGH_MEMORY, nullptr);
}

BOOL ImageList_RemoveAll(HIMAGELIST handle) {
  auto list = FromHandle<ImageList>(handle);
  if (!list) return FALSE;
  list->pictures.clear();
  return TRUE;
}

BOOL ImageList_DrawEx(HIMAGELIST handle, int index, HDC context, int x, int y, int, int, COLORREF background,
                      COLORREF, UINT style) {
  auto list = FromHandle<ImageList>(handle);
  auto dc = DrawingTarget(context);
  if (!list || !dc) return FALSE;
  if (!list->Has(index)) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  POINT corner = dc->ToSurface(x, y);
  // The background goes down before the picture, so that it shows through the transparent places.
  if (!(style & ILD_TRANSPARENT) && background != CLR_NONE && background != CLR_DEFAULT)
    PaintColor(*dc, {corner.x, corner.y, corner.x + list->width, corner.y + list->height}, background);
  PaintPicture(*dc, corner, list->pictures[static_cast<size_t>(index)]);
  return TRUE;
}
