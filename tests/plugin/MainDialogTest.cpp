#include "plugin/dialogs/FacebookMainDlg.h"

#include "platform/dialog/MessageBox.h"
#include "platform/window/Input.h"
#include "plugin/signin/TokenStore.h"
#include "resources/UploaderNumbers.h"
#include "tests/plugin/PluginTest.h"

namespace {

class MainDialogTest : public PluginTest {
 protected:
  MainDialogTest() {
    SaveToken(u"100000", u"secret");
    FacebookAlbum album;
    for (const char16_t* name : {u"春天", u"夏天"}) {
      album.id = album.name = name;
      album.link = u"https://localhost/" + album.id;
      m_service.albums.push_back(album);
    }
  }

  // Opens the dialog and runs the steps, each once everything before it has come to rest.
  void Run(std::initializer_list<std::function<void()>> steps) {
    CFacebookMainDlg dialog(&m_host.items, &m_host.callbacks, &m_service, nullptr);
    m_dialog = &dialog;
    for (const auto& step : steps) m_steps.push_back(step);
    m_desktop.WhenIdle([this] { Next(); });
    dialog.DoModal();
    EXPECT_TRUE(m_steps.empty());
  }

  // Each step names what it waits for.
  void Next() {
    if (m_steps.empty()) return;
    auto step = m_steps.front();
    m_steps.pop_front();
    if (const char* folder = std::getenv("PICTURES")) {
      static int s_number = 0;
      m_desktop.SavePicture(*m_dialog, std::string(folder) + "/main" + std::to_string(++s_number) + ".png");
    }
    step();
    m_desktop.WhenIdle([this] { Next(); });
  }
  std::function<void()> WaitUntil(std::function<bool()> condition) {
    return [=, this] {
      if (condition()) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      m_steps.push_front(WaitUntil(condition));
    };
  }
  HWND Page() const {
    for (HWND child = GetWindow(*m_dialog, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
      if (IsWindowVisible(child) && GetWindow(child, GW_CHILD) && GetDlgItem(child, IDC_PAGE_HELP))
        return child;
    return nullptr;
  }
  HWND Item(int id) const { return GetDlgItem(Page(), id); }
  std::function<void()> AlbumsAreThere() {
    return WaitUntil([this] { return Item(IDC_UPLOAD) && IsWindowEnabled(Item(IDC_UPLOAD)); });
  }
  std::function<void()> RunIsOver() {
    return WaitUntil([this] { return IsWindowVisible(Item(IDC_SUMMARY)); });
  }
  std::function<void()> Click(int id) {
    return [=, this] { m_desktop.Click(Item(id)); };
  }

  FakeService m_service;
  FakeHost m_host;
  CFacebookMainDlg* m_dialog = nullptr;
  std::deque<std::function<void()>> m_steps;
};

std::string TextOf(HWND window) {
  char16_t text[200];
  GetWindowTextW(window, text, 200);
  return platform::Utf8(text);
}

TEST_F(MainDialogTest, UploadsIntoAnAlbumThatIsThere) {
  m_host.Add("a.jpg");
  m_host.Add("said.jpg");
  m_host.Add("large.png", kHostFormatPng);
  Run({AlbumsAreThere(),
       [&] {
         EXPECT_EQ(TextOf(GetDlgItem(*m_dialog, IDC_USER_NAME)), "王丽");
         SendMessageW(Item(IDC_ALBUMS), CB_SETCURSEL, 2, 0);
       },
       Click(IDC_UPLOAD), RunIsOver(),
       [&] {
         EXPECT_EQ(TextOf(Item(IDC_SUMMARY)), "所有图像上传成功。");
         EXPECT_TRUE(IsWindowVisible(Item(IDC_VIEW_ALBUM)));
         EXPECT_EQ(TextOf(Item(IDC_STOP)), "完成");
       },
       Click(IDC_STOP)});
  EXPECT_EQ(
      m_service.TakeLog(),
      "user secret\nphoto a.jpg to 夏天\nphoto said.jpg to 夏天: 夏天\nphoto converted-large.jpg to 夏天\n");
  EXPECT_EQ(m_host.CountFiles(), 3);
  EXPECT_EQ(platform::Utf8(LoadDefaultSettings().albumId), "夏天");
}

}  // namespace
