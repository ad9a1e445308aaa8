// What the user does, as a desktop tells it. Each call only puts it in the queue, in order with what is
// posted; windows learn of it when they get there. From the windows' thread.
#pragma once

#include <string>

#include "platform/Types.h"

namespace platform {

enum class MouseAction { Move, Press, Release, Wheel, Leave };

// Places count from the upper left corner of the window's picture.
struct MouseEvent {
  MouseAction action = MouseAction::Move;
  POINT place = {0, 0};
  int button = 0;  // VK_LBUTTON and the like
  int wheel = 0;   // 120 is one step away from the user
};

void PostMouse(HWND window, const MouseEvent& event);
// One of the VK_ numbers. Letters, digits and everything that an input method makes come as text besides.
void PostKey(HWND window, int key, bool down);
void PostText(HWND window, const std::u16string& text);
// The user moved or resized the window.
void PostPlace(HWND window, const RECT& picture);
// The user put the window away or brought it back.
void PostMinimized(HWND window, bool minimized);
void PostActivation(HWND window, bool active);
void PostCloseRequest(HWND window);

}  // namespace platform
