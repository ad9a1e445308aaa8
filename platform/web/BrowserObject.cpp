// The browser control: the host's calls on one side, a page on the other.
#include <array>
#include <cmath>

#include "platform/ComObject.h"
#include "platform/desktop/Desktop.h"
#include "platform/shell/ShellExecute.h"
#include "platform/text/Unicode.h"
#include "platform/web/Addresses.h"
#include "platform/web/BrowserControl.h"
#include "platform/web/WebView.h"
#include "platform/window/WindowObject.h"

namespace platform {

namespace {

// A text for the time of a call.
struct TextVariant : VARIANT {
  // Owns the string until the destructor frees it. Raise copies only the plain VARIANT, so a
  // temporary lives long enough: it goes after the call has returned. A copy of the whole would
  // free the string twice, hence the deleted constructor.
  explicit TextVariant(const std::string& text) : VARIANT{VT_BSTR} {
    bstrVal = SysAllocString(Utf16(text).c_str());
  }
  ~TextVariant() { VariantClear(this); }
  TextVariant(const TextVariant&) = delete;
};

// The result points at the caller's variable, which must outlive the event.
VARIANT ByReference(VARIANT& value) {
  VARIANT reference = {VT_BYREF | VT_VARIANT};
  reference.pvarVal = &value;
  return reference;
}

// This is how a sink answers: it writes through the pointer, and the caller reads its own variable
// after Raise.
VARIANT ByReference(VARIANT_BOOL& value) {
  VARIANT reference = {VT_BYREF | VT_BOOL};
  reference.pboolVal = &value;
  return reference;
}

VARIANT Number(LONG value) {
  VARIANT number = {VT_I4};
  number.lVal = value;
  return number;
}

VARIANT Truth(bool value) {
  VARIANT truth = {VT_BOOL};
  truth.boolVal = value ? VARIANT_TRUE : VARIANT_FALSE;
  return truth;
}

using Interfaces = ComObject<IWebBrowser2, IOleObject, IPersistStreamInit, IOleInPlaceObject,
                             IOleInPlaceActiveObject, IConnectionPointContainer, IConnectionPoint>;

// The host first sets a site, then activates with DoVerb, which makes m_view; until then loading,
// zooming and showing answer E_UNEXPECTED. The page reports back through the WebViewListener
// methods, which either raise an event at m_sink or ask the site.
class BrowserObject : public Interfaces, WebViewListener {
 public:
  HRESULT QueryInterface(const GUID& iid, void** object) override {
    // These two are bases of IWebBrowser2 and missing from the list in Interfaces, so the request
    // is answered with the derived interface, whose table begins with theirs.
    bool isBase = iid == IWebBrowser::kIid || iid == IDispatch::kIid;
    return Interfaces::QueryInterface(isBase ? IWebBrowser2::kIid : iid, object);
  }

  HRESULT SetClientSite(IOleClientSite* site) override;
  HRESULT DoVerb(LONG verb, MSG*, IOleClientSite*, LONG, HWND, const RECT* place) override;
  // Only the page goes; site and sink stay, so a later activation can make a new page. Closing
  // twice does no harm.
  HRESULT Close(DWORD) override {
    m_view.reset();
    return S_OK;
  }
  HRESULT InitNew() override { return S_OK; }
  // Deactivating drops the page too, so the host has to activate and navigate again afterwards.
  HRESULT InPlaceDeactivate() override { return Close(OLECLOSE_NOSAVE); }
  HRESULT UIDeactivate() override { return S_OK; }
  HRESULT SetObjectRects(const RECT* place, const RECT*) override;
  // A page gets its keys before any window does.
  HRESULT TranslateAccelerator(MSG*) override { return S_FALSE; }

  HRESULT FindConnectionPoint(const GUID& events, IConnectionPoint** point) override;
  HRESULT Advise(IUnknown* sink, DWORD* cookie) override;
  HRESULT Unadvise(DWORD cookie) override;

