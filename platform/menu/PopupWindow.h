// One open level of a menu: the window with its items, and which of them is selected.
#pragma once

#include <memory>
#include <vector>

#include "platform/menu/MenuObject.h"
#include "platform/window/Windows.h"

namespace platform {

class PopupWindow {
 public:
  static constexpr char16_t kClass[] = u"#32768";

  // Measures the items; the window isn't there before Open. `opener` is the item above that it belongs to.
  PopupWindow(HMENU menu, HWND owner, int opener);
  ~PopupWindow() { DestroyWindow(m_window); }
  PopupWindow(const PopupWindow&) = delete;
  PopupWindow& operator=(const PopupWindow&) = delete;

  // With its upper left corner there, or its right side where the menu is to lie on the left.
  bool Open(POINT corner, bool isLeft);
  // Beside that item of the level above, on the side where that one went if there is room.
  bool OpenBeside(const PopupWindow& above, const RECT& item);

  HMENU GetMenu() const { return m_menu; }
  HWND GetWindow() const { return m_window; }
  int GetOpener() const { return m_opener; }

  int Count() const;
  // A copy, since whoever draws an item may change the menu. An empty one outside.
  MenuItem GetItem(int index) const;
  RECT GetItemOnScreen(int index) const;
  bool Contains(POINT screen) const;
  int FindItem(POINT screen) const;  // -1 where there is none

  int GetSelected() const { return m_selected; }
  void Select(int index);
  // The next one in that direction that isn't a line, round the end.
  void Step(int from, int direction);
  // Moves the items of a menu that is higher than the screen.
  void Scroll(int pixels);
  // While the mouse rests on the end of such a menu.
  void ScrollAt(POINT screen);

  void Paint();

 private:
  struct Row {
    int top, height;
  };
  SIZE Measure(const MenuItem& item) const;
  int GetHeight() const { return m_rows.empty() ? 0 : m_rows.back().top + m_rows.back().height; }
  RECT GetRowsArea() const;  // of the client area: what the arrows at both ends leave
  RECT GetRow(int index) const;
  void PaintItem(HDC context, int index, const RECT& row) const;
  void PaintEnds(HDC context) const;
  bool Show(RECT place);

  const HMENU m_menu;
  const HWND m_owner;
  const int m_opener;
  HWND m_window = nullptr;
  std::vector<Row> m_rows;
  int m_width = 0, m_selected = -1;
  int m_scrolled = 0;
  bool m_isCut = false, m_isLeft = false;
};

}  // namespace platform
