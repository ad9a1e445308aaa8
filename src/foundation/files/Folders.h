// Making and removing folders. Paths may be of any length; a failed call leaves its last error.
#pragma once

#include "platform/Types.h"

// Makes every folder of the path that is missing. 0 when one can't be made, or when a file is in its place
// (the last error is 183 then); what was made stays.
BOOL CreateFolderPath(const char16_t* path);
BOOL CreateFolderPathA(const char* path);

// The same, and says why when a folder can't be made: in English unless the texts come from a module, whose
// text 3001 is the box's title then.
BOOL CreateFolderWithMessage(const char16_t* path, BOOL isQuiet);
BOOL CreateFolderWithMessageA(const char* path, BOOL isQuiet);
BOOL CreateFolderWithResourceMessage(const char16_t* path, HMODULE module, HWND owner);

// As CreateFolderPath with the given security, but answers whether the last folder was new.
BOOL CreateDirectoryPath(const char16_t* path, SECURITY_ATTRIBUTES* security);

// Deletes the folder with all that it holds, but not what links in it lead to. 1 when the folder is gone or
// never was there. Read-only files stay, and with them the folder.
BOOL DeleteFolderTree(const char16_t* path);

BOOL IsFolderWritable(const char16_t* folder);
