// Files seen as memory. A file that is cut while a view stands makes reads beyond its new end fault.
#pragma once

#include "platform/Handles.h"
#include "platform/Types.h"

inline constexpr DWORD PAGE_READONLY = 2;
inline constexpr DWORD FILE_MAP_READ = 4;

// Whole files, for reading. Null on failure, and for an empty file.
HANDLE CreateFileMappingW(HANDLE file, SECURITY_ATTRIBUTES* security, DWORD protection, DWORD sizeHigh,
                          DWORD sizeLow, const char16_t* name);
// The offset is a multiple of 64 KB; a size of 0 goes to the end of the file. Null when the file is shorter,
// or when no room is left for the view. A view outlives its mapping.
void* MapViewOfFile(HANDLE mapping, DWORD access, DWORD offsetHigh, DWORD offsetLow, size_t size);
BOOL UnmapViewOfFile(const void* view);
