// The user's settings of the shell.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD SSF_NOCONFIRMRECYCLE = 0x8000;

struct SHELLFLAGSTATE {
  BOOL fShowAllObjects : 1, fShowExtensions : 1, fNoConfirmRecycle : 1;
};

// No desktop here keeps such a setting, so each deletion counts as one to ask about.
void SHGetSettings(SHELLFLAGSTATE* settings, DWORD mask);
