/*
 * Runs a popup menu as a loop of its own: TrackPopupMenu puts a MenuLoop on the stack, and Run
 * takes messages until a command is chosen or the menu is dismissed. m_levels holds the open menus
 * from the first to the innermost, each further one opened by an item of the one before. Keys are
 * taken out before they are dispatched; mouse, timer and paint messages come by way of Procedure
 * and Handle. End may come from within calls made here, which is why m_isOver or the size of
 * m_levels is looked at again after some of them.
 */
#include "platform/menu/PopupMenu.h"

#include <chrono>
#include <optional>
#include <utility>

#include "platform/controls/Control.h"
#include "platform/dialog/DialogKeys.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/gdi/LoadImages.h"
#include "platform/menu/PopupWindow.h"
#include "platform/text/CaseFold.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/SystemSettings.h"

using namespace platform;
using std::chrono::steady_clock;

namespace {

constexpr std::chrono::milliseconds kHoverTime{250};
// The hover time is only checked on ticks: 250 ms are noticed at the next one, up to about 100 ms
// later.
constexpr UINT kTick = 100;

class MenuLoop {
 public:
  explicit MenuLoop(HWND owner) : m_owner(owner) {}
  int Run(HMENU menu, POINT corner, bool isLeft);
  LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

 private:
  using Level = std::shared_ptr<PopupWindow>;

  bool IsWanted() const;
  void End(int command = 0);
  void CloseBelow(size_t level);
  // Shows what lies below the selected item, or nothing where there is nothing.
  void Open(size_t level);
  void Choose(size_t level, int index, bool isByKey);
  std::optional<size_t> FindLevel(POINT screen) const;
  void Hover(POINT screen);
  void Press(POINT screen);
  void Release(POINT screen);
  void Tick();
  void TakeKey(const MSG& message);
  void PressKey(int key);
  void Type(char16_t letter);

  const HWND m_owner, m_active = GetActiveWindow();
  HMENU m_menu = nullptr;
  // Not empty from the start of Run until End; Hover, PressKey and Type take the last one on that
  // ground.
  std::vector<Level> m_levels;
  bool m_isOver = false;
  int m_command = 0;
  // Where the mouse rests, until the menu there opens.
  std::optional<size_t> m_hovered;
  steady_clock::time_point m_hoveredSince;
  POINT m_mouse = {0, 0};
};

MenuLoop* s_loop = nullptr;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return s_loop ? s_loop->Handle(window, message, wParam, lParam)
                : DefWindowProcW(window, message, wParam, lParam);
}

bool MenuLoop::IsWanted() const {
  return IsWindow(m_owner) && IsMenu(m_menu) && GetActiveWindow() == m_active;
}

int MenuLoop::Run(HMENU menu, POINT corner, bool isLeft) {
  m_menu = menu;
  GetCursorPos(&m_mouse);
  auto first = std::make_shared<PopupWindow>(menu, m_owner, -1);
  m_levels.push_back(first);
  if (!IsWanted() || !first->Open(corner, isLeft)) End();
  if (!m_isOver) {
    // The other levels are found by the place on the screen.
    SetCapture(first->GetWindow());
    // Owner and menu may go without a message, or another window come forward.
    SetTimer(first->GetWindow(), 1, kTick, nullptr);
  }
  while (!m_isOver) {
    MSG message;
    BOOL result = GetMessageW(&message, nullptr, 0, 0);
    // The request to quit is meant for the loop outside: it is posted again with its exit code,
    // and this loop ends.
    if (result == 0) PostQuitMessage(static_cast<int>(message.wParam));
    if (result <= 0 || !IsWanted()) End();
    bool isKey = message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST;
    // Before a dialog sees it.
    if (isKey && !m_isOver)
      TakeKey(message);
    else if (result > 0)
      HandleMessage(message);
  }
  return m_command;
}

void MenuLoop::End(int command) {
  if (m_isOver) return;
  // Set before anything else: ReleaseCapture brings WM_CAPTURECHANGED, which calls this again and
  // must not overwrite the command.
  m_isOver = true;
  m_command = command;
  bool hasMouse = !m_levels.empty() && GetCapture() == m_levels.front()->GetWindow();
  // Taken out of the member first, so that messages sent while the windows close find no level.
  auto closing = std::exchange(m_levels, {});
  if (hasMouse) ReleaseCapture();
  while (!closing.empty()) closing.pop_back();
  // The loop may have nothing else to wake it.
  MessageQueue::Get().PostFirst(MakeMessage(nullptr, WM_NULL));
}

