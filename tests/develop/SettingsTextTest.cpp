/*
 * Checks how develop settings are kept as XML text: single values are found and replaced in the
 * string, and whole groups are written, read, merged and copied. Several tests chain these steps,
 * feeding the output of one call to the next and reading it back into CDevelopParams. The size of
 * the cropped and rotated picture gets special care, because it stands in the text beside the
 * settings and has to survive or be dropped when they change.
 */
#include "develop/settings/SettingsText.h"

#include <gtest/gtest.h>

#include "develop/settings/CommandXmlText.h"
#include "develop/settings/DevelopDocument.h"
#include "platform/files/AtomicFile.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf16;
using platform::Utf8;

// The number reader gives 0 for a null text, for a missing end tag and for a tag at the very
// start, so two blanks before the same element turn 0 into 5. A caller can't tell these cases from
// a stored 0.
TEST(CommandXmlText, ReadsAndChangesSingleValues) {
  const char16_t* tag = u"<int id=\"CroppedRotatedWidth\">";
  EXPECT_EQ(CCommandXmlText::GetCommandXmlIntOf(u"<int id=\"CroppedRotatedWidth\">5</int>", tag), 0);
  EXPECT_EQ(CCommandXmlText::GetCommandXmlIntOf(u"  <int id=\"CroppedRotatedWidth\">5</int>", tag), 5);
  EXPECT_EQ(CCommandXmlText::GetCommandXmlIntOf(u"  <int id=\"CroppedRotatedWidth\">5", tag), 0);
  EXPECT_EQ(CCommandXmlText::GetCommandXmlIntOf(nullptr, tag), 0);
  std::u16string value;
  EXPECT_EQ(CCommandXmlText::GetCommandXmlStringOf(u"  <string id=\"a\">text</string>", u"<string id=\"a\">",
                                                   value),
            1);
  EXPECT_EQ(value, u"text");

  CCommandXmlText text(u"<p><parameters><x/></parameters></p>");
  // The two elements go in right before the closing parameters tag, and whatever stood there
  // stays.
  EXPECT_EQ(text.SetCroppedRotatedSize(1200, 800), 1);
  EXPECT_EQ(Utf8(text.GetText()),
            "<p><parameters><x/>\t\t<int id=\"CroppedRotatedWidth\">1200</int>\n"
            "\t\t<int id=\"CroppedRotatedHeight\">800</int>\n</parameters></p>");
  EXPECT_EQ(text.SetCroppedRotatedSize(3, 4), 1);
  int width, height;
  EXPECT_EQ(text.GetCroppedRotatedSize(width, height), 1);
  // Width 3 and height 4 make 34, so the second call has taken the place of 1200 and 800.
  EXPECT_EQ(width * 10 + height, 34);
  // An element that closes itself has no closing tag to insert before, hence 0.
  EXPECT_EQ(CCommandXmlText(u"<parameters />").SetCroppedRotatedSize(1, 1), 0);
}

// Quarter turns add up and are brought into -1 to 2: 2 + 1 = 3 becomes -1, and -1 - 1 becomes 2.
// The crop turns only by what is added. For one quarter, left is 1 - 0.9 = 0.1, top is the old
// left 0.1, right is 1 - 0.2 = 0.8 and bottom is the old right 0.7. In the last row the sum would
// overflow an int; the turns still come out as 2, and the crop is left as it was.
TEST(SettingsText, TurningTakesTheCropAlong) {
  const struct {
    int target, added, turns;
    double left, top, right, bottom;
  } rows[] = {
      {2, 1, -1, 0.1, 0.1, 0.8, 0.7},
      {2, 2, 0, 0.3, 0.1, 0.9, 0.8},
      {-1, -1, 2, 0.2, 0.3, 0.9, 0.9},
      {0, 0, 0, 0.1, 0.2, 0.7, 0.9},
      {2147483647, 2147483647, 2, 0.1, 0.2, 0.7, 0.9},
  };
  for (auto& row : rows) {
    CDevelopParams added, target;
    added.Rotation.Rotate90 = row.added;
    target.Rotation.Rotate90 = row.target;
    target.Crop = {.Active = 1, .Left = 0.1, .Top = 0.2, .Right = 0.7, .Bottom = 0.9};
    EXPECT_EQ(MergeRotationSettings(added, target), 1);
    EXPECT_EQ(target.Rotation.Rotate90, row.turns) << row.target;
    EXPECT_EQ(target.Crop,
              (CropSettings{
                  .Active = 1, .Left = row.left, .Top = row.top, .Right = row.right, .Bottom = row.bottom}))
        << row.added;
  }
}

