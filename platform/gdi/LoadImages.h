// Bitmaps, icons and cursors from a module's resources.
#pragma once

#include <span>

#include "platform/Types.h"

inline const char16_t* const RT_CURSOR = MAKEINTRESOURCEW(1);
inline const char16_t* const RT_BITMAP = MAKEINTRESOURCEW(2);
inline const char16_t* const RT_ICON = MAKEINTRESOURCEW(3);
inline const char16_t* const RT_GROUP_CURSOR = MAKEINTRESOURCEW(12);
inline const char16_t* const RT_GROUP_ICON = MAKEINTRESOURCEW(14);

inline constexpr UINT IMAGE_BITMAP = 0;
inline constexpr UINT IMAGE_ICON = 1;
inline constexpr UINT IMAGE_CURSOR = 2;

inline constexpr UINT LR_DEFAULTSIZE = 0x40;         // where a size is 0, the system's own
inline constexpr UINT LR_CREATEDIBSECTION = 0x2000;  // bitmaps are sections with or without it

// An HBITMAP of its own size, or an HICON or HCURSOR: of its pictures the one that fits best, brought to the
// size that is asked for. Without a size it is the first one as it is. The caller destroys what it gets.
HANDLE LoadImageW(HMODULE module, const char16_t* name, UINT kind, int width, int height, UINT flags);

// At the system's size.
HICON LoadIconW(HMODULE module, const char16_t* name);

// The cursors that every desktop has, for a null module.
inline const char16_t* const IDC_ARROW = MAKEINTRESOURCEW(32512);
inline const char16_t* const IDC_IBEAM = MAKEINTRESOURCEW(32513);
inline const char16_t* const IDC_WAIT = MAKEINTRESOURCEW(32514);
inline const char16_t* const IDC_SIZEALL = MAKEINTRESOURCEW(32646);
inline const char16_t* const IDC_HAND = MAKEINTRESOURCEW(32649);

// These stay: destroying them does nothing.
HCURSOR LoadCursorW(HMODULE module, const char16_t* name);

namespace platform {

// A bitmap in the form in which resources hold it. Null for a broken one.
HBITMAP ReadBitmapResource(std::span<const BYTE> bytes);

}  // namespace platform