void MenuLoop::CloseBelow(size_t level) {
  while (m_levels.size() > level + 1) {
    // Each window leaves the list before this last reference to it goes. With three levels open, a
    // `level` of 0 leaves one.
    Level closing = m_levels.back();
    m_levels.pop_back();
  }
}

void MenuLoop::Open(size_t level) {
  m_hovered.reset();
  if (level >= m_levels.size()) return;
  Level above = m_levels[level];
  int selected = above->GetSelected();
  // The menu of this item is open already: it stays, and only what lies below it closes.
  if (level + 1 < m_levels.size() && m_levels[level + 1]->GetOpener() == selected)
    return CloseBelow(level + 1);
  CloseBelow(level);
  MenuItem item = above->GetItem(selected);
  if (!item.below || !item.IsEnabled()) return;
  auto below = std::make_shared<PopupWindow>(item.below, m_owner, selected);
  // While it was measured, everything may have gone.
  if (!m_isOver && below->OpenBeside(*above, above->GetItemOnScreen(selected))) m_levels.push_back(below);
}

void MenuLoop::Choose(size_t level, int index, bool isByKey) {
  Level chosen = m_levels[level];
  chosen->Select(index);
  MenuItem item = chosen->GetItem(index);
  if (item.IsSeparator() || !item.IsEnabled()) return;
  if (!item.below) return End(static_cast<int>(item.id));
  Open(level);
  // Starts in front of the first item, so that the keys go on inside the new menu. It may not have
  // opened, hence the size.
  if (isByKey && m_levels.size() > level + 1) m_levels.back()->Step(-1, 1);
}

std::optional<size_t> MenuLoop::FindLevel(POINT screen) const {
  // From the innermost outwards, as a menu may cover part of the one it came from.
  for (size_t i = m_levels.size(); i-- > 0;)
    if (m_levels[i]->Contains(screen)) return i;
  return std::nullopt;
}

void MenuLoop::Hover(POINT screen) {
  bool isSame = screen == std::exchange(m_mouse, screen);
  SetCursor(LoadCursorW(nullptr, IDC_ARROW));
  if (isSame) return;  // a menu that opens below a resting mouse leaves the selection to the keys
  auto level = FindLevel(screen);
  // The way to a menu stays marked while the mouse is in it.
  for (size_t i = 0; i + 1 < m_levels.size() && (!level || i < *level); ++i)
    m_levels[i]->Select(m_levels[i + 1]->GetOpener());
  if (!level) {
    m_hovered.reset();
    return m_levels.back()->Select(-1);
  }
  int before = m_levels[*level]->GetSelected(), index = m_levels[*level]->FindItem(screen);
  m_levels[*level]->Select(index);
  if (index == before && m_hovered == level) return;
  m_hovered = level;
  m_hoveredSince = steady_clock::now();
}

void MenuLoop::Press(POINT screen) {
  auto level = FindLevel(screen);
  // A press outside closes the menu; one inside only selects, and Release does the choosing.
  if (!level) return End();
  m_levels[*level]->Select(m_levels[*level]->FindItem(screen));
}

void MenuLoop::Release(POINT screen) {
  auto level = FindLevel(screen);
  int index = level ? m_levels[*level]->FindItem(screen) : -1;
  // What isn't selected was there before the mouse: the click that opened the menu ends here.
  if (index >= 0 && index == m_levels[*level]->GetSelected()) Choose(*level, index, false);
}

void MenuLoop::Tick() {
  if (!IsWanted()) return End();
  if (auto level = FindLevel(m_mouse)) m_levels[*level]->ScrollAt(m_mouse);
  if (m_hovered && steady_clock::now() - m_hoveredSince >= kHoverTime) Open(*m_hovered);
}

void MenuLoop::TakeKey(const MSG& message) {
  if (message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN)
    PressKey(static_cast<int>(message.wParam));
  if (message.message == WM_CHAR) Type(static_cast<char16_t>(message.wParam));
}

void MenuLoop::PressKey(int key) {
  // What the resting mouse would open is opened now, so that the key meets the menu it would have
  // met a moment later.
  if (m_hovered) Open(*m_hovered);
  if (m_isOver) return;
  size_t last = m_levels.size() - 1;
  Level level = m_levels[last];
  int selected = level->GetSelected();
  switch (key) {
    case VK_DOWN: return level->Step(selected, 1);
    // With nothing selected, up starts from the first item backwards, just as VK_END does.
    case VK_UP: return level->Step(selected < 0 ? 0 : selected, -1);
    case VK_HOME: return level->Step(-1, 1);
    case VK_END: return level->Step(0, -1);
    case VK_RETURN: return Choose(last, selected, true);
    case VK_RIGHT:
      if (level->GetItem(selected).below) Choose(last, selected, true);
      return;
    case VK_LEFT: return last > 0 ? CloseBelow(last - 1) : void();
    case VK_ESCAPE: return last > 0 ? CloseBelow(last - 1) : End();
    case VK_MENU:
    case VK_F10: return End();
    default: return;
  }
}

