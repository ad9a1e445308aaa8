// Icons and cursors: small pictures with transparent places.
#pragma once

#include "platform/Types.h"

struct ICONINFO {
  BOOL fIcon;  // else a cursor
  DWORD xHotspot, yHotspot;
  HBITMAP hbmMask;   // monochrome: 1 leaves what lies below
  HBITMAP hbmColor;  // without one, the mask's lower half holds the colours black and white
};
static_assert(sizeof(ICONINFO) == 32);

// Copies both bitmaps. An icon's hot spot is its middle, whatever the description says.
HICON CreateIconIndirect(const ICONINFO* description);
// The caller deletes the bitmaps that it gets.
BOOL GetIconInfo(HICON icon, ICONINFO* description);
BOOL DestroyIcon(HICON icon);
BOOL DestroyCursor(HCURSOR cursor);

inline constexpr UINT DI_NORMAL = 3;

// Draws the icon at that size, or at its own where it is 0. An icon whose alpha is 0 everywhere shows by its
// mask. Icons are still: `step` and `background` are 0.
BOOL DrawIconEx(HDC context, int x, int y, HICON icon, int width, int height, UINT step, HBRUSH background,
                UINT flags);
// At the size that the system has for icons.
BOOL DrawIcon(HDC context, int x, int y, HICON icon);

inline constexpr UINT DST_ICON = 3;
inline constexpr UINT DSS_DISABLED = 0x20;

// Draws an icon at its own size, whatever the size that is passed. One that is disabled is grey and half
// transparent. No brush, no function and no other kinds.
BOOL DrawStateW(HDC context, HBRUSH brush, void* function, LPARAM icon, WPARAM unused, int x, int y,
                int width, int height, UINT flags);
