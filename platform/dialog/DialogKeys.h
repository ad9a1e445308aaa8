// How the keyboard goes through a dialog's controls.
#pragma once

#include "platform/Types.h"

namespace platform {

bool IsDialog(HWND window);

// Gives it the keyboard, with its text selected, and the look of the default button to the one that Enter
// presses.
void FocusControl(HWND dialog, HWND control);

}  // namespace platform
