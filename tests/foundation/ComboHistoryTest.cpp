/*
 * Saves the entries of combo boxes to a registry in a temporary folder and loads them into other
 * boxes. Make turns a letter into an entry of three equal letters and Show returns the first
 * letter of each entry, so a short word stands for a whole list. Loading appends to what the box
 * holds already.
 */
#include "foundation/windows/ComboHistory.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/registry/RegistryKey.h"
#include "platform/Setup.h"
#include "platform/controls/ComboBox.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "tests/TempFolder.h"

namespace {

class ComboHistory : public testing::Test {
 protected:
  ComboHistory() { platform::SetRegistryFile(m_folder.path + "/registry.db"); }
  ~ComboHistory() override {
    // Windows and registry are let go here because the desktop and the folder are destroyed only
    // after this body.
    for (HWND window : m_desktop.GetWindows()) DestroyWindow(window);
    platform::SetRegistryFile("");
  }

  static HWND Make(std::u16string_view letters) {
    HWND combo = CreateWindowExW(0, u"ComboBox", u"", WS_POPUP | WS_VISIBLE | CBS_DROPDOWN, 0, 0, 100, 20,
                                 nullptr, nullptr, nullptr, nullptr);
    for (char16_t letter : letters) Add(combo, letter == u'_' ? u"" : std::u16string(3, letter));
    return combo;
  }
  static void Add(HWND combo, const std::u16string& text) {
    SendMessageW(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
  }

  // Of each entry the first letter.
  static std::string Show(HWND combo) {
    std::string shown;
    for (WPARAM i = 0; i < static_cast<WPARAM>(SendMessageW(combo, CB_GETCOUNT, 0, 0)); ++i) {
      // CB_GETLBTEXT takes no size, so the buffer has to hold the longest entry, 300 letters and a
      // zero.
      char16_t text[400];
      SendMessageW(combo, CB_GETLBTEXT, i, reinterpret_cast<LPARAM>(text));
      shown += platform::Utf8(std::u16string(text, 1));
    }
    return shown;
  }

  platform::MemoryDesktop m_desktop;
  tests::TempFolder m_folder;
};

TEST_F(ComboHistory, KeepsWhatTheLimitsAllow) {
  struct {
    const char* name;
    const char16_t* entries;
    int maxItems, maxBytes;
    const char* kept;
  } rows[] = {{"all", u"abcd", 0, 0, "abcd"},      {"two", u"abcd", 2, 0, "ab"},
              {"just room", u"abcd", 0, 18, "ab"}, {"one byte short", u"abcd", 0, 17, "a"},
              {"no room", u"abcd", 0, 1, ""},      {"none", u"", 5, 100, ""},
              {"an empty one", u"a_b", 0, 0, "ab"}};
  // An entry of three letters and its zero takes 8 bytes, and the list ends with another zero of
  // 2: 8 + 8 + 2 = 18 bytes hold two entries, 17 only one. A limit of 0 means no limit, and empty
  // entries are skipped.
  for (auto& row : rows) {
    EXPECT_TRUE(
        SaveComboHistoryToRegistry(Make(row.entries), FALSE, row.maxItems, row.maxBytes, u"Some\\Box", u"v"));
    HWND loaded = Make(u"x");
    EXPECT_TRUE(LoadComboHistoryFromRegistry(loaded, u"Some\\Box", u"v"));
    EXPECT_EQ(Show(loaded), std::string("x") + row.kept) << row.name;
  }
  EXPECT_FALSE(LoadComboHistoryFromRegistry(Make(u""), u"Some\\Box", u"other"));
  EXPECT_FALSE(LoadComboHistoryFromRegistry(Make(u""), u"None", u"v"));
}

TEST_F(ComboHistory, TheCurrentTextComesFirst) {
  CRegistryKey key(HKEY_CURRENT_USER, u"Box");
  HWND combo = Make(u"abc");
  Add(combo, std::u16string(300, u'd'));
  auto save = [&] {
    EXPECT_EQ(key.SaveComboHistory(combo, TRUE, 4, 0, u"v"), 0);
    HWND loaded = Make(u"");
    EXPECT_EQ(key.LoadComboHistory(loaded, u"v"), 0);
    EXPECT_EQ(SendMessageW(combo, CB_GETCURSEL, 0, 0), 0);
    return Show(loaded);
  };
  SendMessageW(combo, CB_SETCURSEL, 3, 0);
  EXPECT_EQ(save(), "dabc");
  SetFocus(combo);
  m_desktop.Type(u"typed");
  m_desktop.RunUntilIdle();
  // The save before has moved d to the front of the box itself, so the typed text comes before d,
  // a and b, and c falls to the limit of 4.
  EXPECT_EQ(save(), "tdab");
}

TEST_F(ComboHistory, ReadsListsWithoutAnEnd) {
  CRegistryKey key(HKEY_CURRENT_USER, u"Box");
  for (DWORD size : {0, 1, 6, 7, 8}) {
    HWND combo = Make(u"");
    key.SetBinary(u"v", u"a\0b\0", size);
    // One byte is no whole character. With 6 bytes the last text has no zero, with 7 half of one,
    // and with 8 the zero that ends the list is missing.
    EXPECT_EQ(key.LoadComboHistory(combo, u"v"), 0);
    EXPECT_EQ(Show(combo), size < 2 ? "" : "ab") << size;
  }
}

}  // namespace
