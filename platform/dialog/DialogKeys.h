// How the keyboard goes through a dialog's controls.
#pragma once

#include <string_view>

#include "platform/Types.h"

namespace platform {

bool IsDialog(HWND window);

// Ctrl+Tab: a dialog with several pages goes to the next one, or back, and answers TRUE.
inline constexpr UINT kTurnPage = 0x0390;

// Gives the control the keyboard, with its text selected.
void FocusControl(HWND dialog, HWND control);

// The letter behind the "&" of a text, in lower case; 0 for none.
char16_t FindMnemonic(std::u16string_view text);

}  // namespace platform
