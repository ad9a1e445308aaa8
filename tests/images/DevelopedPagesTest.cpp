// Pictures that come with settings show their edits.
#include "images/Image.h"
#include "images/PageDecode.h"
#include "imaging/core/Pixels.h"
#include "tests/host/StandardDecoderTest.h"

namespace {

std::string Parameter(const char* type, const char* id, const char* value) {
  return std::string("<") + type + " id=\"" + id + "\">" + value + "</" + type + ">";
}

// A quarter turn, then the middle half of the width.
std::u16string MakeSettings(SIZE developed, const std::string& tones) {
  return platform::Utf16(
      "<command><name>Develop</name><parameters>" + Parameter("int", "Rotation.Active", "1") +
      Parameter("int", "Rotation.Rotate90", "1") + Parameter("int", "Crop.Active", "1") +
      Parameter("float", "Crop.Left", "0.25") + Parameter("float", "Crop.Top", "0") +
      Parameter("float", "Crop.Right", "0.75") + Parameter("float", "Crop.Bottom", "1") + tones +
      Parameter("int", "CroppedRotatedWidth", std::to_string(developed.cx).c_str()) +
      Parameter("int", "CroppedRotatedHeight", std::to_string(developed.cy).c_str()) +
      "</parameters></command>");
}

template <class Pixel>
double GreenOf(const CDIB& image, int x, int y) {
  return PixelRow<Pixel>(image, image.GetHeight() - 1 - y)[x].green;
}

class DevelopedPages : public StandardDecoderTest {};

TEST_F(DevelopedPages, AreCroppedTurnedAndToned) {
  for (const char* name : {"colours.jpg", "pages.tif", "deep.png"}) {
    for (bool isDeep : {false, true}) {
      SCOPED_TRACE(std::string(name) + (isDeep ? ", deep" : ""));
      const std::string bytes = ReadPicture(name), path = folder.path + "/" + name;
      tests::WriteText(path, bytes);
      IImage plain(platform::Utf16(path).c_str()), image(platform::Utf16(path).c_str());
      ASSERT_TRUE(plain.Decode({.deep = isDeep}));
      const CDIBHandle before = plain.GetPageBestImage(0);
      const SIZE size = before->GetSize();
      const int left = static_cast<int>(0.25 * size.cy + 0.5);
      const SIZE developed = {static_cast<LONG>(0.5 * size.cy + 0.5), size.cx};

      for (bool isDarker : {false, true}) {
        const std::u16string settings =
            MakeSettings(developed, isDarker ? Parameter("int", "Exposure.Active", "1") +
                                                   Parameter("float", "Exposure.Exposure", "-1")
                                             : "");
        image.Reset(true);
        image.SetDevelopSettings(settings.c_str(), static_cast<int>(settings.size()));
        EXPECT_EQ((SIZE{static_cast<LONG>(image.GetPageWidth(0)), static_cast<LONG>(image.GetPageHeight(0))}),
                  developed);
        ASSERT_TRUE(image.Decode({.deep = isDeep}));
        const CDIBHandle after = image.GetPageBestImage(0);
        ASSERT_EQ(after->GetSize(), developed);
        ASSERT_EQ(after->GetPixelFormat(), before->GetPixelFormat());
        int wrong = 0;
        for (int y = 0; y < developed.cy; ++y) {
          for (int x = 0; x < developed.cx; ++x) {
            const bool is16Bit = after->GetBitCount() == 64;
            const int column = y, row = size.cy - 1 - left - x;
            const double was = is16Bit ? GreenOf<Rgba64>(*before, column, row)
                                       : GreenOf<Bgr24>(*before, column, row),
                         is = is16Bit ? GreenOf<Rgba64>(*after, x, y) : GreenOf<Bgr24>(*after, x, y);
            wrong += isDarker ? is > was || (was > 9 && is == was) : is != was;
          }
        }
        EXPECT_EQ(wrong, 0) << isDarker;

        // In steps they come whole, too, and with 8 bits.
        if (isDeep) continue;
        ASSERT_TRUE(image.DecodeStart({}));
        while (!image.IsDecodeComplete()) ASSERT_TRUE(image.DecodeStep(3));
        const CDIBHandle stepped = image.GetPageDisplayImage(0);
        ASSERT_EQ(stepped->GetSize(), developed);
        for (int y = 0; y < developed.cy; ++y)
          EXPECT_TRUE(std::equal(after->GetRow(y), after->GetRow(y) + 3 * developed.cx, stepped->GetRow(y)));
      }
    }
  }
}

}  // namespace