  HRESULT Navigate(BSTR address, VARIANT*, VARIANT*, VARIANT*, VARIANT*) override;
  HRESULT Navigate2(VARIANT* address, VARIANT*, VARIANT*, VARIANT*, VARIANT*) override;
  HRESULT Refresh() override;
  HRESULT Stop() override;
  HRESULT ExecWB(int command, int, VARIANT* in, VARIANT* out) override;
  HRESULT put_Silent(VARIANT_BOOL silent) override;
  HRESULT put_RegisterAsDropTarget(VARIANT_BOOL accept) override;

  // Nobody drives the browser by number.
  HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, LONG*) override { return E_NOTIMPL; }
  HRESULT Invoke(LONG, const GUID&, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
    return E_NOTIMPL;
  }

 private:
  // One sink at a time needs just one cookie; 0 is left to mean none.
  static constexpr DWORD kCookie = 1;

  bool OnBeforeNavigate(const std::string& address) override;
  void OnNavigated(const std::string& address) override;
  void OnNavigateError(const std::string& address, int status) override;
  void OnDownload(bool begins) override { Raise(begins ? DISPID_DOWNLOADBEGIN : DISPID_DOWNLOADCOMPLETE); }
  void OnHistoryChanged(bool canGoBack, bool canGoForward) override;
  void OnTitle(const std::string& title) override { Raise(DISPID_TITLECHANGE, TextVariant(title)); }
  void OnStatusText(const std::string& text) override { Raise(DISPID_STATUSTEXTCHANGE, TextVariant(text)); }
  void OnClosing() override;
  void OnNewWindow(const std::string& address) override;
  bool WantsContextMenu() override;
  PageOptions GetPageOptions() override;

  template <class... Arguments>
  void Raise(LONG event, const Arguments&... arguments);
  VARIANT Self();
  HRESULT Activate();

