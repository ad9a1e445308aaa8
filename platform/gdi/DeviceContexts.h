// Device contexts: what is drawn on, where, and with what.
#pragma once

#include "platform/Types.h"

inline constexpr int BITSPIXEL = 12;
inline constexpr int RASTERCAPS = 38, RC_PALETTE = 0x100;
inline constexpr int LOGPIXELSX = 88;
inline constexpr int LOGPIXELSY = 90;

inline constexpr int WHITE_BRUSH = 0;
inline constexpr int BLACK_BRUSH = 4;
inline constexpr int NULL_BRUSH = 5;
inline constexpr int BLACK_PEN = 7;
inline constexpr int SYSTEM_FONT = 13;
inline constexpr int DEFAULT_PALETTE = 15;
inline constexpr int DEFAULT_GUI_FONT = 17;

inline constexpr UINT OBJ_PAL = 5;

inline constexpr int NULLREGION = 1;
inline constexpr int SIMPLEREGION = 2;
inline constexpr int COMPLEXREGION = 3;

// A window's client area. A null window gives the screen's context. What is drawn on that lies above all
// windows; without a desktop nothing is drawn.
HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC context);

// A context in memory; what is drawn goes straight into the pixels of the bitmap that is selected.
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);

int GetDeviceCaps(HDC context, int index);

// Selects a bitmap, brush, pen or font and answers the one that was selected before; null when that is
// impossible.
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);
HGDIOBJ GetCurrentObject(HDC context, UINT kind);
// These are always there; deleting them does nothing.
HGDIOBJ GetStockObject(int index);
// An object that is still selected lives on until the context lets it go.
BOOL DeleteObject(HGDIOBJ object);

// Keeps everything that is selected and set, and answers a number for RestoreDC, which also takes -1 for the
// last one kept.
int SaveDC(HDC context);
BOOL RestoreDC(HDC context, int saved);

// Names the context's upper left corner; `previous` may be null.
BOOL SetWindowOrgEx(HDC context, int x, int y, POINT* previous);

// Drawing changes only what lies in the clip area. Both answer what has become of it.
int ExcludeClipRect(HDC context, int left, int top, int right, int bottom);
int IntersectClipRect(HDC context, int left, int top, int right, int bottom);
