/*
 * Drives the folder dialog on a desktop in memory with keys, typing and clicks, and compares the
 * returned path with folders made on disk. The dialog call comes back only once it is closed, so
 * the input has to be queued beforehand: Browse hands each step to the desktop, which runs it when
 * idle. The variable DPI changes the resolution, and PICTURES names a folder that gets a picture
 * before each step of Browse.
 */
#include "foundation/windows/BrowseForFolder.h"

#include <gtest/gtest.h>

#include "foundation/shell/IdLists.h"
#include "platform/Setup.h"
#include "platform/controls/ListBox.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/BrowseForFolder.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "tests/TempFolder.h"

namespace {

class BrowseForFolderTest : public testing::Test {
 protected:
  BrowseForFolderTest() {
    for (const char* name : {"照片/2023/春天", "照片/2023/夏天", "照片/2024", "音乐", ".hidden"})
      std::filesystem::create_directories(m_folder.path + "/" + name);
    if (const char* dpi = std::getenv("DPI")) platform::SetScreenDpi(std::atoi(dpi));
  }

  // Each step runs once the windows have come to rest.
  std::string Browse(const std::u16string& start, std::vector<std::function<void()>> steps) {
    for (auto& step : steps)
      m_desktop.WhenIdle([this, step] {
        TakePicture();
        step();
      });
    char16_t path[MAX_PATH];
    // The buffer carries the start in and the choice out. The start must be shorter than MAX_PATH
    // to leave room for the zero.
    path[start.copy(path, MAX_PATH)] = 0;
    BOOL isChosen = BrowseForFolder(nullptr, path, u"选择存放插件的文件夹：", TRUE);
    return (isChosen ? "" : "cancelled ") + platform::Utf8(path);
  }
  void TakePicture() const {
    // Static, so that the numbers run on from one test to the next and no picture overwrites
    // another of the same run.
    static int s_number = 0;
    if (const char* folder = std::getenv("PICTURES"))
      m_desktop.SavePicture(GetActiveWindow(),
                            std::string(folder) + "/folder" + std::to_string(++s_number) + ".png");
  }
  std::function<void()> Keys(std::vector<int> keys) {
    // The keys are captured by value because the step runs after Keys has returned.
    return [=, this] {
      for (int key : keys) m_desktop.PressKey(key);
    };
  }

  platform::MemoryDesktop m_desktop;
  tests::TempFolder m_folder;
};

TEST_F(BrowseForFolderTest, WalksThroughTheFolders) {
  const std::u16string root = m_folder.Drive();
  const struct {
    const char* name;
    std::u16string start;
    std::vector<int> keys;
    std::string chosen;
  } rows[] = {
      {"the start", root + u"\\照片", {VK_RETURN}, "\\照片"},
      {"the nearest that exists", root + u"\\照片\\none\\at all\\", {VK_RETURN}, "\\照片"},
      {"one inside", root + u"\\照片", {VK_DOWN, VK_DOWN, VK_RETURN}, "\\照片\\2024"},
      {"further inside", root, {VK_RIGHT, VK_RIGHT, VK_RIGHT, VK_RIGHT, VK_RETURN}, "\\照片\\2023"},
      {"back", root + u"\\照片\\2023", {VK_LEFT, VK_LEFT, VK_RETURN}, ""},
  };
  // The start folder comes up open, so from the root the four rights go to 照片, open it, go to 2023
  // and open that.
  for (auto& row : rows)
    EXPECT_EQ(Browse(row.start, {Keys(row.keys)}), platform::Utf8(root) + row.chosen) << row.name;

  EXPECT_EQ(Browse(u"C:\\", {Keys({VK_RETURN})}), "C:\\");
  EXPECT_EQ(Browse(u"C:\\none", {Keys({VK_RETURN})}), "C:\\");
  // Cancelling leaves the path as it was passed in, even where Return would have settled for the
  // nearest existing folder.
  EXPECT_EQ(Browse(u"C:\\none", {Keys({VK_ESCAPE})}), "cancelled C:\\none");
}

TEST_F(BrowseForFolderTest, MakesNewFolders) {
  const std::u16string root = m_folder.Drive();
  auto press = [this](const char16_t* caption) {
    return [=, this] {
      // Looked up when the step runs, since the dialog doesn't exist yet when the steps are
      // listed.
      HWND dialog = GetActiveWindow();
      for (HWND child = GetWindow(dialog, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        char16_t text[20];
        GetWindowTextW(child, text, 20);
        if (text == std::u16string(caption)) m_desktop.Click(child);
      }
    };
  };
  auto type = [this](const char16_t* text) { return [=, this] { m_desktop.Type(text); }; };
  // Each refused name costs an extra Return to close the box, and the next name typed takes the
  // place of the refused one.
  EXPECT_EQ(Browse(root + u"\\照片", {press(u"新建文件夹"), type(u"2024"), Keys({VK_RETURN}),
                                      // It is there already, and the box says so.
                                      Keys({VK_RETURN}), type(u"a/b"), Keys({VK_RETURN}), Keys({VK_RETURN}),
                                      type(u"2025"), Keys({VK_RETURN}), press(u"确定")}),
            platform::Utf8(root) + "\\照片\\2025");
  EXPECT_TRUE(std::filesystem::is_directory(m_folder.path + "/照片/2025"));
}

TEST_F(BrowseForFolderTest, OpensWhatIsClickedTwice) {
  ITEMIDLIST* chosen = nullptr;
  ITEMIDLIST* start = PathToIDList((m_folder.Drive() + u"\\照片").c_str(), nullptr);
  m_desktop.WhenIdle([this] {
    HWND list = GetFocus();
    RECT row;
    SendMessageW(list, LB_GETITEMRECT, static_cast<WPARAM>(SendMessageW(list, LB_GETCURSEL, 0, 0)) + 1,
                 reinterpret_cast<LPARAM>(&row));
    // Two clicks on the row below the selected one open 2023, and one step down then reaches 夏天.
    for (int i = 0; i < 2; ++i) m_desktop.Click(list, {row.left + 50, row.top + 5});
  });
  m_desktop.WhenIdle(Keys({VK_DOWN, VK_RETURN}));
  EXPECT_TRUE(BrowseForFolderIDList(nullptr, nullptr, start, &chosen, FALSE));
  char16_t path[MAX_PATH];
  EXPECT_TRUE(SHGetPathFromIDListW(chosen, path));
  EXPECT_EQ(platform::Utf8(path), platform::Utf8(m_folder.Drive()) + "\\照片\\2023\\夏天");
  FreeIDList(chosen);
  FreeIDList(start);
  EXPECT_FALSE(BrowseForFolderIDList(nullptr, nullptr, nullptr, nullptr, FALSE));
}

}  // namespace