  ComPtr<IOleClientSite> m_site;
  ComPtr<IDispatch> m_sink;
  // Filled by Activate from the site. It may be a child window, while the page itself is made in
  // the top window.
  HWND m_host = nullptr;
  bool m_isSilent = false, m_takesDrops = true;
  std::unique_ptr<WebView> m_view;
};

// The sink may let go of the browser while it hears of something.
template <class... Arguments>
void BrowserObject::Raise(LONG event, const Arguments&... arguments) {
  // Without a sink the event is dropped and a cancel flag keeps the value its caller gave it.
  if (!m_sink) return;
  // The local pointer takes over this reference. The sink may call Unadvise from inside Invoke,
  // which empties m_sink, and would otherwise be gone in the middle of its own call.
  m_sink->AddRef();
  ComPtr<IDispatch> sink(m_sink.Get());
  std::array<VARIANT, sizeof...(arguments)> lastFirst;
  // Invoke expects the arguments in reverse. With two of them place starts at 2: the first goes to
  // index 1, the second to index 0.
  size_t place = sizeof...(arguments);
  ((lastFirst[--place] = arguments), ...);
  DISPPARAMS parameters = {lastFirst.data(), nullptr, sizeof...(arguments), 0};
  sink->Invoke(event, GUID{}, 0, DISPATCH_METHOD, &parameters, nullptr, nullptr, nullptr);
}

// Lent without AddRef, as is usual for an argument: a sink that wants to keep the browser adds its
// own reference.
VARIANT BrowserObject::Self() {
  VARIANT self = {VT_DISPATCH};
  self.pdispVal = static_cast<IWebBrowser2*>(this);
  return self;
}

bool BrowserObject::OnBeforeNavigate(const std::string& address) {
  TextVariant url(address);
  VARIANT none = {};
  VARIANT_BOOL cancel = VARIANT_FALSE;
  // Flags, frame, post data and headers all refer to the same empty value; the event needs them in
  // their places, between the address and the cancel flag.
  VARIANT nothing = ByReference(none);
  Raise(DISPID_BEFORENAVIGATE2, Self(), ByReference(url), nothing, nothing, nothing, nothing,
        ByReference(cancel));
  // Anything but VARIANT_FALSE from the sink cancels the navigation.
  return cancel != VARIANT_FALSE;
}

void BrowserObject::OnNavigated(const std::string& address) {
  TextVariant url(address);
  Raise(DISPID_NAVIGATECOMPLETE2, Self(), ByReference(url));
}

void BrowserObject::OnNavigateError(const std::string& address, int status) {
  TextVariant url(address);
  VARIANT frame = {}, code = Number(status);
  VARIANT_BOOL cancel = VARIANT_FALSE;
  Raise(DISPID_NAVIGATEERROR, Self(), ByReference(url), ByReference(frame), ByReference(code),
        ByReference(cancel));
}

void BrowserObject::OnHistoryChanged(bool canGoBack, bool canGoForward) {
  // Each event speaks of one command only, so a change takes two.
  Raise(DISPID_COMMANDSTATECHANGE, Number(CSC_NAVIGATEFORWARD), Truth(canGoForward));
  Raise(DISPID_COMMANDSTATECHANGE, Number(CSC_NAVIGATEBACK), Truth(canGoBack));
}

// Whatever the sink answers, closing is the host's to do.
void BrowserObject::OnClosing() {
  VARIANT_BOOL cancel = VARIANT_FALSE;
  Raise(DISPID_WINDOWCLOSING, Truth(false), ByReference(cancel));
}

// A page may show the user another page, and start nothing else.
void BrowserObject::OnNewWindow(const std::string& address) {
  if (IsWebAddress(address))
    ShellExecuteW(m_host, nullptr, Utf16(address).c_str(), nullptr, nullptr, SW_SHOWDEFAULT);
}

namespace {

// Empty when the object is null or doesn't know the interface, so callers need one test for both.
// The reference that QueryInterface hands out belongs to the returned pointer.
template <class Interface>
ComPtr<Interface> Ask(IUnknown* object) {
  ComPtr<Interface> answer;
  if (object) object->QueryInterface(Interface::kIid, answer.PutVoid());
  return answer;
}

}  // namespace

bool BrowserObject::WantsContextMenu() {
  auto host = Ask<IDocHostUIHandler>(m_site.Get());
  POINT place = {};
  // S_OK means that the host dealt with the menu itself. Any other answer, or a host without this
  // interface, leaves it to the page.
  return !host || host->ShowContextMenu(0, &place, nullptr, nullptr) != S_OK;
}

PageOptions BrowserObject::GetPageOptions() {
  // All but the size starts at zero, so a host that has no handler or fills in nothing doesn't
  // turn scrolling off.
  DOCHOSTUIINFO info = {sizeof(info)};
  if (auto host = Ask<IDocHostUIHandler>(m_site.Get())) host->GetHostInfo(&info);
  return {!(info.dwFlags & DOCHOSTUIFLAG_SCROLL_NO), m_isSilent, m_takesDrops};
}

HRESULT BrowserObject::SetClientSite(IOleClientSite* site) {
  // ComPtr takes over a reference without adding one. Adding it before the old site is released
  // also keeps a site alive that is set twice. Null lets go of the host.
  if (site) site->AddRef();
  m_site = ComPtr<IOleClientSite>(site);
  return S_OK;
}

HRESULT BrowserObject::Activate() {
  // A second activation keeps the page and only places it anew, through DoVerb.
  if (m_view) return S_OK;
  auto site = Ask<IOleInPlaceSite>(m_site.Get());
  if (!site || site->GetWindow(&m_host) != S_OK) return E_FAIL;
  auto host = FindWindowObject(m_host);
  // The top window must be on the desktop first, because the view is made inside it and not inside
  // m_host.
  if (!host || !ShowOnDesktop(host->Top(), true)) return E_FAIL;
  m_view = GetDesktop()->MakeWebView(host->Top().handle, *this);
  return m_view ? S_OK : E_FAIL;
}

HRESULT BrowserObject::DoVerb(LONG verb, MSG*, IOleClientSite*, LONG, HWND, const RECT* place) {
  if (verb == OLEIVERB_INPLACEACTIVATE) {
    HRESULT result = Activate();
    return FAILED(result) ? result : SetObjectRects(place, place);
  }
  if (!m_view) return E_UNEXPECTED;
  // Of the remaining verbs, one gives the page the focus and OLEIVERB_HIDE hides it; any other
  // shows it.
  if (verb == OLEIVERB_UIACTIVATE)
    m_view->Focus();
  else
    m_view->Show(verb != OLEIVERB_HIDE);
  return S_OK;
}

HRESULT BrowserObject::SetObjectRects(const RECT* place, const RECT*) {
  auto host = FindWindowObject(m_host);
  if (!m_view || !host || !place) return E_UNEXPECTED;
  POINT client = host->ClientOnScreen();
  RECT picture = host->Top().PictureOnScreen();
  // The host counts from its client area, the view from the top window's picture. With the client
  // at (110, 150) and the picture at (100, 100) the shift is (10, 50), so {0, 0, 300, 200} becomes
  // {10, 50, 310, 250}. The shift is worked out anew at each call.
  int dx = client.x - picture.left, dy = client.y - picture.top;
  m_view->Place({place->left + dx, place->top + dy, place->right + dx, place->bottom + dy});
  return S_OK;
}

HRESULT BrowserObject::FindConnectionPoint(const GUID& events, IConnectionPoint** point) {
  *point = events == DIID_DWebBrowserEvents2 ? this : nullptr;
  if (!*point) return E_NOINTERFACE;
  // The browser is its own connection point, and the caller releases it like any other.
  AddRef();
  return S_OK;
}

HRESULT BrowserObject::Advise(IUnknown* sink, DWORD* cookie) {
  // A second sink is refused until the first has gone through Unadvise.
  if (m_sink) return E_FAIL;
  // Events arrive through Invoke, so a sink without IDispatch is turned away with cookie 0.
  m_sink = Ask<IDispatch>(sink);
  *cookie = m_sink ? kCookie : 0;
  return m_sink ? S_OK : E_NOINTERFACE;
}

HRESULT BrowserObject::Unadvise(DWORD cookie) {
  if (cookie != kCookie || !m_sink) return E_INVALIDARG;
  m_sink.Reset();
  return S_OK;
}

HRESULT BrowserObject::Navigate(BSTR address, VARIANT*, VARIANT*, VARIANT*, VARIANT*) {
  if (!address) return E_INVALIDARG;
  if (!m_view) return E_UNEXPECTED;
  m_view->Load(Utf8(address));
  return S_OK;
}

HRESULT BrowserObject::Navigate2(VARIANT* address, VARIANT*, VARIANT*, VARIANT*, VARIANT*) {
  // Only a plain string counts; one passed by reference has another vt and is refused.
  return address->vt == VT_BSTR ? Navigate(address->bstrVal, nullptr, nullptr, nullptr, nullptr)
                                : E_INVALIDARG;
}

HRESULT BrowserObject::Refresh() {
  if (!m_view) return E_UNEXPECTED;
  m_view->Reload();
  return S_OK;
}

HRESULT BrowserObject::Stop() {
  if (!m_view) return E_UNEXPECTED;
  m_view->Stop();
  return S_OK;
}

HRESULT BrowserObject::ExecWB(int command, int, VARIANT* in, VARIANT* out) {
  if (command != OLECMDID_OPTICAL_ZOOM) return E_NOTIMPL;
  if (!m_view) return E_UNEXPECTED;
  // Percent becomes a factor: 150 gives 1.5. Without a VT_I4 value the zoom is only read.
  if (in && in->vt == VT_I4) m_view->SetZoom(in->lVal / 100.0);
  // Read after the change, so it tells the new zoom. Rounding matters: 1.15 * 100 falls just short
  // of 115 and a plain cast would give 114.
  if (out) *out = Number(static_cast<LONG>(std::lround(m_view->GetZoom() * 100)));
  return S_OK;
}

HRESULT BrowserObject::put_Silent(VARIANT_BOOL silent) {
  // Only stored here; it takes effect when the view asks GetPageOptions.
  m_isSilent = silent != VARIANT_FALSE;
  return S_OK;
}

HRESULT BrowserObject::put_RegisterAsDropTarget(VARIANT_BOOL accept) {
  m_takesDrops = accept != VARIANT_FALSE;
  return S_OK;
}

}  // namespace

// The object has an IUnknown in each of its interfaces; the cast says which one is meant.
IUnknown* NewBrowserObject() { return static_cast<IWebBrowser2*>(new BrowserObject); }

}  // namespace platform
