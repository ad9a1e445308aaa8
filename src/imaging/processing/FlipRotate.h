// Pictures mirrored, flipped and turned by right angles, without loss. Angles are degrees clockwise, from one
// turn back (-360) up.
#pragma once

#include <span>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/gdi/BitmapHeaders.h"

// New images of 1, 4, 8, 16, 24, 32 or 64 bits; empty for other formats and angles, and when stopped. Each
// per cent is reported once.
CDIBHandle FlipMirrorDIB(const CDIBHandle& source, bool mirror, bool flip, const Progress& progress = {});
CDIBHandle RotateDIBRightAngle(const CDIBHandle& source, int angle, const Progress& progress = {});

// The same into an image of the right size and of the source's bit count. False likewise; after a stop, part
// of the result is written.
bool IP_FlipMirror(const CDIBHandle& source, const CDIBHandle& result, bool mirror, bool flip,
                   const Progress& progress = {});
bool IP_RotateRightAngle(const CDIBHandle& source, const CDIBHandle& result, int angle,
                         const Progress& progress = {});
// On one thread, between bare bottom-up bitmaps whose rows start at 4 bytes.
bool IP_RotateRightAngleBits(const BITMAPINFOHEADER* sourceHeader, const uint8_t* sourceBits,
                             const BITMAPINFOHEADER* resultHeader, uint8_t* resultBits, int angle,
                             const Progress& progress = {});

// Where the points of a picture of this size come to lie, y counted from the top.
void RotatePOINTsByRightAngle(SIZE size, int angle, std::span<POINT> points);
SIZE GetRightAngleRotatedSize(SIZE size, int angle);