void MenuLoop::Type(char16_t letter) {
  if (letter <= u' ') return;
  if (m_hovered) Open(*m_hovered);
  if (m_isOver) return;
  size_t last = m_levels.size() - 1;
  Level level = m_levels[last];
  char16_t wanted = FoldCase(std::u16string(1, letter))[0];
  int found = -1, count = 0;
  // From the selected one on, so that items that share a letter take turns.
  for (int i = 0, start = level->GetSelected() + 1; i < level->Count(); ++i) {
    // With 5 items and item 2 selected the order is 3, 4, 0, 1, 2.
    int index = (start + i) % level->Count();
    if (FindMnemonic(level->GetItem(index).text) != wanted) continue;
    if (count++ == 0) found = index;
  }
  // Several items with this letter are only selected in turn; a single one is chosen at once.
  if (count > 1) return level->Select(found);
  if (count == 1) return Choose(last, found, true);
  auto answer = static_cast<uint64_t>(SendMessageW(m_owner, WM_MENUCHAR, MAKEWPARAM(letter, MF_POPUP),
                                                   reinterpret_cast<LPARAM>(level->GetMenu())));
  // The owner may have ended the menu while it answered, so the level is checked before it is
  // used.
  if (HIWORD(answer) == MNC_EXECUTE && last < m_levels.size()) Choose(last, LOWORD(answer), true);
}

LRESULT MenuLoop::Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  // WM_MOUSEWHEEL brings places on the screen already; those of the other mouse messages are
  // relative to the window and converted below.
  POINT screen = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  switch (message) {
    case WM_PAINT:
      // A copy, which keeps the windows alive and the loop valid should the menu end while one of
      // them paints.
      for (const Level& level : std::vector(m_levels))
        if (level->GetWindow() == window) {
          level->Paint();
          return 0;
        }
      break;
    case WM_ERASEBKGND: return TRUE;
    // IsWanted ends the menu when the active window changes, so a click on the menu must not
    // activate it.
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    case WM_TIMER: Tick(); return 0;
    case WM_CAPTURECHANGED:
    case WM_CANCELMODE: End(); return 0;
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
      ClientToScreen(window, &screen);
      if (m_isOver) return 0;
      // Goes first and selects what a moved mouse is on. A mouse that hasn't moved selects
      // nothing, so releasing the click that opened the menu chooses nothing.
      Hover(screen);
      if (message == WM_LBUTTONUP || message == WM_RBUTTONUP) Release(screen);
      if (message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN) Press(screen);
      return 0;
    case WM_MOUSEWHEEL:
      // One notch is 120: with a menu height of 20 that is 120 * -20 / 40 = -60, three rows.
      if (auto level = FindLevel(screen))
        m_levels[*level]->Scroll(static_cast<int16_t>(HIWORD(wParam)) * -GetSystemMetrics(SM_CYMENU) / 40);
      return 0;
    default: break;
  }
  return DefWindowProcW(window, message, wParam, lParam);
}

}  // namespace

int TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int, HWND owner, const RECT*) {
  if (!(flags & TPM_RETURNCMD)) return Fail(ERROR_INVALID_PARAMETER, 0);
  if (!IsWindow(owner)) return Fail(ERROR_INVALID_WINDOW_HANDLE, 0);
  if (!IsMenu(menu)) return Fail(ERROR_INVALID_HANDLE, 0);
  // One at a time: whoever opens another from a message that came meanwhile gets none.
  if (s_loop) return Fail(ERROR_BUSY, 0);
  static const bool s_registered = (RegisterControlClass(PopupWindow::kClass, Procedure, 0, IDC_ARROW), true);
  static_cast<void>(s_registered);
  MenuLoop loop(owner);
  // Set before Run, because the menu's windows reach the loop only through this pointer, and
  // cleared before the loop leaves the stack.
  s_loop = &loop;
  int command = loop.Run(menu, {x, y}, flags & TPM_RIGHTALIGN);
  s_loop = nullptr;
  return command;
}
