// Opening documents and addresses as the user would, with the wait cursor until it is done.
#pragma once

#include "platform/Types.h"

// 1 when a program for it was started.
BOOL ShellOpen(HWND owner, const char16_t* target);
// What to open is one of the module's texts.
BOOL ShellOpenResourceString(HMODULE module, HWND owner, UINT number);
