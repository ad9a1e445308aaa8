/*
 * Draws a sheet of paper and a folder in code and hands them out as icons, alone or in image
 * lists. A drawing function answers one colour for a place in a unit square; MeanAt samples it
 * several times per pixel, and MakeIcon fills a bitmap with the means. SystemList keeps one list
 * for each of the two sizes, shared by all callers behind a lock, while SHGetFileInfoW chooses the
 * drawing by the directory attribute. ExtractIconExW goes another way and loads icons from a
 * module's resources.
 */
#include "platform/shell/FileIcons.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <mutex>
#include <vector>

#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/IconPicture.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/LoadImages.h"
#include "platform/modules/ResourceFile.h"
#include "platform/window/SystemSettings.h"

using namespace platform;

namespace {

// The colours at a place in a square of size 1, or 0 for none. `size` is that of the picture, in pixels.
using Drawing = DWORD (*)(double x, double y, int size);

// The nearest line between two pixels: straight edges there are sharp.
double Edge(double place, int size) { return std::round(place * size) / size; }

// A light sheet with its upper right corner folded down, and a thin rim.
DWORD PaperAt(double x, double y, int size) {
  constexpr DWORD kRim = 0xFF9A9A9A, kPaper = 0xFFF4F4F4, kFold = 0xFFCFCFCF;
  const double left = Edge(0.17, size), right = 1 - left, top = Edge(0.06, size), bottom = 1 - top;
  // At size 16 the rim's 0.03 would round to no pixel at all, so it is kept at least one pixel
  // wide.
  const double corner = Edge(0.24, size), width = std::max(1.0 / size, Edge(0.03, size));
  if (x < left || x > right || y < top || y > bottom) return 0;
  // At size 32 the fold begins at x = 19/32 and y = 2/32. The place (25/32, 4/32) gives 6/32 -
  // 2/32 = 4/32 and lies outside the sheet; (21/32, 8/32) gives -4/32 and lies on the fold.
  double cut = (x - (right - corner)) - (y - top);  // above 0 beyond the fold
  if (cut > 0) return 0;
  bool isFold = x > right - corner && y < top + corner;
  bool isRim = x < left + width || x > right - width || y < top + width || y > bottom - width ||
               (isFold && cut > -width * 1.4);
  return isRim ? kRim : isFold ? kFold : kPaper;
}

// The front lies before a back that has a tab on its left.
DWORD FolderAt(double x, double y, int size) {
  constexpr DWORD kBack = 0xFFE3A62F, kFront = 0xFFFFCF5C;
  const double left = Edge(0.06, size), top = Edge(0.19, size), tab = Edge(0.06, size);
  if (x < left || x > 1 - left || y < top || y > Edge(0.87, size)) return 0;
  // Right of the tab the back begins lower. At size 32 the tab fills rows 6 and 7 from column 2 up
  // to column 14.
  if (y < top + tab && x > Edge(0.44, size)) return 0;
  return y < Edge(0.37, size) ? kBack : kFront;
}

// Each pixel is the mean of several places in it, so that edges are soft.
DWORD MeanAt(Drawing drawing, int x, int y, int size) {
  constexpr int kSteps = 4;
  DWORD covered = 0, sums[3] = {};
  for (int i = 0; i < kSteps * kSteps; ++i) {
    double right = x + (i % kSteps + 0.5) / kSteps, down = y + (i / kSteps + 0.5) / kSteps;
    DWORD color = drawing(right / size, down / size, size);
    // The drawings answer either 0 or a fully opaque colour, so the top bit alone counts the
    // places that are covered.
    covered += color >> 31;
    for (int c = 0; c < 3; ++c) sums[c] += color >> 8 * c & 0xFF;
  }
  if (!covered) return 0;
  // Colours are divided by the covered places only, so that a soft edge doesn't darken; the alpha
  // carries the coverage. With 4 of 16 places covered it is 4 * 255 / 16 = 63.
  return covered * 255 / (kSteps * kSteps) << 24 | sums[2] / covered << 16 | sums[1] / covered << 8 |
         sums[0] / covered;
}

HICON MakeIcon(Drawing drawing, int size) {
  BITMAPINFO info = {};
  // The negative height puts the top row first, which lets the loop below write the pixels
  // straight through.
  info.bmiHeader = {sizeof(BITMAPINFOHEADER), size, -size, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
  void* bits = nullptr;
  HBITMAP color = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
  if (!color) return nullptr;
  auto* pixel = static_cast<DWORD*>(bits);
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) *pixel++ = MeanAt(drawing, x, y, size);
  // Rows of the mask are padded to 16 bits: at size 20 each takes 4 bytes. All bits stay 0, which
  // leaves transparency to the alpha of the colours.
  std::vector<BYTE> empty(static_cast<size_t>((size + 15) / 16 * 2 * size));
  HBITMAP mask = CreateBitmap(size, size, 1, 1, empty.data());
  ICONINFO description = {TRUE, 0, 0, mask, color};
  HICON icon = CreateIconIndirect(&description);
  // The icon has copies of both bitmaps, so these are deleted whether or not it could be made.
  DeleteObject(mask);
  DeleteObject(color);
  return icon;
}

int IconSize(bool isSmall) { return GetSystemMetrics(isSmall ? SM_CXSMICON : SM_CXICON); }

// Where each stands in the system's lists.
constexpr Drawing kIcons[] = {PaperAt, FolderAt};

HIMAGELIST SystemList(bool isSmall) {
  static std::mutex s_lock;
  static std::array<HIMAGELIST, 2> s_lists = {};
  std::lock_guard guard(s_lock);
  HIMAGELIST& list = s_lists[isSmall];
  if (!list) {
    int size = IconSize(isSmall);
    list = ImageList_Create(size, size, ILC_COLOR32 | ILC_MASK, 1, 1);
    for (Drawing drawing : kIcons) {
      HICON icon = MakeIcon(drawing, size);
      // With -1 the icon is appended, so its index is its place in kIcons: 0 for paper, 1 for a
      // folder. Reordering kIcons would break the index that SHGetFileInfoW answers.
      ImageList_ReplaceIcon(list, -1, icon);
      DestroyIcon(icon);
    }
  }
  return list;
}

}  // namespace

