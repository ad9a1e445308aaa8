#include "platform/dialog/MessageBox.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "platform/Setup.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/desktop/Desktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/Sheet.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

std::mutex g_answerLock;
std::function<int(const std::u16string&, UINT)>& Answer() {
  static auto* answer = new std::function<int(const std::u16string&, UINT)>;
  return *answer;
}

constexpr int kIcon = 100, kIconSize = 32;

class Box : public Sheet {
 public:
  Box(const char16_t* text, UINT flags) : m_text(text), m_flags(flags) {}

 private:
  std::vector<Button> GetButtons() const {
    switch (m_flags & 0x0F) {
      case MB_OKCANCEL: return {{IDOK, u"确定"}, {IDCANCEL, u"取消"}};
      case MB_YESNO: return {{IDYES, u"是(&Y)"}, {IDNO, u"否(&N)"}};
      default: return {{IDOK, u"确定"}};
    }
  }

  void AddControls() override {
    int margin = Scaled(kMargin), icon = m_flags & 0xF0 ? Scaled(kIconSize) : 0;
    int textLeft = margin + (icon ? icon + Scaled(12) : 0);
    SIZE text = Measure(m_text, Scaled(420));
    std::vector<Button> buttons = GetButtons();
    int width = std::max({textLeft + text.cx + margin, GetButtonsWidth(buttons.size()), Scaled(240)});
    int content = std::max(text.cy, LONG{icon});

    if (icon) Add(u"Static", u"", SS_OWNERDRAW, {margin, margin, margin + icon, margin + icon}, kIcon);
    int textTop = margin + (content - text.cy) / 2;
    Add(u"Static", m_text, SS_NOPREFIX, {textLeft, textTop, textLeft + text.cx, textTop + text.cy}, -1);
    AddButtons(width, content + 2 * margin, buttons);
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

  INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_DRAWITEM) DrawSign(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    if (message != WM_COMMAND) return message == WM_DRAWITEM;
    int id = LOWORD(wParam);
    // Closing a box that only tells something is as good as its one button; a question wants an answer.
    bool isOnlyOk = (m_flags & 0x0F) == MB_OK, isQuestion = (m_flags & 0x0F) == MB_YESNO;
    if (id != IDCANCEL || !isQuestion) EndDialog(m_dialog, isOnlyOk ? IDOK : id);
    return TRUE;
  }

  const char16_t* m_text;
  UINT m_flags;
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
    return LRESULT{Box(text, flags).Show(owner ? owner : GetActiveWindow(), caption ? caption : u"错误")};
  }));
}
