/*
 * Runs a web browser control in a child window and steers where its pages may lead. WM_CREATE
 * builds the container, fetches the browser's interfaces and connects the event sink; WM_SIZE and
 * key messages go on to the container. Navigation starts in NavigateTo or NavigateToPidl, and the
 * browser reports back through the sink, where OnBeforeNavigate2 may redirect an address, send it
 * to the user's browser or let it pass. TearDown undoes all this in a fixed order. Without a
 * control the interface pointers stay null and the public calls do nothing.
 */
#include "ui/browser/WebApp.h"

#include <algorithm>

#include "platform/gdi/LoadImages.h"
#include "platform/shell/ShellExecute.h"
#include "platform/system/SystemVersion.h"
#include "platform/text/Strings.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "ui/DpiInfo.h"
#include "ui/browser/ShellCommands.h"

namespace {

using platform::ComPtr;

constexpr char16_t kWindowClass[] = u"HTMLCtrlClassName";
constexpr std::u16string_view kScheme = u"palvert:";

bool StartsWith(const char16_t* text, std::u16string_view start) {
  // Ignores case. A text shorter than the start simply doesn't match, as the comparison ends at
  // its terminator.
  return _wcsnicmp(text, start.data(), start.size()) == 0;
}

OSVERSIONINFOW SystemVersion() {
  OSVERSIONINFOW version = {sizeof(version)};
  // On newer systems this reports the version that the program's manifest declares support for,
  // not necessarily the real one.
  GetVersionExW(&version);
  return version;
}

}  // namespace

// The sink points back to this object without holding a reference, which is why TearDown makes it
// forget its owner.
CWebApp::CWebApp(DWORD options, IWebAppCallback* callback)
    : m_pEventSink(new CEventSink(this)), m_dwOptions(options), m_pCallback(callback) {}

void CWebApp::RegisterWindowClass(HINSTANCE instance) {
  constexpr int kIcon = 101;
  // Create uses this instance and the class registered here, so this has to run first.
  m_hInstance = instance;
  WNDCLASSEXW description = {.cbSize = sizeof(description),
                             .style = CS_DBLCLKS | CS_OWNDC | CS_SAVEBITS,
                             .lpfnWndProc = WindowProc,
                             .hInstance = instance,
                             .hCursor = LoadCursorW(nullptr, IDC_ARROW),
                             .hbrBackground = reinterpret_cast<HBRUSH>(intptr_t{COLOR_WINDOW + 1}),
                             .lpszClassName = kWindowClass,
                             .hIconSm = LoadIconW(instance, MAKEINTRESOURCEW(kIcon))};
  RegisterClassExW(&description);
}

void CWebApp::Create(HWND parent, int show) {
  // The last argument carries this object to WM_NCCREATE. OnCreate runs inside the call, so the
  // browser already exists when it returns.
  m_hWnd = CreateWindowExW(0, kWindowClass, u"", WS_CHILD, CW_USEDEFAULT, CW_USEDEFAULT, 450, 450, parent,
                           nullptr, m_hInstance, this);
  ShowWindow(m_hWnd, show);
  UpdateWindow(m_hWnd);
}

LRESULT CWebApp::WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_NCCREATE)
    SetWindowLongPtrW(window, GWLP_USERDATA,
                      reinterpret_cast<LONG_PTR>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams));
  auto* self = reinterpret_cast<CWebApp*>(GetWindowLongPtrW(window, GWLP_USERDATA));
  // Messages that come before WM_NCCREATE or after TearDown find no object and get the default
  // treatment only.
  switch (self ? message : WM_NULL) {
    case WM_CREATE: self->OnCreate(window); break;
    case WM_DESTROY: self->TearDown(); break;
    case WM_SIZE: self->SetLocation(LOWORD(lParam), HIWORD(lParam)); break;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: self->TranslateAccelerator(message, wParam, lParam); break;
    default: break;
  }
  // Claims that the background is erased, which spares a flicker beneath the control. Keys offered
  // to the control still reach DefWindowProcW, whatever it did with them.
  return message == WM_ERASEBKGND ? 1 : DefWindowProcW(window, message, wParam, lParam);
}

