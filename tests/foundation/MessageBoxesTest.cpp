/*
 * Checks the title, text and answer of each message box, without a user. Every row calls one
 * function on a desktop kept in memory. While that call waits for an answer, the idle callback
 * reads the box and presses Escape, which ends the wait; the row then compares what was read and
 * returned.
 */
#include "foundation/windows/MessageBoxes.h"

#include <gtest/gtest.h>

#include "foundation/files/Folders.h"
#include "platform/Errors.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/MessageBox.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Windows.h"
#include "tests/TempFolder.h"

namespace {

TEST(MessageBoxes, SayWhatTheModuleOrTheSystemSays) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/file", "");
  const std::u16string file = folder.Drive() + u"\\file";
  // Sets the error just before the call, because the rows run later and one after another, and
  // checks that showing a box leaves it unchanged.
  auto after = [](DWORD error, auto show) {
    return [=] {
      SetLastError(error);
      int answer = show();
      EXPECT_EQ(GetLastError(), error);
      return answer;
    };
  };
  struct {
    // An error without a text, 54321, shows no box from ShowLastErrorBox, but a general sentence
    // from ShowErrorCodeBoxResource. For ERROR_INVALID_NAME the module's own sentence appears.
    // With TRUE, CreateFolderWithMessage fails silently.
    std::function<int()> show;
    std::string box;
    int answer;
  } rows[] = {
      {[] { return MessageBoxFromResource(nullptr, nullptr, 3002, 3001, MB_OKCANCEL); },
       "无法新建文件夹: 名称无效。", IDCANCEL},
      {[] { return MessageBoxResourceText(nullptr, nullptr, 3002, u"T", MB_OKCANCEL); }, "T: 名称无效。",
       IDCANCEL},
      {[] { return MessageBoxResourceCaption(nullptr, nullptr, u"t", 3001, MB_OKCANCEL); },
       "无法新建文件夹: t", IDCANCEL},
      {after(ERROR_ACCESS_DENIED, [] { return ShowLastErrorBox(nullptr, u"T"); }), "T: Access was denied.",
       TRUE},
      {after(54321, [] { return ShowLastErrorBox(nullptr, u"T"); }), "", FALSE},
      {after(ERROR_ACCESS_DENIED, [] { return ShowLastErrorBoxResource(nullptr, nullptr, 3001); }),
       "无法新建文件夹: Access was denied.", TRUE},
      {after(ERROR_INVALID_NAME, [] { return ShowLastErrorBoxResource(nullptr, nullptr, 3001); }),
       "无法新建文件夹: 名称无效。", TRUE},
      {[] { return ShowErrorCodeBox(u"T", ERROR_DISK_FULL, MB_OKCANCEL); }, "T: The disk is full.", IDCANCEL},
      {[] { return ShowErrorCodeBoxResource(nullptr, 3001, 54321, MB_OKCANCEL); },
       "无法新建文件夹: An unknown error occurred", IDCANCEL},
      {[&] { return CreateFolderWithMessage(file.c_str(), FALSE); },
       "New Folder Failed: There is a file of this name already.", FALSE},
      {[&] { return CreateFolderWithMessage(file.c_str(), TRUE); }, "", FALSE},
      {[&] { return CreateFolderWithMessageA((folder.path + "/new").c_str(), FALSE); }, "", TRUE},
      {[&] { return CreateFolderWithResourceMessage(file.c_str(), nullptr, nullptr); },
       "无法新建文件夹: There is a file of this name already.", FALSE},
  };
  platform::MemoryDesktop desktop;
  for (auto& row : rows) {
    std::string shown;
    // Has to be set before the call, which doesn't return until the box is answered.
    desktop.WhenIdle([&] {
      HWND box = GetActiveWindow();
      // Without a box the text stays empty, which is what the silent rows expect.
      if (!box) return;
      shown = platform::Utf8(platform::TextOf(box) + u": " + platform::TextOf(GetDlgItem(box, -1)));
      desktop.PressKey(VK_ESCAPE);
    });
    EXPECT_EQ(row.show(), row.answer) << row.box;
    // A call that shows no box can return before the callback has run. It must run now, while the
    // text it refers to still exists.
    desktop.RunUntilIdle();
    EXPECT_EQ(shown, row.box);
  }
}

}  // namespace
