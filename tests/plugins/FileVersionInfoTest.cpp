#include "plugins/FileVersionInfo.h"

#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInTexts.h"

namespace {

TEST(FileVersionInfo, ReadsTheBlockOfAModule) {
  CFileVersionInfo info{HMODULE{nullptr}};
  DWORD version[4] = {};
  ASSERT_EQ(info.GetProductVersion(version), 0);
  EXPECT_EQ(std::vector(version, version + 4), (std::vector<DWORD>{1, 2, 3, 4}));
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

TEST(FileVersionInfo, StandsWhereAControlLeavesAPlaceForIt) {
  platform::MemoryDesktop desktop;
  HMODULE own = GetModuleHandleW(nullptr), none = reinterpret_cast<HMODULE>(1);
  auto full = [](HMODULE module) { return [=](HWND dialog) { SetDlgItemVersionText(module, dialog, 7); }; };
  auto brief = [&](const char16_t* extra) {
    return [=](HWND dialog) { SetDlgItemShortVersionText(own, dialog, 7, extra); };
  };
  struct {
    const char16_t* format;
    std::function<void(HWND)> set;
    const char* text;
  } rows[] = {{u"版本 %s", full(own), "版本 1.2.3.0004"},
              {u"%s, 100%% %n", full(none), "0.0.0.0000, 100% %n"},
              {u"Static", full(own), "Static"},
              {u"版本 %s", brief(u"beta"), "版本 1.2 (beta 4)"},
              {u"版本 %s", brief(nullptr), "版本 1.2 ( 4)"}};
  for (auto& r : rows) {
    HWND dialog =
        CreateWindowExW(0, u"Static", u"", WS_POPUP, 0, 0, 200, 50, nullptr, nullptr, nullptr, nullptr);
    CreateWindowExW(0, u"Static", r.format, WS_CHILD, 0, 0, 200, 50, dialog, reinterpret_cast<HMENU>(7),
                    nullptr, nullptr);
    r.set(dialog);
    char16_t text[80];
    GetDlgItemTextW(dialog, 7, text, 80);
    EXPECT_EQ(platform::Utf8(text), r.text);
    DestroyWindow(dialog);
  }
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
