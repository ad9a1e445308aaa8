/*
 * Draws debug pictures to a desktop in memory and reads single screen pixels to see where they
 * landed. The view gives each picture a cell of 200 by 200 and starts the next one 10 pixels
 * further right, until ResetPosition goes back to the first.
 */
#include "d2d/DebugImageView.h"

#include <thread>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/gdi/DeviceContexts.h"
#include "tests/d2d/DrawingTest.h"

namespace {

class DebugImageViewTest : public ImagingTest {
 protected:
  // All bytes are equal, so scaling or cutting can't change the colour that is looked for.
  static CDIBHandle MakeEven(int width, int height, int bits, int byte = 0x80) {
    CDIBHandle dib = NewDIB({.width = width, .height = height, .bits = bits});
    for (int y = 0; y < height; ++y) std::memset(dib->GetRow(y), byte, dib->GetStride());
    return dib;
  }
  uint32_t PixelAt(int x, int y) const { return desktop.GetPixel(nullptr, x, y); }

  // Declared before the view, so it is there first and goes last.
  platform::MemoryDesktop desktop;
  CDebugImageView view{200, 200};
};

TEST_F(DebugImageViewTest, PicturesLieSideBySide) {
  // Drawn on a thread without windows, as the imaging code does.
  std::thread([&] {
    view.DrawImage(MakeEven(100, 50, 24), u"small");
    view.DrawImage(MakeEven(400, 300, 24), u"large");
    view.DrawImage(MakeEven(10, 10, 32, 0), u"transparent");
    view.DrawImage({}, u"nothing");
    view.DrawImage(MakeEven(100, 900, 24), u"high");
  }).join();
  // Cells start at 0, 210, 420 and 630. The empty picture takes none, so the high one, 100 wide,
  // ends at 729.
  struct {
    const char* name;
    int x, y;
    uint32_t color;
  } rows[] = {
      {"small, its last pixel", 99, 49, 0x808080},
      {"right of it", 100, 49, 0},
      {"below it", 99, 50, 0},
      {"before the second", 209, 0, 0},
      {"large", 210, 0, 0x808080},
      {"large, its last", 409, 199, 0x808080},
      {"transparent", 420, 0, 0xFF0000},
      {"its last", 619, 199, 0xFF0000},
      {"high", 729, 199, 0x808080},
  };
  for (auto& row : rows) EXPECT_EQ(PixelAt(row.x, row.y), row.color) << row.name;
  EXPECT_NE(PixelAt(729, 289), 0x808080u) << "over the caption";
  EXPECT_LE(desktop.GetDrawnArea().right, 830);
  EXPECT_LE(desktop.GetDrawnArea().bottom, 290);

  view.ResetPosition();
  view.DrawImage(MakeEven(200, 200, 24), u"first again");
  EXPECT_EQ(PixelAt(199, 199), 0x808080u);
}

TEST_F(DebugImageViewTest, DrawingsStayWhenTheirContextIsGone) {
  DebugDrawImage(MakeEven(200, 200, 8));
  EXPECT_EQ(PixelAt(0, 0), 0x808080u);
  platform::UseDesktop(nullptr);
  platform::UseDesktop(&desktop);
  view.DrawImage(MakeEven(10, 10, 24), u"");
  // The first picture covered this point and the 10 by 10 one doesn't reach it, so 0 means that
  // the old drawing is gone.
  EXPECT_EQ(PixelAt(100, 100), 0u) << "another screen";
}

}  // namespace
