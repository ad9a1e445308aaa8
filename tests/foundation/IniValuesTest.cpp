/*
 * Checks that numbers, colours, fonts and whole sections survive the way into an ini file and
 * back. The fixture gives each test a temporary folder with its own file. Its Put and Get use the
 * plain profile calls, so a test can plant a text for the reader under test or see the exact text
 * that the writer left.
 */
#include "foundation/registry/IniValues.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/gdi/BitmapHeaders.h"
#include "platform/registry/Profile.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf8;

class IniValues : public testing::Test {
 protected:
  std::string Get(const char16_t* key) const {
    char16_t buffer[100];
    GetPrivateProfileStringW(u"s", key, u"", buffer, 100, m_file.c_str());
    return Utf8(buffer);
  }
  void Put(const char16_t* key, const char16_t* text) {
    WritePrivateProfileStringW(u"s", key, text, m_file.c_str());
  }

  tests::TempFolder m_folder;
  // Must stay below m_folder: members are initialised in the order of their declaration, and this
  // one asks m_folder for its drive.
  std::u16string m_file = m_folder.Drive() + u"\\some.ini";
};

TEST_F(IniValues, StoresNumbersAndColours) {
  EXPECT_TRUE(WriteIniInteger(u"s", u"number", -12, m_file.c_str()));
  EXPECT_TRUE(WriteIniColor(u"s", u"colour", RGB(1, 20, 255), m_file.c_str()));
  EXPECT_EQ(Get(u"number"), "-12");
  EXPECT_EQ(Get(u"colour"), "001 020 255");

  // Each part keeps only its low byte: 257 is 0x101 and gives 1, -1 gives 255. A part that is
  // absent counts as 0, a fourth is ignored, and an empty text yields the default.
  struct {
    const char16_t* text;
    COLORREF color;
  } rows[] = {{u"001 020 255", RGB(1, 20, 255)},
              {u"255 128", RGB(255, 128, 0)},
              {u"257  2 -1 9", RGB(1, 2, 255)},
              {u"", 0x123456}};
  for (auto& row : rows) {
    Put(u"c", row.text);
    EXPECT_EQ(ReadIniColor(u"s", u"c", 0x123456, m_file.c_str()), row.color) << Utf8(row.text);
  }
}

TEST_F(IniValues, StoresFonts) {
  // Supplies whatever the stored text leaves out. The width is not part of the text at all, so it
  // stays 6 in every row.
  LOGFONTW missing = {.lfHeight = 5, .lfWidth = 6, .lfWeight = 400, .lfFaceName = u"Other"};
  LOGFONTW font = {.lfHeight = -12, .lfWeight = 700, .lfItalic = 1, .lfFaceName = u"Noto Sans"};
  EXPECT_TRUE(WriteIniFont(u"s", u"font", font, m_file.c_str()));
  EXPECT_EQ(Get(u"font"), "-12:700:1:Noto Sans");

  auto read = [&](const char16_t* text) {
    Put(u"f", text);
    LOGFONTW read = ReadIniFont(u"s", u"f", missing, m_file.c_str());
    EXPECT_EQ(read.lfWidth, 6);
    return std::to_string(read.lfHeight) + "," + std::to_string(read.lfWeight) + "," +
           std::to_string(read.lfItalic) + "," + Utf8(read.lfFaceName);
  };
  EXPECT_EQ(read(u"-12:700:1:Noto Sans"), "-12,700,1,Noto Sans");
  EXPECT_EQ(read(u"-12:700"), "-12,700,0,Other");
  EXPECT_EQ(read(u""), "5,400,0,Other");
  // lfFaceName holds 32 characters with its terminator, so 31 of the 40 remain.
  EXPECT_EQ(read((u"1:2:0:" + std::u16string(40, u'f')).c_str()), "1,2,0," + std::string(31, 'f'));
}

TEST_F(IniValues, StoresSectionsOfAnyLength) {
  Table<char16_t> lines, read;
  // Each line has 30002 characters, so the second gets lost unless the reader has room for more
  // than 60000.
  std::u16string long1 = u"a=" + std::u16string(30000, u'x'), long2 = u"b=" + std::u16string(30000, u'y');
  lines.Add(long1.data());
  lines.Add(long2.data());
  EXPECT_TRUE(WriteIniSection(u"s", lines, m_file.c_str()));
  EXPECT_TRUE(ReadIniSection(u"s", read, m_file.c_str()));
  ASSERT_EQ(read.m_nCount, 2);
  EXPECT_EQ(read.GetAt(1) == long2, true);

  // Writing no lines empties the section. The failed read must also clear the two lines that the
  // table still holds.
  EXPECT_TRUE(WriteIniSection(u"s", Table<char16_t>(), m_file.c_str()));
  EXPECT_FALSE(ReadIniSection(u"s", read, m_file.c_str()));
  EXPECT_EQ(read.m_nCount, 0);
}

}  // namespace
