// Each pixel mixed with its eight neighbours, or set off against them. The picture's outermost pixels and its
// alpha stay as they are, and so do pictures of fewer than four rows.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/gdi/Bitmaps.h"

// Images of 24 and 64 bits and 16-bit greys. The amount runs from 0 to 100; even 0 has some effect. Empty for
// other images and amounts, and when stopped.
CDIBHandle SoftenDIB(const CDIBHandle& source, int amount, const Progress& progress = {});
CDIBHandle SharpenDIB(const CDIBHandle& source, int amount, const Progress& progress = {});

// The same as a bitmap for the platform's drawing calls, which the caller deletes; null likewise.
HBITMAP SoftenDIBToBitmap(const CDIBHandle& source, int amount, const Progress& progress = {});
HBITMAP SharpenDIBToBitmap(const CDIBHandle& source, int amount, const Progress& progress = {});

// The same into an image of the source's size and kind, which may be the source. The callback hears of each
// row before it is filtered; after a stop the rows before it are written, and after a refusal nothing.
bool IP_Soften24(const CDIBHandle& source, const CDIBHandle& result, int amount,
                 const Progress& progress = {});
bool IP_Soften64(const CDIBHandle& source, const CDIBHandle& result, int amount,
                 const Progress& progress = {});
bool IP_Sharpen24(const CDIBHandle& source, const CDIBHandle& result, int amount,
                  const Progress& progress = {});
bool IP_Sharpen64(const CDIBHandle& source, const CDIBHandle& result, int amount,
                  const Progress& progress = {});
