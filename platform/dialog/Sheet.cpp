#include "platform/dialog/Sheet.h"

#include <algorithm>

#include "platform/controls/Button.h"
#include "platform/controls/SoftShapes.h"
#include "platform/dialog/Dialogs.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

namespace platform {

namespace {

constexpr int kFooter = 46, kButtonWidth = 84, kButtonHeight = 26, kGap = 8;

}  // namespace

int Sheet::Show(HWND owner, const char16_t* caption) {
  static constexpr struct {
    DWORD style, exStyle;
    WORD items, x, y, width, height, menu, windowClass, title;
  } kEmpty = {WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME, 0, 0, 0, 0, 100, 50, 0, 0, 0};
  m_caption = caption;
  INT_PTR result = DialogBoxIndirectParamW(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&kEmpty), owner,
                                           Procedure, reinterpret_cast<LPARAM>(this));
  return result > 0 ? static_cast<int>(result) : 0;
}

HWND Sheet::Add(const char16_t* className, const char16_t* text, DWORD style, const RECT& place, int id,
                DWORD exStyle) const {
  HWND control = CreateWindowExW(exStyle, className, text, WS_CHILD | WS_VISIBLE | style, place.left,
                                 place.top, place.right - place.left, place.bottom - place.top, m_dialog,
                                 reinterpret_cast<HMENU>(static_cast<intptr_t>(id)), nullptr, nullptr);
  SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(GetStockObject(DEFAULT_GUI_FONT)), FALSE);
  return control;
}

int Sheet::GetButtonsWidth(size_t count) {
  return static_cast<int>(count) * Scaled(kButtonWidth + kGap) + Scaled(2 * kMargin - kGap);
}

SIZE Sheet::Measure(const char16_t* text, int width) {
  HDC screen = GetDC(nullptr);
  RECT area = {0, 0, width, 0};
  DrawTextW(screen, text, -1, &area, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
  ReleaseDC(nullptr, screen);
  return {area.right, area.bottom};
}

namespace {

// Around the middle of where the dialog was put.
void Resize(HWND dialog, int width, int height) {
  RECT old, area = {0, 0, width, height};
  GetWindowRect(dialog, &old);
  AdjustWindowRectEx(&area, static_cast<DWORD>(GetWindowLongPtrW(dialog, GWL_STYLE)), FALSE, 0);
  int x = (old.left + old.right - (area.right - area.left)) / 2;
  int y = (old.top + old.bottom - (area.bottom - area.top)) / 2;
  MoveWindow(dialog, std::max(0, x), std::max(0, y), area.right - area.left, area.bottom - area.top, FALSE);
}

}  // namespace

void Sheet::AddButtons(int width, int height, const std::vector<Button>& buttons) {
  m_footerTop = height;
  int buttonWidth = Scaled(kButtonWidth), buttonHeight = Scaled(kButtonHeight),
      step = buttonWidth + Scaled(kGap);
  int left = Scaled(kMargin), top = height + (Scaled(kFooter) - buttonHeight) / 2;
  auto onRight = std::ranges::count(buttons, false, &Button::isOnLeft);
  int right = width - Scaled(kMargin) + Scaled(kGap) - static_cast<int>(onRight) * step;
  for (const Button& button : buttons) {
    int& x = button.isOnLeft ? left : right;
    DWORD kind = button.id == buttons.front().id ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
    Add(u"Button", button.text, WS_TABSTOP | kind, {x, top, x + buttonWidth, top + buttonHeight}, button.id);
    x += step;
  }
  SendMessageW(m_dialog, DM_SETDEFID, static_cast<WPARAM>(buttons.front().id), 0);
  Resize(m_dialog, width, height + Scaled(kFooter));
}

void Sheet::Erase(HDC context) const {
  RECT area;
  GetClientRect(m_dialog, &area);
  RECT footer = {0, m_footerTop, area.right, area.bottom};
  FillRect(context, &area, GetSysColorBrush(COLOR_WINDOW));
  FillRect(context, &footer, GetSysColorBrush(COLOR_3DFACE));
}

INT_PTR Sheet::Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_INITDIALOG) {
    SetWindowLongPtrW(dialog, DWLP_USER, lParam);
    auto* sheet = reinterpret_cast<Sheet*>(lParam);
    sheet->m_dialog = dialog;
    SetWindowTextW(dialog, sheet->m_caption);
    sheet->AddControls();
    return TRUE;
  }
  auto* sheet = reinterpret_cast<Sheet*>(GetWindowLongPtrW(dialog, DWLP_USER));
  if (!sheet) return FALSE;
  switch (message) {
    case WM_ERASEBKGND:
      sheet->Erase(reinterpret_cast<HDC>(wParam));
      SetWindowLongPtrW(dialog, DWLP_MSGRESULT, TRUE);
      return TRUE;
    case WM_CTLCOLORSTATIC: return reinterpret_cast<INT_PTR>(GetSysColorBrush(COLOR_WINDOW));
    default: return sheet->Handle(message, wParam, lParam);
  }
}

}  // namespace platform
