#include "platform/classlib/Wnd.h"

#include <utility>

#include "platform/classlib/Dialog.h"
#include "platform/classlib/HandleObjects.h"
#include "platform/classlib/Menu.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/gdi/LoadImages.h"
#include "platform/window/WindowObject.h"

constinit const CRuntimeClass CWnd::classCWnd = {"CWnd", nullptr};
constinit const MessageMap CWnd::messageMap = {nullptr, {}};

namespace {

HandleObjects<HWND, CWnd, IsWindow>& All() {
  static auto* objects = new HandleObjects<HWND, CWnd, IsWindow>;
  return *objects;
}

// The message that a handler may pass on with Default.
MSG g_current = {};

// From the window that the message is for up to its top: each object may take it.
bool Translate(MSG& message) {
  for (HWND window = message.hwnd; window; window = GetParent(window)) {
    CWnd* object = CWnd::FromHandlePermanent(window);
    if (object && object->PreTranslateMessage(&message)) return true;
    if (!(GetWindowLongPtrW(window, GWL_STYLE) & WS_CHILD)) break;
  }
  return false;
}

void RegisterPlainClass() {
  static const WORD s_registered = [] {
    platform::FilterModalMessages(Translate);
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.style = CS_DBLCLKS;
    description.lpfnWndProc = DefWindowProcW;
    description.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    description.lpszClassName = u"AfxWnd";
    return RegisterClassExW(&description);
  }();
  static_cast<void>(s_registered);
}

bool IsColorQuestion(UINT message) { return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC; }

// As message maps call it.
UINT NameInMap(UINT message) { return IsColorQuestion(message) ? WM_CTLCOLOR : message; }

}  // namespace

CWnd::~CWnd() {
  // Those that lend only an object have no procedure to give back.
  if (m_pfnSuper && IsWindow(m_hWnd)) CWnd::DestroyWindow();
  if (m_hWnd && m_pfnSuper) All().ForgetOwn(m_hWnd);
}

CWnd* CWnd::FromHandlePermanent(HWND window) { return All().FindOwn(window); }
CWnd* CWnd::FromHandle(HWND window) { return All().Find(window, &CWnd::m_hWnd); }

void CWnd::Attach(HWND window) {
  RegisterPlainClass();
  m_hWnd = window;
  All().SetOwn(window, this);
  PreSubclassWindow();
  m_pfnSuper = reinterpret_cast<WNDPROC>(
      SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(&CWnd::Procedure)));
}

void CWnd::AttachToNext() {
  platform::WhenNextWindowIsMade([this](HWND window) { Attach(window); });
}

BOOL CWnd::SubclassWindow(HWND window) {
  if (!IsWindow(window) || FromHandlePermanent(window)) return FALSE;
  Attach(window);
  return TRUE;
}

HWND CWnd::UnsubclassWindow() {
  HWND window = std::exchange(m_hWnd, nullptr);
  WNDPROC super = std::exchange(m_pfnSuper, nullptr);
  if (!window || !super) return window;
  SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(super));
  All().ForgetOwn(window);
  return window;
}

BOOL CWnd::CreateEx(DWORD exStyle, const char16_t* className, const char16_t* text, DWORD style,
                    const RECT& place, CWnd* parent, UINT id, void* parameter) {
  RegisterPlainClass();
  AttachToNext();
  HWND window =
      CreateWindowExW(exStyle, className ? className : u"AfxWnd", text, style, place.left, place.top,
                      place.right - place.left, place.bottom - place.top, HandleOf(parent),
                      reinterpret_cast<HMENU>(static_cast<uintptr_t>(id)), AfxGetResourceHandle(), parameter);
  platform::WhenNextWindowIsMade(nullptr);
  return window != nullptr;
}

BOOL CWnd::DestroyWindow() { return ::DestroyWindow(m_hWnd); }

LRESULT CWnd::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  CWnd* object = FromHandlePermanent(window);
  if (!object) return DefWindowProcW(window, message, wParam, lParam);
  MSG outer = std::exchange(g_current, {window, message, wParam, lParam, 0, {}});
  LRESULT result = object->WindowProc(message, wParam, lParam);
  g_current = outer;
  if (message == WM_NCDESTROY && FromHandlePermanent(window) == object) {
    object->UnsubclassWindow();
    object->PostNcDestroy();
  }
  return result;
}

bool CWnd::CallMap(UINT message, UINT code, UINT id, WPARAM wParam, LPARAM lParam, LRESULT& result) {
  for (const MessageMap* map = GetMessageMap(); map; map = map->base) {
    for (const MessageEntry& entry : map->entries) {
      if (entry.message != message || entry.code != code || id < entry.firstId ||
          (entry.lastId && id > entry.lastId))
        continue;
      result = entry.handler(*this, wParam, lParam);
      return true;
    }
  }
  return false;
}

const MessageMap* CWnd::GetMessageMap() const { return &messageMap; }

