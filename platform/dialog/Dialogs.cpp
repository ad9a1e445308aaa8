/*
 * Builds dialogs from templates, waits for modal ones and gives dialog windows their default
 * behaviour. CreateFrom reads a template, makes the window and its controls, sends WM_INITDIALOG
 * and then shows the dialog; ShowAndWaitHere adds a loop that lasts until the dialog is over or
 * its window is gone. What they share is a DialogState that hangs on the window as a property:
 * creation fills it, EndDialog leaves the result in it, and DefDlgProcW looks it up for its
 * messages. DefDlgProcW asks the dialog's own procedure first and falls back to HandleByDefault
 * when that answers 0.
 */
#include "platform/dialog/Dialogs.h"

#include <algorithm>
#include <cstdint>
#include <memory>

#include "platform/Errors.h"
#include "platform/controls/Button.h"
#include "platform/controls/DialogCodes.h"
#include "platform/dialog/DialogKeys.h"
#include "platform/dialog/MessageBox.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/dialog/Template.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/Objects.h"
#include "platform/gdi/Shapes.h"
#include "platform/modules/Resources.h"
#include "platform/text/Numbers.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

constexpr char16_t kDialogClass[] = u"#32770";
constexpr char16_t kStateName[] = u"dialog state";

// Held by shared pointers: one hangs on the window, and whoever works with the state takes
// another, so it may outlive the window for a while.
struct DialogState {
  HFONT font = nullptr;
  // The first values remain only when a template's font can't be measured.
  SIZE units = {6, 13};  // so many pixels are 4 and 8 dialog units
  int defaultId = IDOK;
  HWND focus = nullptr;  // what had it when the dialog was last active
  bool hadFocus = false;
  // EndDialog only sets this. The modal loop sees it and the window is destroyed after that.
  bool isOver = false;
  // Stays -1 when the window goes without EndDialog.
  INT_PTR result = -1;

  // The controls were given this font by WM_SETFONT, so it must stay as long as they may draw with
  // it.
  ~DialogState() { DeleteObject(font); }

  // For a place and for a size: what has the same size in two places has as many pixels there.
  SIZE ToPixels(int x, int y) const { return {MulDiv(x, units.cx, 4), MulDiv(y, units.cy, 8)}; }
};

// Null for a window that is no dialog. The caller gets a pointer of its own, which keeps the state
// alive even if a message handled meanwhile destroys the window.
std::shared_ptr<DialogState> StateOf(HWND dialog) {
  auto* state = static_cast<std::shared_ptr<DialogState>*>(GetPropW(dialog, kStateName));
  return state ? *state : nullptr;
}

}  // namespace

// The property decides, not the class, since a template can name a class of its own.
bool platform::IsDialog(HWND window) { return GetPropW(window, kStateName) != nullptr; }

namespace {

void RegisterDialogClass() {
  // The static's initializer runs once, however many dialogs are opened.
  static const WORD s_registered = [] {
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.style = CS_DBLCLKS | CS_SAVEBITS;
    description.lpfnWndProc = DefDlgProcW;
    // Room for the message result, the procedure and the program's own value, which comes last and
    // takes eight bytes.
    description.cbWndExtra = DWLP_USER + 8;
    description.lpszClassName = kDialogClass;
    return RegisterClassExW(&description);
  }();
  static_cast<void>(s_registered);
}

void UseFont(DialogState& state, LOGFONTW font) {
  // Templates give the height in points: 9 points at 96 dpi are 9 * 96 / 72 = 12 pixels. The minus
  // sign asks for the height of the characters, without the leading.
  font.lfHeight = -MulDiv(font.lfHeight, ScreenDpi(), 72);
  state.font = CreateFontIndirectW(&font);
  HDC screen = GetDC(nullptr);
  SelectObject(screen, state.font);
  constexpr std::u16string_view kLetters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  TEXTMETRICW metrics;
  SIZE letters;
  // The width of a unit is the average over 52 letters, and adding 26 rounds it: letters 338
  // pixels wide give (338 + 26) / 52 = 7. A control 200 units wide then gets 200 * 7 / 4 = 350
  // pixels.
  if (GetTextMetricsW(screen, &metrics) &&
      GetTextExtentPoint32W(screen, kLetters.data(), static_cast<int>(kLetters.size()), &letters))
    state.units = {(letters.cx + 26) / 52, metrics.tmHeight};
  ReleaseDC(nullptr, screen);
}

void UseUnits(DialogState& state, const DialogTemplate& source) {
  if (source.font) return UseFont(state, *source.font);
  LONG units = GetDialogBaseUnits();
  // The width is in the low word and the height in the high one: 0x00100008 means 8 by 16.
  state.units = {units & 0xFFFF, units >> 16};
}

}  // namespace

