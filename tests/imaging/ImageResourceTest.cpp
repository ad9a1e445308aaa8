/*
 * Loads pictures by number and type and compares their pixels with a formula of their place. A
 * number or type that yields no picture has to give an empty handle.
 */
#include "imaging/processing/ImageResource.h"

#include "ImagingTest.h"

namespace {

struct ImageResource : ImagingTest {};

// Red counts the columns and green the rows, from the top left.
TEST_F(ImageResource, PicturesComeWithTheirPixels) {
  struct {
    WORD id;
    int format, width;
  } rows[] = {{1, kFormat32, 5}, {2, kFormat24, 3}};
  for (auto& r : rows) {
    CDIBHandle image = LoadDIBFromResource(nullptr, r.id, u"PNG");
    ASSERT_TRUE(image) << r.id;
    EXPECT_EQ(image->GetPixelFormat(), r.format);
    ASSERT_EQ(image->GetWidth(), r.width);
    ASSERT_EQ(image->GetHeight(), 2);
    for (int y = 0; y < 2; ++y) {
      for (int x = 0; x < r.width; ++x) {
        BYTE bgra[4];
        image->GetPixelBGRA(bgra, x, y);
        // Red and green tell where a pixel belongs, so a turned or shifted picture can't pass.
        // Alpha is 50 * x, 0 to 200 over five columns, or 255 in the 24-bit picture.
        EXPECT_EQ((std::array{bgra[0], bgra[1], bgra[2], bgra[3]}),
                  (std::array<BYTE, 4>{200, static_cast<BYTE>(y), static_cast<BYTE>(x),
                                       static_cast<BYTE>(r.format == kFormat32 ? 50 * x : 255)}));
      }
    }
  }
}

TEST_F(ImageResource, WhatIsNoPictureGivesNone) {
  EXPECT_TRUE(LoadDIBFromResource(nullptr, 3, u"PNG").IsNull());
  EXPECT_TRUE(LoadDIBFromResource(nullptr, 4, u"PNG").IsNull());
  EXPECT_TRUE(LoadDIBFromResource(nullptr, 1, u"JPG").IsNull());
}

}  // namespace
