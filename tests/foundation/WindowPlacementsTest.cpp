/*
 * Saves the placement of windows and the widths of list columns, restores them to fresh windows or
 * lists, and checks the outcome. The fixture points the registry at a database in a temporary
 * folder, where the ini file lies too, so that a test sees only what it stored itself. Windows to
 * restore start at a place that no stored record holds, which shows whether they were moved.
 */
#include "foundation/windows/WindowPlacements.h"

#include "foundation/registry/RegistryKey.h"
#include "foundation/windows/ListColumnWidths.h"
#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/controls/ListView.h"
#include "platform/registry/Profile.h"
#include "tests/TempFolder.h"
#include "tests/TestWindows.h"

namespace {

constexpr char16_t kKey[] = u"Some\\Window";
// The edge is the stored size of 300 by 200 pushed back onto the screen: 1920 - 300 = 1620.
const RECT kBefore = {5, 5, 15, 15}, kStored = {100, 100, 400, 300}, kScreen = {0, 0, 1920, 1080},
           kHiddenMaximized = {1, 1, 1921, 1081}, kEdge = {1620, 100, 1920, 300};

class WindowPlacements : public tests::TestWindows {
 protected:
  WindowPlacements() { platform::SetRegistryFile(m_folder.path + "/registry.db"); }
  ~WindowPlacements() override { platform::SetRegistryFile(""); }

  // A window that was shown in these ways, one after the other.
  static HWND MakeShown(std::initializer_list<int> ways) {
    HWND window = Make(nullptr, kStored, {}, 0);
    for (int how : ways) ShowWindow(window, how);
    return window;
  }

  // Puts place and state into one string, so that a row needs a single comparison. A minimised
  // window is still told by a place, as in "stored, minimised".
  static std::string Tell(HWND window) {
    RECT place;
    GetWindowRect(window, &place);
    const char* where = place == kBefore            ? "before"
                        : place == kStored          ? "stored"
                        : place == kScreen          ? "screen"
                        : place == kHiddenMaximized ? "screen + 1"
                        : place == kEdge            ? "edge"
                                                    : "elsewhere";
    return std::string(where) + (IsWindowVisible(window) ? "" : ", hidden") +
           (IsIconic(window) ? ", minimised" : "");
  }

