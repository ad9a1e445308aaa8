// Short messages to the user, and questions with a few answers.
#pragma once

#include "platform/Types.h"

inline constexpr UINT MB_OK = 0x00, MB_OKCANCEL = 0x01, MB_YESNO = 0x04;
inline constexpr UINT MB_ICONERROR = 0x10, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40;
inline constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;

// May be called from any thread. The button that was pressed; 0 where nobody can see the box.
int MessageBoxW(HWND owner, const char16_t* text, const char16_t* caption, UINT flags);
