// Real pages in the browser of the module's dialogs.
#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <algorithm>

#include "platform/http/Http.h"
#include "platform/text/Unicode.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "tests/desktop/LocalSite.h"
#include "tests/desktop/TestScreen.h"
#include "ui/browser/WebApp.h"

using namespace tests;

namespace {

// Writes down what the page does.
class Browser : public CWebApp {
 public:
  Browser() : CWebApp(kScrollBars | kNotDialog, nullptr) {}

  // In the order of the events; the tests wait for lines here instead of asking the browser.
  std::vector<std::string> lines;
  std::string forbidden;

  bool Has(const std::string& line) const { return std::ranges::count(lines, line) > 0; }

  int IsSilent() override { return 1; }
  void OnBeforeNavigate2(IDispatch* frame, VARIANT* address, VARIANT* flags, VARIANT* target,
                         VARIANT* postData, VARIANT* headers, VARIANT_BOOL* cancel) override {
    // The base class decides first, so that its answer can't overwrite the cancelling below.
    CWebApp::OnBeforeNavigate2(frame, address, flags, target, postData, headers, cancel);
    if (forbidden == Write("before ", address)) *cancel = VARIANT_TRUE;
  }
  void OnNavigateComplete2(IDispatch* frame, VARIANT* address) override {
    // Noted before the base class acts, so the line stands ahead of whatever that sets off.
    Write("at ", address);
    CWebApp::OnNavigateComplete2(frame, address);
  }
  void OnNavigateError(IDispatch*, VARIANT* address, VARIANT*, VARIANT* status, VARIANT_BOOL*) override {
    // The status is the HTTP one, or 0 where the tests have a certificate refused and no answer
    // arrives.
    Write("error " + std::to_string(status->lVal) + " ", address);
  }
  void OnDownloadComplete() override { lines.push_back("ends"); }
  void OnTitleChange(const char16_t* title) override { lines.push_back("title " + platform::Utf8(title)); }
  void OnWindowClosing(int, VARIANT_BOOL*) override { lines.push_back("closing"); }

