/*
 * Hosts one ActiveX control in a window and plays the site, frame and document host that such a
 * control expects. CreateControl makes the object and gives it this container as its site; from
 * then on calls run both ways, verbs and positions to the control, questions about window, frame
 * and behaviour back from it. Both sides hold references to each other, so CloseControl has to
 * part them before the container can go.
 */
#include "ui/browser/Container.h"

#include <algorithm>
#include <string>

#include "platform/text/CodePages.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

namespace {

using platform::ComPtr;

// Null when there is no object or it lacks the interface, so callers need one test for both.
template <class Interface>
ComPtr<Interface> Ask(const ComPtr<IUnknown>& object) {
  ComPtr<Interface> answer;
  if (object) object->QueryInterface(Interface::kIid, answer.PutVoid());
  return answer;
}

}  // namespace

ULONG CContainer::Release() {
  // The count is copied first, because the member is gone after the delete.
  ULONG left = --m_cRef;
  if (!left) delete this;
  return left;
}

HRESULT CContainer::QueryInterface(const GUID& iid, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  // Each base has its own pointer inside the object, so the cast must fit the interface asked for.
  // IUnknown has to give the same pointer every time, since COM compares objects by it.
  if (iid == IID_IUnknown || iid == IID_IOleClientSite) *object = static_cast<IOleClientSite*>(this);
  if (iid == IID_IOleWindow || iid == IID_IOleInPlaceSite) *object = static_cast<IOleInPlaceSite*>(this);
  if (iid == IID_IOleInPlaceUIWindow || iid == IID_IOleInPlaceFrame)
    *object = static_cast<IOleInPlaceFrame*>(this);
  if (iid == IID_IOleControlSite) *object = static_cast<IOleControlSite*>(this);
  if (iid == IID_IDocHostUIHandler) *object = static_cast<IDocHostUIHandler*>(this);
  if (iid == IID_IDispatch) *object = static_cast<IDispatch*>(this);
  if (!*object) return E_NOINTERFACE;
  AddRef();
  return S_OK;
}

void CContainer::CreateControl(const char16_t* name) {
  GUID classId;
  // Takes a class id in braces or a registered name such as Shell.Explorer.
  if (FAILED(CLSIDFromString(name, &classId)) ||
      FAILED(CoCreateInstance(classId, nullptr, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER, IID_IUnknown,
                              m_pUnknown.PutVoid())))
    return;
  // The site comes before InitNew, so the control can already question its host while it sets
  // itself up.
  if (auto control = Ask<IOleObject>(m_pUnknown)) control->SetClientSite(this);
  if (auto storage = Ask<IPersistStreamInit>(m_pUnknown)) storage->InitNew();
}

void CContainer::DoVerb(LONG verb, const RECT* place) {
  if (auto control = Ask<IOleObject>(m_pUnknown)) control->DoVerb(verb, nullptr, this, 0, m_hWndHost, place);
}

void CContainer::ShowControl(BOOL show) {
  if (!show) return DoVerb(OLEIVERB_HIDE, nullptr);
  DoVerb(OLEIVERB_INPLACEACTIVATE, &m_rcPos);
  DoVerb(OLEIVERB_SHOW, &m_rcPos);
}

void CContainer::UIActivateControl(BOOL activate) {
  if (activate) DoVerb(OLEIVERB_UIACTIVATE, &m_rcPos);
}

void CContainer::CloseControl() {
  if (auto control = Ask<IOleObject>(m_pUnknown)) {
    // Nothing is saved. Taking the site away makes the control drop its reference to this
    // container.
    control->Close(OLECLOSE_NOSAVE);
    control->SetClientSite(nullptr);
  }
  if (auto control = Ask<IOleInPlaceObject>(m_pUnknown)) {
    control->UIDeactivate();
    control->InPlaceDeactivate();
  }
  m_pUnknown.Reset();
}

void CContainer::SetLocation(int left, int top, int right, int bottom) {
  m_rcPos = {left, top, right, bottom};
  // The place is kept even without a control, for later verbs. The same rectangle serves as clip,
  // so nothing is cut off.
  if (auto control = Ask<IOleInPlaceObject>(m_pUnknown)) control->SetObjectRects(&m_rcPos, &m_rcPos);
}

int CContainer::TranslateAccelerator(MSG* message) {
  auto control = Ask<IOleInPlaceActiveObject>(m_pUnknown);
  // S_FALSE is a success code too, but means the key wasn't used; only S_OK counts.
  return control && control->TranslateAccelerator(message) == S_OK;
}

IUnknown* CContainer::GetControlUnknown() {
  // Get lends the pointer, so the caller's reference is added by hand; in GetDispatch, Detach
  // passes on the one that Ask obtained.
  if (m_pUnknown) m_pUnknown->AddRef();
  return m_pUnknown.Get();
}

IDispatch* CContainer::GetDispatch() { return Ask<IDispatch>(m_pUnknown).Detach(); }

HRESULT CContainer::GetContainer(IOleContainer** container) {
  *container = nullptr;
  return E_NOINTERFACE;
}

HRESULT CContainer::GetWindow(HWND* window) {
  if (!IsWindow(m_hWndHost)) return S_FALSE;
  *window = m_hWndHost;
  return S_OK;
}

HRESULT CContainer::GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* place,
                                     RECT* clip, OLEINPLACEFRAMEINFO* info) {
  // The control releases the frame it is given, so the frame goes out with a reference of its own.
  AddRef();
  *frame = this;
  *document = nullptr;
  GetClientRect(m_hWndHost, place);
  *clip = *place;
  *info = {sizeof(*info), FALSE, m_hWndHost, nullptr, 0};
  return S_OK;
}

HRESULT CContainer::SetStatusText(const char16_t* text) {
  constexpr size_t kLongest = 259;
  if (!text) return E_POINTER;
  int size = WideCharToMultiByte(CP_ACP, 0, text, -1, nullptr, 0, nullptr, nullptr);
  // The size includes the terminator: "abc" gives 4 and ends as 3 characters. A failed conversion
  // gives 0, and the one byte kept here stops size() - 1 from wrapping round.
  std::string narrow(static_cast<size_t>(std::max(size, 1)), '\0');
  WideCharToMultiByte(CP_ACP, 0, text, -1, narrow.data(), size, nullptr, nullptr);
  narrow.resize(std::min(narrow.size() - 1, kLongest));
  if (IsWindow(m_hWndStatus))
    SendMessageW(m_hWndStatus, WM_USER + 11, 0, reinterpret_cast<LPARAM>(narrow.c_str()));
  return S_OK;
}

HRESULT CContainer::GetExtendedControl(IDispatch** control) {
  if (!control) return E_INVALIDARG;
  AddRef();
  *control = this;
  return S_OK;
}

HRESULT CContainer::GetHostInfo(DOCHOSTUIINFO* info) {
  // With every setting at 0 the page gets neither scroll bars nor selectable text, but keeps its
  // 3D border.
  info->dwFlags = DOCHOSTUIFLAG_OVERRIDEBEHAVIORFACTORY | (m_bScrollBars ? 0 : DOCHOSTUIFLAG_SCROLL_NO) |
                  (m_bNotDialog ? 0 : DOCHOSTUIFLAG_DIALOG) | (m_bNo3DBorder ? DOCHOSTUIFLAG_NO3DBORDER : 0);
  return S_OK;
}

HRESULT CContainer::GetDropTarget(IDropTarget*, IDropTarget** target) {
  // E_NOTIMPL leaves the control its own drop target; S_OK with null puts none in its place.
  if (m_bDropTarget) return E_NOTIMPL;
  *target = nullptr;
  return S_OK;
}
