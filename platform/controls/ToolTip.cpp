/*
 * Shows a short text near the mouse once it has rested on a registered tool. The owner adds tools
 * and relays the mouse messages of their windows; a move over a tool starts a timer, and when that
 * ends with the mouse still on a tool, the tip appears. The same timer then runs faster to notice
 * when the mouse has left, which hides the tip and makes it ready again. m_hasPassed tells the two
 * phases apart.
 */
#include "platform/controls/ToolTip.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/Control.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {
namespace {

class ToolTip : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  struct Tool {
    HWND window;
    UINT_PTR id;
    RECT area;
    std::u16string text;
  };
  static constexpr UINT_PTR kTimer = 1;
  // In milliseconds. Both use the one timer, so setting either replaces the other.
  static constexpr UINT kRestTime = 500, kWatchTime = 100;

  Tool* Find(const TOOLINFOW& wanted);
  // The one that the mouse is on, or null.
  const Tool* FindUnderMouse() const;
  void Relay(const MSG& message);
  void TimeIsUp();
  void Show(const Tool& tool);
  void Hide();
  UINT GetFormat() const {
    return (m_maxWidth < 0 ? DT_LEFT : DT_WORDBREAK) | (GetStyle() & TTS_NOPREFIX ? DT_NOPREFIX : 0);
  }
  SIZE GetMargins() const {
    return GetStyle() & TTS_BALLOON ? SIZE{Scaled(10), Scaled(8)} : SIZE{Scaled(6), Scaled(4)};
  }
  void Paint(HDC context) override;

  std::vector<Tool> m_tools;
  std::u16string m_text;
  int m_maxWidth = -1;
  bool m_isActive = true;
  bool m_hasPassed = false;  // shown once, or clicked away; it comes back after the mouse has been elsewhere
};

LRESULT ToolTip::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    // Lets the mouse through, so that a tip lying under it doesn't keep FindUnderMouse from seeing
    // the tool's window.
    case WM_NCHITTEST: return HTTRANSPARENT;
    case WM_TIMER: TimeIsUp(); return 0;
    case TTM_ACTIVATE:
      m_isActive = wParam;
      if (!m_isActive) Hide();
      return 0;
    case TTM_RELAYEVENT: Relay(*reinterpret_cast<const MSG*>(lParam)); return 0;
    case TTM_GETTOOLCOUNT: return static_cast<LRESULT>(m_tools.size());
    case TTM_SETMAXTIPWIDTH: return std::exchange(m_maxWidth, static_cast<int>(lParam));
    case TTM_ADDTOOLW: {
      const auto& tool = *reinterpret_cast<const TOOLINFOW*>(lParam);
      m_tools.push_back({tool.hwnd, tool.uId, tool.rect, tool.lpszText ? tool.lpszText : u""});
      return TRUE;
    }
    case TTM_UPDATETIPTEXTW: {
      const auto& wanted = *reinterpret_cast<const TOOLINFOW*>(lParam);
      // A tip that is already visible keeps its text, because Show has made a copy in m_text.
      if (Tool* tool = Find(wanted)) tool->text = wanted.lpszText ? wanted.lpszText : u"";
      return 0;
    }
    default: return Control::Handle(message, wParam, lParam);
  }
}

ToolTip::Tool* ToolTip::Find(const TOOLINFOW& wanted) {
  auto found = std::ranges::find_if(
      m_tools, [&](const Tool& tool) { return tool.window == wanted.hwnd && tool.id == wanted.uId; });
  // The pointer leads into m_tools and may dangle after the next TTM_ADDTOOLW, which can move the
  // elements.
  return found == m_tools.end() ? nullptr : &*found;
}

