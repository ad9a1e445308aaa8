#include "platform/gdi/ImageLists.h"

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
  if (width <= 0 || height <= 0 || width > 4096 || height > 4096)
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto list = std::make_shared<ImageList>();
  list->width = width;
  list->height = height;
  return NewHandle<HIMAGELIST>(std::move(list));
}

BOOL ImageList_Destroy(HIMAGELIST handle) {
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
    list->pictures.emplace_back();
  }
  list->pictures[static_cast<size_t>(index)] = ReadIcon(*from, list->width, list->height);
  return index;
}

BOOL ImageList_DrawEx(HIMAGELIST handle, int index, HDC context, int x, int y, int, int, COLORREF background,
                      COLORREF, UINT style) {
  auto list = FromHandle<ImageList>(handle);
  auto dc = DrawingTarget(context);
  if (!list || !dc) return FALSE;
  if (!list->Has(index)) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  POINT corner = dc->ToSurface(x, y);
  if (!(style & ILD_TRANSPARENT) && background != CLR_NONE && background != CLR_DEFAULT)
    PaintColor(*dc, {corner.x, corner.y, corner.x + list->width, corner.y + list->height}, background);
  PaintPicture(*dc, corner, list->pictures[static_cast<size_t>(index)]);
  return TRUE;
}