 private:
  // Gives back the address without the prefix, for the caller to compare.
  std::string Write(const std::string& what, const VARIANT* address) {
    std::string text = platform::Utf8(address->bstrVal);
    lines.push_back(what + text);
    return text;
  }
};

// Puts a real browser window into a dialog, points it at a local server and replaces the program
// that opens links outside. Tests send addresses and clicks, then wait for the lines that the
// browser writes down.
class OnScreenPagesTest : public testing::Test {
 protected:
  void SetUp() override {
    platform::TrustCertificate("localhost", m_site.GetCertificateFile());
    // The user's own browser takes notes.
    std::string program = m_folder.path + "/xdg-open", path = std::getenv("PATH");
    // Adds each address it is called with as a line of its own to a file that WasOpened reads.
    WriteText(program, "#!/bin/sh\necho \"$1\" >>" + m_folder.path + "/opened\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    // Our folder comes first in the search path, so this script is found before the system's
    // program of that name.
    setenv("PATH", (m_folder.path + ":" + path).c_str(), 1);

    m_dialog = CreateWindowExW(0, u"Static", u"", WS_CAPTION, 100, 100, 500, 400, nullptr, nullptr, nullptr,
                               nullptr);
    ASSERT_TRUE(m_dialog);
    m_browser.RegisterWindowClass(nullptr);
    // Links stay in this window unless a test changes that.
    m_browser.SetOpenLinksExternally(FALSE);
    m_browser.Create(m_dialog, SW_SHOW);
    // Fixes the page at about 400 by 300, which the points of the clicks below rely on.
    MoveWindow(m_browser.m_hWnd, 10, 10, 400, 300, TRUE);
    ShowWindow(m_dialog, SW_SHOW);
  }
  void TearDown() override {
    // The dialog goes while the browser object still exists, since members are destroyed after
    // TearDown.
    DestroyWindow(m_dialog);
    if (!HasFailure()) return;
    for (const std::string& line : m_browser.lines) std::puts(line.c_str());
  }

  void Go(const std::string& address) { m_browser.Navigate(platform::Utf16(address).c_str()); }
  // Events arrive in their own time, so this waits for the line and names it if it doesn't come.
  testing::AssertionResult Wrote(const std::string& line) {
    if (WaitUntil([&] { return m_browser.Has(line); })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "never: " << line;
  }
  void GoAndWait(const std::string& path) {
    // Lines of an earlier visit to the same path would otherwise end the waiting at once.
    m_browser.lines.clear();
    Go(m_site.GetAddress(path));
    // A failed assertion leaves only this helper; the test that called it goes on.
    ASSERT_TRUE(Wrote("at " + m_site.GetAddress(path)));
    ASSERT_TRUE(Wrote("ends"));
  }
  bool WasOpened(const std::string& address) {
    return WaitUntil(
        [&] { return ReadText(m_folder.path + "/opened").find(address + "\n") != std::string::npos; });
  }

  TempFolder m_folder;
  // Links and blocks fill the height of the page, so a click needs no exact aim. "/start" leads by
  // "/go" to "/done", where one click sets the hash to "later" and the next closes the window.
  // "/new" has a link in its upper half and a script in its lower. Declared before the browser,
  // the site is destroyed after it.
  LocalSite m_site{{
      {"/start", Page("<a href=/go style='display: block; height: 100vh'>Go</a>")},
      {"/go", "HTTP/1.1 302 Found\r\nLocation: /done#access_token=a%20b&expires_in=5\r\n\r\n"},
      {"/done", Page("<title>照片</title><div style='height: 100vh' onclick='"
                     "location.hash == \"#later\" ? window.close() : location.hash = \"later\"'>Done</div>")},
      {"/new", Page("<a href=/done target=_blank style='display: block; height: 50vh'>By a link</a>"
                    "<div style='height: 50vh' onclick='window.open(\"/start\")'>By a script</div>")},
      {"/letter",
       "HTTP/1.1 200 OK\r\nContent-Type: image/jpeg\r\nConnection: close\r\n"
       "Content-Disposition: attachment; filename=unasked.jpg\r\n\r\nabc"},
      {"/secret", "HTTP/1.1 401 Unauthorized\r\nWWW-Authenticate: Basic realm=\"a\"\r\n\r\n"},
  }};
  Browser m_browser;
  HWND m_dialog = nullptr;
};

TEST_F(OnScreenPagesTest, TellTheirWholeAddressAndCloseThemselves) {
  GoAndWait("/start");
  Click(m_browser.m_hWnd);
  // The part after # comes from the redirect's Location and must arrive whole, with %20 still
  // escaped.
  ASSERT_TRUE(Wrote("at " + m_site.GetAddress("/done#access_token=a%20b&expires_in=5")));
  ASSERT_TRUE(Wrote("title 照片"));
  Click(m_browser.m_hWnd);
  // The page closes only once its hash is "#later", so the third click has to wait for this.
  ASSERT_TRUE(Wrote("at " + m_site.GetAddress("/done#later")));
  Click(m_browser.m_hWnd);
  ASSERT_TRUE(Wrote("closing"));
}

TEST_F(OnScreenPagesTest, GoOnlyWhereTheyMay) {
  // The browser cancels this address when it is about to go there.
  m_browser.forbidden = m_site.GetAddress("/done");
  Go(m_browser.forbidden);
  ASSERT_TRUE(Wrote("before " + m_browser.forbidden));
  Go(m_site.GetAddress("/missing"));
  // The site has no such path and answers 404. By the time this later navigation has failed, the
  // cancelled one would have left its lines, so their absence below means something.
  ASSERT_TRUE(Wrote("error 404 " + m_site.GetAddress("/missing")));
  EXPECT_FALSE(m_browser.Has("at " + m_browser.forbidden));
  EXPECT_FALSE(m_browser.Has("error 0 " + m_browser.forbidden)) << "cancelled is no error";
  Go(m_site.GetAddress("/secret"));
  ASSERT_TRUE(Wrote("error 401 " + m_site.GetAddress("/secret"))) << "without asking for a password";

  // The certificate is for another name.
  std::string stranger = m_site.GetAddress("/start", "127.0.0.1");
  Go(stranger);
  // The certificate is refused before any HTTP answer, hence 0 where the others have 404 and 401.
  ASSERT_TRUE(Wrote("error 0 " + stranger));
}

TEST_F(OnScreenPagesTest, OpenNewWindowsInTheUsersBrowser) {
  GoAndWait("/new");
  // The page is about 300 high and each half 150, so y = 50 hits the link and y = 250 the block
  // with the script.
  Click(m_browser.m_hWnd, {200, 50});
  EXPECT_TRUE(WasOpened(m_site.GetAddress("/done")));
  Click(m_browser.m_hWnd, {200, 250});
  EXPECT_TRUE(WasOpened(m_site.GetAddress("/start")));

  GoAndWait("/start");
  m_browser.SetOpenLinksExternally(TRUE);
  // Even with links going outside, an address given by the program itself must load in this
  // window.
  GoAndWait("/start");
  Click(m_browser.m_hWnd);
  // It is the link's own address that goes out, not the "/done" it redirects to. Nothing earlier
  // in this test opened "/go", so an old line can't match.
  EXPECT_TRUE(WasOpened(m_site.GetAddress("/go")));
}

TEST_F(OnScreenPagesTest, ComeFromLocalFiles) {
  WriteText(m_folder.path + "/载入 page.htm", "<title>Loading</title>");
  // A path with a drive, a backslash, a space and Chinese letters, followed by a query that holds
  // an address of its own.
  Go(platform::Utf8(m_folder.Drive()) + "\\载入 page.htm?GOTO_URL=https://a/b?c=%20d&e");
  ASSERT_TRUE(Wrote("title Loading"));
  // The file's name comes back as escaped UTF-8, where the first letter is %E8%BD%BD and the space
  // %20, while the query stays as it was given.
  const std::string arrival =
      "at file://" + m_folder.path + "/%E8%BD%BD%E5%85%A5%20page.htm?GOTO_URL=https://a/b?c=%20d&e";
  EXPECT_TRUE(m_browser.Has(arrival));

  // When the next page doesn't come, this one isn't told of again: it would lead there for ever.
  const std::string stranger = m_site.GetAddress("/start", "127.0.0.1");
  Go(stranger);
  ASSERT_TRUE(Wrote("error 0 " + stranger));
  // The failed address is itself reported as reached after its error. Waiting for that gives a
  // second report of the local page time to show before the count.
  ASSERT_TRUE(Wrote("at " + stranger));
  EXPECT_EQ(std::ranges::count(m_browser.lines, arrival), 1);
}

TEST_F(OnScreenPagesTest, SaveNothing) {
  const char* downloads = g_get_user_special_dir(G_USER_DIRECTORY_DOWNLOAD);
  // Without a folder for downloads, the home folder is where the file might land.
  std::string file = std::string(downloads ? downloads : g_get_home_dir()) + "/unasked.jpg";
  Go(m_site.GetAddress("/letter"));
  // Only the end is waited for, as the attachment isn't expected to become a page.
  ASSERT_TRUE(Wrote("ends"));
  // Loading another page gives a wrongly started download time to reach the disk.
  GoAndWait("/start");
  // Removing gives false when there was no file, and if there was one, it doesn't stay to spoil
  // the next run.
  EXPECT_FALSE(std::filesystem::remove(file));
}

// Somebody drags a file out of another window. The page doesn't even ask what it is.
TEST_F(OnScreenPagesTest, TakeNoFilesThatFallOnThem) {
  GtkWidget *other = gtk_window_new(GTK_WINDOW_TOPLEVEL), *file = gtk_button_new();
  gtk_container_add(GTK_CONTAINER(other), file);
  gtk_window_resize(GTK_WINDOW(other), 200, 100);
  gtk_window_move(GTK_WINDOW(other), 800, 100);
  // Dragging starts with the left button and offers addresses of files.
  gtk_drag_source_set(file, GDK_BUTTON1_MASK, nullptr, 0, GDK_ACTION_COPY);
  gtk_drag_source_add_uri_targets(file);
  bool wasAsked = false, isOver = false;
  auto onAsked =
      +[](GtkWidget*, GdkDragContext*, GtkSelectionData*, guint, guint, bool* asked) { *asked = true; };
  auto onEnd = +[](GtkWidget*, GdkDragContext*, bool* over) { *over = true; };
  g_signal_connect(file, "drag-data-get", G_CALLBACK(onAsked), &wasAsked);
  g_signal_connect(file, "drag-end", G_CALLBACK(onEnd), &isOver);
  gtk_widget_show_all(other);

  GoAndWait("/start");
  // The other window covers 800 to 1000 across and 100 to 200 down, so this presses the middle of
  // its button.
  Use({"mousemove", "900", "150", "mousedown", "1"});
  // Moves in steps with pauses, so that the drag begins and the windows on the way notice it. The
  // page starts near x = 110 and is 400 wide, so 700 is still outside and the last two points are
  // over it.
  for (auto x : {"880", "700", "300", "290"}) Use({"mousemove", x, "250", "sleep", "0.2"});
  Use({"mouseup", "1"});
  // The data could be asked for until the drag has ended, so the check comes after that.
  EXPECT_TRUE(WaitUntil([&] { return isOver; }));
  EXPECT_FALSE(wasAsked);
  // The handlers write to locals of this test, so the widgets must go before those do.
  gtk_widget_destroy(other);
}

}  // namespace
