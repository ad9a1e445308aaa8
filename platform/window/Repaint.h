// Painting on windows: which parts are out of date, and the contexts to draw on.
#pragma once

#include "platform/Types.h"

struct PAINTSTRUCT {
  HDC hdc;
  BOOL fErase;  // nobody has erased the background
  RECT rcPaint;
  BOOL fRestore, fIncUpdate;
  BYTE rgbReserved[32];
};

// The context draws only what is out of date, and that counts as painted from here on.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// The whole window, with its frame.
HDC GetWindowDC(HWND window);

// A null rectangle is the whole client area.
BOOL InvalidateRect(HWND window, const RECT* rect, BOOL erase);
BOOL ValidateRect(HWND window, const RECT* rect);
// Paints at once what is out of date.
BOOL UpdateWindow(HWND window);

inline constexpr UINT RDW_INVALIDATE = 0x0001;
inline constexpr UINT RDW_ERASE = 0x0004;
inline constexpr UINT RDW_VALIDATE = 0x0008;
inline constexpr UINT RDW_ALLCHILDREN = 0x0080;
inline constexpr UINT RDW_UPDATENOW = 0x0100;
inline constexpr UINT RDW_FRAME = 0x0400;
// A region counts before a rectangle; without both it is the whole client area.
BOOL RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);

// Moves the pixels of a part of the client area, without its children; null is all of it, and so are the
// limits that nothing is moved out of. What has to be painted anew then is only told, in the region. Callers
// pass no rectangle for that, and no flags.
int ScrollWindowEx(HWND window, int dx, int dy, const RECT* part, const RECT* limits, HRGN stale,
                   RECT* around, UINT flags);
