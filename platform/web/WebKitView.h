// A real page, shown by WebKitGTK.
#pragma once

#include <webkit2/webkit2.h>

#include "platform/web/WebView.h"

namespace platform {

// Lays a WebKitGTK view over a window and turns the engine's signals into calls of the listener.
// The constructor connects the private handlers, and the destructor disconnects them before it
// lets the widget go. A navigation passes OnDecision, where the listener can cancel it, then
// OnLoad tells of its stages, while OnResponse and OnFailure report errors.
class WebKitView : public WebView {
 public:
  WebKitView(GtkOverlay* window, HWND handle, WebViewListener& listener);
  ~WebKitView() override;

  void Load(const std::string& address) override;
  void Stop() override { webkit_web_view_stop_loading(m_view); }
  void Reload() override { webkit_web_view_reload(m_view); }
  void SetZoom(double factor) override;
  double GetZoom() override;
  void Place(const RECT& rect) override;
  void Show(bool visible) override { gtk_widget_set_visible(Widget(), visible); }
  void Focus() override { gtk_widget_grab_focus(Widget()); }

 private:
  GtkWidget* Widget() const { return GTK_WIDGET(m_view); }
  // Without evenIfKnown it keeps quiet during a load and for the address told last, so that a mere
  // change of fragment is told once.
  void TellAddress(bool evenIfKnown);

  // Answers GTK's question where the overlay's child goes; false leaves other children to GTK.
  bool OnPlace(GtkWidget* child, GdkRectangle* place);
  // Nothing of a page is saved: nobody would see it arrive.
  void OnDownload(WebKitDownload* download) { webkit_download_cancel(download); }
  bool OnInput(GdkEvent* event);
  bool OnDecision(WebKitPolicyDecision* decision, WebKitPolicyDecisionType kind);
  void OnResponse(WebKitPolicyDecision* decision);
  GtkWidget* OnNewWindow(WebKitNavigationAction* action);
  void OnLoad(WebKitLoadEvent stage);
  bool OnFailure(WebKitLoadEvent stage, char* address, GError* error);
  void OnAddress(GParamSpec*) { TellAddress(false); }
  void OnTitle(GParamSpec*);
  void OnHistory(WebKitBackForwardListItem* added, void* removed);
  void OnMouseTarget(WebKitHitTestResult* target, guint modifiers);
  bool OnContextMenu(WebKitContextMenu*, GdkEvent*, WebKitHitTestResult*) {
    return !m_listener.WantsContextMenu();
  }
  bool OnPassword(WebKitAuthenticationRequest* request);
  void OnClose() { m_listener.OnClosing(); }
  void OnScriptClose(WebKitJavascriptResult*) { m_listener.OnClosing(); }

  GtkOverlay* m_window;
  // Asked whether it is enabled before input reaches the page.
  HWND m_handle;
  WebViewListener& m_listener;
  WebKitWebView* m_view;
  // In GTK's units, the window's pixels divided by the scale: 200 wide at scale 2 is 100. Never
  // less than 1 either way.
  GdkRectangle m_place = {0, 0, 1, 1};
  std::string m_told;
  bool m_hasFailed = false;  // what was loading, and its end is yet to be told
};

}  // namespace platform
