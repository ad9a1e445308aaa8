#include "plugins/FileVersionInfo.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/Setup.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInTexts.h"
#include "tests/TempFolder.h"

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

// A node of a version block. Texts count their characters, unless `isText` says that they are bytes.
std::string Node(const std::u16string& name, std::u16string_view value, bool isText,
                 const std::string& children = "") {
  auto bytes = [](const std::u16string& text) {
    return std::string(reinterpret_cast<const char*>(text.data()), 2 * text.size());
  };
  char16_t length = value.size() * (isText ? 1 : 2);
  std::string node = bytes({u'\0', length, isText}) + bytes(name + u'\0');
  node.resize((node.size() + 3) / 4 * 4);
  node += bytes(std::u16string(value));
  if (!children.empty()) node.resize((node.size() + 3) / 4 * 4);
  node += children;
  node[0] = static_cast<char>(node.size());
  node[1] = static_cast<char>(node.size() >> 8);
  return node;
}

TEST(FileVersionInfo, EndsWithItsBlock) {
  const std::string translation =
      Node(u"VarFileInfo", u"", true, Node(u"Translation", u"\x0804\x04B0", false));
  auto block = [&](bool isText) {
    std::string company = Node(u"CompanyName", {u"abc", 4}, isText);
    return Node(u"V", u"", false,
                translation + Node(u"StringFileInfo", u"", true, Node(u"080404b0", u"", true, company)));
  };
  struct {
    const char* name;
    std::string block;
    int copied;
  } rows[] = {{"characters", block(true), 8}, {"bytes", block(false), 8}, {"next to nothing", "V", 0}};
  tests::TempFolder folder;
  auto program = std::filesystem::read_symlink("/proc/self/exe");
  const std::string module = tests::ReadText(program.parent_path() / "PlugIns/IDE_QELStd.qpx");
  const size_t record =
      module.find(std::string("\xFF\xFF\x10\0\xFF\xFF\1\0", 8)) - 8;  // of the type and name
  for (auto& r : rows) {
    std::string changed = module;
    uint32_t sizes[2];  // of the data, and of what stands before it
    std::memcpy(sizes, &changed[record], sizeof sizes);
    ASSERT_GE(sizes[0], r.block.size());
    sizes[0] = static_cast<uint32_t>(r.block.size());
    std::memcpy(&changed[record], sizes, sizeof sizes);
    changed.replace(record + sizes[1], r.block.size(), r.block);
    tests::WriteText(folder.path + "/changed", changed);
    CFileVersionInfo info((folder.Drive() + u"\\changed").c_str());
    char16_t text[80] = {};
    EXPECT_EQ(info.QueryString(text, sizeof text, u"CompanyName"), r.copied) << r.name;
    EXPECT_EQ(platform::Utf8(text), r.copied ? "abc" : "") << r.name;
  }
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
