// The clipboard. Blocks are movable global memory; once set they belong to the clipboard. Texts are shared
// with other programs, all else stays in this process.
#pragma once

#include "platform/Types.h"

inline constexpr UINT CF_UNICODETEXT = 13;

// Fails while another thread or window has the clipboard open.
BOOL OpenClipboard(HWND owner);
BOOL CloseClipboard();

// These three fail unless the calling thread has the clipboard open.
BOOL EmptyClipboard();
HANDLE SetClipboardData(UINT format, HANDLE block);
HANDLE GetClipboardData(UINT format);

// The same number for the same name, whatever its case.
UINT RegisterClipboardFormatW(const char16_t* name);
