#include "plugins/FileVersionInfo.h"

#include <gtest/gtest.h>

#include "platform/Modules.h"
#include "platform/Setup.h"
#include "platform/Unicode.h"
#include "plugins/PlugInTexts.h"

namespace {

TEST(FileVersionInfo, ReadsTheBlockOfAModule) {
  CFileVersionInfo info{HMODULE{nullptr}};
  DWORD version[4] = {};
  ASSERT_EQ(info.GetProductVersion(version), 0);
  EXPECT_EQ(version[0], 1u);
  char16_t text[80] = {};
  EXPECT_GT(info.QueryString(text, sizeof text, u"ProductVersion"), 0);
  EXPECT_EQ(text[0], u'1');
  EXPECT_EQ(info.QueryString(text, sizeof text, u"Weather"), 0);
  EXPECT_EQ(info.GetProductVersion(version), 1) << "after a failed question";
}

TEST(FileVersionInfo, TellsWhyThereIsNone) {
  CFileVersionInfo info(u"C:\\etc\\passwd");
  DWORD version[4];
  EXPECT_EQ(info.GetError(), CFileVersionInfo::kNoVersion);
  EXPECT_EQ(info.GetFileVersion(version), 1);
}

TEST(FileVersionInfo, PrefersTheUsersLanguage) {
  platform::SetUserLanguage(0x0409);
  struct {
    WORD language;
    int score;
  } rows[] = {{0x0409, 6}, {0x0809, 4}, {0x0000, 2}, {0x0407, 0}};
  for (auto& r : rows) EXPECT_EQ(ScoreTranslation(r.language, 1252), r.score) << r.language;
  EXPECT_EQ(ScoreTranslation(0x0407, static_cast<WORD>(65001)), 1);
}

TEST(PlugInTexts, FillOnlyWhatIsMeantToBeFilled) {
  struct {
    const char* format;
    const char* text;
  } rows[] = {
      {"%s and %hs", "a and b"}, {"100%% of %S", "100% of a"}, {"%n %d %s%s%s", "%n %d ab%s"}, {"%", "%"}};
  for (auto& r : rows) EXPECT_EQ(platform::Utf8(FillText(platform::Utf16(r.format), {u"a", u"b"})), r.text);
}

}  // namespace
