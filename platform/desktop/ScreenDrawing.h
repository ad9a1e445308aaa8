// What programs draw on the screen itself, shown above all windows. It has its own way to the screen, which
// shows it without any loop: whoever draws may be on any thread, and the windows' own may be busy or not
// there.
#pragma once

#include "platform/Types.h"

struct _XDisplay;

namespace platform {

struct Surface;

class ScreenDrawing {
 public:
  // The part of the picture that was drawn, which lies on the screen where it lies in the picture; `corner`
  // is where the screen has that one's upper left.
  void Show(const Surface& picture, const RECT& drawn, POINT corner);

 private:
  _XDisplay* m_display = nullptr;  // the window goes with the process
  unsigned long m_window = 0;
};

}  // namespace platform