TEST(SettingsText, ChangesKeepTheSizeOfThePicture) {
  CDevelopParams params;
  std::u16string stored, output;
  WriteDevelopSettingsDefault(params, stored);
  CCommandXmlText sized(stored.c_str());
  sized.SetCroppedRotatedSize(300, 200);
  // Packs both numbers into one, so 300 by 200 reads 300200. A text without a size has to give 0
  // for both.
  auto size = [&](const std::u16string& text) {
    int width, height;
    CCommandXmlText(text.c_str()).GetCroppedRotatedSize(width, height);
    return width * 1000 + height;
  };

  SetColorProfileFileInSettingsText(sized.GetText(), output, u"ProPhoto.icm");
  EXPECT_EQ(size(output), 300200);
  CDevelopParams read;
  ReadDevelopSettingsAllGroups(output, read);
  EXPECT_EQ(read.ColorProfile.ProfileName, u"ProPhoto.icm");

  params.Rotation.Rotate90 = -1;
  // Input and output are the same string here, so the text must be read before it is overwritten.
  // The quarter turn swaps the stored 300 by 200 to 200 by 300.
  EXPECT_EQ(ApplyDevelopSettingsText(output, output, params), 1);
  EXPECT_EQ(size(output), 200300);
  // The size comes from the old text, not from the settings; with an empty old text there is none
  // to carry over.
  EXPECT_EQ(ApplyDevelopSettingsText(u"", output, params), 1);
  EXPECT_EQ(size(output), 0);

  params.Perspective.Active = 1;
  params.Crop = {.Active = 1, .Left = 0.5};
  WriteDevelopSettingsDefault(params, stored);
  sized = CCommandXmlText(stored.c_str());
  sized.SetCroppedRotatedSize(300, 200);
  // With perspective active the crop isn't kept, so the old size no longer holds. The call returns
  // 0 and leaves the size out.
  EXPECT_EQ(ApplyDevelopSettingsText(sized.GetText(), output, params), 0);
  EXPECT_EQ(size(output), 0) << "the crop was reset";
  ReadDevelopSettingsAllGroups(output, read);
  EXPECT_EQ(read.Crop.Left, 0);
}

TEST(SettingsText, AProfileAloneIsADocument) {
  std::u16string text;
  MakeColorProfileSettingsText(text, u"ProPhoto.icm");
  EXPECT_EQ(Utf8(text),
            "<?xml version=\"1.0\"?><command><name>Develop</name><parameters>"
            "<string id=\"Platform\">Windows</string><int id=\"ColorProfile.Active\">1</int>"
            "<int id=\"ColorProfile.Version\">9</int>"
            "<string id=\"ColorProfile.ProfileName\">ProPhoto.icm</string></parameters></command>");
  // Names are compared with their case, so this one isn't known.
  EXPECT_FALSE(IsKnownColorProfileName(u"prophoto.icm"));
  // -1 means that the text has no such version, as here, where only the profile was written.
  EXPECT_EQ(ReadLensDistortionVersion(text), -1);
  WriteDevelopSettingsDefault({}, text);
  EXPECT_EQ(ReadLensDistortionVersion(text), 9);
}

// The source differs from the target in more places than the mask names, and comparing the whole
// structure also catches a value copied too many.
TEST(SettingsText, MaskedCopyTakesWhatIsAskedFor) {
  CDevelopParams source, target;
  source.Exposure = {.Active = 1, .Exposure = 2, .BlackLevel = 3, .Saturation = 4};
  source.Crop.Active = source.Rotation.Active = 1;
  source.Platform = 0;
  DevelopEnableMask mask(0);
  mask[kExposureFlag] = mask[kCropFlag] = 1;
  CopyDevelopSettingsMasked(source, target, mask);
  CDevelopParams expected;
  // The exposure flag covers Active and Exposure but not the black level or saturation of the same
  // group. Rotation and Platform stay at their defaults because their flags are off.
  expected.Exposure = {.Active = 1, .Exposure = 2};
  expected.Crop.Active = 1;
  EXPECT_EQ(target, expected);
}

TEST(SettingsText, ReadsTheDefaultCurve) {
  tests::TempFolder folder;
  std::u16string path = Utf16(folder.path);
  // The file isn't there yet, and that gives an empty text.
  EXPECT_EQ(LoadRawDefaultsFile(path), u"");
  std::filesystem::create_directory(folder.path + "/RAW Defaults");
  std::u16string file = path + u"/RAW Defaults/BrightnessContrastDefaultCurve.xml";
  // The length is given because the content has zero bytes. After the two bytes of the UTF-16 mark
  // come two whole characters and half of a third, and the odd byte is dropped: 7 bytes give "<a".
  ASSERT_TRUE(platform::ReplaceFileContent(file.c_str(), {"\xFF\xFE<\0a\0?", 7}));
  EXPECT_EQ(LoadRawDefaultsFile(path), u"<a");
}

}  // namespace
