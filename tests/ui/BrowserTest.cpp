/*
 * Drives CWebApp through page loads, links, new windows, zoom and destruction, using an in-memory
 * web view and a local server, and tests the event sink, the site object and the shell helpers
 * directly. A browser test opens its window below m_parent, navigates or clicks, runs the desktop
 * until idle so that the events arrive, and then compares the log, the page's address or the links
 * the desktop was asked to open. The fixture points the registry at a temporary file. Screen DPI
 * and system version outlive a test, so whoever changes them must put them back.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include "foundation/registry/RegistryKey.h"
#include "foundation/shell/IdLists.h"
#include "platform/Setup.h"
#include "platform/classlib/Wnd.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/web/MemoryWebView.h"
#include "platform/window/Input.h"
#include "tests/LocalServer.h"
#include "tests/TempFolder.h"
#include "ui/DpiInfo.h"
#include "ui/browser/ShellCommands.h"
#include "ui/browser/WebApp.h"

using platform::ComPtr;
using platform::Utf16;
using platform::Utf8;

namespace {

// Keeps what it hears as text.
class Browser : public CWebApp {
 public:
  using CWebApp::CWebApp;
  int IsSilent() override { return 1; }
  void OnNavigateComplete2(IDispatch* frame, VARIANT* address) override {
    log += "at " + Utf8(TextOf(address).value_or(u"?")) + '\n';
    CWebApp::OnNavigateComplete2(frame, address);
  }
  void OnNavigateError(IDispatch*, VARIANT*, VARIANT*, VARIANT* status, VARIANT_BOOL*) override {
    log += "error " + Utf8(TextOf(status).value_or(u"?")) + '\n';
  }
  void OnStatusTextChange(const char16_t* text) override { log += "over " + Utf8(text) + '\n'; }
  // Cancelling keeps the window open, so the test can go on navigating after ClosePage.
  void OnWindowClosing(int, VARIANT_BOOL* cancel) override {
    *cancel = VARIANT_TRUE;
    log += "closing\n";
  }
  bool CanGoBack() const { return m_bCanGoBack != 0; }

  std::string log;
};

class Callback : public IWebAppCallback {
 public:
  // Writes no terminator even for a short answer, so the caller must have cleared its buffer
  // beforehand. The length is cut to size.
  int TranslateSchemeUrl(const char16_t* address, char16_t* target, int size) override {
    asked = Utf8(address);
    size_t length = std::min<size_t>(answer.size(), static_cast<size_t>(size));
    std::copy_n(answer.begin(), length, target);  // as callers do that forget the end of a full buffer
    return result;
  }

  std::u16string answer;
  int result = 1;
  std::string asked;
};

class WebApp : public testing::Test {
 protected:
  void SetUp() override { platform::SetRegistryFile(m_folder.path + "/registry"); }
  void TearDown() override { platform::SetRegistryFile(""); }

  platform::MemoryWebView& Open(CWebApp& browser) {
    browser.RegisterWindowClass(nullptr);
    browser.Create(m_parent, SW_SHOW);
    return *m_desktop.GetWebView(m_parent);
  }
  void Go(CWebApp& browser, const std::string& path) {
    browser.Navigate(Utf16(m_server.Address(path)).c_str());
    m_desktop.RunUntilIdle();
  }

  tests::TempFolder m_folder;
  // The title of 300 characters is longer than what the window takes over, and /go redirects to an
  // address whose fragment must survive into the log.
  tests::LocalServer m_server{{
      {"/", "200 OK\r\n\r\n<title>" + std::string(300, 't') + "</title>"},
      {"/go", "302 Found\r\nLocation: /done.html#access_token=a&expires_in=3600\r\n\r\n"},
      {"/done.html", "200 OK\r\n\r\n"},
  }};
  // Must stand before m_parent, so that it exists when that member creates its window and is still
  // there when it goes.
  platform::MemoryDesktop m_desktop;
  struct Parent : CWnd {
    Parent() { CreateEx(0, nullptr, u"", WS_POPUP, {100, 100, 500, 400}, nullptr, 0); }
  } m_parent;
};

TEST_F(WebApp, TellsWhatItsPagesDo) {
  Browser browser(CWebApp::kScrollBars | CWebApp::kNotDialog, nullptr);
  browser.SetOpenLinksExternally(FALSE);
  auto& page = Open(browser);
  MoveWindow(browser.m_hWnd, 10, 20, 300, 200, TRUE);
  EXPECT_EQ(page.GetPlace(), (RECT{10, 20, 310, 220}));

  tests::WriteText(m_folder.path + "/the page.htm", "");
  // The space in the path must become %20, while everything from the first question mark on stays
  // as written, even the second question mark.
  browser.Navigate((m_folder.Drive() + u"\\the page.htm?GOTO_URL=https://a.b/?c=d&e").c_str());
  m_desktop.RunUntilIdle();
  EXPECT_EQ(browser.log, "at file://" + m_folder.path + "/the%20page.htm?GOTO_URL=https://a.b/?c=d&e\n");
  EXPECT_TRUE(page.GetOptions().hasScrollBars);
  EXPECT_TRUE(page.GetOptions().isSilent);
  EXPECT_FALSE(page.GetOptions().takesDrops);
  EXPECT_FALSE(page.RightClick());

  browser.log.clear();
  Go(browser, "/");
  EXPECT_TRUE(browser.CanGoBack());
  char16_t title[400];
  EXPECT_EQ(GetWindowTextW(browser.m_hWnd, title, 400), 259);
  page.ClickLink("go");
  m_desktop.RunUntilIdle();
  page.SetFragment("more");
  page.ClosePage();
  Go(browser, "/missing");
  auto address = [&](const char* path) { return m_server.Address(path); };
  // The redirect itself is not reported as a place, just where it ends. Closing logs its own line,
  // and for the missing page the error comes before the arrival.
  EXPECT_EQ(browser.log, "at " + address("/") + "\nover " + address("/go") + "\nat " +
                             address("/done.html#access_token=a&expires_in=3600") + "\nat " +
                             address("/done.html#more") + "\nclosing\nerror 404\nat " + address("/missing") +
                             '\n');
}

TEST_F(WebApp, SendsLinksToTheUsersBrowser) {
  Browser browser(0, nullptr);
  auto& page = Open(browser);
  auto click = [&](const char* link) {
    page.ClickLink(link);
    m_desktop.RunUntilIdle();
    return page.GetAddress();
  };
  Go(browser, "/");
  // The page stays where it is for all four, but just the web addresses go to the user's browser;
  // file and mailto links are dropped. The $(d) must arrive as written.
  for (const char* link : {"https://a.b/?c=$(d)", "/go", "file:///etc/passwd", "mailto:a@b.c"})
    EXPECT_EQ(click(link), m_server.Address("/")) << link;
  EXPECT_EQ(m_desktop.GetOpened(),
            (std::vector<std::string>{"https://a.b/?c=$(d)", m_server.Address("/go")}));

  Go(browser, "/done.html");  // the program's own wish
  EXPECT_EQ(page.GetAddress(), m_server.Address("/done.html"));
  browser.SetOpenLinksExternally(TRUE);
  EXPECT_EQ(click("/"), m_server.Address("/done.html"));
  browser.SetOpenLinksExternally(FALSE);
  EXPECT_EQ(click("/"), m_server.Address("/"));
  // After a link was followed in place, the first click with the option back on still loads here.
  // The one after it leaves the page where it is.
  browser.SetOpenLinksExternally(TRUE);
  EXPECT_EQ(click("/done.html"), m_server.Address("/done.html"));
  EXPECT_EQ(click("/"), m_server.Address("/done.html"));

  // The control can't follow a list of shell items, which leaves the way free for the next page.
  WORD items[] = {4, 1, 0};
  browser.NavigateToPidl(reinterpret_cast<ITEMIDLIST*>(items));
  EXPECT_EQ(click("/"), m_server.Address("/"));

  // Of the two new windows just /help may be opened outside, so the count grows by one.
  size_t opened = m_desktop.GetOpened().size();
  page.ClickLinkToNewWindow("file:///etc/passwd");
  page.ClickLinkToNewWindow("/help");
  ASSERT_EQ(m_desktop.GetOpened().size(), opened + 1);
  EXPECT_EQ(m_desktop.GetOpened().back(), m_server.Address("/help"));
}

TEST_F(WebApp, AsksWhereItsOwnSchemeLeads) {
  Callback callback;
  Browser browser(0, &callback);
  browser.SetOpenLinksExternally(FALSE);
  auto& page = Open(browser);
  std::string start = m_server.Address("/"), done = m_server.Address("/done.html");
  // The scheme matches in upper or lower case, and the callback gets what follows the colon.
  // Result 1 with an empty answer cancels, so the page stays at start; result 0 ignores the answer
  // and goes to the link itself. Other schemes are never asked about. An answer that fills the
  // buffer is cut to 259 characters.
  struct {
    const char* name;
    std::string link, answer;
    int result;
    std::string asked, landing;
  } rows[] = {
      {"translated", "PALVERT:abc", done, 1, "abc", done},
      {"only cancelled", "palvert:x", "", 1, "x", start},
      {"not handled", "palvert:x", done, 0, "x", "palvert:x"},
      {"another scheme", done, start, 1, "", done},
      {"fills the buffer", "palvert:", m_server.Address('/' + std::string(300, 'x')), 1, "",
       m_server.Address('/' + std::string(300, 'x')).substr(0, 259)},
  };
  for (auto& row : rows) {
    // Clears what was asked in the row before, so an empty text can show that no question came.
    callback = {};
    Go(browser, "/");
    callback.answer = Utf16(row.answer);
    callback.result = row.result;
    page.ClickLink(row.link);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(callback.asked, row.asked) << row.name;
    EXPECT_EQ(page.GetAddress(), row.landing) << row.name;
  }
}

TEST_F(WebApp, ZoomsPagesWithTheScreen) {
  // The factor is dpi / 96: 120 gives 1.25, and 2.5 * 1.25 = 3.125 reads as 3.12. For 288 it would
  // be 3, but 2 is expected. On system 6.2 the page keeps its own zoom.
  struct {
    int dpi;
    DWORD major, minor;
    double own, zoomed;
  } rows[] = {{96, 10, 0, 1, 1},
              {120, 10, 0, 1, 1.25},
              {288, 10, 0, 1, 2},
              {120, 10, 0, 2.5, 3.12},
              {120, 6, 2, 2.5, 2.5}};
  for (auto& row : rows) {
    platform::SetScreenDpi(row.dpi);
    platform::SetSystemVersion(row.major, row.minor);
    // The DPI is remembered, so a changed screen shows after this call.
    g_dpiInfo.Invalidate();
    Browser browser(0, nullptr);
    auto& page = Open(browser);
    page.SetZoom(row.own);
    Go(browser, "/");
    EXPECT_EQ(page.GetZoom(), row.own);
    browser.SetDpiZoom(TRUE);
    // Loading twice shows that the factor isn't applied on top of itself, which would give 1.5625
    // instead of 1.25.
    Go(browser, "/");
    Go(browser, "/");
    EXPECT_EQ(page.GetZoom(), row.zoomed) << row.dpi;
    DestroyWindow(browser.m_hWnd);
  }
  platform::SetScreenDpi(96);
  platform::SetSystemVersion(10, 0);
  g_dpiInfo.Invalidate();
}

TEST_F(WebApp, EndsWithItsWindowOrBeforeIt) {
  Browser never(0, nullptr);
  never.Navigate(u"https://a.b/");
  EXPECT_EQ(never.UIActivate(), 0);
  {
    Browser first(0, nullptr);
    Open(first);
    first.Navigate(Utf16(m_server.Address("/")).c_str());
  }
  EXPECT_EQ(m_desktop.GetWebView(m_parent), nullptr);
  // The navigation was begun before the object went away. Neither its events nor messages to a
  // window still left below the parent may reach the dead object.
  m_desktop.RunUntilIdle();
  HWND left = GetWindow(m_parent, GW_CHILD);
  SendMessageW(left, WM_SIZE, 0, MAKELPARAM(5, 5));
  SendMessageW(left, WM_KEYDOWN, VK_RETURN, 0);

  Browser second(0, nullptr);
  Open(second);
  DestroyWindow(m_parent);
  EXPECT_EQ(m_desktop.GetWebView(m_parent), nullptr);
  second.Navigate(u"https://a.b/");
  second.Refresh();
  EXPECT_EQ(second.UIActivate(), 0);
  EXPECT_EQ(second.log, "");
}

TEST_F(WebApp, PassesOverEventsWithWrongArguments) {
  Browser browser(0, nullptr);
  ComPtr<CEventSink> sink(new CEventSink(&browser));
  VARIANT address = {VT_I4}, arguments[8] = {};
  address.lVal = 7;
  // DISPPARAMS holds arguments last to first, so the address comes before the frame. The number in
  // it must be turned into text.
  arguments[0].vt = VT_BYREF | VT_VARIANT;
  arguments[0].pvarVal = &address;
  arguments[1].vt = VT_DISPATCH;
  auto raise = [&](LONG event, UINT count) {
    DISPPARAMS parameters = {arguments, nullptr, count, 0};
    EXPECT_EQ(sink->Invoke(event, {}, 0, DISPATCH_METHOD, &parameters, nullptr, nullptr, nullptr), S_OK);
    return std::exchange(browser.log, {});
  };
  EXPECT_EQ(raise(DISPID_NAVIGATECOMPLETE2, 2), "at 7\n");
  std::string heard;
  // Tries each event number from 100 to 299 with 0 to 8 arguments, leaving out the one valid pair.
  // Wrong types and counts must be ignored, yet Invoke still answers S_OK.
  for (UINT count = 0; count <= 8; ++count)
    for (LONG event = 100; event < 300; ++event)
      if (event != DISPID_NAVIGATECOMPLETE2 || count != 2) heard += raise(event, count);
  EXPECT_EQ(heard, "");
  // The sink is counted by reference and can outlive its browser, so it must fall silent once it
  // has forgotten it.
  sink->ForgetOwner();
  EXPECT_EQ(raise(DISPID_NAVIGATECOMPLETE2, 2), "");
}

TEST_F(WebApp, SiteAnswersAsTheOptionsSay) {
  ComPtr<CContainer> site(new CContainer);
  HWND window = nullptr;
  EXPECT_EQ(site->GetWindow(&window), S_FALSE);
  site->SetHostWindow(m_parent);
  ComPtr<IOleWindow> place;
  ASSERT_EQ(site->QueryInterface(IID_IOleWindow, place.PutVoid()), S_OK);
  EXPECT_EQ(place->GetWindow(&window), S_OK);
  EXPECT_EQ(window, m_parent.m_hWnd);

  // The options are bits, as the setters below split them. Without any, the flags are 0x409;
  // scroll bars take away 8, not being a dialog takes away 1, and no 3D border adds 4, so 6 leaves
  // 0x400. Context menu and drop target don't touch the flags: E_NOTIMPL leaves the matter to the
  // control, S_OK keeps its own menu away.
  struct {
    int options;
    DWORD flags;
    HRESULT menu, dropTarget;
  } rows[] = {{0, 0x409, S_OK, S_OK},  {2, 0x401, S_OK, S_OK}, {4, 0x408, S_OK, S_OK},
              {16, 0x40D, S_OK, S_OK}, {6, 0x400, S_OK, S_OK}, {9, 0x409, E_NOTIMPL, E_NOTIMPL}};
  for (auto& row : rows) {
    site->SetContextMenu(row.options & 1);
    site->SetScrollBars(row.options & 2);
    site->SetNotDialog(row.options & 4);
    site->SetDropTarget(row.options & 8);
    site->SetNo3DBorder(row.options & 16);
    DOCHOSTUIINFO info = {};
    IDropTarget* target = nullptr;
    EXPECT_EQ(site->GetHostInfo(&info), S_OK);
    EXPECT_EQ(info.dwFlags, row.flags) << row.options;
    EXPECT_EQ(site->ShowContextMenu(0, nullptr, nullptr, nullptr), row.menu) << row.options;
    EXPECT_EQ(site->GetDropTarget(nullptr, &target), row.dropTarget) << row.options;
  }

  ComPtr<IOleInPlaceFrame> frame;
  ComPtr<IOleInPlaceUIWindow> document;
  RECT area, clip;
  OLEINPLACEFRAMEINFO info;
  EXPECT_EQ(site->GetWindowContext(frame.Put(), document.Put(), &area, &clip, &info), S_OK);
  // The parent's size, 500 - 100 by 400 - 100, counted from its own corner.
  EXPECT_EQ(area, (RECT{0, 0, 400, 300}));
  EXPECT_EQ(info.hwndFrame, m_parent.m_hWnd);

  // Static because a local class can't use the automatic variables of the function around it.
  static std::string s_status;
  struct StatusWindow : CWnd {
    StatusWindow() { CreateEx(0, nullptr, u"", WS_POPUP, {0, 0, 9, 9}, nullptr, 0); }
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
      if (message == WM_USER + 11) s_status = reinterpret_cast<const char*>(lParam);
      return CWnd::WindowProc(message, wParam, lParam);
    }
  } status;
  site->SetStatusWindow(status);
  EXPECT_EQ(frame->SetStatusText(std::u16string(400, u'a').c_str()), S_OK);
  EXPECT_EQ(s_status, std::string(259, 'a'));
  EXPECT_EQ(frame->SetStatusText(nullptr), E_POINTER);
}

TEST_F(WebApp, ReadsTheShellsCommands) {
  EXPECT_EQ(GetDdeCommandKind(u"no command"), 0);
  auto store = [](const char16_t* path, const std::u16string& value) {
    HKEY key = nullptr;
    RegCreateKeyExW(HKEY_CLASSES_ROOT, path, 0, nullptr, 0, KEY_WRITE, nullptr, &key, nullptr);
    // Without a terminator, as some programs store their texts.
    RegSetValueExW(key, nullptr, 0, REG_SZ, reinterpret_cast<const BYTE*>(value.data()),
                   static_cast<DWORD>(value.size() * sizeof(char16_t)));
    RegCloseKey(key);
  };
  store(u"Folder\\shell\\open\\ddeexec\\application", u"Folders");
  store(u"Folder\\shell\\open\\ddeexec\\topic", u"AppProperties");
  store(u"Folder\\shell\\open\\ddeexec", u"[Show(\"%l\", %I, %S)]");
  EXPECT_EQ(InitDdeCommands(), 0);
  // Makes a text of 260 characters, 8 and 252, again without an end. InitDdeCommands must cope
  // with it, and now reports 1 because all three commands are stored.
  store(u"Folder\\shell\\explore\\ddeexec", u"[Explore" + std::u16string(252, u'e'));
  store(u"Directory\\shell\\find\\ddeexec", u"no command");
  EXPECT_EQ(InitDdeCommands(), 1);

  // Names match in any case, and a comma inside the quotes belongs to the path. A show value that
  // is missing or no number becomes SW_SHOWDEFAULT. Without brackets or arguments the kind is 0.
  struct {
    const char16_t* command;
    int kind;
    const char* path;
    int show;
  } rows[] = {
      {u"[show(\"C:\\Photos, 2010\", 12:34, 5)]", 1, "C:\\Photos, 2010", 5},
      {u"[Show(\"C:\\A long name\", , -1)]", 1, "C:\\A long name", -1},
      {u"[Show(\"\", 1:2, x)]", 1, "", SW_SHOWDEFAULT},
      {u"[Show]", 0, "", 0},
      {u"Show(\"C:\\a\")", 0, "", 0},
      {u"", 0, "", 0},
  };
  for (auto& row : rows) {
    // The old values prove that the outputs are overwritten even when nothing could be parsed.
    char16_t path[40] = u"old";
    ITEMIDLIST* list;
    int show = 9;
    EXPECT_EQ(ParseDdeCommand(row.command, path, 40, &list, &show), row.kind) << Utf8(row.command);
    EXPECT_EQ(Utf8(path), row.path);
    EXPECT_EQ(show, row.show) << Utf8(row.command);
    EXPECT_EQ(list, nullptr);
  }
  char16_t path[6];
  EXPECT_TRUE(GetDdePath(rows[0].command, path, 6));
  // Five characters and the terminator fill the buffer of 6.
  EXPECT_EQ(Utf8(path), "C:\\Ph");
}

TEST(ItemIdLists, ComeWithTheShellsCommands) {
  HMODULE shell = LoadLibraryW(u"" SYSTEM_FOLDER "/shell32.dll");
  ASSERT_TRUE(shell);
  // The pair of numbers counts just as the second argument: not inside the quotes, not in third
  // place, and not without its colon.
  for (auto none : {u"[Show(\"C:\\a, 1234:5678\", 1234)]", u"[Show(\"\", , 1234:5678)]", u"[Show]"})
    EXPECT_EQ(GetDdeItemIdList(none), nullptr) << Utf8(none);
  ITEMIDLIST* list = GetDdeItemIdList(u"[Show(\"C:\\a, b\", 1234:5678, 5)]");
  ASSERT_TRUE(list);
  EXPECT_EQ(list->mkid.cb, 4);
  FreeItemIdList(list);
  EXPECT_EQ(GetDdeItemIdList(u"[Show(\"\", 1234:5678, 5)]"), nullptr) << "it was freed";
  FreeLibrary(shell);
}

TEST(ItemIdLists, HaveAByteToSpare) {
  // No byte behind the list may be read.
  auto bytes = std::make_unique<BYTE[]>(36);
  bytes[0] = 20;
  bytes[20] = 14;
  auto* list = reinterpret_cast<ITEMIDLIST*>(bytes.get());
  EXPECT_EQ(GetItemIdListSize(list), 37u);
  EXPECT_EQ(GetItemIdListSize(reinterpret_cast<ITEMIDLIST*>(bytes.get() + 34)), 3u);
  EXPECT_EQ(GetItemIdListSize(nullptr), 0u);
  ITEMIDLIST* copy = CopyItemIdList(list);
  EXPECT_EQ(std::memcmp(copy, list, 36), 0);
  EXPECT_EQ(GetNextItemId(copy)->mkid.cb, 14);
  FreeItemIdList(copy);
}

}  // namespace
