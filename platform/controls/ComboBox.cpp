/*
 * Builds a combo box from three windows: the field, an edit child if the style asks for one, and a
 * popup list. The list holds the entries and the selection, and ComboBox::Handle passes entry
 * messages on to it. Open notes the selection in m_before; Close puts it back or accepts the new
 * one and sends CBN_SELCHANGE. Navigation keys in the edit child go through EditProcedure to the
 * same Handle, so both kinds of box share one path.
 */
#include "platform/controls/ComboBox.h"

#include <algorithm>

#include "platform/Errors.h"
#include "platform/controls/Control.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/DropList.h"
#include "platform/controls/Edit.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {
namespace {

constexpr int kEditId = 1001;

// What the list answers in the combo box's place.
constexpr struct {
  // Both parameters pass unchanged, so a pair belongs here only if the two messages use them
  // alike. CB_SETCURSEL and CB_RESETCONTENT stay out because the field must be brought up to date
  // after them.
  UINT asked, passedOn;
} kListMessages[] = {
    {CB_ADDSTRING, LB_ADDSTRING},       {CB_DELETESTRING, LB_DELETESTRING},
    {CB_GETCOUNT, LB_GETCOUNT},         {CB_GETCURSEL, LB_GETCURSEL},
    {CB_GETLBTEXT, LB_GETTEXT},         {CB_GETLBTEXTLEN, LB_GETTEXTLEN},
    {CB_INSERTSTRING, LB_INSERTSTRING}, {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
};

class ComboBox : public Control {
 public:
  // Scroll bars are meant for the list, which has its own.
  explicit ComboBox(HWND window) : Control(window) {
    // The object is made during WM_NCCREATE, so the bits are gone before Make runs.
    SetWindowLongPtrW(window, GWL_STYLE, GetStyle() & ~(WS_VSCROLL | WS_HSCROLL));
  }
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  bool HasEdit() const { return m_edit != nullptr; }
  // With an edit field the focus sits in that child, never for long in the outer window, so the
  // child is what to compare with.
  bool HasKeyboard() const { return GetFocus() == (m_edit ? m_edit : m_window); }
  LRESULT AskList(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
    return SendMessageW(m_list, message, wParam, lParam);
  }
  int GetSelected() const { return static_cast<int>(AskList(LB_GETCURSEL)); }
  std::u16string GetSelectedText() const;

  void Make(const CREATESTRUCTW& create);
  int GetHeight() const { return GetLineHeight() + Scaled(8); }
  RECT GetButton() const;
  RECT GetItem() const;
  void Paint(HDC context) override;
  void FontChanged() override;

  void Open();
  void Close(bool isChosen);
  bool Key(int key);
  // Another entry was chosen by keys.
  void Chosen();
  // What is chosen now stands in the edit field, too.
  void ShowSelected();
  LRESULT GetDialogCode(const MSG* message) const;
  LRESULT AnswerInfo(COMBOBOXINFO& info) const;

  HWND m_list = nullptr, m_edit = nullptr;
  bool m_isOpen = false;
  int m_before = -1;  // what was chosen when the list opened
  // Zero means as wide as the field; Open takes the larger of the two.
  int m_listWidth = 0;
  std::u16string m_cue;
};

// Lets GetComboBoxInfo reach the object behind a window; lParam carries the COMBOBOXINFO, checked
// before sending.
constexpr UINT kGetInfo = 0x0164;

// The keys that open the list and walk through it come from the edit field.
LRESULT EditProcedure(HWND edit, UINT message, WPARAM wParam, LPARAM lParam) {
  HWND combo = GetParent(edit);
  bool isListKey = wParam == VK_UP || wParam == VK_DOWN || wParam == VK_PRIOR || wParam == VK_NEXT ||
                   wParam == VK_F4 || wParam == VK_RETURN || wParam == VK_ESCAPE;
  // The edit field doesn't see these keys itself; the combo box's answer is returned in its place.
  if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && isListKey)
    return SendMessageW(combo, message, wParam, lParam);
  if (message == WM_GETDLGCODE) return SendMessageW(combo, message, wParam, lParam) | DLGC_HASSETSEL;
  // Make replaces the procedure of the edit window, so the class's own one is looked up once and
  // called for the rest.
  static const WNDPROC s_edit = [] {
    WNDCLASSEXW description = {};
    GetClassInfoExW(nullptr, u"Edit", &description);
    return description.lpfnWndProc;
  }();
  return CallWindowProcW(s_edit, edit, message, wParam, lParam);
}

LRESULT ComboBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  for (auto [asked, passedOn] : kListMessages)
    if (message == asked) return AskList(passedOn, wParam, lParam);
  switch (message) {
    case WM_CREATE: Make(*reinterpret_cast<const CREATESTRUCTW*>(lParam)); return 0;
    case WM_DESTROY: DestroyWindow(m_list); break;
    case WM_WINDOWPOSCHANGING: reinterpret_cast<WINDOWPOS*>(lParam)->cy = GetHeight(); break;
    case WM_SIZE:
      if (RECT item = GetItem(); HasEdit())
        MoveWindow(m_edit, item.left, item.top, item.right - item.left, item.bottom - item.top, TRUE);
      Repaint();
      break;
    case WM_GETDLGCODE: return GetDialogCode(reinterpret_cast<const MSG*>(lParam));
    case kGetInfo: return AnswerInfo(*reinterpret_cast<COMBOBOXINFO*>(lParam));

    case WM_SETTEXT:
    case WM_GETTEXT:
    case WM_GETTEXTLENGTH: {
      if (HasEdit()) return SendMessageW(m_edit, message, wParam, lParam);
      if (message == WM_SETTEXT) return CB_ERR;
      std::u16string text = GetSelectedText();
      if (message == WM_GETTEXTLENGTH) return static_cast<LRESULT>(text.size());
      // A size of zero must leave here, as wParam - 1 would wrap around. With wParam 4, "Apple" is
      // copied as "App" plus the closing zero, and the answer is 3.
      if (wParam == 0) return 0;
      auto* buffer = reinterpret_cast<char16_t*>(lParam);
      size_t length = text.copy(buffer, wParam - 1);
      buffer[length] = 0;
      return static_cast<LRESULT>(length);
    }
    case CB_RESETCONTENT:
      AskList(LB_RESETCONTENT);
      ShowSelected();
      return 0;
    // A choice set by the program updates the field but sends no CBN_SELCHANGE.
    case CB_SETCURSEL: {
      LRESULT answer = AskList(LB_SETCURSEL, wParam);
      ShowSelected();
      return answer;
    }
    case CB_SHOWDROPDOWN: wParam ? Open() : Close(false); return TRUE;
    case CB_GETDROPPEDSTATE: return m_isOpen;
    case CB_SETDROPPEDWIDTH: m_listWidth = static_cast<int>(wParam); return m_listWidth;
    case CB_SETCUEBANNER:
      m_cue = lParam ? reinterpret_cast<const char16_t*>(lParam) : u"";
      Repaint();
      return TRUE;
    case kDropListClosed: Close(wParam); return 0;

    case WM_SETFOCUS:
      // The keyboard goes on to the edit field, whose EN_SETFOCUS then leads to CBN_SETFOCUS
      // below; telling it here as well would report it twice.
      if (HasEdit()) {
        SetFocus(m_edit);
        return 0;
      }
      Tell(CBN_SETFOCUS);
      break;
    case WM_KILLFOCUS:
      // With an edit field this only means that the focus moved from the outer window, often into
      // that very child, so nothing is closed or told.
      if (HasEdit()) break;
      Close(false);
      Tell(CBN_KILLFOCUS);
      break;
    case WM_COMMAND:
      // EN_CHANGE also follows when ShowSelected fills the field. Then the text equals the
      // selected entry and the selection stays. Other text clears it and sets m_before to -1, so a
      // later cancel doesn't bring the old entry back.
      if (LOWORD(wParam) != kEditId) break;
      if (HIWORD(wParam) == EN_KILLFOCUS) Close(false);
      // What was typed is none of the entries any more.
      if (HIWORD(wParam) == EN_CHANGE && GetText() != GetSelectedText())
        m_before = static_cast<int>(AskList(LB_SETCURSEL, static_cast<WPARAM>(-1)));
      if (HIWORD(wParam) == EN_SETFOCUS || HIWORD(wParam) == EN_KILLFOCUS) {
        Repaint();
        Tell(HIWORD(wParam) == EN_SETFOCUS ? CBN_SETFOCUS : CBN_KILLFOCUS);
      }
      return 0;
    // What the edit field and the list ask of their parent.
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    // The parameters stay as they are, so the listener sees the handle of the edit field or list,
    // not of the combo box.
    case WM_CTLCOLORSTATIC: return SendMessageW(GetListener(), message, wParam, lParam);
    case WM_CANCELMODE: Close(false); break;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      // The focus must move before the list opens: taking it from the edit field sends
      // EN_KILLFOCUS, which would close an open list.
      SetFocus(m_window);
      Open();
      return 0;
    case WM_SYSKEYDOWN:
      // Alt with an arrow opens or accepts. Other system keys, such as Alt+F4, go on to the
      // default handling.
      if (wParam != VK_DOWN && wParam != VK_UP) break;
      m_isOpen ? Close(true) : Open();
      return 0;
    case WM_KEYDOWN:
      if (Key(static_cast<int>(wParam))) return 0;
      break;
    case WM_CHAR: {
      // The list searches by the typed character and reports nothing back, so a change shows only
      // by comparing the selection before and after.
      int before = GetSelected();
      AskList(WM_CHAR, wParam);
      if (GetSelected() != before) Chosen();
      return 0;
    }
    default: break;
  }
  return Control::Handle(message, wParam, lParam);
}

