// Images in another pixel format.
#pragma once

#include "imaging/core/DIBFactory.h"
#include "imaging/core/Progress.h"

// The source itself when it has the format already. A palette, with a palette format as the target, is the
// one that the pixels are mapped to. Empty when there is no way, no memory, or the callback stopped it.
CDIBHandle ConvertDIBToFormat(const CDIBHandle& source, int format, FilterProgressCallback callback = nullptr,
                              void* context = nullptr, const RGBQUAD* palette = nullptr, int colorCount = 0);

// Format 40 or 48, whichever keeps the depth.
CDIBHandle ConvertDIBToRGBFormat(const CDIBHandle& source, FilterProgressCallback callback = nullptr,
                                 void* context = nullptr);
// Format 296 or 48.
CDIBHandle ConvertDIBToAlphaFormat(const CDIBHandle& source);
// In place of the image in the handle, which keeps its flags. False when it failed; the handle is as it was.
bool ConvertDIBTo8BitPerChannel(CDIBHandle& dib, FilterProgressCallback callback = nullptr,
                                void* context = nullptr);
// Greys in all colour channels of a 32- or 64-bit image, in place; false for others.
bool DesaturateDIB(const CDIBHandle& dib);
// A 24-bit image of a 32-bit one, an opaque one of a 64-bit one.
CDIBHandle FlattenAlphaOntoWhite(const CDIBHandle& source, FilterProgressCallback callback = nullptr,
                                 void* context = nullptr);

// One step each, for sources of that very format. The callback hears of every row.
using DIBConverter = CDIBHandle(const CDIBHandle& source, FilterProgressCallback callback, void* context);
DIBConverter ConvertDIB24To32, ConvertDIB32To24, ConvertDIB24To64, ConvertDIB64To24, ConvertDIB32To64,
    ConvertDIB64To32;
DIBConverter ConvertDIB24ToGrey16, ConvertDIB64ToGrey16, ConvertDIB64ToGrey16FromRed, ConvertDIBGrey8ToGrey16;
DIBConverter ConvertDIBGrey16To24, ConvertDIBGrey16To32, ConvertDIBGrey16To64, ConvertDIBGrey16ToGrey8;
DIBConverter ConvertDIB24ToGrey8;
DIBConverter ConvertDIB32ToGrey8;  // the blue channel
DIBConverter ConvertDIBGrey8To32;  // the index, whatever its colour
