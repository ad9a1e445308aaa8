// Small things that are done to whole windows.
#pragma once

#include "platform/Types.h"

// On the middle of the given parent, or else of its own; on that of the screen when that is none or
// minimised. The window stays on the screen.
void CenterWindowOnParent(HWND window, HWND parent);

// The bits in the mask become those of `values`. Whether the window had any style before.
BOOL SetWindowStyleBits(HWND window, DWORD mask, DWORD values);
BOOL SetWindowExStyleBits(HWND window, DWORD mask, DWORD values);

void MaximizeWithoutFrame(HWND window);

// To all that lie in the window, at any depth.
void SendMessageToChildren(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// To the windows of their own that belong to it.
void SendMessageToOwnedWindows(HWND owner, UINT message, WPARAM wParam, LPARAM lParam);
// For going through windows: each is painted anew.
BOOL InvalidateEachWindow(HWND window, LPARAM);

// Moves what the client area shows, or the given part of it, and paints what that uncovers.
void ScrollWindowAndRepaint(HWND window, int dx, int dy, const RECT* part);
