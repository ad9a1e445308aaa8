#include "platform/web/WebKitView.h"

#include <algorithm>
#include <utility>

#include "platform/desktop/Signals.h"
#include "platform/gdi/Objects.h"
#include "platform/web/Addresses.h"
#include "platform/web/TrustedCertificates.h"
#include "platform/window/Windows.h"

namespace platform {

namespace {

// Nothing is kept on disk or shared with other views: who signs in anew is asked anew.
WebKitWebContext* NewContext() {
  WebKitWebContext* context = webkit_web_context_new_ephemeral();
  for (const auto& [host, file] : GetTrustedCertificates()) {
    GTlsCertificate* certificate = g_tls_certificate_new_from_file(file.c_str(), nullptr);
    if (!certificate) continue;
    webkit_web_context_allow_tls_certificate_for_host(context, certificate, host.c_str());
    g_object_unref(certificate);
  }
  return context;
}

// The engine lets a page close itself only while it is the first one, which a page behind a loading page
// never is. So the page's own call comes to us.
constexpr char kCloseHandler[] = "hostClose";
constexpr char kCloseScript[] = "window.close = () => webkit.messageHandlers.hostClose.postMessage(0)";

}  // namespace

WebKitView::WebKitView(GtkOverlay* window, HWND handle, WebViewListener& listener)
    : m_window(GTK_OVERLAY(g_object_ref(window))), m_handle(handle), m_listener(listener) {
  WebKitWebContext* context = NewContext();
  m_view = WEBKIT_WEB_VIEW(g_object_ref_sink(webkit_web_view_new_with_context(context)));
  g_object_unref(context);
  // Drawn by the processor: fewer threads, half the memory, and it works everywhere.
  webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(m_view),
                                                   WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);

  WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(m_view);
  Connect<&WebKitView::OnScriptClose>(content, "script-message-received::hostClose", this);
  webkit_user_content_manager_register_script_message_handler(content, kCloseHandler);
  WebKitUserScript* script =
      webkit_user_script_new(kCloseScript, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                             WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
  webkit_user_content_manager_add_script(content, script);
  webkit_user_script_unref(script);

  Connect<&WebKitView::OnDownload>(webkit_web_view_get_context(m_view), "download-started", this);
  Connect<&WebKitView::OnInput>(m_view, "event", this);
  Connect<&WebKitView::OnDecision>(m_view, "decide-policy", this);
  Connect<&WebKitView::OnNewWindow>(m_view, "create", this);
  Connect<&WebKitView::OnLoad>(m_view, "load-changed", this);
  Connect<&WebKitView::OnFailure>(m_view, "load-failed", this);
  Connect<&WebKitView::OnAddress>(m_view, "notify::uri", this);
  Connect<&WebKitView::OnTitle>(m_view, "notify::title", this);
  Connect<&WebKitView::OnMouseTarget>(m_view, "mouse-target-changed", this);
  Connect<&WebKitView::OnContextMenu>(m_view, "context-menu", this);
  Connect<&WebKitView::OnPassword>(m_view, "authenticate", this);
  Connect<&WebKitView::OnClose>(m_view, "close", this);
  Connect<&WebKitView::OnHistory>(webkit_web_view_get_back_forward_list(m_view), "changed", this);
  Connect<&WebKitView::OnPlace>(m_window, "get-child-position", this);
  gtk_overlay_add_overlay(m_window, Widget());
  gtk_widget_show(Widget());
  SetZoom(1);
}

WebKitView::~WebKitView() {
  for (void* sender : {static_cast<void*>(m_window), static_cast<void*>(m_view),
                       static_cast<void*>(webkit_web_view_get_context(m_view)),
                       static_cast<void*>(webkit_web_view_get_user_content_manager(m_view)),
                       static_cast<void*>(webkit_web_view_get_back_forward_list(m_view))})
    Disconnect(sender, this);
  gtk_widget_destroy(Widget());
  g_object_unref(m_view);
  g_object_unref(m_window);
}

void WebKitView::Load(const std::string& address) {
  WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(m_view);
  webkit_user_content_manager_remove_all_style_sheets(content);
  PageOptions options = m_listener.GetPageOptions();
  // Else a picture that falls on the page would replace it.
  if (!options.takesDrops) gtk_drag_dest_unset(Widget());
  if (!options.hasScrollBars) {
    WebKitUserStyleSheet* sheet = webkit_user_style_sheet_new("html, body { overflow: hidden !important }",
                                                              WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                                              WEBKIT_USER_STYLE_LEVEL_USER, nullptr, nullptr);
    webkit_user_content_manager_add_style_sheet(content, sheet);
    webkit_user_style_sheet_unref(sheet);
  }
  webkit_web_view_load_uri(m_view, ToAddress(address).c_str());
}

namespace {

// The engine makes pages larger by itself on a fine screen; here that is up to the caller.
double EngineScale() { return ScreenDpi() / 96.0; }

}  // namespace

void WebKitView::SetZoom(double factor) { webkit_web_view_set_zoom_level(m_view, factor / EngineScale()); }
double WebKitView::GetZoom() { return webkit_web_view_get_zoom_level(m_view) * EngineScale(); }

void WebKitView::Place(const RECT& rect) {
  int scale = gtk_widget_get_scale_factor(Widget());
  m_place = {rect.left / scale, rect.top / scale, std::max(1, (rect.right - rect.left) / scale),
             std::max(1, (rect.bottom - rect.top) / scale)};
  gtk_widget_queue_resize(Widget());
}

bool WebKitView::OnPlace(GtkWidget* child, GdkRectangle* place) {
  if (child != Widget()) return false;
  *place = m_place;
  return true;
}

// The engine gets its input past our windows, so a dialog above has to be minded here.
bool WebKitView::OnInput(GdkEvent* event) {
  switch (event->type) {
    case GDK_BUTTON_PRESS:
    case GDK_2BUTTON_PRESS:
    case GDK_3BUTTON_PRESS:
    case GDK_SCROLL:
    case GDK_KEY_PRESS: return !IsWindowEnabled(m_handle);
    default: return false;
  }
}

bool WebKitView::OnDecision(WebKitPolicyDecision* decision, WebKitPolicyDecisionType kind) {
  if (kind == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
    OnResponse(decision);
    return false;
  }
  auto* navigation = WEBKIT_NAVIGATION_POLICY_DECISION(decision);
  WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(navigation);
  const char* address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  bool isNewWindow = kind == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
  if (isNewWindow)
    m_listener.OnNewWindow(address);
  else if (webkit_navigation_action_is_redirect(action) || !m_listener.OnBeforeNavigate(address))
    return false;
  webkit_policy_decision_ignore(decision);
  return true;
}

void WebKitView::OnResponse(WebKitPolicyDecision* decision) {
  auto* answer = WEBKIT_RESPONSE_POLICY_DECISION(decision);
  WebKitURIResponse* response = webkit_response_policy_decision_get_response(answer);
  int status = static_cast<int>(webkit_uri_response_get_status_code(response));
  if (status >= 400 && webkit_response_policy_decision_is_main_frame_main_resource(answer))
    m_listener.OnNavigateError(webkit_uri_response_get_uri(response), status);
}

// Links come as decisions, scripts come here.
GtkWidget* WebKitView::OnNewWindow(WebKitNavigationAction* action) {
  m_listener.OnNewWindow(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
  return nullptr;
}

void WebKitView::TellAddress(bool evenIfKnown) {
  const char* address = webkit_web_view_get_uri(m_view);
  if (!address || (!evenIfKnown && (webkit_web_view_is_loading(m_view) || m_told == address))) return;
  m_told = address;
  m_listener.OnNavigated(std::string(m_told));
}

// A listener may go on to the next page at once, which stops what still loads. A page from a file is there
// with its pictures before it is told of.
void WebKitView::OnLoad(WebKitLoadEvent stage) {
  const char* address = webkit_web_view_get_uri(m_view);
  bool isFile = address && std::string_view(address).starts_with("file:");
  switch (stage) {
    case WEBKIT_LOAD_STARTED: return m_listener.OnDownload(true);
    case WEBKIT_LOAD_COMMITTED:
      if (!isFile) TellAddress(true);
      return;
    case WEBKIT_LOAD_FINISHED:
      // Behind a failure the address is that of the page before, where nobody has arrived anew.
      if (!std::exchange(m_hasFailed, false) && isFile) TellAddress(true);
      return m_listener.OnDownload(false);
    default: return;
  }
}

bool WebKitView::OnFailure(WebKitLoadEvent, char* address, GError* error) {
  m_hasFailed = true;
  bool isOurs = g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) ||
                g_error_matches(error, WEBKIT_POLICY_ERROR,
                                WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE);
  if (!isOurs) m_listener.OnNavigateError(address, 0);
  return false;
}

void WebKitView::OnTitle(GParamSpec*) {
  const char* title = webkit_web_view_get_title(m_view);
  m_listener.OnTitle(title ? title : "");
}

void WebKitView::OnHistory(WebKitBackForwardListItem*, void*) {
  m_listener.OnHistoryChanged(webkit_web_view_can_go_back(m_view), webkit_web_view_can_go_forward(m_view));
}

void WebKitView::OnMouseTarget(WebKitHitTestResult* target, guint) {
  const char* link = webkit_hit_test_result_get_link_uri(target);
  m_listener.OnStatusText(link ? link : "");
}

bool WebKitView::OnPassword(WebKitAuthenticationRequest* request) {
  if (!m_listener.GetPageOptions().isSilent) return false;
  // Without one the page is what the server says to strangers.
  webkit_authentication_request_authenticate(request, nullptr);
  return true;
}

}  // namespace platform
