// Somebody at the main dialog, who does one step after the other.
#pragma once

#include <deque>
#include <thread>

#include "platform/window/Input.h"
#include "plugin/dialogs/FacebookMainDlg.h"
#include "plugin/signin/TokenStore.h"
#include "resources/UploaderNumbers.h"
#include "tests/plugin/PluginTest.h"

class MainDialogTest : public PluginTest {
 protected:
  using Step = std::function<void()>;

  MainDialogTest() {
    SaveToken(u"100000", u"secret");
    AddAlbum(u"春天");
    AddAlbum(u"夏天");
  }
  void AddAlbum(const std::u16string& name) {
    FacebookAlbum album;
    album.id = album.name = name;
    album.link = u"https://localhost/" + name;
    m_service.albums.push_back(album);
  }

  // Opens the dialog and runs the steps, each once everything before it has come to rest.
  void Run(std::initializer_list<Step> steps) {
    CFacebookMainDlg dialog(&m_host.items, &m_host.callbacks, &m_service, nullptr);
    m_dialog = &dialog;
    Do(steps);
    dialog.DoModal();
    EXPECT_TRUE(m_steps.empty());
  }
  void Do(std::initializer_list<Step> steps) {
    m_steps.assign(steps);
    m_desktop.WhenIdle([this] { Next(); });
  }

  Step WaitUntil(std::function<bool()> condition) {
    return [=, this] {
      if (condition()) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      m_steps.push_front(WaitUntil(condition));
    };
  }
  Step AlbumsAreThere() {
    return WaitUntil([this] { return Item(IDC_UPLOAD) && IsWindowEnabled(Item(IDC_UPLOAD)); });
  }
  Step RunIsOver() {
    return WaitUntil([this] { return IsWindowVisible(Item(IDC_SUMMARY)); });
  }
  Step Click(int id) {
    return [=, this] { m_desktop.Click(Item(id)); };
  }
  Step Press(int key) {
    return [=, this] { m_desktop.PressKey(key); };
  }

  // The page that shows, and what is on it.
  HWND Page() const {
    for (HWND child = GetWindow(*m_dialog, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
      if (IsWindowVisible(child) && GetDlgItem(child, IDC_PAGE_HELP)) return child;
    return nullptr;
  }
  HWND Item(int id) const { return GetDlgItem(Page(), id); }
  static std::string TextOf(HWND window) {
    char16_t text[200];
    GetWindowTextW(window, text, 200);
    return platform::Utf8(text);
  }

  FakeService m_service;
  FakeHost m_host;
  CFacebookMainDlg* m_dialog = nullptr;

 private:
  void Next() {
    if (m_steps.empty()) return;
    Step step = std::move(m_steps.front());
    m_steps.pop_front();
    step();
    m_desktop.WhenIdle([this] { Next(); });
  }

  std::deque<Step> m_steps;
};
