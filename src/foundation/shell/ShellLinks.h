// Shortcut files: making them, and finding what they lead to.
#pragma once

#include "platform/Errors.h"
#include "platform/Types.h"

struct ITEMIDLIST;

// The description may be null.
HRESULT CreateShortcutForIDList(const ITEMIDLIST* target, const char16_t* shortcut,
                                const char16_t* description);
HRESULT CreateShortcutForPath(const char16_t* target, const char16_t* shortcut, const char16_t* description);

// Hands out the path that a shortcut leads to, an array-new text; null when there is none. A link to
// something that is no file gives its item list instead, where one is asked for. With `tryInternetShortcut` a
// file that is no link is read as an Internet shortcut, whose address is then the target.
HRESULT ResolveShellLink(HWND owner, const char16_t* shortcut, char16_t** target, DWORD resolveFlags,
                         BOOL resolve, BOOL tryInternetShortcut, ITEMIDLIST** list);
