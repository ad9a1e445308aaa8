// All dialogs in all states, on screens from usual to fine. With PICTURES=FOLDER in the environment each is
// saved there to look at; what can be measured is checked in any case.
#include "platform/classlib/GdiObjects.h"
#include "platform/controls/Button.h"
#include "platform/controls/Static.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Text.h"
#include "tests/uploader/MainDialogTest.h"
#include "ui/DpiInfo.h"
#include "uploader/UploaderTexts.h"
#include "uploader/dialogs/AboutDlg.h"
#include "uploader/dialogs/FacebookMessageDlg.h"

namespace {

class DialogLooksTest : public MainDialogTest, public testing::WithParamInterface<int> {
 protected:
  DialogLooksTest() { UseDpi(GetParam()); }
  ~DialogLooksTest() override { UseDpi(96); }
  static void UseDpi(int dpi) {
    platform::SetScreenDpi(dpi);
    g_dpiInfo.Invalidate();
  }

  // The dialog in front is saved under this name, and no text in it may be cut.
  Step Look(const std::string& name) {
    return [=, this] {
      HWND front = m_desktop.GetWindows().back();
      if (const char* folder = std::getenv("PICTURES"))
        m_desktop.SavePicture(front,
                              std::string(folder) + "/" + name + "-" + std::to_string(GetParam()) + ".png");
      CheckTexts(front, name);
    };
  }
  static void CheckTexts(HWND parent, const std::string& state) {
    for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
      if (!IsWindowVisible(child)) continue;
      CheckTexts(child, state);
      char16_t kind[20] = u"", text[200] = u"";
      GetClassNameW(child, kind, 20);
      GetWindowTextW(child, text, 200);
      if (std::u16string_view(kind) != u"Static" && std::u16string_view(kind) != u"Button") continue;
      CClientDC context(child);
      SelectedObject font(context, reinterpret_cast<HFONT>(SendMessageW(child, WM_GETFONT, 0, 0)));
      RECT client, needed;
      GetClientRect(child, &client);
      needed = client;
      DrawTextW(context, text, -1, &needed, DT_WORDBREAK | DT_CALCRECT);
      EXPECT_LE(needed.right, client.right) << state << ": " << platform::Utf8(text);
      EXPECT_LE(needed.bottom, client.bottom + 1) << state << ": " << platform::Utf8(text);
    }
  }
  // Lets thumbnails come and bars move, if somebody is going to look.
  Step Rest(int milliseconds) {
    using Clock = std::chrono::steady_clock;
    return [milliseconds, end = Clock::time_point()]() mutable {
      if (end == Clock::time_point())
        end = Clock::now() + std::chrono::milliseconds(std::getenv("PICTURES") ? milliseconds : 0);
      return Clock::now() >= end;
    };
  }
  Step SetSlow(bool isSlow) {
    return [=, this] { m_service.isSlow = isSlow; };
  }
};

TEST_P(DialogLooksTest, SmallBoxes) {
  auto show = [&](const char* name, std::function<void()> open) {
    Do({Look(name), Press(VK_RETURN)});
    open();
  };
  show("about", [] { CAboutDlg(nullptr).DoModal(); });
  show("question", [] { CFacebookMessageDlg(LoadUploaderText(IDS_GO_ON), nullptr).DoModal(); });
  auto ask = [](UINT text, UINT flags) {
    return [=] { MessageBoxW(nullptr, LoadUploaderText(text).c_str(), u"Facebook", flags); };
  };
  show("box-warning", ask(IDS_UNSUPPORTED_FILES, MB_ICONEXCLAMATION));
  show("box-choice", ask(IDS_NETWORK_ERROR, MB_OKCANCEL));
}

TEST_P(DialogLooksTest, SignedOut) {
  DeleteToken();
  for (const char* name : {"a.jpg", "tall.jpg", "plain.jpg"}) m_host.Add(name);
  Run({Look("main-signed-out"), Press(VK_ESCAPE)});
}

TEST_P(DialogLooksTest, AlbumPage) {
  for (int i = 0; i < 200; ++i)
    m_host.Add(std::to_string(i) + (i % 5 == 1 ? "tall.jpg" : i % 7 == 3 ? "plain.jpg" : ".jpg"));
  m_service.fullName = u"Wilhelmina Featherstonehaugh & Söhne";
  AddAlbum(u"Pictures that somebody took when the whole family came to grandmother's ninetieth birthday");
  m_service.isSlow = true;
  std::u16string many;
  for (int i = 0; i < 30; ++i) many += u"去年夏天 at the sea ";
  Run({Look("main-start"),
       [&] { return m_desktop.GetWindows().size() > 1; },
       Rest(1300),
       Look("wait"),
       SetSlow(false),
       AlbumsAreThere(),
       Rest(100),
       Look("main-existing-album"),
       Click(IDC_ALBUMS),
       Look("main-albums"),
       Press(VK_END),
       Press(VK_RETURN),
       Look("main-long-album"),
       Click(IDC_NEW_ALBUM),
       Look("main-new-album"),
       Click(IDC_ALBUM_NAME),
       [&] { m_desktop.Type(many.substr(0, 65)); },
       Click(IDC_ALBUM_DESCRIPTION),
       [&] { m_desktop.Type(many); },
       Look("main-long-texts"),
       [&] { m_desktop.MoveMouse(Item(IDC_UPLOAD)); },
       Look("main-mouse-over"),
       [&] { m_desktop.Press(); },
       Look("main-mouse-down"),
       [&] { m_desktop.MoveMouse(Item(IDC_ALBUM_NAME)); },
       [&] { m_desktop.Release(); },
       Press(VK_TAB),
       Look("main-keyboard"),
       Press(VK_ESCAPE)});
}

TEST_P(DialogLooksTest, ProgressPage) {
  for (const char* name : {"a.jpg", "tall.jpg", "c.jpg", "d.jpg"}) m_host.Add(name);
  m_host.Add("large-broken.png", kHostFormatPng);
  m_service.photoResults["tall.jpg"] = kServiceRefused;
  m_service.isSlow = true;
  auto start = [&] {
    SendMessageW(Item(IDC_ALBUMS), CB_SETCURSEL, 1, 0);
    m_desktop.Click(Item(IDC_UPLOAD));
  };
  Run({SetSlow(false), AlbumsAreThere(), SetSlow(true), start, Look("progress-start"), Rest(400),
       Look("progress-half"), Click(IDC_STOP), Look("progress-cancel"), Press(VK_ESCAPE), SetSlow(false),
       RunIsOver(), Look("progress-failures"), Click(IDC_DETAILS), Look("progress-details"),
       Click(IDC_STOP)});
  m_service.photoResults.clear();
  m_host.items.pop_back();
  Run({AlbumsAreThere(), start, RunIsOver(), Look("progress-done"), Click(IDC_STOP)});
}

INSTANTIATE_TEST_SUITE_P(Dpi, DialogLooksTest, testing::Values(96, 120, 144));

}  // namespace