  // Must stay before m_file, whose initialiser asks the folder for its drive.
  tests::TempFolder m_folder;
  std::u16string m_file = m_folder.Drive() + u"\\some.ini";
};

TEST_F(WindowPlacements, ComeBackFromTheRegistry) {
  // The answers tell the recorded state, not the one that the window ends in: a maximised record
  // restored with SW_HIDE still answers SW_SHOWMAXIMIZED. The two functions differ for a minimised
  // record. The plain one answers SW_SHOWMINIMIZED and shows the normal place, while the Ex one
  // goes back to the state before minimising, normal or maximised.
  struct {
    std::initializer_list<int> ways;
    int how;
    int answer;
    const char* plain;
    int answerEx;
    const char* ex;
  } rows[] = {
      {{SW_SHOW}, SW_SHOWDEFAULT, SW_SHOWNORMAL, "stored", SW_SHOWNORMAL, "stored"},
      {{SW_SHOW}, SW_HIDE, SW_SHOWNORMAL, "stored, hidden", SW_SHOWNORMAL, "stored, hidden"},
      {{SW_SHOWMAXIMIZED}, SW_SHOW, SW_SHOWMAXIMIZED, "screen", SW_SHOWMAXIMIZED, "stored"},
      {{SW_SHOWMAXIMIZED},
       SW_HIDE,
       SW_SHOWMAXIMIZED,
       "stored, hidden",
       SW_SHOWMAXIMIZED,
       "screen + 1, hidden"},
      {{SW_MINIMIZE}, SW_SHOWDEFAULT, SW_SHOWMINIMIZED, "stored", SW_SHOWNORMAL, "stored"},
      {{SW_SHOWMAXIMIZED, SW_MINIMIZE},
       SW_SHOWDEFAULT,
       SW_SHOWMINIMIZED,
       "stored",
       SW_SHOWMAXIMIZED,
       "screen"},
  };
  for (auto& row : rows) {
    int number = static_cast<int>(&row - rows);
    EXPECT_EQ(SaveWindowPlacementToRegistry(kKey, u"v", MakeShown(row.ways)), 0);
    HWND window = Make(nullptr, kBefore, {}, 0);
    EXPECT_EQ(RestoreWindowPlacementFromRegistry(kKey, u"v", window, row.how), row.answer) << number;
    EXPECT_EQ(Tell(window), row.plain) << number;
    window = Make(nullptr, kBefore, {}, 0);
    EXPECT_EQ(RestoreWindowPlacementFromRegistryEx(kKey, u"v", window, row.how), row.answerEx) << number;
    EXPECT_EQ(Tell(window), row.ex) << number;
    // The place before it was maximised isn't lost.
    ShowWindow(window, SW_SHOWNORMAL);
    EXPECT_EQ(Tell(window), "stored") << number;
  }
  EXPECT_NE(SaveWindowPlacementToRegistry(kKey, u"v", nullptr), 0);
}

TEST_F(WindowPlacements, StayWithoutAWholeRecord) {
  // A WINDOWPLACEMENT has 44 bytes, so these are no record, one byte too few and one too many. The
  // first byte holds the right length, which leaves the size of the value as the only fault. The
  // place is kept and the answer is the state passed in.
  for (DWORD size : {0, 43, 45}) {
    BYTE bytes[45] = {44};
    CRegistryKey(HKEY_CURRENT_USER, kKey).SetBinary(u"v", bytes, size);
    for (auto restore : {RestoreWindowPlacementFromRegistry, RestoreWindowPlacementFromRegistryEx}) {
      HWND window = Make(nullptr, kBefore, {}, 0);
      EXPECT_EQ(restore(kKey, u"v", window, SW_SHOW), SW_SHOW);
      EXPECT_EQ(Tell(window), "before");
    }
  }
}

TEST_F(WindowPlacements, ComeBackFromAnIniFile) {
  // The numbers follow WINDOWPLACEMENT: flags, state, minimised point, maximised point, normal
  // rectangle. With SW_SHOWDEFAULT the stored state counts, so 3 fills the screen; with SW_SHOW
  // the same line gives only the place. Flag 2 marks a minimised window that was maximised before.
  // A left side of 5000 is pulled back until the window ends at 1920.
  struct {
    const char16_t* line;
    int how;
    const char* window;
  } rows[] = {{u"0 3 -1 -1 -1 -1 100 100 400 300", SW_SHOWDEFAULT, "screen"},
              {u"0 3 -1 -1 -1 -1 100 100 400 300", SW_SHOW, "stored"},
              {u"0 2 9 9 -1 -1 100 100 400 300", SW_SHOWDEFAULT, "stored, minimised"},
              {u"2 2 9 9 -1 -1 100 100 400 300", SW_SHOWDEFAULT, "screen, minimised"},
              {u"0 1 -1 -1 -1 -1 5000 100 5300 300", SW_SHOW, "edge"},
              {u"0 3", SW_SHOWDEFAULT, "screen"},
              {u"", SW_SHOW, "before"}};
  for (auto& row : rows) {
    WritePrivateProfileStringW(u"Window", u"k", row.line, m_file.c_str());
    HWND window = Make(nullptr, kBefore, {}, 0);
    // Unlike the registry functions, this one answers with the state passed in, even when the line
    // holds another.
    EXPECT_EQ(RestoreWindowPlacementFromIni(m_file.c_str(), u"k", window, row.how), row.how);
    EXPECT_EQ(Tell(window), row.window) << &row - rows;
  }

  // Maximised and then minimised gives both twos: the flag to come back maximised, and
  // SW_SHOWMINIMIZED.
  EXPECT_TRUE(SaveWindowPlacementToIni(m_file.c_str(), u"k", MakeShown({SW_SHOWMAXIMIZED, SW_MINIMIZE})));
  char16_t line[100];
  GetPrivateProfileStringW(u"Window", u"k", u"", line, 100, m_file.c_str());
  EXPECT_EQ(std::u16string(line) == u"2 2 -1 -1 -1 -1 100 100 400 300", true);
}

TEST_F(WindowPlacements, ColumnsKeepTheirWidths) {
  std::vector<LRESULT> widths;
  // Stands in for a list view by answering two messages out of widths. A column past the end makes
  // at() throw, so asking for too many columns can't go unnoticed.
  HWND list = Make(nullptr, {0, 0, 9, 9}, [&](HWND, UINT message, WPARAM column, LPARAM width) -> LRESULT {
    if (message == LVM_SETCOLUMNWIDTH) widths.at(column) = width;
    return message == LVM_GETCOLUMNWIDTH ? widths.at(column) : 0;
  });
  // With 3 widths saved and 5 columns to load, the last two stay 0 and the answer is 1. With 5
  // saved and 3 to load, nothing is set at all and the answer is 0.
  struct {
    int saved, loaded, answer;
    std::vector<LRESULT> widths;
  } rows[] = {{3, 5, 1, {100, 101, 102, 0, 0}}, {5, 3, 0, {0, 0, 0}}, {2, 2, 1, {100, 101}}, {2, 0, 0, {}}};
  for (auto& row : rows) {
    widths = {100, 101, 102, 103, 104};
    EXPECT_EQ(SaveListColumnWidths(u"List", u"v", list, row.saved), 1);
    widths.assign(static_cast<size_t>(row.loaded), 0);
    EXPECT_EQ(LoadListColumnWidths(u"List", u"v", list, row.loaded), row.answer);
    EXPECT_EQ(widths, row.widths);
  }
  EXPECT_EQ(LoadListColumnWidths(u"List", u"none", list, 2), 0);
  CRegistryKey key;
  // The callers passed only "List", so the functions put the rest of this path before it
  // themselves.
  EXPECT_EQ(key.OpenReadKey(HKEY_CURRENT_USER, u"Software\\QEL Systems\\List"), 0);
}

}  // namespace