const ToolTip::Tool* ToolTip::FindUnderMouse() const {
  POINT mouse;
  GetCursorPos(&mouse);
  HWND below = WindowFromPoint(mouse);
  // Where areas overlap, the tool added first wins. The right and bottom edges don't belong to an
  // area.
  for (const Tool& tool : m_tools) {
    POINT place = mouse;
    if (tool.window != below || !ScreenToClient(tool.window, &place)) continue;
    const RECT& area = tool.area;
    if (place.x >= area.left && place.y >= area.top && place.x < area.right && place.y < area.bottom)
      return &tool;
  }
  return nullptr;
}

void ToolTip::Relay(const MSG& message) {
  if (!m_isActive) return;
  if (message.message == WM_MOUSEMOVE) {
    // Each move over a tool sets the timer anew, so the 500 ms count from the last move and not
    // from entering.
    if (!m_hasPassed && !IsWindowVisible(m_window) && FindUnderMouse())
      SetTimer(m_window, kTimer, kRestTime, nullptr);
  } else if (message.message > WM_MOUSEMOVE && message.message <= WM_MOUSELAST) {
    Hide();
    // After a click or a turn of the wheel the tip stays away until the watch finds the mouse off
    // the tools.
    m_hasPassed = true;
    SetTimer(m_window, kTimer, kWatchTime, nullptr);
  }
}

// Has three outcomes. Off the tools or switched off, it hides the tip and ends the watch; on a
// tool for the first time, it shows the tip and starts the watch. If the tip has had its turn and
// the mouse is still on a tool, nothing happens and the timer goes on.
void ToolTip::TimeIsUp() {
  const Tool* tool = FindUnderMouse();
  if (!tool || !m_isActive) {
    Hide();
    KillTimer(m_window, kTimer);
    m_hasPassed = false;
  } else if (!m_hasPassed) {
    m_hasPassed = true;
    Show(*tool);
    SetTimer(m_window, kTimer, kWatchTime, nullptr);
  }
}

void ToolTip::Show(const Tool& tool) {
  if (tool.text.empty()) return;
  m_text = tool.text;
  SIZE margins = GetMargins();
  // The right edge is the width at which lines break. With -1, GetFormat asks for no breaks, and
  // DT_CALCRECT sets the edge to fit the text.
  RECT text = {0, 0, m_maxWidth, 0};
  DrawTextW(ClientContext(m_window, m_font), m_text.c_str(), -1, &text, GetFormat() | DT_CALCRECT);
  int width = text.right + 2 * margins.cx, height = text.bottom + 2 * margins.cy;
  POINT mouse;
  GetCursorPos(&mouse);
  // On a screen 1920 wide, a tip of width 100 with the mouse at 1900 starts at 1820. One wider
  // than the screen starts at 0.
  int x = std::max(0, std::min(static_cast<int>(mouse.x), GetSystemMetrics(SM_CXSCREEN) - width));
  int y = mouse.y + Scaled(20);
  // No room below, so it goes above the mouse.
  if (y + height > GetSystemMetrics(SM_CYSCREEN)) y = mouse.y - height - Scaled(4);
  SetWindowPos(m_window, HWND_TOPMOST, x, y, width, height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
  Repaint();
}

void ToolTip::Hide() { ShowWindow(m_window, SW_HIDE); }

void ToolTip::Paint(HDC context) {
  RECT area = GetClient();
  FillRect(context, &area, GetSysColorBrush(COLOR_WINDOW));
  FrameRect(context, &area, GetSysColorBrush(COLOR_3DSHADOW));
  SetBkMode(context, TRANSPARENT);
  SIZE margins = GetMargins();
  area = {margins.cx, margins.cy, area.right - margins.cx, area.bottom - margins.cy};
  // Format and margins must be those that Show measured with, or lines would break elsewhere and
  // be cut off.
  DrawTextW(context, m_text.c_str(), -1, &area, GetFormat());
}

}  // namespace

void RegisterToolTip() { RegisterControlClass(TOOLTIPS_CLASSW, ControlProcedure<ToolTip>, 0, IDC_ARROW); }

}  // namespace platform