// Gives the client area without the frame and makes no window. A font that is created for
// measuring goes with the local state.
SIZE platform::MeasureDialog(const DialogTemplate& source) {
  DialogState state;
  UseUnits(state, source);
  return state.ToPixels(source.width, source.height);
}

namespace {

// The names that numbers in templates stand for.
const char16_t* ClassName(const TemplateName& name) {
  static constexpr const char16_t* kStandard[] = {u"Button",  u"Edit",      u"Static",
                                                  u"ListBox", u"ScrollBar", u"ComboBox"};
  if (!name.text.empty()) return name.text.c_str();
  // Number 0x82 has index 2, "Static". A number below 0x80 wraps around to a huge index and so
  // fails the same test as one that is too high.
  unsigned index = name.number - 0x80u;
  return index < std::size(kStandard) ? kStandard[index] : u"";
}

// Stops at the first control that can't be made. Those made before it go when CreateFrom destroys
// the dialog.
bool AddControls(HWND dialog, const DialogTemplate& source, const DialogState& state, HINSTANCE module) {
  for (const TemplateItem& item : source.items) {
    std::u16string_view name = ClassName(item.windowClass);
    DWORD style = item.style | WS_CHILD, exStyle = item.exStyle;
    // A plain border on these two becomes a sunken edge; having both would draw two frames.
    if ((style & WS_BORDER) && (name == u"Edit" || name == u"ListBox")) {
      style &= ~WS_BORDER;
      exStyle |= WS_EX_CLIENTEDGE;
    }
    SIZE place = state.ToPixels(item.x, item.y), size = state.ToPixels(item.width, item.height);
    // A title given as a number names a resource, so it is passed on as one and not as text.
    const char16_t* title = item.title.number ? MAKEINTRESOURCEW(item.title.number) : item.title.text.c_str();
    void* data = item.data.empty() ? nullptr : const_cast<BYTE*>(item.data.data());
    // A child window has no menu. That parameter carries its id, by which GetDlgItem finds it.
    HWND control = CreateWindowExW(
        exStyle, ClassName(item.windowClass), title, style, place.cx, place.cy, size.cx, size.cy, dialog,
        reinterpret_cast<HMENU>(static_cast<intptr_t>(static_cast<int>(item.id))), module, data);
    if (!control) return false;
    SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(state.font), FALSE);
    // The template has no field for the default button, so the control's own answer tells. If
    // several claim it, the last one wins.
    if (SendMessageW(control, WM_GETDLGCODE, 0, 0) & DLGC_DEFPUSHBUTTON)
      SendMessageW(dialog, DM_SETDEFID, static_cast<WPARAM>(item.id), 0);
  }
  return true;
}

// Where a dialog is that doesn't say it itself: on the middle of its owner, and all of it on the screen.
POINT CenteredOn(HWND owner, SIZE size) {
  RECT around, screen;
  SystemParametersInfoW(SPI_GETWORKAREA, 0, &screen, 0);
  // Without an owner that can be seen, the dialog goes to the middle of the work area.
  if (!owner || !IsWindowVisible(owner) || !GetWindowRect(owner, &around)) around = screen;
  // For an owner from 1700 to 1900 and a length of 400 the middle gives 1600; on a screen that
  // ends at 1920 this is drawn back to 1520. The lower limit is applied last, so a dialog larger
  // than the screen keeps its upper left corner in sight.
  auto place = [](int from, int to, int length, int first, int last) {
    return std::max(first, std::min((from + to - length) / 2, last - length));
  };
  return {place(around.left, around.right, size.cx, screen.left, screen.right),
          place(around.top, around.bottom, size.cy, screen.top, screen.bottom)};
}

