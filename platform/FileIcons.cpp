/*
 * Draws one picture, a sheet of paper, and gives it out as the icon of whatever file is asked
 * about. PaperAt colours a point, MakePaper samples it into an icon of the wanted size, and
 * SystemList keeps a small and a large image list with that icon in it. SHGetFileInfoW hands out a
 * fresh icon on request and one of the shared lists.
 */
#include "platform/FileIcons.h"

#include <array>
#include <cstring>
#include <mutex>
#include <vector>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/ImageLists.h"
#include "platform/window/SystemSettings.h"

// A light sheet with its upper right corner folded down, and a thin rim.
static DWORD PaperAt(double x, double y) {
  // The top byte is the alpha: these are opaque, and the 0 answered outside the sheet is fully
  // transparent.
  constexpr DWORD kRim = 0xFF9A9A9A, kPaper = 0xFFF4F4F4, kFold = 0xFFCFCFCF;
  constexpr double kLeft = 0.17, kRight = 0.83, kTop = 0.06, kBottom = 0.94, kCorner = 0.24, kWidth = 0.03;
  if (x < kLeft || x > kRight || y < kTop || y > kBottom) return 0;
  // At (0.70, 0.10) this is 0.11 - 0.04 = 0.07, so the point is cut away. At (0.65, 0.20) it is
  // 0.06 - 0.14 = -0.08, which lies on the fold.
  double cut = (x - (kRight - kCorner)) - (y - kTop);  // above 0 beyond the fold
  if (cut > 0) return 0;
  bool isFold = x > kRight - kCorner && y < kTop + kCorner;
  // Across the diagonal, `cut` changes about 1.4 times as fast as the distance, so the factor
  // keeps that rim as wide as the straight ones.
  bool isRim = x < kLeft + kWidth || x > kRight - kWidth || y < kTop + kWidth || y > kBottom - kWidth ||
               (isFold && cut > -kWidth * 1.4);
  return isRim ? kRim : isFold ? kFold : kPaper;
}

// The caller owns the icon and must destroy it.
static HICON MakePaper(int size) {
  BITMAPINFO info = {};
  // The negative height puts the top row first, the order in which the loop below fills the
  // pixels.
  info.bmiHeader = {sizeof(BITMAPINFOHEADER), size, -size, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
  void* bits = nullptr;
  HBITMAP color = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
  if (!color) return nullptr;
  auto* pixel = static_cast<DWORD*>(bits);
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) *pixel++ = PaperAt((x + 0.5) / size, (y + 0.5) / size);
  // Mask rows are padded to 16 bits: a size of 20 takes 4 bytes a row, 80 in all. Zeros mask
  // nothing out, which leaves the shape to the alpha.
  std::vector<BYTE> empty(static_cast<size_t>((size + 15) / 16 * 2 * size));
  HBITMAP mask = CreateBitmap(size, size, 1, 1, empty.data());
  ICONINFO icon = {TRUE, 0, 0, mask, color};
  HICON paper = CreateIconIndirect(&icon);
  DeleteObject(mask);
  DeleteObject(color);
  return paper;
}

static HIMAGELIST SystemList(bool isSmall) {
  static std::mutex s_lock;
  static std::array<HIMAGELIST, 2> s_lists = {};
  // Keeps two threads from both making the same list.
  std::lock_guard guard(s_lock);
  HIMAGELIST& list = s_lists[isSmall];
  if (!list) {
    int size = GetSystemMetrics(isSmall ? SM_CXSMICON : SM_CXICON);
    list = ImageList_Create(size, size, ILC_COLOR32 | ILC_MASK, 1, 1);
    HICON paper = MakePaper(size);
    ImageList_ReplaceIcon(list, -1, paper);
    DestroyIcon(paper);
  }
  return list;
}

// The path isn't looked at. An icon put into `info` is the caller's to destroy, but the list is
// shared and must be left alone.
DWORD_PTR SHGetFileInfoW(const char16_t*, DWORD, SHFILEINFOW* info, UINT size, UINT flags) {
  if (!info || size < sizeof(*info)) return 0;
  *info = {};
  if (flags & SHGFI_ICON)
    info->hIcon = MakePaper(GetSystemMetrics(flags & SHGFI_SMALLICON ? SM_CXSMICON : SM_CXICON));
  return reinterpret_cast<DWORD_PTR>(SystemList(flags & SHGFI_SMALLICON));
}
