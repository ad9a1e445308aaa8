// How wide the columns of a list view are, kept below the system's own registry key.
#pragma once

#include "platform/Types.h"

// 1 when the widths were written.
int SaveListColumnWidths(const char16_t* subKey, const char16_t* name, HWND list, int columns);
// 1 when some were stored, and for no more columns than these.
int LoadListColumnWidths(const char16_t* subKey, const char16_t* name, HWND list, int columns);
