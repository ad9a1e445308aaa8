// Which display a window is on.
#pragma once

#include "platform/Types.h"

// The display's number (1 for the first) and what the system calls the monitor there, cut to fit. Without a
// window it is the desktop's. FALSE when there is no display.
BOOL GetMonitorDeviceName(HWND window, int* number, char16_t* name, int size);
