// The library's user-visible texts, by number.
#pragma once

#include <string>

#include "platform/Types.h"

// The module whose resources hold the library's texts; null until the plug-in is initialised.
extern HMODULE g_hResourceModule;

// Loads a text of the module's, or of the host program's when it is null. 1 when there is such a text;
// without the text's block `out` stays as it was.
int LoadResourceString(std::u16string& out, int number, HMODULE module);

// From a value that is either a text or the number of one of the host program's texts.
std::u16string WStringFromTextOrId(const char16_t* textOrNumber);