void CWebApp::OnCreate(HWND window) {
  InitDdeCommands();
  m_hWnd = window;
  // The ComPtr takes over the reference that the new container starts with.
  m_pContainer = ComPtr<CContainer>(new CContainer);
  m_pContainer->SetHostWindow(window);
  m_pContainer->CreateControl(u"Shell.Explorer");
  m_pContainer->ShowControl(TRUE);
  m_pContainer->UIActivateControl(TRUE);
  // Nonzero means yes here; the values are masked bits, not 1. NavigateTo can't load a page before
  // these are set, since m_pBrowser is filled further down.
  m_pContainer->SetContextMenu(m_dwOptions & kContextMenu);
  m_pContainer->SetScrollBars(m_dwOptions & kScrollBars);
  m_pContainer->SetNotDialog(m_dwOptions & kNotDialog);
  m_pContainer->SetDropTarget(m_dwOptions & kDropTarget);
  m_pContainer->SetNo3DBorder(m_dwOptions & kNo3DBorder);

  if (ComPtr<IUnknown> control{m_pContainer->GetControlUnknown()}) {
    control->QueryInterface(IID_IWebBrowser2, m_pBrowser2.PutVoid());
    control->QueryInterface(IID_IWebBrowser, m_pBrowser.PutVoid());
  }
  AdviseEvents();
  if (!m_pBrowser2) return;
  m_pBrowser2->put_RegisterAsDropTarget(m_dwOptions & kDropTarget ? VARIANT_TRUE : VARIANT_FALSE);
  if (IsSilent()) m_pBrowser2->put_Silent(VARIANT_TRUE);
}

// Runs when the window goes, or when the object goes first.
void CWebApp::TearDown() {
  if (m_pContainer) {
    // From here on WindowProc no longer finds the object, even if the window lives longer.
    SetWindowLongPtrW(m_hWnd, GWLP_USERDATA, 0);
    // Old systems leave a picture of the page behind otherwise.
    if (SystemVersion().dwMajorVersion < 5)
      SetWindowPos(
          m_hWnd, HWND_BOTTOM, 0, 0, 0, 0,
          SWP_NOSIZE | SWP_NOREDRAW | SWP_NOACTIVATE | SWP_NOCOPYBITS | SWP_DEFERERASE | SWP_ASYNCWINDOWPOS);
  }
  m_pBrowser2.Reset();
  m_pBrowser.Reset();
  // Needs the control to find the connection point, so it has to come before CloseControl. A
  // second run of TearDown finds the pointers empty and does nothing.
  UnadviseEvents();
  // The browser may keep its reference to the sink; events that still arrive then reach nobody.
  if (m_pEventSink) m_pEventSink->ForgetOwner();
  m_pEventSink.Reset();
  if (m_pContainer) m_pContainer->CloseControl();
  m_pContainer.Reset();
}

void CWebApp::SetOpenLinksExternally(BOOL open) {
  // -1 is off, 0 lets the next navigation stay inside, 1 sends those after it out. Switching on
  // what is already on keeps the state.
  if (!open)
    m_nOpenExternalState = -1;
  else if (m_nOpenExternalState == -1)
    m_nOpenExternalState = 0;
}

void CWebApp::NavigateTo(const char16_t* address) {
  if (!m_pBrowser) return;
  // Stands before the call to the browser, because OnBeforeNavigate2 can arrive while Navigate is
  // still running.
  KeepNextInside();
  // A BSTR stores its length in front of the text, so the plain pointer won't do. For null there
  // is no copy and no navigation.
  BSTR copy = SysAllocString(address);
  if (copy) m_pBrowser->Navigate(copy, nullptr, nullptr, nullptr, nullptr);
  SysFreeString(copy);
}

