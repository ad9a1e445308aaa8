/*
 * Decides what a key means to a dialog before the control that it was sent to gets it.
 * IsDialogMessageW offers key presses to PressKey and letters to PressLetter, and dispatches what
 * neither takes. The ways through the dialog rest on ControlsOf, a flat list of the controls in
 * window order, while the controls say through WM_GETDLGCODE what they are and which keys they
 * want. When the keyboard moves, ShowDefault keeps the default look on the button that Enter would
 * press.
 */
#include "platform/dialog/DialogKeys.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/controls/Button.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/Edit.h"
#include "platform/controls/Static.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/text/CaseFold.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

// A push button answers with one of the two: the first while it has the default look, the second
// while it hasn't.
constexpr LRESULT kPushButton = DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON;

DWORD StyleOf(HWND window) { return static_cast<DWORD>(GetWindowLongPtrW(window, GWL_STYLE)); }
LRESULT CodeOf(HWND control) { return SendMessageW(control, WM_GETDLGCODE, 0, 0); }
bool CanUse(HWND control) { return IsWindowVisible(control) && IsWindowEnabled(control); }

// All controls in their order. Those of a page inside the dialog stand where the page does.
void Collect(HWND parent, std::vector<HWND>& controls) {
  for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
    // The page itself is not listed, only what lies in it, and a hidden page is left out with its
    // contents. Single controls are listed even when hidden or disabled, so callers have to ask
    // CanUse.
    if (GetWindowLongPtrW(child, GWL_EXSTYLE) & WS_EX_CONTROLPARENT) {
      if (StyleOf(child) & WS_VISIBLE) Collect(child, controls);
    } else {
      controls.push_back(child);
    }
  }
}

std::vector<HWND> ControlsOf(HWND dialog) {
  std::vector<HWND> controls;
  Collect(dialog, controls);
  return controls;
}

}  // namespace

HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous) {
  std::vector<HWND> controls = ControlsOf(dialog);
  // Going back is going forward through the reversed list.
  if (previous) std::ranges::reverse(controls);
  // An edit field inside a combo box stands for it.
  while (control && GetParent(control) != dialog && std::ranges::find(controls, control) == controls.end())
    control = GetParent(control);
  // Puts the control last, so that the search starts behind it and wraps around: A B C with B
  // becomes C A B. A null control isn't found and nothing is turned, which gives the dialog's
  // first tab stop, or its last when going back.
  auto start = std::ranges::find(controls, control);
  if (start != controls.end()) std::ranges::rotate(controls, start + 1);
  auto next =
      std::ranges::find_if(controls, [](HWND one) { return (StyleOf(one) & WS_TABSTOP) && CanUse(one); });
  return next == controls.end() ? control : *next;
}

HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous) {
  std::vector<HWND> controls = ControlsOf(dialog);
  auto place = std::ranges::find(controls, control);
  if (place == controls.end()) return control;
  // A group reaches from a control with WS_GROUP to just before the next one. If the first and
  // fourth of five controls have the style, the second belongs to the group of the first three.
  auto first = place, last = place + 1;
  while (first != controls.begin() && !(StyleOf(*first) & WS_GROUP)) --first;
  while (last != controls.end() && !(StyleOf(*last) & WS_GROUP)) ++last;
  std::vector<HWND> group(first, last);
  if (previous) std::ranges::reverse(group);
  std::ranges::rotate(group, std::ranges::find(group, control) + 1);
  // After the turn the control itself is last and is accepted in any state, so the search always
  // ends at an element.
  return *std::ranges::find_if(group, [&](HWND one) { return one == control || CanUse(one); });
}

namespace {

int DefaultIdOf(HWND dialog) {
  LRESULT answer = SendMessageW(dialog, DM_GETDEFID, 0, 0);
  // The high word says whether the low word is an id at all. Without that mark Enter means IDOK.
  return HIWORD(static_cast<uint64_t>(answer)) == DC_HASDEFID ? LOWORD(static_cast<uint64_t>(answer)) : IDOK;
}

// Gives the look of the default button to the one that Enter presses while this control has the keyboard.
void ShowDefault(HWND dialog, HWND focused) {
  // A push button that has the keyboard takes Enter for itself, whatever the default id is.
  // PressEnter goes by the same rule, and the two must stay alike.
  HWND pressedByEnter = CodeOf(focused) & kPushButton ? focused : GetDlgItem(dialog, DefaultIdOf(dialog));
  // The old look goes before the new one is given. Asking the code first spares buttons that
  // already look right a needless repaint.
  for (HWND one : ControlsOf(dialog))
    if (one != pressedByEnter && (CodeOf(one) & DLGC_DEFPUSHBUTTON))
      SendMessageW(one, BM_SETSTYLE, BS_PUSHBUTTON, TRUE);
  if (pressedByEnter && (CodeOf(pressedByEnter) & DLGC_UNDEFPUSHBUTTON))
    SendMessageW(pressedByEnter, BM_SETSTYLE, BS_DEFPUSHBUTTON, TRUE);
}

}  // namespace

void platform::FocusControl(HWND dialog, HWND control) {
  if (!control) return;
  ShowDefault(dialog, control);
  SetFocus(control);
  if (CodeOf(control) & DLGC_HASSETSEL) SendMessageW(control, EM_SETSEL, 0, -1);
}

namespace {

void Command(HWND dialog, int id) {
  HWND button = GetDlgItem(dialog, id);
  // A disabled button also stops its key. Where there is no such button the command is still sent,
  // with a null handle, so Escape works in a dialog without a cancel button.
  if (button && !IsWindowEnabled(button)) return;
  SendMessageW(dialog, WM_COMMAND, MAKEWPARAM(id, BN_CLICKED), reinterpret_cast<LPARAM>(button));
}

void PressEnter(HWND dialog, HWND focused) {
  if (CodeOf(focused) & kPushButton) {
    // It may lie in a page of its own, which is told.
    SendMessageW(GetParent(focused), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(focused), BN_CLICKED),
                 reinterpret_cast<LPARAM>(focused));
  } else {
    Command(dialog, DefaultIdOf(dialog));
  }
}

