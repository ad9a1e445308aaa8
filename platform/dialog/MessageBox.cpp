#include "platform/dialog/MessageBox.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "platform/Setup.h"
#include "platform/controls/Button.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/desktop/Desktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Objects.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

std::mutex g_answerLock;
std::function<int(const std::u16string&, UINT)>& Answer() {
  static auto* answer = new std::function<int(const std::u16string&, UINT)>;
  return *answer;
}

struct Choice {
  int id;
  const char16_t* text;
};

constexpr int kIcon = 100, kMargin = 20, kFooter = 46, kButtonWidth = 84, kButtonHeight = 26, kIconSize = 32;

class Box {
 public:
  Box(const char16_t* text, const char16_t* caption, UINT flags)
      : m_text(text), m_caption(caption), m_flags(flags) {}

  int Show(HWND owner) {
    // A dialog without controls; they are made as it opens, in the sizes that the text needs.
    static constexpr struct {
      DWORD style, exStyle;
      WORD items, x, y, width, height, menu, windowClass, title;
    } kEmpty = {WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME, 0, 0, 0, 0, 100, 50, 0, 0, 0};
    INT_PTR result = DialogBoxIndirectParamW(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&kEmpty), owner,
                                             Procedure, reinterpret_cast<LPARAM>(this));
    return result > 0 ? static_cast<int>(result) : 0;
  }

 private:
  std::vector<Choice> GetChoices() const {
    switch (m_flags & 0x0F) {
      case MB_OKCANCEL: return {{IDOK, u"确定"}, {IDCANCEL, u"取消"}};
      case MB_YESNO: return {{IDYES, u"是(&Y)"}, {IDNO, u"否(&N)"}};
      default: return {{IDOK, u"确定"}};
    }
  }

  static SIZE Measure(const char16_t* text) {
    HDC screen = GetDC(nullptr);
    RECT area = {0, 0, Scaled(420), 0};
    DrawTextW(screen, text, -1, &area, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    ReleaseDC(nullptr, screen);
    return {area.right - area.left, area.bottom - area.top};
  }

  void AddControls(HWND dialog) {
    auto add = [&](const char16_t* name, const char16_t* text, DWORD style, RECT place, int id) {
      HWND control = CreateWindowExW(0, name, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                                     place.right - place.left, place.bottom - place.top, dialog,
                                     reinterpret_cast<HMENU>(static_cast<intptr_t>(id)), nullptr, nullptr);
      SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(GetStockObject(DEFAULT_GUI_FONT)), FALSE);
    };
    int margin = Scaled(kMargin), icon = m_flags & 0xF0 ? Scaled(kIconSize) : 0;
    int textLeft = margin + (icon ? icon + Scaled(12) : 0);
    SIZE text = Measure(m_text);
    std::vector<Choice> choices = GetChoices();
    int gap = Scaled(8), buttonWidth = Scaled(kButtonWidth), buttonHeight = Scaled(kButtonHeight);
    int buttons = static_cast<int>(choices.size()) * (buttonWidth + gap) - gap;
    int width = std::max({textLeft + text.cx + margin, buttons + 2 * gap + margin, Scaled(240)});
    int content = std::max(text.cy, LONG{icon});
    m_footerTop = content + 2 * margin;

    if (icon) add(u"Static", u"", SS_OWNERDRAW, {margin, margin, margin + icon, margin + icon}, kIcon);
    int textTop = margin + (content - text.cy) / 2;
    add(u"Static", m_text, SS_NOPREFIX, {textLeft, textTop, textLeft + text.cx, textTop + text.cy}, -1);
    int x = width - Scaled(12) - buttons, y = m_footerTop + (Scaled(kFooter) - buttonHeight) / 2;
    for (const Choice& choice : choices) {
      DWORD kind = choice.id == choices.front().id ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
      add(u"Button", choice.text, WS_TABSTOP | kind, {x, y, x + buttonWidth, y + buttonHeight}, choice.id);
      x += buttonWidth + gap;
    }
    SendMessageW(dialog, DM_SETDEFID, static_cast<WPARAM>(choices.front().id), 0);
    Resize(dialog, width, m_footerTop + Scaled(kFooter));
  }

  // Around the middle of where the dialog was put.
  static void Resize(HWND dialog, int width, int height) {
    RECT old, area = {0, 0, width, height};
    GetWindowRect(dialog, &old);
    AdjustWindowRectEx(&area, static_cast<DWORD>(GetWindowLongPtrW(dialog, GWL_STYLE)), FALSE, 0);
    int x = (old.left + old.right - (area.right - area.left)) / 2;
    int y = (old.top + old.bottom - (area.bottom - area.top)) / 2;
    MoveWindow(dialog, std::max(0, x), std::max(0, y), area.right - area.left, area.bottom - area.top, FALSE);
  }

  void DrawSign(const DRAWITEMSTRUCT& item) const {
    double size = item.rcItem.right, middle = size / 2, line = size / 10;
    auto at = [&](double x, double y) { return Spot{middle + x * size, middle + y * size}; };
    RECT all = item.rcItem;
    UINT kind = m_flags & 0xF0;
    FillRound(item.hDC, all, middle,
              kind == MB_ICONERROR         ? RGB(209, 52, 56)
              : kind == MB_ICONEXCLAMATION ? RGB(242, 153, 0)
                                           : RGB(0, 120, 215));
    constexpr COLORREF kWhite = RGB(255, 255, 255);
    if (kind == MB_ICONERROR) {
      DrawStroke(item.hDC, {at(-0.17, -0.17), at(0.17, 0.17)}, line, kWhite);
      DrawStroke(item.hDC, {at(-0.17, 0.17), at(0.17, -0.17)}, line, kWhite);
      return;
    }
    // An exclamation mark, or upside down the letter i.
    double up = kind == MB_ICONEXCLAMATION ? 1 : -1;
    DrawStroke(item.hDC, {at(0, -0.24 * up), at(0, 0.07 * up)}, line, kWhite);
    DrawStroke(item.hDC, {at(0, 0.24 * up), at(0, 0.241 * up)}, line * 1.15, kWhite);
  }

  void Erase(HWND dialog, HDC context) const {
    RECT area;
    GetClientRect(dialog, &area);
    RECT footer = {0, m_footerTop, area.right, area.bottom};
    FillRect(context, &area, GetSysColorBrush(COLOR_WINDOW));
    FillRect(context, &footer, GetSysColorBrush(COLOR_3DFACE));
  }

  static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtrW(dialog, DWLP_USER, lParam);
    auto* box = reinterpret_cast<Box*>(GetWindowLongPtrW(dialog, DWLP_USER));
    if (!box) return FALSE;
    switch (message) {
      case WM_INITDIALOG:
        SetWindowTextW(dialog, box->m_caption);
        box->AddControls(dialog);
        return TRUE;
      case WM_ERASEBKGND:
        box->Erase(dialog, reinterpret_cast<HDC>(wParam));
        SetWindowLongPtrW(dialog, DWLP_MSGRESULT, TRUE);
        return TRUE;
      case WM_CTLCOLORSTATIC: return reinterpret_cast<INT_PTR>(GetSysColorBrush(COLOR_WINDOW));
      case WM_DRAWITEM: box->DrawSign(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
      case WM_COMMAND: {
        int id = LOWORD(wParam);
        // Closing a box that only tells something is as good as its one button; a question wants an answer.
        bool isOnlyOk = (box->m_flags & 0x0F) == MB_OK, isQuestion = (box->m_flags & 0x0F) == MB_YESNO;
        if (id != IDCANCEL || !isQuestion) EndDialog(dialog, isOnlyOk ? IDOK : id);
        return TRUE;
      }
      default: return FALSE;
    }
  }

  const char16_t *m_text, *m_caption;
  UINT m_flags;
  int m_footerTop = 0;
};

}  // namespace

void platform::SetMessageBoxAnswer(std::function<int(const std::u16string& text, UINT flags)> answer) {
  std::lock_guard guard(g_answerLock);
  Answer() = std::move(answer);
}

int MessageBoxW(HWND owner, const char16_t* text, const char16_t* caption, UINT flags) {
  std::function<int(const std::u16string&, UINT)> answer;
  {
    std::lock_guard guard(g_answerLock);
    answer = Answer();
  }
  if (!text) text = u"";
  if (answer) return answer(text, flags);
  if (!GetDesktop()) return 0;
  return static_cast<int>(MessageQueue::Get().Run([=] {
    Box box(text, caption ? caption : u"错误", flags);
    return LRESULT{box.Show(owner ? owner : GetActiveWindow())};
  }));
}
