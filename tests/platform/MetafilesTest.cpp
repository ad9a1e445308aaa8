/*
 * Records two fills in a metafile, plays them into areas of different sizes and compares the
 * pixels. The header has to report the recorded bounds, and a deleted metafile has to be refused
 * by each call that gets it.
 */
#include "platform/gdi/Metafiles.h"

#include "platform/gdi/Shapes.h"
#include "tests/Canvas.h"

using tests::Picture;
using tests::Rows;

namespace {

TEST(Metafiles, RepeatTheirShapesAtAnySize) {
  HDC recording = CreateEnhMetaFileW(nullptr, nullptr, nullptr, nullptr);
  // The sheet is 4 by 2 pixels, and the black part covers the middle two of its lower row.
  RECT sheet = {10, 10, 14, 12}, part = {11, 11, 13, 12};
  FillRect(recording, &sheet, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
  FillRect(recording, &part, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
  HENHMETAFILE metafile = CloseEnhMetaFile(recording);
  ASSERT_TRUE(metafile);
  EXPECT_FALSE(CloseEnhMetaFile(recording));
  ENHMETAHEADER header;
  EXPECT_EQ(GetEnhMetaFileHeader(metafile, sizeof(header), &header), sizeof(header));
  EXPECT_EQ(header.rclBounds, sheet);

  struct {
    RECT area;
    Rows picture;
  } rows[] = {{{1, 0, 5, 2}, {".oooo....", ".o..o....", ".........", "........."}},
              {{0, 0, 8, 4}, {"oooooooo.", "oooooooo.", "oo....oo.", "oo....oo."}},
              {{0, 0, 2, 1}, {".o.......", ".........", ".........", "........."}}};
  // The bounds are stretched onto the area. At double size the black part takes columns 2 to 5 of
  // the lower two rows, and at half size just column 0 stays dark.
  for (auto& r : rows) {
    Picture picture(9, 4);
    EXPECT_TRUE(PlayEnhMetaFile(picture, metafile, &r.area));
    EXPECT_EQ(picture.Rows(), r.picture);
  }
  EXPECT_TRUE(DeleteEnhMetaFile(metafile));
  EXPECT_FALSE(DeleteEnhMetaFile(metafile));
  EXPECT_EQ(GetEnhMetaFileHeader(metafile, sizeof(header), &header), 0u);
  EXPECT_FALSE(PlayEnhMetaFile(Picture(1, 1), metafile, &sheet));
}

}  // namespace