LRESULT CWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  LRESULT result = 0;
  if (message == WM_COMMAND) return OnCommand(wParam, lParam) ? 0 : DefWindowProc(message, wParam, lParam);
  if (message == WM_NOTIFY)
    return OnNotify(wParam, lParam, &result) ? result : DefWindowProc(message, wParam, lParam);
  if (CallMap(NameInMap(message), 0, 0, wParam, lParam, result)) return result;
  return DefWindowProc(message, wParam, lParam);
}

namespace {

// What nobody took of an owner's duties is the menu's own business.
bool AskMenu(UINT message, LPARAM lParam) {
  auto* draw = reinterpret_cast<DRAWITEMSTRUCT*>(lParam);
  auto* measure = reinterpret_cast<MEASUREITEMSTRUCT*>(lParam);
  CMenu* menu = nullptr;
  if (message == WM_DRAWITEM && draw->CtlType == ODT_MENU) {
    menu = CMenu::FromHandlePermanent(reinterpret_cast<HMENU>(draw->hwndItem));
    if (menu) menu->DrawItem(draw);
  } else if (message == WM_MEASUREITEM && measure->CtlType == ODT_MENU) {
    menu = CMenu::FromHandlePermanent(platform::GetMeasuredMenu());
    if (menu) menu->MeasureItem(measure);
  }
  return menu != nullptr;
}

}  // namespace

LRESULT CWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  if (AskMenu(message, lParam)) return TRUE;
  HWND asking = IsColorQuestion(message) ? reinterpret_cast<HWND>(lParam)
                : message == WM_DRAWITEM ? reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)->hwndItem
                                         : nullptr;
  CWnd* child = asking != m_hWnd ? FromHandlePermanent(asking) : nullptr;
  LRESULT result = 0;
  if (child && child->OnChildNotify(message, wParam, lParam, &result)) return result;
  return CallWindowProcW(m_pfnSuper ? m_pfnSuper : &DefWindowProcW, m_hWnd, message, wParam, lParam);
}

const MSG& CWnd::GetCurrentMessage() { return g_current; }

LRESULT CWnd::Default() { return DefWindowProc(g_current.message, g_current.wParam, g_current.lParam); }

BOOL CWnd::OnCommand(WPARAM wParam, LPARAM lParam) {
  LRESULT result = 0;
  const HWND self = m_hWnd;
  CWnd* child = FromHandlePermanent(reinterpret_cast<HWND>(lParam));
  if (child && child->OnChildNotify(WM_COMMAND, wParam, lParam, &result)) return TRUE;
  // A button that shows a menu comes back only then, and this window may be gone.
  if (FromHandlePermanent(self) != this) return TRUE;
  return CallMap(WM_COMMAND, HIWORD(wParam), LOWORD(wParam), wParam, lParam, result);
}

BOOL CWnd::OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result) {
  const NMHDR& header = *reinterpret_cast<const NMHDR*>(lParam);
  CWnd* child = FromHandlePermanent(header.hwndFrom);
  if (child && child->OnChildNotify(WM_NOTIFY, wParam, lParam, result)) return TRUE;
  return CallMap(WM_NOTIFY, header.code, static_cast<UINT>(header.idFrom), wParam, lParam, *result);
}

BOOL CWnd::OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
  UINT code = message == WM_COMMAND  ? HIWORD(wParam)
              : message == WM_NOTIFY ? reinterpret_cast<const NMHDR*>(lParam)->code
                                     : 0;
  // A brush that is null leaves the question to the parent.
  return CallMap(NameInMap(message) + kReflected, code, 0, wParam, lParam, *result) &&
         (*result || !IsColorQuestion(message));
}

BOOL CWnd::ModifyStyle(DWORD remove, DWORD add, UINT positionFlags) {
  DWORD old = GetStyle(), style = (old & ~remove) | add;
  if (style == old) return FALSE;
  SetWindowLongPtrW(m_hWnd, GWL_STYLE, style);
  if (positionFlags)
    SetWindowPos(m_hWnd, nullptr, 0, 0, 0, 0,
                 SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | positionFlags);
  return TRUE;
}

CString CWnd::GetWindowText() const { return platform::TextOf(m_hWnd); }

CRect CWnd::GetClientRect() const {
  CRect rect;
  ::GetClientRect(m_hWnd, &rect);
  return rect;
}

CRect CWnd::GetWindowRect() const {
  CRect rect;
  ::GetWindowRect(m_hWnd, &rect);
  return rect;
}

CRect CWnd::ScreenToClient(CRect rect) const {
  POINT corner = {0, 0};
  ClientToScreen(m_hWnd, &corner);
  rect.OffsetRect(-corner.x, -corner.y);
  return rect;
}

void CWnd::CenterWindow() const {
  HWND owner = ::GetParent(m_hWnd);
  CRect own = GetWindowRect(), around;
  if (!::IsWindowVisible(owner) || !::GetWindowRect(owner, &around))
    ::GetWindowRect(GetDesktopWindow(), &around);
  SetWindowPos(m_hWnd, nullptr, (around.left + around.right - own.Width()) / 2,
               (around.top + around.bottom - own.Height()) / 2, 0, 0,
               SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL CWnd::UpdateData(BOOL saveAndValidate) {
  CDataExchange exchange = {this, saveAndValidate};
  DoDataExchange(&exchange);
  return !exchange.m_hasFailed;
}
