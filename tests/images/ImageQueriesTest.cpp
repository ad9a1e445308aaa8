// What opened images tell of themselves.
#include "images/Image.h"
#include "images/ImageTexts.h"
#include "platform/gdi/DeviceContexts.h"
#include "tests/host/StandardDecoderTest.h"

using platform::Utf8;

namespace {

using ImageQueries = StandardDecoderTest;

// The pixels as they are seen, one letter for each index.
std::string Show(const IImage::Page& page) {
  std::string text;
  const CDIBHandle& image = page.displayImage;
  for (int y = 0; y < image->GetHeight(); ++y) {
    const BYTE* row = image->GetRow(page.isTopDown ? y : image->GetHeight() - 1 - y);
    for (int x = 0; x < image->GetWidth(); ++x) text += static_cast<char>('a' + row[x]);
    text += '/';
  }
  return text;
}

TEST_F(ImageQueries, TurnPagesAsTheyAreSeen) {
  struct {
    int angle, rotation;
    const char* picture;
  } rows[] = {{90, 90, "da/eb/fc/"}, {180, 180, "fed/cba/"}, {-90, 270, "cf/be/ad/"}, {45, 0, "abc/def/"}};
  for (bool topDown : {false, true}) {
    for (auto& r : rows) {
      SCOPED_TRACE(r.angle + topDown);
      CDIBHandle given = NewDIB({.width = 3, .height = 2, .bits = 8});
      for (int i = 0; i < 6; ++i) given->GetRow(topDown ? i / 3 : 1 - i / 3)[i % 3] = static_cast<BYTE>(i);
      IImage image;
      ASSERT_TRUE(image.AttachImage(given));
      IImage::Page& page = *image.GetPage(0);
      page.isTopDown = topDown;
      EXPECT_EQ(image.RotatePage(r.angle), r.rotation != 0);
      EXPECT_EQ(image.GetPageRotation(), r.rotation);
      EXPECT_EQ(Show(page), r.picture);
      EXPECT_EQ(page.decodedWidth, DWORD(page.displayImage->GetWidth()));
      EXPECT_TRUE(image.IsPageDecodedAtFullSize(0));
      EXPECT_EQ(image.GetPageScaleX(0), 1);
      image.RotatePage(r.angle);
      EXPECT_EQ(image.GetPageRotation(), 2 * r.rotation % 360);
      image.FreePageImages();
      EXPECT_EQ(page.rotation, 0);
    }
  }
}

TEST_F(ImageQueries, TellTheScaleOfWhatWasDecoded) {
  IImage image;
  EXPECT_EQ(image.GetPageScale(0), 1);
  constexpr SIZE kFull{4000, 3000};
  ASSERT_TRUE(image.AttachImage(NewDIB({.width = 1000, .height = 750, .bits = 24}), &kFull));
  EXPECT_EQ(image.GetPageScaleX(0), 0.25);
  EXPECT_FALSE(image.IsPageDecodedAtFullSize(-1));
  ASSERT_TRUE(image.RotatePage(90));
  EXPECT_EQ(image.GetPageDecodedWidth(0), 750u);
  EXPECT_EQ(image.GetPageScaleX(0), 0.25);
  EXPECT_EQ(image.GetPageScaleY(0), 0.25);
}

TEST_F(ImageQueries, GiveTheirPaletteAwayOnce) {
  IImage image;
  ASSERT_TRUE(image.AttachImage(NewDIB({.width = 3, .height = 2, .bits = 8})));
  HPALETTE palette = image.TakePagePalette(-1);
  EXPECT_TRUE(palette);
  EXPECT_FALSE(image.TakePagePalette(-1));
  EXPECT_EQ(image.GetPagePalette(-1), palette) << "the page still shows it";
  image.FreePageImages();
  EXPECT_TRUE(DeleteObject(palette));
}

TEST_F(ImageQueries, MakeWhatIsDrawnOfDeepPages) {
  for (bool grey : {false, true}) {
    IImage image;
    ASSERT_TRUE(image.AttachImage(NewDIB({.width = 3, .height = 2, .bits = grey ? 16 : 64, .grey16 = grey})));
    image.GetPage(0)->displayImage.Release();
    EXPECT_EQ(image.GetPageBestImage(0), image.GetPageDeepImage(0));
    EXPECT_TRUE(image.MakePageDisplayImage(0));
    EXPECT_EQ(image.GetPageDisplayImage(0)->GetBitCount(), 24);
  }
}

TEST_F(ImageQueries, DescribeFiles) {
  IImage image(Copy("colours.jpg").c_str());
  EXPECT_EQ(Utf8(image.GetFormatName()), "Unknown");
  EXPECT_GT(image.GetPageWidth(0), 0u);
  EXPECT_EQ(Utf8(image.GetFormatName()), "JPG");
  EXPECT_EQ(image.GetPageBitsPerPixel(0), 24u);
  EXPECT_EQ(image.GetPageWidth(7), 0u);
  EXPECT_FALSE(image.IsRawImage());
  EXPECT_FALSE(image.CanStoreDevelopSettings());
  EXPECT_FALSE(image.IsPageReady(0));
  EXPECT_FALSE(image.GetColorProfile(u"C:\\p.icc"));
  EXPECT_EQ(image.GetLastResult(), IImage::kNoProfile);
  EXPECT_FALSE(image.HasColorProfile());
  image.SetColorProfilePath(Copy("pages.tif").c_str());
  EXPECT_TRUE(image.HasColorProfile());
  image.SetColorProfilePath((folder.Drive() + u"\\gone.icc").c_str());
  EXPECT_FALSE(image.GetColorProfilePath());
  IImage missing((folder.Drive() + u"\\gone.jpg").c_str());
  missing.EnsureInfo();
  EXPECT_EQ(Utf8(missing.GetErrorText()), "未知错误。");
}

TEST_F(ImageQueries, NameTheirColours) {
  struct {
    DWORD bits, samples, flags;
    const char* text;
  } rows[] = {
      {8, 3, 0, "真彩色"}, {8, 3, IImage::kGrey, "灰度（24 位）"}, {16, 1, 0, "高彩色"},
      {8, 1, 0, "256"},    {8, 1, IImage::kGrey, "256 级灰度"},    {4, 1, IImage::kGrey, "16 级灰度"},
      {16, 4, 0, "未知"},  {16, 4, IImage::kGrey, "灰度"},         {5, 3, IImage::kGrey, "灰度（16 位）"}};
  IImage image;
  HMODULE texts = GetModuleHandleW(nullptr);
  EXPECT_EQ(Utf8(image.GetColorDepthText(texts)), "未知");
  ASSERT_TRUE(image.AttachImage(NewDIB({.width = 3, .height = 2, .bits = 24})));
  for (auto& r : rows) {
    image.GetPage(0)->info = {.bits = r.bits, .samples = r.samples};
    image.GetPage(0)->flags = r.flags;
    EXPECT_EQ(Utf8(image.GetColorDepthText(texts)), r.text);
  }
}

TEST_F(ImageQueries, HaveCaptions) {
  const DWORD jpeg = FormatId("JPG\0");
  struct {
    ImageCaption caption;
    const char* text;
  } rows[] = {
      {{u"C:\\A\\Sea.JPG", jpeg, {1600, 1200}, 24, 3, true, false, true}, "sea.jpg (3@1600x1200x24b jpg)"},
      {{u"C:\\A\\Sea.JPG", jpeg, {1600, 1200}, 8, 1, false, true, false}, "c:\\a\\sea.jpg 1600x1200x256 "},
      {{u"C:\\A\\Sea.JPG", jpeg, {0, 1200}, 24, 3, true, false, true}, "sea.jpg "},
      {{nullptr, 0, {32, 32}, 9, 1, true, true, true}, "(32x32 )"},
  };
  for (auto& r : rows) EXPECT_EQ(Utf8(BuildImageCaptionText(r.caption)), r.text);
}

TEST_F(ImageQueries, AreSortedByTheirNames) {
  IImage none, other, a(u"C:\\a.jpg"), b(u"C:\\B.jpg"), c(u"C:\\A.JPG");
  struct {
    const IImage &first, &second;
    bool less, equal;
  } rows[] = {{none, other, false, false}, {none, a, true, false}, {a, none, false, false},
              {a, b, true, false},         {b, a, false, false},   {a, c, false, true}};
  for (auto& r : rows) {
    SCOPED_TRACE(&r - rows);
    EXPECT_EQ(IImageNameLess(r.first, r.second), r.less);
    EXPECT_EQ(IImageNameEquals(r.first, r.second), r.equal);
  }
}

}  // namespace
