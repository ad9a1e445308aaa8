// Message boxes whose texts come from a module's resources or from the system's error texts. A text that the
// module lacks is empty. Unless it is said otherwise, they answer the button that was pressed.
#pragma once

#include "platform/Types.h"

int MessageBoxFromResource(HMODULE module, HWND owner, UINT text, UINT caption, UINT flags);
int MessageBoxResourceText(HMODULE module, HWND owner, UINT text, const char16_t* caption, UINT flags);
int MessageBoxResourceCaption(HMODULE module, HWND owner, const char16_t* text, UINT caption, UINT flags);

// What the system says about the thread's last error, which stays as it is. Both answer 0, and show nothing,
// when it says nothing.
BOOL ShowLastErrorBox(HWND owner, const char16_t* caption);
// With the module's own text for an invalid name.
BOOL ShowLastErrorBoxResource(HMODULE module, HWND owner, UINT caption);

int ShowErrorCodeBox(const char16_t* caption, WORD error, UINT flags);
int ShowErrorCodeBoxResource(HMODULE module, UINT caption, WORD error, UINT flags);
