// Images in another pixel format.
#pragma once

#include "imaging/conversion/ConvertRows.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/Progress.h"
#include "imaging/core/RowOps.h"

// The source itself when it has the format already. A palette, with a palette format as the target, is the
// one that the pixels are mapped to. Empty when there is no way, no memory, or the callback stopped it.
CDIBHandle ConvertDIBToFormat(const CDIBHandle& source, int format, FilterProgressCallback callback = nullptr,
                              void* context = nullptr, const RGBQUAD* palette = nullptr, int colorCount = 0);

// Format 40 or 48, whichever keeps the depth.
CDIBHandle ConvertDIBToRGBFormat(const CDIBHandle& source, FilterProgressCallback callback = nullptr,
                                 void* context = nullptr);
// Format 296 or 48, likewise.
CDIBHandle ConvertDIBToAlphaFormat(const CDIBHandle& source);
// In place of the image in the handle, which keeps its flags. False when it failed; the handle is as it was.
bool ConvertDIBTo8BitPerChannel(CDIBHandle& dib, FilterProgressCallback callback = nullptr,
                                void* context = nullptr);
// Greys in all colour channels of a 32- or 64-bit image, in place; false for others.
bool DesaturateDIB(const CDIBHandle& dib);
// A 24-bit image of a 32-bit one, an opaque one of a 64-bit one.
CDIBHandle FlattenAlphaOntoWhite(const CDIBHandle& source, FilterProgressCallback callback = nullptr,
                                 void* context = nullptr);

// One step, for sources of that very format. The callback hears of every row.
struct DIBConversion {
  DIBPixelFormat from, to;
  RowConverter* row;
  bool inParallel = false;  // also when somebody listens

  CDIBHandle operator()(const CDIBHandle& source, FilterProgressCallback callback = nullptr,
                        void* context = nullptr) const;
};
inline constexpr DIBConversion  //
    ConvertDIB24To32{kFormat24, kFormat32, Convert24To32},
    ConvertDIB24To64{kFormat24, kFormat64, Convert24To64},
    ConvertDIB24ToGrey8{kFormat24, kFormatGrey8, Convert24ToGrey8},
    ConvertDIB24ToGrey16{kFormat24, kFormatGrey16, Convert24ToGrey16},
    ConvertDIB32To24{kFormat32, kFormat24, ConvertRow32To24},
    ConvertDIB32To64{kFormat32, kFormat64, Convert32To64},
    // The blue channel.
    ConvertDIB32ToGrey8{kFormat32, kFormatGrey8, Convert32ToGrey8, true},
    ConvertDIB64To24{kFormat64, kFormat24, Convert64To24, true},
    ConvertDIB64To32{kFormat64, kFormat32, Convert64To32},
    ConvertDIB64ToGrey16{kFormat64, kFormatGrey16, Convert64ToGrey16},
    ConvertDIB64ToGrey16FromRed{kFormat64, kFormatGrey16, Convert64ToGrey16FromRed},
    // The index, whatever its colour.
    ConvertDIBGrey8To32{kFormatGrey8, kFormat32, ConvertGrey8To32},
    ConvertDIBGrey8ToGrey16{kFormatGrey8, kFormatGrey16, ConvertGrey8ToGrey16},
    ConvertDIBGrey16To24{kFormatGrey16, kFormat24, ConvertGrey16To24},
    ConvertDIBGrey16To32{kFormatGrey16, kFormat32, ConvertGrey16To32},
    ConvertDIBGrey16To64{kFormatGrey16, kFormat64, ConvertGrey16To64},
    ConvertDIBGrey16ToGrey8{kFormatGrey16, kFormatGrey8, ConvertGrey16ToGrey8};
