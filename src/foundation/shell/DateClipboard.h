// Dates on the clipboard: as such for this program, as text for others.
#pragma once

#include "platform/Types.h"

int CopyDateToClipboard(HWND owner, const SYSTEMTIME* date);
// False, with a cleared date, when the clipboard holds none.
bool PasteDateFromClipboard(HWND owner, SYSTEMTIME* date);
