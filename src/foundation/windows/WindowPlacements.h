// Where windows were and how they were shown, kept from one session to the next: in an INI file, or below the
// user's own registry keys. What isn't stored leaves the window where it is and shows it as the caller asks.
#pragma once

#include "platform/registry/Registry.h"

BOOL SaveWindowPlacementToIni(const char16_t* file, const char16_t* key, HWND window);
// Shows the window as stored only for SW_SHOWDEFAULT. Answers `how`.
int RestoreWindowPlacementFromIni(const char16_t* file, const char16_t* key, HWND window, int how);

// 0, or the code of what failed.
LSTATUS SaveWindowPlacementToRegistry(const char16_t* subKey, const char16_t* name, HWND window);

// Shows the window as stored, but never minimised, and keeps it hidden for SW_HIDE. Answers what was stored.
int RestoreWindowPlacementFromRegistry(const char16_t* subKey, const char16_t* name, HWND window, int how);
// Shows the window as stored only for SW_SHOWDEFAULT. A window that was minimised counts as it was before
// that. Answers how it was shown; one that is kept hidden gets the size of a maximised one when it was that.
int RestoreWindowPlacementFromRegistryEx(const char16_t* subKey, const char16_t* name, HWND window, int how);