HWND CreateFrom(HINSTANCE module, std::span<const BYTE> bytes, HWND parent, DLGPROC procedure,
                LPARAM parameter, bool isModal) {
  auto source = ReadDialogTemplate(bytes);
  if (!source) return Fail(ERROR_INVALID_DATA, nullptr);
  RegisterDialogClass();
  auto state = std::make_shared<DialogState>();
  UseUnits(*state, *source);

  DWORD style = source->style, exStyle = source->exStyle;
  // Such a dialog is a page inside another one. It gets no caption, and the extended style lets
  // the keyboard's way through the outer dialog lead into it.
  if (style & DS_CONTROL) {
    style &= ~(WS_CAPTION | WS_SYSMENU);
    exStyle |= WS_EX_CONTROLPARENT;
  }
  // The template gives the size of the client area, and the frame is added around it.
  SIZE client = state->ToPixels(source->width, source->height);
  RECT area = {0, 0, client.cx, client.cy};
  AdjustWindowRectEx(&area, style, FALSE, exStyle);
  SIZE size = {area.right - area.left, area.bottom - area.top};
  SIZE offset = state->ToPixels(source->x, source->y);
  POINT place = {offset.cx, offset.cy};
  if (!(style & WS_CHILD)) {
    // A place of 0, 0 counts as none. Any other place is relative to the parent's client area; for
    // a child that is already what CreateWindowExW expects, while a window of its own needs it on
    // the screen.
    bool isUnplaced = (source->x == 0 && source->y == 0) || (style & DS_CENTER);
    if (isUnplaced)
      place = CenteredOn(GetAncestor(parent, GA_ROOT), size);
    else if (parent)
      ClientToScreen(parent, &place);
  }

  const char16_t* className =
      source->windowClass.text.empty() ? kDialogClass : source->windowClass.text.c_str();
  // Created hidden even if the template says visible, so that nobody watches the controls appear
  // and change during WM_INITDIALOG.
  HWND dialog = CreateWindowExW(exStyle, className, source->title.c_str(), style & ~WS_VISIBLE, place.x,
                                place.y, size.cx, size.cy, parent, nullptr, module, nullptr);
  if (!dialog) return nullptr;
  // Messages sent during CreateWindowExW found no state and went to DefWindowProcW. From here on
  // the dialog handles them, and DefDlgProcW deletes this pointer on WM_NCDESTROY.
  SetPropW(dialog, kStateName, new std::shared_ptr<DialogState>(state));
  // The procedure now hears of messages before WM_INITDIALOG, such as WM_SETFONT and the
  // DM_SETDEFID that AddControls sends. It must not count on being initialized then.
  SetWindowLongPtrW(dialog, DWLP_DLGPROC, reinterpret_cast<LONG_PTR>(procedure));
  if (state->font) SendMessageW(dialog, WM_SETFONT, reinterpret_cast<WPARAM>(state->font), FALSE);
  if (!AddControls(dialog, *source, *state, module)) {
    DestroyWindow(dialog);
    return nullptr;
  }
  HWND first = GetNextDlgTabItem(dialog, nullptr, FALSE);
  // A true answer leaves the keyboard to the dialog. With FALSE the procedure has set it itself,
  // and that control is remembered.
  LRESULT wantsFocus = SendMessageW(dialog, WM_INITDIALOG, reinterpret_cast<WPARAM>(first), parameter);
  // The procedure may have destroyed the dialog while handling the message.
  if (!IsWindow(dialog)) return nullptr;
  // The first control may have been hidden or disabled meanwhile.
  state->focus = wantsFocus ? GetNextDlgTabItem(dialog, nullptr, FALSE) : GetFocus();
  // A modal dialog is shown whatever its template says, since the loop would otherwise wait for
  // one that nobody can see. If WM_INITDIALOG already ended it, it doesn't appear at all.
  bool isVisible = (source->style & WS_VISIBLE) || isModal;
  if (isVisible && !state->isOver) ShowWindow(dialog, SW_SHOW);
  return dialog;
}

// The module's templates come with their size.
std::span<const BYTE> FindTemplate(HINSTANCE module, const char16_t* name) {
  HRSRC resource = FindResourceW(module, name, RT_DIALOG);
  if (!resource) return {};
  return {static_cast<const BYTE*>(LockResource(LoadResource(module, resource))),
          SizeofResource(module, resource)};
}

}  // namespace

HWND CreateDialogParamW(HINSTANCE module, const char16_t* name, HWND parent, DLGPROC procedure,
                        LPARAM parameter) {
  HWND dialog = nullptr;
  MessageQueue::Get().Run([&] {
    dialog = CreateFrom(module, FindTemplate(module, name), parent, procedure, parameter, false);
    return LRESULT{0};
  });
  return dialog;
}

