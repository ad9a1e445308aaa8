#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "platform/desktop/Desktop.h"
#include "platform/web/WebView.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "tests/desktop/LocalSite.h"
#include "tests/desktop/TestScreen.h"

using namespace tests;

namespace {

// Writes down what the page does.
struct Diary : platform::WebViewListener {
  std::vector<std::string> lines;
  std::string forbidden;

  bool OnBeforeNavigate(const std::string& address) override {
    lines.push_back("before " + address);
    return address == forbidden;
  }
  void OnNavigated(const std::string& address) override { lines.push_back("at " + address); }
  void OnNavigateError(const std::string& address, int status) override {
    lines.push_back("error " + std::to_string(status) + " " + address);
  }
  void OnDownload(bool begins) override { lines.push_back(begins ? "begins" : "ends"); }
  void OnHistoryChanged(bool back, bool forward) override {
    lines.push_back(std::string("history") + (back ? " back" : "") + (forward ? " forward" : ""));
  }
  void OnTitle(const std::string& title) override { lines.push_back("title " + title); }
  void OnStatusText(const std::string& text) override { lines.push_back("status " + text); }
  void OnClosing() override { lines.push_back("closing"); }
  void OnNewWindow(const std::string& address) override { lines.push_back("new " + address); }
  bool WantsContextMenu() override { return false; }

  bool Has(const std::string& line) const {
    return std::find(lines.begin(), lines.end(), line) != lines.end();
  }
  std::string All() const {
    std::string all;
    for (const auto& line : lines) all += line + "\n";
    return all;
  }
};

class OnScreenPagesTest : public testing::Test {
 protected:
  void SetUp() override {
    platform::TrustCertificate("localhost", m_site.GetCertificateFile());
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.lpfnWndProc = DefWindowProcW;
    description.lpszClassName = u"Browser";
    RegisterClassExW(&description);
    m_window = CreateWindowExW(0, u"Browser", u"", WS_CAPTION | WS_SYSMENU | WS_VISIBLE, 100, 100, 500, 400,
                               nullptr, nullptr, nullptr, nullptr);
    ASSERT_TRUE(m_window);
    m_view = platform::GetDesktop()->MakeWebView(m_window, m_diary);
    m_view->Place({0, 0, 480, 360});
  }
  void TearDown() override {
    m_view.reset();
    DestroyWindow(m_window);
    if (HasFailure()) std::puts(m_diary.All().c_str());
  }

  void Go(const std::string& path) { m_view->Load(m_site.GetAddress(path)); }
  testing::AssertionResult Wrote(const std::string& line) {
    if (WaitUntil([&] { return m_diary.Has(line); })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "never: " << line;
  }

  LocalSite m_site{{
      {"/start", Page("<a href=/go style='display: block; height: 100vh'>Go</a>")},
      {"/go", "HTTP/1.1 302 Found\r\nLocation: /done#access_token=a%20b&expires_in=5\r\n\r\n"},
      {"/done", Page("<title>照片</title><div style='height: 100vh' onclick='location.hash == \"#later\" ? "
                     "window.close() "
                     ": location.hash = \"later\"'>Done</div>")},
  }};
  Diary m_diary;
  HWND m_window = nullptr;
  std::unique_ptr<platform::WebView> m_view;
};

TEST_F(OnScreenPagesTest, TellTheirWholeAddressAndCloseThemselves) {
  Go("/start");
  ASSERT_TRUE(Wrote("at " + m_site.GetAddress("/start")));
  ASSERT_TRUE(Wrote("ends"));
  Click(m_window);
  ASSERT_TRUE(Wrote("at " + m_site.GetAddress("/done#access_token=a%20b&expires_in=5")));
  ASSERT_TRUE(Wrote("title 照片"));
  Click(m_window);
  ASSERT_TRUE(Wrote("at " + m_site.GetAddress("/done#later")));
  Click(m_window);
  ASSERT_TRUE(Wrote("closing"));
}

}  // namespace
