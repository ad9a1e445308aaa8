// A browser without a screen: it fetches pages and tells of them as a real one does, but neither shows them
// nor runs their scripts. What a user or a script would do comes from the test.
#pragma once

#include <optional>
#include <string>

#include "platform/web/WebView.h"

namespace platform {

class MemoryDesktop;

class MemoryWebView : public WebView {
 public:
  MemoryWebView(MemoryDesktop& desktop, HWND window, WebViewListener& listener);
  ~MemoryWebView() override;

  // All addresses may be relative to the page's own.
  void ClickLink(const std::string& address);
  void ClickLinkToNewWindow(const std::string& address);
  void SetFragment(const std::string& fragment);
  void ClosePage() { m_listener.OnClosing(); }
  // Whether the browser's own menu comes.
  bool RightClick() { return m_listener.WantsContextMenu(); }

  HWND GetWindow() const { return m_window; }
  const std::string& GetAddress() const { return m_address; }
  const std::string& GetPage() const { return m_page; }
  // As they were for the last page.
  const PageOptions& GetOptions() const { return m_options; }
  const RECT& GetPlace() const { return m_place; }
  bool IsVisible() const { return m_isVisible; }

  void Load(const std::string& address) override;
  void Stop() override { m_next.reset(); }
  void Reload() override { m_next = m_address; }
  void SetZoom(double factor) override { m_zoom = factor; }
  double GetZoom() override { return m_zoom; }
  void Place(const RECT& rect) override { m_place = rect; }
  void Show(bool visible) override { m_isVisible = visible; }
  void Focus() override {}

  // Goes where it is to go next; false when it is there already.
  bool Work();

 private:
  MemoryDesktop& m_desktop;
  HWND m_window;
  WebViewListener& m_listener;
  std::optional<std::string> m_next;
  std::string m_address, m_page;
  PageOptions m_options;
  RECT m_place = {};
  bool m_isVisible = false, m_canGoBack = false;
  double m_zoom = 1;
};

}  // namespace platform
