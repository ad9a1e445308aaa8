// Somebody at the main dialog, who does one step after the other.
#pragma once

#include <type_traits>

#include "host/program/MemoryUser.h"
#include "platform/window/Input.h"
#include "resources/UploaderNumbers.h"
#include "tests/uploader/PluginTest.h"
#include "uploader/dialogs/FacebookMainDlg.h"
#include "uploader/signin/TokenStore.h"

class MainDialogTest : public PluginTest {
 protected:
  // Done at once, or tried until it answers true.
  struct Step {
    template <class Act>
    requires(!std::is_same_v<Act, Step>) Step(Act step) {
      if constexpr (std::is_same_v<std::invoke_result_t<Act&>, bool>)
        act = std::move(step);
      else
        act = [step = std::move(step)]() mutable { return step(), true; };
    }
    std::function<bool()> act;
  };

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
    const std::shared_ptr<IFacebookAPI> service(&m_service, [](IFacebookAPI*) {});
    CFacebookMainDlg dialog(&m_host.items, &m_host.callbacks, service, nullptr);
    m_dialog = &dialog;
    Do(steps);
    dialog.DoModal();
    EXPECT_TRUE(m_user.IsDone());
  }
  void Do(std::initializer_list<Step> steps) {
    int number = 0;
    for (const Step& step : steps) m_user.Do("step " + std::to_string(++number), step.act);
  }

  Step AlbumsAreThere() {
    return [this] { return IsWindowEnabled(Item(IDC_UPLOAD)) != 0; };
  }
  Step RunIsOver() {
    return [this] { return IsWindowVisible(Item(IDC_SUMMARY)) != 0; };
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
  static std::string TextOf(HWND window) { return platform::Utf8(platform::TextOf(window)); }

  FakeService m_service;
  FakeHost m_host;
  CFacebookMainDlg* m_dialog = nullptr;
  CMemoryUser m_user{m_desktop};
};
