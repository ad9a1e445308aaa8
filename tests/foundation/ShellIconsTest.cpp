/*
 * Checks the system image list and the icons taken from a module file, each in the 32 and the 16
 * pixel size. The test's own executable serves as the icon source.
 */
#include "foundation/shell/ShellIcons.h"

#include <gtest/gtest.h>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/ImageLists.h"
#include "platform/modules/Modules.h"

namespace {

TEST(ShellIcons, ComeInTwoSizes) {
  char16_t self[MAX_PATH];
  GetModuleFileNameW(nullptr, self, MAX_PATH);
  struct {
    BOOL isLarge;
    int size;
  } rows[] = {{TRUE, 32}, {FALSE, 16}};
  for (auto& row : rows) {
    // This flag asks for the small list, the reverse of the one ExtractFileIcon takes.
    HIMAGELIST list = GetSystemImageList(!row.isLarge);
    int width = 0, height = 0;
    EXPECT_TRUE(ImageList_GetIconSize(list, &width, &height));
    EXPECT_EQ(width, row.size);
    EXPECT_LT(GetGenericFileIconIndex(), ImageList_GetImageCount(list));

    HICON icon = ExtractFileIcon(self, 0, row.isLarge);
    ICONINFO info = {};
    ASSERT_TRUE(GetIconInfo(icon, &info));
    BITMAP color = {};
    GetObjectW(info.hbmColor, sizeof(color), &color);
    EXPECT_EQ(color.bmWidth, row.size);
    // GetIconInfo makes new bitmaps, which the caller deletes apart from the icon.
    DeleteObject(info.hbmColor);
    DeleteObject(info.hbmMask);
    DestroyIcon(icon);
  }
  // The executable gives one icon only, so index 1 is past the end; -1 is refused too.
  EXPECT_FALSE(ExtractFileIcon(self, 1, TRUE));
  EXPECT_FALSE(ExtractFileIcon(self, -1, TRUE));
  EXPECT_FALSE(ExtractFileIcon(u"C:\\missing", 0, TRUE));
}

}  // namespace