void ComboBox::Make(const CREATESTRUCTW& create) {
  m_list = DropList::Make(m_window);
  // The list is still empty here, so sorting applies from the first entry added.
  if (GetStyle() & CBS_SORT)
    SetWindowLongPtrW(m_list, GWL_STYLE, GetWindowLongPtrW(m_list, GWL_STYLE) | LBS_SORT);
  // CBS_DROPDOWNLIST has two bits, and both must be set to go without an edit field: 2 & 3 is 2,
  // so CBS_DROPDOWN gets one.
  if ((GetStyle() & CBS_DROPDOWNLIST) != CBS_DROPDOWNLIST) {
    m_edit = CreateWindowExW(0, u"Edit", create.lpszName, WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 0, 0, 0, 0,
                             m_window, reinterpret_cast<HMENU>(intptr_t{kEditId}), nullptr, nullptr);
    SetWindowLongPtrW(m_edit, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(EditProcedure));
  }
  // Gives the window its height and the parts their font even if no WM_SETFONT ever comes.
  FontChanged();
}

void ComboBox::FontChanged() {
  for (HWND part : {m_list, m_edit})
    if (part) SendMessageW(part, WM_SETFONT, reinterpret_cast<WPARAM>(m_font), 0);
  RECT window = {};
  GetWindowRect(m_window, &window);
  SetWindowPos(m_window, nullptr, 0, 0, window.right - window.left, GetHeight(),
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  Repaint();
}

// In a client area of 200 by 24 with scroll bars 17 wide, the button is {181, 2, 198, 22} and
// GetItem gives {2, 2, 181, 22}.
RECT ComboBox::GetButton() const {
  RECT client = GetClient();
  int right = client.right - 2;
  return {right - GetSystemMetrics(SM_CXVSCROLL), 2, right, client.bottom - 2};
}

RECT ComboBox::GetItem() const {
  RECT button = GetButton();
  return {2, button.top, button.left, button.bottom};
}

std::u16string ComboBox::GetSelectedText() const {
  auto selected = static_cast<WPARAM>(GetSelected());
  LRESULT length = AskList(LB_GETTEXTLEN, selected);
  // With nothing selected the index is -1, which the list refuses, so the result is empty.
  if (length == LB_ERR) return {};
  std::u16string text(static_cast<size_t>(length), u'\0');
  AskList(LB_GETTEXT, selected, reinterpret_cast<LPARAM>(text.data()));
  return text;
}

void ComboBox::Paint(HDC context) {
  RECT client = GetClient(), button = GetButton(), text = GetItem();
  // Must come before GetTextColor below, since the listener may set the text colour in this
  // context while answering.
  HBRUSH background = AskColors(WM_CTLCOLOREDIT, context);
  FillRect(context, &client, background);
  FrameRect(context, &client, GetSysColorBrush(HasKeyboard() || m_isOpen ? COLOR_HIGHLIGHT : COLOR_3DSHADOW));
  COLORREF color = IsEnabled() ? GetTextColor(context) : GetSysColor(COLOR_GRAYTEXT);
  DrawChevron(context, {(button.left + button.right) / 2.0, (button.top + button.bottom) / 2.0}, color);
  // The edit child paints its own text over the item's area.
  if (HasEdit()) return;

  std::u16string shown = GetSelectedText();
  SetTextColor(context, GetSelected() < 0 ? GetSysColor(COLOR_GRAYTEXT) : color);
  SetBkMode(context, TRANSPARENT);
  text.left += Scaled(3);
  DrawTextW(context, (GetSelected() < 0 ? m_cue : shown).c_str(), -1, &text,
            DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

void ComboBox::Open() {
  if (m_isOpen || !IsEnabled()) return;
  Tell(CBN_DROPDOWN);
  // The listener may destroy the window while it handles CBN_DROPDOWN. It may also fill the list
  // then, so the selection and the size are taken only afterwards.
  if (!IsWindow(m_window)) return;
  RECT field = {};
  GetWindowRect(m_window, &field);
  m_before = GetSelected();
  m_isOpen = true;
  DropList::Open(m_list, field, std::max(m_listWidth, static_cast<int>(field.right - field.left)));
  Repaint();
}

void ComboBox::Close(bool isChosen) {
  if (!m_isOpen) return;
  // Cleared before the list is hidden, so that a kDropListClosed arriving meanwhile finds nothing
  // left to close.
  m_isOpen = false;
  ShowWindow(m_list, SW_HIDE);
  // If entry 2 was chosen at opening and the mouse went on to 5, cancelling returns to 2 silently;
  // accepting keeps 5 and tells the listener.
  if (!isChosen) AskList(LB_SETCURSEL, static_cast<WPARAM>(m_before));
  Repaint();
  if (!isChosen) return;
  // The field is filled first, so a listener that reads the text on CBN_SELCHANGE gets the new
  // one.
  ShowSelected();
  Tell(CBN_SELCHANGE);
}

bool ComboBox::Key(int key) {
  if (key == VK_F4) {
    m_isOpen ? Close(true) : Open();
    return true;
  }
  // Only an open list takes these two; otherwise the result is false and they get the default
  // handling.
  if (m_isOpen && (key == VK_RETURN || key == VK_ESCAPE)) {
    Close(key == VK_RETURN);
    return true;
  }
  int before = GetSelected();
  AskList(WM_KEYDOWN, static_cast<WPARAM>(key));
  if (GetSelected() != before) Chosen();
  // These count as handled even when the selection is at an end and can't move.
  return key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
}

// With the list open, the choice counts once it closes.
void ComboBox::Chosen() {
  if (m_isOpen) return;
  ShowSelected();
  Tell(CBN_SELCHANGE);
}

void ComboBox::ShowSelected() {
  if (HasEdit()) {
    SetWindowTextW(m_edit, GetSelectedText().c_str());
    // With all of it selected, the next typed character replaces the entry's text.
    SendMessageW(m_edit, EM_SETSEL, 0, -1);
  }
  Repaint();
}

LRESULT ComboBox::GetDialogCode(const MSG* message) const {
  bool endsList = message && message->message == WM_KEYDOWN &&
                  (message->wParam == VK_RETURN || message->wParam == VK_ESCAPE);
  // Return and Escape are claimed only while the list is open, so that they close it; at other
  // times the dialog keeps them for its own buttons. The message may be null when only the general
  // wishes are asked.
  return DLGC_WANTARROWS | DLGC_WANTCHARS | (m_isOpen && endsList ? DLGC_WANTALLKEYS : 0);
}

LRESULT ComboBox::AnswerInfo(COMBOBOXINFO& info) const {
  constexpr DWORD kPressed = 8;
  info.rcItem = GetItem();
  info.rcButton = GetButton();
  info.stateButton = m_isOpen ? kPressed : 0;
  info.hwndCombo = m_window;
  info.hwndItem = m_edit;
  info.hwndList = m_list;
  return TRUE;
}

}  // namespace

void RegisterComboBox() {
  // Make creates a window of this class, so it must be registered before the first combo box is
  // made.
  RegisterDropList();
  RegisterControlClass(u"ComboBox", ControlProcedure<ComboBox>, CS_DBLCLKS, IDC_ARROW);
}

}  // namespace platform

BOOL GetComboBoxInfo(HWND combo, COMBOBOXINFO* info) {
  // The size is checked before the message is sent, because AnswerInfo fills all fields without
  // looking at cbSize.
  if (!info || info->cbSize != sizeof(*info)) return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  return SendMessageW(combo, platform::kGetInfo, 0, reinterpret_cast<LPARAM>(info)) ? TRUE : FALSE;
}
