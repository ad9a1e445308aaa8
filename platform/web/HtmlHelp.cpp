/*
 * Shows help pages from a folder in a single window of its own. HtmlHelpW picks the page,
 * HelpWindow::Open finds or makes the window, and Show loads the page into its web view. The open
 * window is kept in s_open and deletes itself when it is destroyed. The outcome of each request
 * stays in g_lastError until a later call asks for it.
 */
#include "platform/web/HtmlHelp.h"

#include <unistd.h>

#include <memory>
#include <string>
#include <utility>

#include "platform/Errors.h"
#include "platform/desktop/Desktop.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"
#include "platform/web/Variants.h"
#include "platform/web/WebView.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

class HelpWindow : public WebViewListener {
 public:
  // The one that is open, or a new one; null where nothing can be shown.
  static HelpWindow* Open() {
    if (s_open) return s_open;
    auto help = std::make_unique<HelpWindow>();
    if (!help->Create()) return nullptr;
    // Set only after Create has succeeded. Until then Procedure doesn't count the window as ours,
    // so destroying a half-made one can't delete the object that the unique_ptr still owns.
    return s_open = help.release();
  }

  HWND Show(const std::string& page) {
    m_view->Load(page);
    return m_window;
  }

  bool OnBeforeNavigate(const std::string&) override { return false; }
  void OnNavigated(const std::string&) override {}
  void OnNavigateError(const std::string&, int) override {}
  void OnDownload(bool) override {}
  void OnHistoryChanged(bool, bool) override {}
  void OnTitle(const std::string& title) override { SetWindowTextW(m_window, Utf16(title).c_str()); }
  void OnStatusText(const std::string&) override {}
  // Posted, not sent: closing deletes this object and its view, which must not happen while the
  // view is still calling.
  void OnClosing() override { PostMessageW(m_window, WM_CLOSE, 0, 0); }
  void OnNewWindow(const std::string&) override {}
  bool WantsContextMenu() override { return false; }

 private:
  bool Create() {
    // A static local, so the class is registered once, however many windows follow.
    static const WORD s_class = [] {
      WNDCLASSEXW description = {};
      description.cbSize = sizeof(description);
      description.lpfnWndProc = Procedure;
      description.hbrBackground = GetSysColorBrush(COLOR_WINDOW);
      description.lpszClassName = u"HH Parent";
      return RegisterClassExW(&description);
    }();
    static_cast<void>(s_class);
    m_window =
        CreateWindowExW(0, u"HH Parent", u"", WS_CAPTION | WS_SYSMENU | WS_THICKFRAME, CW_USEDEFAULT,
                        CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, nullptr, nullptr, nullptr, nullptr);
    if (m_window) ShowWindow(m_window, SW_SHOW);  // a browser needs an open window
    if (m_window) m_view = GetDesktop()->MakeWebView(m_window, *this);
    if (m_window && !m_view) DestroyWindow(m_window);
    if (!m_view) return false;
    m_view->Show(true);
    // The sizes sent during creation passed Procedure by, as s_open was still null.
    Fit();
    return true;
  }

  void Fit() {
    RECT client;
    GetClientRect(m_window, &client);
    if (m_view) m_view->Place(client);
  }

  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    bool isOurs = s_open && s_open->m_window == window;
    if (isOurs && message == WM_SIZE) s_open->Fit();
    // The last message a window gets. s_open is emptied before the destructor runs, so the next
    // Open makes a new window.
    if (isOurs && message == WM_NCDESTROY) delete std::exchange(s_open, nullptr);
    return DefWindowProcW(window, message, wParam, lParam);
  }

  static inline HelpWindow* s_open = nullptr;
  HWND m_window = nullptr;
  std::unique_ptr<WebView> m_view;
};

std::u16string g_lastError;  // empty after a success

}  // namespace

HWND HtmlHelpW(HWND caller, const char16_t* file, UINT command, DWORD_PTR data) {
  if (command == HH_GET_LAST_ERROR) {
    // For this command data is a pointer, and file isn't looked at. The caller frees the
    // description.
    auto& error = *reinterpret_cast<HH_LAST_ERROR*>(data);
    error.hr = g_lastError.empty() ? S_OK : E_FAIL;
    error.description = g_lastError.empty() ? nullptr : SysAllocString(g_lastError.c_str());
    return caller ? caller : GetDesktopWindow();
  }
  std::string folder = LocalPath(file), page = folder + "/" + std::to_string(data) + ".html";
  // Topic 12 is "12.html" in the folder; any other command, or a topic without a readable page,
  // leads to the index.
  if (command != HH_HELP_CONTEXT || access(page.c_str(), R_OK) != 0) page = folder + "/index.html";
  bool isThere = access(page.c_str(), R_OK) == 0;
  HelpWindow* help = isThere ? HelpWindow::Open() : nullptr;
  // Tells a window that couldn't be opened from a page that isn't there; success clears the old
  // text.
  g_lastError = help ? u"" : isThere ? u"无法显示帮助。" : u"找不到帮助文件。";
  return help ? help->Show(page) : nullptr;
}
