// Contexts that draw on windows, for GetDC and ReleaseDC.
#pragma once

#include "platform/Types.h"

namespace platform {

HDC GetWindowContext(HWND window);
// What was drawn goes to the desktop with the next look.
void GiveBackContext(HDC context);

}  // namespace platform
