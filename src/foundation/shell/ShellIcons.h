// The icons that the system has for files, and those inside of them.
#pragma once

#include "platform/Types.h"

// The list stays the system's: never destroy it.
HIMAGELIST GetSystemImageList(BOOL isSmall);
// Where in that list the icon of a plain file is.
int GetGenericFileIconIndex();
// One of the icons that a program or module carries, or null. The caller destroys it.
HICON ExtractFileIcon(const char16_t* file, int index, BOOL isLarge);
