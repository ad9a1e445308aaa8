// Memory blocks that travel between modules as handles: packed bitmaps, dialog templates, clipboard data.
// A fixed block's handle is its address; a movable one is reached through GlobalLock.
#pragma once

#include <cstddef>

#include "platform/Types.h"

inline constexpr UINT GMEM_FIXED = 0x0000;
inline constexpr UINT GMEM_MOVEABLE = 0x0002;
inline constexpr UINT GMEM_ZEROINIT = 0x0040;
inline constexpr UINT GPTR = GMEM_FIXED | GMEM_ZEROINIT;
inline constexpr UINT GHND = GMEM_MOVEABLE | GMEM_ZEROINIT;

HGLOBAL GlobalAlloc(UINT flags, size_t bytes);
// Null when it worked, else the handle.
HGLOBAL GlobalFree(HGLOBAL memory);
// For the blocks that some calls hand out.
inline HGLOBAL LocalFree(HGLOBAL memory) { return GlobalFree(memory); }

// Counts locks; a movable block keeps its address while it is locked.
void* GlobalLock(HGLOBAL memory);
// TRUE while further locks remain; a fixed block always answers TRUE.
BOOL GlobalUnlock(HGLOBAL memory);

size_t GlobalSize(HGLOBAL memory);

// Changes the size. A fixed or locked block needs GMEM_MOVEABLE, since its address may change, and a fixed
// one's handle with it. On failure the answer is null and the old block stays.
HGLOBAL GlobalReAlloc(HGLOBAL memory, size_t bytes, UINT flags);

// The one heap of the process, for blocks that a host hands out to be freed by whoever takes them.
HANDLE GetProcessHeap();
void* HeapAlloc(HANDLE heap, DWORD flags, size_t bytes);
BOOL HeapFree(HANDLE heap, DWORD flags, void* block);