HWND CreateDialogIndirectParamW(HINSTANCE module, const DLGTEMPLATE* dialog, HWND parent, DLGPROC procedure,
                                LPARAM parameter) {
  return CreateFrom(module, TemplateBytes(dialog), parent, procedure, parameter, false);
}

namespace {

INT_PTR ShowAndWaitHere(HINSTANCE module, std::span<const BYTE> bytes, HWND owner, DLGPROC procedure,
                        LPARAM parameter) {
  // The owner may be given as a control or a page. The whole top window around it is what has to
  // be blocked.
  owner = GetAncestor(owner, GA_ROOT);
  OwnerBlock block(owner);
  HWND dialog = CreateFrom(module, bytes, owner, procedure, parameter, true);
  if (!dialog) return -1;
  // This pointer keeps the result readable after DestroyWindow below, when the window has dropped
  // its own.
  auto state = StateOf(dialog);
  if (!state) {
    DestroyWindow(dialog);
    return -1;
  }
  // The window can also go without EndDialog, and then the loop must end too.
  RunModal([&] { return state->isOver || !IsWindow(dialog); });
  // First the owner can be used again, so that it comes forward when the dialog goes.
  block.Release();
  DestroyWindow(dialog);
  return state->result;
}

INT_PTR ShowAndWait(HINSTANCE module, std::span<const BYTE> bytes, HWND owner, DLGPROC procedure,
                    LPARAM parameter) {
  INT_PTR result = -1;  // stays when the last window goes before the dialog can open
  // Asked out here, because the lambda may run on another thread than the caller's.
  bool isFromElsewhere = !MessageQueue::Get().IsMyThread();
  MessageQueue::Get().Run([&] {
    // Another thread can't know what the user looks at.
    if (!owner && isFromElsewhere) owner = GetActiveWindow();
    result = ShowAndWaitHere(module, bytes, owner, procedure, parameter);
    return LRESULT{0};
  });
  return result;
}

}  // namespace

INT_PTR DialogBoxParamW(HINSTANCE module, const char16_t* name, HWND owner, DLGPROC procedure,
                        LPARAM parameter) {
  return ShowAndWait(module, FindTemplate(module, name), owner, procedure, parameter);
}

INT_PTR DialogBoxIndirectParamW(HINSTANCE module, const DLGTEMPLATE* dialog, HWND owner, DLGPROC procedure,
                                LPARAM parameter) {
  return ShowAndWait(module, TemplateBytes(dialog), owner, procedure, parameter);
}

BOOL EndDialog(HWND dialog, INT_PTR result) {
  auto state = StateOf(dialog);
  if (!state) return Fail(ERROR_INVALID_WINDOW_HANDLE, FALSE);
  // The first result stands: a second call while the dialog is closing changes nothing.
  if (!state->isOver) state->result = result;
  state->isOver = true;
  PostMessageW(dialog, WM_NULL, 0, 0);  // wakes the loop that waits for the end
  return TRUE;
}