void MoveInGroup(HWND dialog, HWND focused, bool isBack) {
  HWND next = GetNextDlgGroupItem(dialog, focused, isBack);
  // Nothing else in the group can be used, so the control is not clicked again.
  if (next == focused) return;
  FocusControl(dialog, next);
  // Among radio buttons an arrow key chooses as well as moves.
  if (CodeOf(next) & DLGC_RADIOBUTTON) SendMessageW(next, BM_CLICK, 0, 0);
}

void AskForHelp(HWND focused) {
  HELPINFO info = {sizeof(info), HELPINFO_WINDOW, GetDlgCtrlID(focused), focused, 0, {0, 0}};
  GetCursorPos(&info.MousePos);
  SendMessageW(focused, WM_HELP, 0, reinterpret_cast<LPARAM>(&info));
}

// True means that the key is used up; on false it is dispatched as usual. F1 and Ctrl+Tab come
// before the control is asked, so they work even where it wants all keys. If the dialog has no
// page to turn, Ctrl+Tab goes on to the control.
bool PressKey(HWND dialog, HWND focused, int key, MSG* message) {
  if (key == VK_F1) {
    AskForHelp(focused);
    return true;
  }
  if (key == VK_TAB && GetKeyState(VK_CONTROL) < 0 &&
      SendMessageW(dialog, kTurnPage, GetKeyState(VK_SHIFT) < 0, 0))
    return true;
  // The key and its message go along, so that a control can answer for this key alone.
  LRESULT code =
      SendMessageW(focused, WM_GETDLGCODE, static_cast<WPARAM>(key), reinterpret_cast<LPARAM>(message));
  if (code & DLGC_WANTALLKEYS) return false;
  switch (key) {
    case VK_TAB:
      if ((code & DLGC_WANTTAB) || GetKeyState(VK_CONTROL) < 0) return false;
      FocusControl(dialog, GetNextDlgTabItem(dialog, focused, GetKeyState(VK_SHIFT) < 0));
      return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
      if (code & DLGC_WANTARROWS) return false;
      MoveInGroup(dialog, focused, key == VK_LEFT || key == VK_UP);
      return true;
    case VK_RETURN: PressEnter(dialog, focused); return true;
    case VK_ESCAPE: Command(dialog, IDCANCEL); return true;
    default: return false;
  }
}

}  // namespace

char16_t platform::FindMnemonic(std::u16string_view text) {
  // "&Save" gives "s". In "A && B &C" the doubled sign is skipped as a pair and the answer is "c".
  // A lone "&" at the end has no letter behind it and doesn't count.
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    if (text[i] != u'&') continue;
    if (text[i + 1] != u'&') return FoldCase(text.substr(i + 1, 1))[0];
    ++i;
  }
  return 0;
}

namespace {

char16_t MnemonicOf(HWND control) {
  LRESULT code = CodeOf(control);
  if (code & DLGC_HASSETSEL) return 0;  // what is typed there is no label
  // With this style a label shows "&" as it is, so it marks no letter.
  if ((code & DLGC_STATIC) && (StyleOf(control) & SS_NOPREFIX)) return 0;
  return FindMnemonic(TextOf(control));
}

bool PressLetter(HWND dialog, char16_t letter) {
  // Both sides are folded, so Shift makes no difference. Of several usable controls with the same
  // letter the first in order gets it.
  char16_t wanted = FoldCase(std::u16string(1, letter))[0];
  for (HWND control : ControlsOf(dialog)) {
    if (!CanUse(control) || MnemonicOf(control) != wanted) continue;
    LRESULT code = CodeOf(control);
    if (code & DLGC_STATIC) {
      // A label's letter leads to what it names.
      FocusControl(dialog, GetNextDlgTabItem(dialog, control, FALSE));
    } else {
      FocusControl(dialog, control);
      if (code & DLGC_BUTTON) SendMessageW(control, BM_CLICK, 0, 0);
    }
    return true;
  }
  return false;
}

}  // namespace

BOOL IsDialogMessageW(HWND dialog, MSG* message) {
  if (!IsWindow(dialog)) return FALSE;
  // FALSE leaves the message to the caller. TRUE means it is done with, dispatching included, so
  // the caller must not dispatch it again.
  if (message->hwnd != dialog && !IsChild(dialog, message->hwnd)) return FALSE;
  HWND focused = message->hwnd;
  auto typed = static_cast<char16_t>(message->wParam);
  if (message->message == WM_KEYDOWN && PressKey(dialog, focused, static_cast<int>(message->wParam), message))
    return TRUE;
  if (message->message == WM_SYSCHAR && PressLetter(dialog, typed)) return TRUE;
  // Without Alt a letter counts as a mnemonic only where the control takes no characters. Space
  // and control characters are left to the control.
  if (message->message == WM_CHAR && typed > u' ' &&
      !(CodeOf(focused) & (DLGC_WANTCHARS | DLGC_WANTALLKEYS)) && PressLetter(dialog, typed))
    return TRUE;
  HWND before = GetFocus();
  TranslateMessage(message);
  DispatchMessageW(message);
  // A click may have moved the keyboard.
  HWND now = GetFocus();
  // The dispatched message may have destroyed the dialog, so it is looked at again before its
  // buttons are touched.
  if (now != before && IsWindow(dialog) && (!now || IsChild(dialog, now))) ShowDefault(dialog, now);
  return TRUE;
}
