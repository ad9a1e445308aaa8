// Pages that the user sees in his own browser.
#pragma once

#include <string>

#include "platform/Types.h"

// Whether the address leads to a page for certain, and not to a program or a file: it may come from outside.
bool IsWebAddress(const std::u16string& address);
// Nonzero when a browser was found.
int OpenUrlInDefaultBrowser(HWND owner, const std::u16string& address);