void CWebApp::NavigateToPidl(const ITEMIDLIST* list) {
  // One byte more than the list: 21 for a list of 20 bytes, of which 20 are copied. Null gives 0
  // and ends the call.
  UINT size = GetItemIdListSize(list);
  SAFEARRAY* bytes = m_pBrowser2 && size ? SafeArrayCreateVector(VT_UI1, 0, size) : nullptr;
  if (!bytes) return;
  void* data = nullptr;
  SafeArrayAccessData(bytes, &data);
  std::copy_n(reinterpret_cast<const uint8_t*>(list), size - 1,
              static_cast<uint8_t*>(data));  // the last is zero
  // The array must be unlocked before VariantClear, which frees it through target and would fail
  // on a locked one.
  SafeArrayUnaccessData(bytes);
  VARIANT target = {VT_ARRAY | VT_UI1}, none[4] = {};
  target.parray = bytes;
  KeepNextInside();
  m_pBrowser2->Navigate2(&target, &none[0], &none[1], &none[2], &none[3]);
  VariantClear(&target);
}

void CWebApp::Stop() {
  if (m_pBrowser) m_pBrowser->Stop();
}

void CWebApp::Refresh() {
  if (m_pBrowser) m_pBrowser->Refresh();
}

int CWebApp::TranslateAccelerator(MSG* message) {
  return m_pContainer ? m_pContainer->TranslateAccelerator(message) : 0;
}

int CWebApp::TranslateAccelerator(UINT message, WPARAM wParam, LPARAM lParam) {
  // Rebuilds a message for the control from what the window procedure has; time and mouse position
  // stay 0.
  MSG all = {m_hWnd, message, wParam, lParam, 0, {0, 0}};
  return TranslateAccelerator(&all);
}

void CWebApp::SetLocation(int width, int height) {
  if (m_pContainer) m_pContainer->SetLocation(0, 0, width, height);
}

int CWebApp::UIActivate() {
  if (m_pContainer) m_pContainer->UIActivateControl(TRUE);
  // Tells whether there is a container, not whether the control accepted the activation.
  return m_pContainer ? 1 : 0;
}

IConnectionPoint* CWebApp::FindConnectionPoint(const GUID& events) {
  // GetControlUnknown adds a reference, and the ComPtr takes it over. The point returned at the
  // end carries one as well, for the caller to release.
  ComPtr<IUnknown> control(m_pContainer ? m_pContainer->GetControlUnknown() : nullptr);
  ComPtr<IConnectionPointContainer> points;
  if (!control || FAILED(control->QueryInterface(IID_IConnectionPointContainer, points.PutVoid())))
    return nullptr;
  IConnectionPoint* point = nullptr;
  return SUCCEEDED(points->FindConnectionPoint(events, &point)) ? point : nullptr;
}

void CWebApp::AdviseEvents() {
  ComPtr<IConnectionPoint> point(FindConnectionPoint(DIID_DWebBrowserEvents2));
  if (point && m_pEventSink) point->Advise(m_pEventSink.Get(), &m_dwCookie);
}

void CWebApp::UnadviseEvents() {
  ComPtr<IConnectionPoint> point(FindConnectionPoint(DIID_DWebBrowserEvents2));
  if (point) point->Unadvise(m_dwCookie);
}

std::optional<std::u16string> CWebApp::TextOf(const VARIANT* value) {
  VARIANT text = {};
  // The conversion makes a new string, which has to be copied before VariantClear frees it. No
  // value and no textual form both give nullopt.
  if (!value || FAILED(VariantChangeType(&text, value, 0, VT_BSTR))) return std::nullopt;
  std::u16string copy = text.bstrVal;
  VariantClear(&text);
  return copy;
}

void CWebApp::OnStatusTextChange(const char16_t* text) {
  if (m_pContainer) m_pContainer->SetStatusText(text);
}