DWORD_PTR SHGetFileInfoW(const char16_t* path, DWORD attributes, SHFILEINFOW* info, UINT size, UINT flags) {
  if (!info || size < sizeof(*info)) return 0;
  if (!(flags & SHGFI_USEFILEATTRIBUTES)) attributes = GetFileAttributesW(path);
  // INVALID_FILE_ATTRIBUTES has all bits set, the directory's too. Without the first test a
  // missing file would count as a folder; as it is, it gets the paper.
  bool isFolder = attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
  *info = {.iIcon = isFolder};
  bool isSmall = flags & SHGFI_SMALLICON;
  if (flags & SHGFI_ICON) info->hIcon = MakeIcon(kIcons[info->iIcon], IconSize(isSmall));
  return reinterpret_cast<DWORD_PTR>(SystemList(isSmall));
}

UINT ExtractIconExW(const char16_t* path, int index, HICON* large, HICON* small, UINT) {
  ResourceFile file = ResourceFile::Read(LocalPath(path));
  const Resource* group = index < 0 ? nullptr : file.FindByIndex(RT_GROUP_ICON, static_cast<size_t>(index));
  if (!group) return 0;
  const std::u16string& text = group->name.text;
  // A group is known by a text or by a number, and a number travels in the form of a pointer.
  const char16_t* name = text.empty() ? MAKEINTRESOURCEW(group->name.number) : text.c_str();
  if (large) *large = LoadIconFrom(file, name, IconSize(false));
  if (small) *small = LoadIconFrom(file, name, IconSize(true));
  return (!large || *large) && (!small || *small);
}