namespace {

LRESULT Erase(HWND dialog, HDC context) {
  // The dialog asks itself for the brush, so its procedure can choose the background. Without a
  // brush the answer is 0, which means that nothing was erased.
  LRESULT brush = SendMessageW(dialog, WM_CTLCOLORDLG, reinterpret_cast<WPARAM>(context),
                               reinterpret_cast<LPARAM>(dialog));
  RECT client;
  GetClientRect(dialog, &client);
  return brush && FillRect(context, &client, reinterpret_cast<HBRUSH>(brush));
}

// Only the first time is like the Tab key. Whoever comes back finds the caret and what was selected as
// before.
void RestoreFocus(HWND dialog, DialogState& state) {
  HWND target = state.focus;
  // What was remembered may be gone, hidden or disabled by now; then the first tab stop takes its
  // place. Without any, the dialog itself gets the keyboard.
  if (!IsChild(dialog, target) || !IsWindowVisible(target) || !IsWindowEnabled(target))
    target = GetNextDlgTabItem(dialog, nullptr, FALSE);
  if (!target || state.hadFocus) {
    SetFocus(target ? target : dialog);
  } else {
    state.hadFocus = true;
    FocusControl(dialog, target);
  }
}

LRESULT HandleByDefault(HWND dialog, DialogState& state, UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    case WM_ERASEBKGND: return Erase(dialog, reinterpret_cast<HDC>(wParam));
    case WM_CLOSE:
      // A disabled cancel button also disables closing. Otherwise closing turns into the command
      // of that button, and the procedure decides whether the dialog ends.
      if (HWND cancel = GetDlgItem(dialog, IDCANCEL); cancel && !IsWindowEnabled(cancel)) return 0;
      // Before anything else that the user does: the answer may be a question.
      MessageQueue::Get().PostFirst(MakeMessage(dialog, WM_COMMAND, MAKEWPARAM(IDCANCEL, BN_CLICKED),
                                                reinterpret_cast<LPARAM>(GetDlgItem(dialog, IDCANCEL))));
      return 0;
    // On leaving, the focused control is stored if it lies in the dialog, and RestoreFocus goes
    // back to it on return.
    case WM_ACTIVATE:
      if (LOWORD(wParam) != WA_INACTIVE)
        RestoreFocus(dialog, state);
      else if (IsChild(dialog, GetFocus()))
        state.focus = GetFocus();
      return 0;
    case WM_SETFOCUS: RestoreFocus(dialog, state); return 0;
    // With lParam set, wParam is the control itself; without it, wParam tells whether to go back
    // instead of on.
    case WM_NEXTDLGCTL: {
      HWND target =
          lParam ? reinterpret_cast<HWND>(wParam) : GetNextDlgTabItem(dialog, GetFocus(), wParam != 0);
      FocusControl(dialog, target);
      return 0;
    }
    case WM_GETFONT: return reinterpret_cast<LRESULT>(state.font);
    case DM_SETDEFID: state.defaultId = static_cast<int>(wParam); return TRUE;
    // The mark in the high word is what tells DefaultIdOf that the id counts.
    case DM_GETDEFID: return MAKELPARAM(state.defaultId, DC_HASDEFID);
    default: return DefWindowProcW(dialog, message, wParam, lParam);
  }
}

// For these messages the procedure's return value is itself the answer, such as a brush or the
// order of two items. For others it only says that the message was handled, and the answer is in
// DWLP_MSGRESULT.
bool IsAnswerOfItsOwn(UINT message) {
  return message == WM_INITDIALOG || (message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC) ||
         message == WM_COMPAREITEM;
}

}  // namespace

LRESULT DefDlgProcW(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
  auto state = StateOf(dialog);
  if (!state) return DefWindowProcW(dialog, message, wParam, lParam);
  // The window's last message. The state is taken off here, and the dialog's procedure isn't
  // asked.
  if (message == WM_NCDESTROY) {
    delete static_cast<std::shared_ptr<DialogState>*>(RemovePropW(dialog, kStateName));
    // The loop that waits for its end may have nothing else to wake it.
    MessageQueue::Get().PostFirst(MakeMessage(nullptr, WM_NULL));
    return 0;
  }
  if (auto procedure = reinterpret_cast<DLGPROC>(GetWindowLongPtrW(dialog, DWLP_DLGPROC))) {
    // Cleared first, so that a procedure which sets no result answers 0 and not what an earlier
    // message left there.
    SetWindowLongPtrW(dialog, DWLP_MSGRESULT, 0);
    INT_PTR answer = procedure(dialog, message, wParam, lParam);
    if (answer) return IsAnswerOfItsOwn(message) ? answer : GetWindowLongPtrW(dialog, DWLP_MSGRESULT);
  }
  return HandleByDefault(dialog, *state, message, wParam, lParam);
}

BOOL SetDlgItemTextW(HWND dialog, int id, const char16_t* text) {
  return SetWindowTextW(GetDlgItem(dialog, id), text);
}

UINT GetDlgItemTextW(HWND dialog, int id, char16_t* text, int size) {
  return static_cast<UINT>(GetWindowTextW(GetDlgItem(dialog, id), text, size));
}

BOOL CheckDlgButton(HWND dialog, int id, UINT check) {
  HWND button = GetDlgItem(dialog, id);
  SendMessageW(button, BM_SETCHECK, check, 0);
  // Tells only whether there is such a control, not whether its check changed.
  return button != nullptr;
}

UINT IsDlgButtonChecked(HWND dialog, int id) {
  return static_cast<UINT>(SendDlgItemMessageW(dialog, id, BM_GETCHECK, 0, 0));
}