void CWebApp::OnTitleChange(const char16_t* title) {
  constexpr size_t kLongest = 259;
  if (title) SetWindowTextW(m_hWnd, std::u16string(title).substr(0, kLongest).c_str());
}

void CWebApp::OnCommandStateChange(int command, int enable) {
  // The browser also reports other commands under this event; they change nothing here.
  if (command == CSC_NAVIGATEFORWARD) m_bCanGoForward = enable;
  if (command == CSC_NAVIGATEBACK) m_bCanGoBack = enable;
}

// Whether the callback has taken the address over.
bool CWebApp::TranslateScheme(const VARIANT* address, VARIANT_BOOL* cancel) {
  if (!m_pCallback || !address || address->vt != VT_BSTR || !address->bstrVal ||
      !StartsWith(address->bstrVal, kScheme))
    return false;
  char16_t target[MAX_PATH] = {};
  // The callback gets only what follows the scheme. The buffer is zeroed before and closed after,
  // so it ends properly whatever was written.
  if (!m_pCallback->TranslateSchemeUrl(address->bstrVal + kScheme.size(), target, MAX_PATH)) return false;
  target[MAX_PATH - 1] = 0;
  *cancel = VARIANT_TRUE;
  // The old navigation is cancelled first, then the new one starts and passes through
  // OnBeforeNavigate2 itself. An empty target means that the callback has dealt with the address
  // and no page follows.
  if (*target) NavigateTo(target);
  return true;
}

void CWebApp::OnBeforeNavigate2(IDispatch*, VARIANT* address, VARIANT*, VARIANT*, VARIANT*, VARIANT*,
                                VARIANT_BOOL* cancel) {
  if (TranslateScheme(address, cancel)) return;
  // The scheme goes first, so such addresses neither use up the one navigation allowed inside nor
  // reach the user's browser. In state 1 the page stays where it is, even for an address that
  // isn't opened outside.
  if (m_nOpenExternalState == 0) {
    m_nOpenExternalState = 1;
  } else if (m_nOpenExternalState == 1) {
    auto text = TextOf(address);
    if (!text) return;
    // The page chose the address, and it may start no other program than the user's browser.
    if (StartsWith(text->c_str(), u"http://") || StartsWith(text->c_str(), u"https://"))
      ShellExecuteW(m_hWnd, nullptr, text->c_str(), nullptr, nullptr, SW_SHOWDEFAULT);
    *cancel = VARIANT_TRUE;
  }
}

void CWebApp::OnNavigateComplete2(IDispatch*, VARIANT*) {
  if (!m_bDpiZoom || !m_pBrowser2) return;
  // The browser's own zoom is asked once and kept as the base. Scaling starts from it for each
  // page, so the factor doesn't multiply from one page to the next.
  if (m_nZoom == 0) {
    VARIANT zoom = {};
    m_pBrowser2->ExecWB(OLECMDID_OPTICAL_ZOOM, OLECMDEXECOPT_DODEFAULT, nullptr, &zoom);
    // Stays 0 when the question fails, as the variant began empty.
    m_nZoom = zoom.lVal;
    OSVERSIONINFOW version = SystemVersion();
    if (version.dwPlatformId == VER_PLATFORM_WIN32_NT && version.dwMajorVersion == 6 &&
        version.dwMinorVersion == 2)
      m_nZoom = std::min(m_nZoom, 200);
  }
  if (m_nZoom == 0) return;  // not known yet; the next page asks again
  VARIANT zoom = {VT_I4};
  // Only the scaled value goes to the browser; m_nZoom keeps the unscaled one.
  zoom.lVal = g_dpiInfo.ScaleXStepped(m_nZoom);
  m_pBrowser2->ExecWB(OLECMDID_OPTICAL_ZOOM, OLECMDEXECOPT_DODEFAULT, &zoom, nullptr);
}
