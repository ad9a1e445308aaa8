// Lists of small pictures of one size. Every list is in full colours with transparency, whatever the flags
// say.
#pragma once

#include "platform/Types.h"

inline constexpr UINT ILC_MASK = 1;
inline constexpr UINT ILC_COLOR32 = 0x20;
inline constexpr UINT ILC_COLORDDB = 0xFE;

inline constexpr UINT ILD_NORMAL = 0;
inline constexpr UINT ILD_TRANSPARENT = 1;

inline constexpr COLORREF CLR_NONE = 0xFFFFFFFF;
inline constexpr COLORREF CLR_DEFAULT = 0xFF000000;

HIMAGELIST ImageList_Create(int width, int height, UINT flags, int initial, int grow);
BOOL ImageList_Destroy(HIMAGELIST list);
int ImageList_GetImageCount(HIMAGELIST list);
BOOL ImageList_GetIconSize(HIMAGELIST list, int* width, int* height);

// Copies the icon, brought to the list's size, in place of a picture or behind the last one for an index of
// -1. Answers its index, -1 on failure.
int ImageList_ReplaceIcon(HIMAGELIST list, int index, HICON icon);

// Takes as many pictures from the bitmap as lie side by side in it, without the pixels that have the mask's
// colour. Answers the first one's index, -1 on failure.
int ImageList_AddMasked(HIMAGELIST list, HBITMAP bitmap, COLORREF mask);
// Callers pass no flags, and destroy the icon.
HICON ImageList_GetIcon(HIMAGELIST list, int index, UINT flags);
BOOL ImageList_RemoveAll(HIMAGELIST list);

// Draws a picture at its own size, on the background colour unless that is CLR_NONE, CLR_DEFAULT or the style
// is ILD_TRANSPARENT. Sizes are 0, and no colour is blended in.
BOOL ImageList_DrawEx(HIMAGELIST list, int index, HDC context, int x, int y, int width, int height,
                      COLORREF background, COLORREF foreground, UINT style);
