/*
 * Follows addresses from text to file path, to the desktop that opens them and to a web view that
 * loads them. The desktop and the web view live in memory: the desktop keeps a list of what was
 * opened, and the view reports to a listener that writes a log. Pages come from a local server
 * with fixed answers. The view's events are compared only after the desktop has run until idle,
 * and each step of that test starts from the page the one before it reached.
 */
#include <gtest/gtest.h>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/shell/ShellExecute.h"
#include "platform/text/Unicode.h"
#include "platform/web/Addresses.h"
#include "platform/web/MemoryWebView.h"
#include "tests/LocalServer.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf16;

// A path loses its drive letter and has its space escaped, but what follows the question mark
// stays as it was and isn't part of the file. An escape cut short, like %2, is kept as text. An
// address with a host leads to no file.
TEST(Addresses, AreMadeOfPathsAndLeadBackToThem) {
  struct {
    const char *text, *address, *file;
  } rows[] = {
      {"C:\\home\\ann\\my page.htm?GOTO_URL=https://a.b/c?d=1&e=%20",
       "file:///home/ann/my%20page.htm?GOTO_URL=https://a.b/c?d=1&e=%20", "/home/ann/my page.htm"},
      {"/tmp/Größe.htm", "file:///tmp/Gr%C3%B6%C3%9Fe.htm", "/tmp/Größe.htm"},
      {"HTTPS://a.b/#c d", "HTTPS://a.b/#c d", ""},
      {"file:///a%2", "file:///a%2", "/a%2"},
      {"file://host/a", "file://host/a", ""},
  };
  for (auto& row : rows) {
    EXPECT_EQ(platform::ToAddress(row.text), row.address);
    EXPECT_EQ(platform::FileOfAddress(row.address), row.file) << row.text;
  }
  EXPECT_TRUE(platform::IsWebAddress("Http://a"));
  // The scheme has to be http or https as a whole and stand at the very start.
  for (const char* other : {"file:///a", "javascript:x", "httpsx:a", "C:\\a", "a/http:b", ""})
    EXPECT_FALSE(platform::IsWebAddress(other)) << other;
}

TEST(ShellExecute, OpensFilesThatAreThereAndAddresses) {
  platform::MemoryDesktop desktop;
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/-a b.txt", "");
  auto open = [](const std::u16string& file) {
    // ShellExecuteW tells success by a value above 32 in place of a handle; 2 means that the file
    // wasn't found.
    return reinterpret_cast<uintptr_t>(ShellExecuteW(nullptr, nullptr, file.c_str(), nullptr, nullptr, 1));
  };
  // The leading dash and the space must arrive as part of a name, not as an option or as two
  // arguments.
  EXPECT_GT(open(folder.Drive() + u"\\-a b.txt"), 32u);
  // The desktop's list below shows $(d) as written, so nothing has expanded it on the way.
  EXPECT_GT(open(u"https://a.b/?c=$(d)"), 32u);
  EXPECT_EQ(open(folder.Drive() + u"\\missing"), 2u);
  EXPECT_EQ(open(u""), 2u);
  SHELLEXECUTEINFOW request = {.cbSize = sizeof(request), .lpVerb = u"open", .lpFile = u"mailto:a@b.c"};
  EXPECT_TRUE(ShellExecuteExW(&request));
  EXPECT_EQ(desktop.GetOpened(),
            (std::vector<std::string>{folder.path + "/-a b.txt", "https://a.b/?c=$(d)", "mailto:a@b.c"}));
}

// Keeps what a page tells as text.
struct Listener : platform::WebViewListener {
  // Returning true stops the load. The view then tells nothing more of that address.
  bool OnBeforeNavigate(const std::string& address) override {
    log += "before " + address + '\n';
    return address == refused;
  }
  void OnNavigated(const std::string& address) override { log += "at " + address + '\n'; }
  void OnNavigateError(const std::string&, int status) override {
    log += "error " + std::to_string(status) + '\n';
  }
  void OnDownload(bool) override {}
  void OnHistoryChanged(bool back, bool) override { log += back ? "can go back\n" : "can't go back\n"; }
  void OnTitle(const std::string& title) override { log += "title " + title + '\n'; }
  void OnStatusText(const std::string&) override {}
  void OnClosing() override { log += "closing\n"; }
  void OnNewWindow(const std::string&) override {}
  bool WantsContextMenu() override { return false; }

  std::string log, refused;
};

TEST(MemoryWebView, TellsOfPagesRedirectionsAndErrors) {
  tests::LocalServer server({
      {"/", "200 OK\r\n\r\n<title>Start</title>"},
      {"/go", "302 Found\r\nLocation: there/next?x=1\r\n\r\n"},
      {"/there/next?x=1", "302 Found\r\nLocation: /end#token=a%20b&c=d\r\n\r\n"},
      {"/plain", "301 Moved\r\nLocation: /end\r\n\r\n"},
      {"/file", "302 Found\r\nLocation: file:///etc/passwd\r\n\r\n"},
      {"/loop", "302 Found\r\nLocation: /loop\r\n\r\n"},
      {"/end", "200 OK\r\n\r\nend"},
  });
  platform::MemoryDesktop desktop;
  Listener listener;
  // Declared after the desktop and the listener it refers to, so it is destroyed before them.
  platform::MemoryWebView view(desktop, nullptr, listener);
  auto address = [&](const char* path) { return server.Address(path); };
  // Clears the log, does one thing and lets the desktop work off its queue, so that the text
  // returned belongs to that action alone.
  auto logOf = [&](auto action) {
    listener.log.clear();
    action();
    desktop.RunUntilIdle();
    return listener.log;
  };
  EXPECT_EQ(logOf([&] { view.Load(address("/")); }),
            "before " + address("/") + "\nat " + address("/") + "\ntitle Start\n");
  // A redirection is told only by where it ends: one "before" for the link and one "at" for the
  // landing. The fragment of the new address wins, and without one the link's own is kept. An
  // error still lands on its address, with status 404 from the server or 0 for the endless loop.
  // Going back becomes possible once, so only the first row reports it.
  struct {
    const char *link, *error, *landing, *more;
  } rows[] = {
      {"/go", "", "/end#token=a%20b&c=d", "can go back\n"},
      {"/plain#kept", "", "/end#kept", ""},
      {"/missing", "error 404\n", "/missing", ""},
      {"/loop", "error 0\n", "/loop", ""},
  };
  for (auto& row : rows)
    EXPECT_EQ(
        logOf([&] { view.ClickLink(row.link + 1); }),
        "before " + address(row.link) + '\n' + row.error + "at " + address(row.landing) + '\n' + row.more);
  logOf([&] { view.ClickLink("/file"); });
  // A redirection from the web to a local file shows none of the file's content.
  EXPECT_EQ(view.GetPage(), "");

  // The address did change to the file's, though, and a new fragment on it is told without a
  // "before", as no page is loaded.
  EXPECT_EQ(logOf([&] { view.SetFragment("s"); }), "at file:///etc/passwd#s\n");
  listener.refused = address("/end");
  EXPECT_EQ(logOf([&] { view.Load(address("/end")); }), "before " + address("/end") + '\n');
}

}  // namespace
