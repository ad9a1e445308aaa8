// The scroll bars in a control's frame: how far its content has moved, their picture, and the mouse on them.
#pragma once

#include <functional>

#include "platform/Types.h"

namespace platform {

class ScrollBars {
 public:
  enum Bar { kHorizontal, kVertical };

  // `move` hears where the user wants the content.
  ScrollBars(HWND window, std::function<void(Bar, int position)> move);

  // How far one line is, for the wheel.
  void SetLine(int length) { m_line = length; }
  // `total` is all that there is, `page` what fits in, and `position` how far it is moved.
  void SetRange(Bar bar, int total, int page, int position);
  // Gives the bar room in the frame, or takes it away.
  void Show(Bar bar, bool isShown);

  // In the colours of the content, so that they look right on every page. After the frame.
  void Paint(COLORREF background, COLORREF text) const;

  // True for what was meant for a bar.
  bool Handle(UINT message, WPARAM wParam, LPARAM lParam);

 private:
  struct Range {
    int total = 0, page = 0, position = 0;
    int Last() const { return total > page ? total - page : 0; }
  };
  struct Thumb {
    int start, length;
  };

  RECT GetTrack(Bar bar) const;  // in the window's own coordinates
  int GetLength(Bar bar) const;
  Thumb GetThumb(Bar bar) const;
  int PlaceOnTrack(Bar bar, POINT screen) const;
  void Press(Bar bar, POINT screen);
  void MoveTo(Bar bar, int position);

  HWND m_window;
  std::function<void(Bar, int)> m_move;
  Range m_ranges[2];
  int m_line = 1;
  int m_dragged = -1;  // the bar whose thumb the mouse holds
  int m_grip = 0;      // and where it holds it
  bool m_hasCapture = false;
};

}  // namespace platform
