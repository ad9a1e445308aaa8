// Strings, dialogs, pages and other data that a module carries in its own file.
#pragma once

#include "platform/Types.h"

inline const char16_t* const RT_DIALOG = MAKEINTRESOURCEW(5);
inline const char16_t* const RT_STRING = MAKEINTRESOURCEW(6);
inline const char16_t* const RT_RCDATA = MAKEINTRESOURCEW(10);
inline const char16_t* const RT_HTML = MAKEINTRESOURCEW(23);

// Null as the module stands for the host program. What is found stays valid as long as the module is loaded.
HRSRC FindResourceW(HMODULE module, const char16_t* name, const char16_t* type);
HGLOBAL LoadResource(HMODULE module, HRSRC resource);
void* LockResource(HGLOBAL resource);
DWORD SizeofResource(HMODULE module, HRSRC resource);

// The length of the text, cut to fit the buffer; 0 and an empty text for a number that the module lacks.
int LoadStringW(HMODULE module, UINT number, char16_t* buffer, int size);
