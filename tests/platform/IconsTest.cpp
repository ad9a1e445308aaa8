/*
 * Loads icons, cursors and bitmaps from the program's resources, draws them directly or through
 * image lists, and compares the pixels. Most checks go through OnWhite, where a transparent pixel
 * shows as white and a half-transparent one as a mixture. The tests also follow ownership: bitmaps
 * from GetIconInfo are deleted by the caller, lists keep their own pictures, and destroyed handles
 * must be refused.
 */
#include "platform/gdi/Icons.h"

#include "ResourceNumbers.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "tests/Canvas.h"

using tests::Picture;
using tests::Rows;

namespace {

// A white picture of four pixels, drawn on by `draw`, row by row.
template <class Draw>
std::vector<COLORREF> OnWhite(Draw draw) {
  Picture picture(2, 2);
  RECT all = {0, 0, 2, 2};
  FillRect(picture, &all, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
  EXPECT_TRUE(draw(static_cast<HDC>(picture)));
  return {GetPixel(picture, 0, 0), GetPixel(picture, 1, 0), GetPixel(picture, 0, 1), GetPixel(picture, 1, 1)};
}

// Size 0 leaves the choice to the loader, which the tests expect to be the picture of 2 x 2.
HICON LoadSpots(int size = 0) {
  return static_cast<HICON>(LoadImageW(nullptr, MAKEINTRESOURCEW(IDI_SPOTS), IMAGE_ICON, size, size, 0));
}

using Colors = std::vector<COLORREF>;
constexpr COLORREF kWhite = 0xFFFFFF, kRed = RGB(255, 0, 0);

TEST(Icons, ShowByTheirAlphaOrTheirMask) {
  HICON icon = LoadSpots();
  ICONINFO info;
  ASSERT_TRUE(GetIconInfo(icon, &info));
  EXPECT_EQ(info.xHotspot, 1u);
  EXPECT_EQ(info.yHotspot, 1u);
  auto draw = [&](HDC dc) { return DrawIconEx(dc, 0, 0, icon, 0, 0, 0, nullptr, DI_NORMAL); };
  // The second pixel is green at about half alpha, so 127 of the white's red and blue remain. The
  // fourth is transparent.
  EXPECT_EQ(OnWhite(draw), (Colors{kRed, RGB(127, 255, 127), 0, kWhite}));

  // Pixels that are set lose their alpha, as those of a copy in grey do.
  Picture colors(2, 2);
  for (int i = 0; i < 4; ++i) SetPixel(colors, i % 2, i / 2, kRed);
  ICONINFO changed = info;
  changed.hbmColor = colors.Bitmap();
  HICON copy = CreateIconIndirect(&changed);
  auto drawCopy = [&](HDC dc) { return DrawIconEx(dc, 0, 0, copy, 0, 0, 0, nullptr, DI_NORMAL); };
  // All four pixels were set to red, yet the last stays white: without alpha the mask decides, and
  // it was taken over from the first icon.
  EXPECT_EQ(OnWhite(drawCopy), (Colors{kRed, kRed, kRed, kWhite}));

  DeleteObject(info.hbmColor);
  DeleteObject(info.hbmMask);
  EXPECT_TRUE(DestroyIcon(copy));
  EXPECT_TRUE(DestroyIcon(icon));
  EXPECT_FALSE(DestroyIcon(icon));
  EXPECT_FALSE(GetIconInfo(icon, &info));
}

TEST(Icons, KeepTheirSizeWhenDisabled) {
  HICON icon = LoadSpots();
  auto draw = [&](UINT flags) {
    return OnWhite([&](HDC dc) {
      // The 90 x 90 asked for here must not stretch the icon. If it did, the first pixel would
      // cover all of the small picture and the fourth would not stay white.
      return DrawStateW(dc, nullptr, nullptr, reinterpret_cast<LPARAM>(icon), 0, 0, 0, 90, 90, flags);
    });
  };
  EXPECT_EQ(draw(DST_ICON)[0], kRed);
  Colors grey = draw(DST_ICON | DSS_DISABLED);
  // Equal red and blue stand for a grey, and a value above 128 for a light one.
  EXPECT_EQ(GetRValue(grey[0]), GetBValue(grey[0]));
  EXPECT_GT(GetRValue(grey[0]), 128);
  EXPECT_EQ(grey[3], kWhite);
  DestroyIcon(icon);
}

TEST(LoadImages, TakesThePictureThatFits) {
  // The resource holds pictures that differ in their first pixel. Asking for 0 or 2 finds the one
  // that starts red, while 3, 4 and 32 take one that starts blue and bring it to the size asked
  // for.
  struct {
    int asked, size;
    COLORREF first;
  } rows[] = {
      {0, 2, kRed}, {2, 2, kRed}, {3, 3, RGB(0, 0, 255)}, {4, 4, RGB(0, 0, 255)}, {32, 32, RGB(0, 0, 255)}};
  for (auto& row : rows) {
    HICON icon = LoadSpots(row.asked);
    ICONINFO info;
    ASSERT_TRUE(GetIconInfo(icon, &info)) << row.asked;
    BITMAP bitmap;
    GetObjectW(info.hbmColor, sizeof bitmap, &bitmap);
    EXPECT_EQ(bitmap.bmWidth, row.size) << row.asked;
    auto draw = [&](HDC dc) { return DrawIconEx(dc, 0, 0, icon, 0, 0, 0, nullptr, DI_NORMAL); };
    EXPECT_EQ(OnWhite(draw)[0], row.first) << row.asked;
    DeleteObject(info.hbmColor);
    DeleteObject(info.hbmMask);
    DestroyIcon(icon);
  }
}

TEST(LoadImages, ReadsCursorsAndBitmaps) {
  HICON cursor = static_cast<HICON>(LoadImageW(nullptr, MAKEINTRESOURCEW(IDC_SPOTS), IMAGE_CURSOR, 0, 0, 0));
  ICONINFO info;
  ASSERT_TRUE(GetIconInfo(cursor, &info));
  EXPECT_FALSE(info.fIcon);
  EXPECT_EQ(info.xHotspot, 1u);
  EXPECT_EQ(info.yHotspot, 0u);
  auto draw = [&](HDC dc) { return DrawIconEx(dc, 0, 0, cursor, 0, 0, 0, nullptr, DI_NORMAL); };
  EXPECT_EQ(OnWhite(draw), (Colors{kRed, RGB(0, 255, 0), 0, kWhite}));
  DeleteObject(info.hbmColor);
  DeleteObject(info.hbmMask);
  DestroyCursor(cursor);

  Picture picture(3, 1);
  HANDLE bitmap = LoadImageW(nullptr, MAKEINTRESOURCEW(IDB_SPOTS), IMAGE_BITMAP, 0, 0, 0);
  HGDIOBJ old = SelectObject(picture, bitmap);
  EXPECT_EQ(picture.Rows(), Rows{"o.o"});
  // A bitmap can't be deleted while it is selected into a device context, so the old one goes back
  // first.
  SelectObject(picture, old);
  DeleteObject(bitmap);

  // The number belongs to a bitmap, and a resource is found by type and number together, so there
  // is no such icon.
  EXPECT_EQ(LoadIconW(nullptr, MAKEINTRESOURCEW(IDB_SPOTS)), nullptr);
  HCURSOR arrow = LoadCursorW(nullptr, IDC_ARROW);
  // A system cursor is shared, so destroying it has no effect and the next load gives the same
  // handle.
  DestroyCursor(arrow);
  EXPECT_EQ(LoadCursorW(nullptr, IDC_ARROW), arrow);
}

TEST(ImageLists, TakeStripsWithoutTheColourOfTheMask) {
  // Five columns make two pictures of two, from columns 0-1 and 2-3, and column 4 is left over.
  // The red pixels at 1 and 2 thus fall to the top right of picture 0 and the top left of picture
  // 1.
  Picture strip(5, 2), picture(2, 2);
  for (int x : {1, 2}) SetPixel(strip, x, 0, RGB(255, 0, 0));
  HIMAGELIST list = ImageList_Create(2, 2, ILC_COLORDDB | ILC_MASK, 1, 1);
  EXPECT_EQ(ImageList_AddMasked(list, strip.Bitmap(), RGB(0, 0, 0)), 0);
  EXPECT_EQ(ImageList_GetImageCount(list), 2) << "what is left over is no picture";
  PatBlt(picture, 0, 0, 2, 2, WHITENESS);
  ImageList_DrawEx(list, 1, picture, 0, 0, 0, 0, CLR_NONE, CLR_NONE, ILD_TRANSPARENT);
  EXPECT_EQ(picture.Rows(), (Rows{"#o", "oo"}));

  HICON icon = ImageList_GetIcon(list, 0, ILD_NORMAL);
  DrawIconEx(picture, 0, 0, icon, 0, 0, 0, nullptr, DI_NORMAL);
  // Picture 0 adds its top right pixel to the top left one that picture 1 left behind.
  EXPECT_EQ(picture.Rows(), (Rows{"##", "oo"}));
  DestroyIcon(icon);
  EXPECT_EQ(ImageList_GetIcon(list, 2, ILD_NORMAL), nullptr);
  EXPECT_TRUE(ImageList_RemoveAll(list));
  EXPECT_EQ(ImageList_GetImageCount(list), 0);
  ImageList_Destroy(list);
}

TEST(ImageLists, DrawCopiesOfIcons) {
  HIMAGELIST list = ImageList_Create(2, 2, ILC_COLOR32 | ILC_MASK, 0, 1);
  HICON icon = LoadSpots();
  // Index -1 appends. With two pictures in the list, index 2 names none and is refused.
  EXPECT_EQ(ImageList_ReplaceIcon(list, -1, icon), 0);
  EXPECT_EQ(ImageList_ReplaceIcon(list, -1, icon), 1);
  EXPECT_EQ(ImageList_ReplaceIcon(list, 2, icon), -1);
  // The icon is gone before anything is drawn, so the list must have pictures of its own.
  DestroyIcon(icon);
  EXPECT_EQ(ImageList_GetImageCount(list), 2);
  auto draw = [&](UINT style) {
    return OnWhite([&](HDC dc) {
      return ImageList_DrawEx(list, 1, dc, 0, 0, 0, 0, RGB(0, 0, 255), CLR_DEFAULT, style);
    });
  };
  // The fourth pixel is transparent: ILD_TRANSPARENT leaves the white ground, while ILD_NORMAL
  // fills it with the blue given as background.
  EXPECT_EQ(draw(ILD_TRANSPARENT)[3], kWhite);
  EXPECT_EQ(draw(ILD_NORMAL)[3], RGB(0, 0, 255));
  Picture picture(1, 1);
  EXPECT_FALSE(ImageList_DrawEx(list, 2, picture, 0, 0, 0, 0, CLR_NONE, CLR_NONE, ILD_NORMAL));
  EXPECT_TRUE(ImageList_Destroy(list));
  EXPECT_FALSE(ImageList_Destroy(list));
}

}  // namespace
