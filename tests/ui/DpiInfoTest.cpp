#include "ui/DpiInfo.h"

#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "ui/BlendColor.h"

TEST(DpiInfoTest, ScalesAsEachFamilyRounds) {
  struct Case {
    int dpi, scaled25, scaledSize25, stepped16, snapped;
  };
  for (auto [dpi, scaled25, scaledSize25, stepped16, snapped] :
       {Case{0, 25, 25, 16, 96}, Case{96, 25, 25, 16, 96}, Case{110, 28, 29, 16, 110},
        Case{120, 31, 31, 20, 120}, Case{144, 37, 38, 24, 144}, Case{168, 43, 44, 24, 144},
        Case{240, 62, 63, 32, 192}}) {
    platform::SetScreenDpi(dpi);
    CDpiInfo info;
    EXPECT_EQ(info.ScaleX(25), scaled25) << dpi;
    EXPECT_EQ(info.ScaleY(-25), -scaled25) << dpi;
    EXPECT_EQ(info.ScaleSize(SIZE{25, 1}).cx, scaledSize25) << dpi;
    EXPECT_EQ(info.ScaleYStepped(16), stepped16) << dpi;
    EXPECT_EQ(info.GetSnappedDpiY(), snapped) << dpi;
  }
  platform::SetScreenDpi(192);
  CDpiInfo info;
  EXPECT_EQ(info.SelectByDpi(10, 0, 14, 0), 14);
  platform::SetScreenDpi(120);
  EXPECT_EQ(info.SelectByDpi(10, 0, 14, 0), 14);  // asked only once
  info.Invalidate();
  EXPECT_EQ(info.SelectByDpi(10, 0, 14, 0), 10);
  platform::SetScreenDpi(96);
}

TEST(BlendColorTest, CutsEachPart) {
  EXPECT_EQ(BlendColor(0xFFFFFF, 0, 0.5), 0x7F7F7Fu);
  EXPECT_EQ(BlendColor(0x102030, 0x405060, 0.75), 0x1C2C3Cu);
}
