// Small things that are done to whole windows.
#pragma once

#include "platform/Types.h"

// Centres the window on the given parent, without one on its own parent, and on the screen when there is none
// or it is minimised. The window never reaches beyond the screen.
void CenterWindowOnParent(HWND window, HWND parent);

// Gives the style bits of the mask the values that they have in `values`. Answers whether the window had any
// style before.
BOOL SetWindowStyleBits(HWND window, DWORD mask, DWORD values);
BOOL SetWindowExStyleBits(HWND window, DWORD mask, DWORD values);

void MaximizeWithoutFrame(HWND window);

// To all windows inside this one, at any depth.
void SendMessageToChildren(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// To the windows beside it that it owns, such as its dialogs.
void SendMessageToOwnedWindows(HWND owner, UINT message, WPARAM wParam, LPARAM lParam);
// For EnumChildWindows and its like: has each window painted anew.
BOOL InvalidateEachWindow(HWND window, LPARAM);

// Moves what the client area shows, or the given part of it, and paints what that uncovers.
void ScrollWindowAndRepaint(HWND window, int dx, int dy, const RECT* part);
