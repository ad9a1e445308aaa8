// Letting the user choose a folder.
#pragma once

#include "platform/Types.h"

struct ITEMIDLIST;

// Begins with the folder in `path`, or with the nearest one around it that exists. 1 when one was chosen,
// which `path`, with room for MAX_PATH characters, then holds.
BOOL BrowseForFolder(HWND owner, char16_t* path, const char16_t* title, BOOL canMakeNew);
// The same with item lists. The caller frees the one that was chosen.
BOOL BrowseForFolderIDList(HWND owner, const char16_t* title, const ITEMIDLIST* first, ITEMIDLIST** chosen,
                           BOOL canMakeNew);
