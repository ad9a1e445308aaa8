// Pages that the user sees in his own browser.
#pragma once

#include <string>

#include "platform/Types.h"

// Whether it can be nothing else than a page: it came from outside.
bool IsWebAddress(const std::u16string& address);
// Nonzero when a browser was found.
int OpenUrlInDefaultBrowser(HWND owner, const std::u16string& address);
