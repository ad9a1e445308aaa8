// Pictures apart into brightness and two colours, each a picture of greys, and together again.
#pragma once

#include "imaging/core/Pixels.h"

struct RowLoop;

void SplitPixels(const Bgr24* from, uint8_t* luma, uint8_t* cb, uint8_t* cr, int count);
void SplitPixels(const Bgra32* from, uint8_t* luma, uint8_t* cb, uint8_t* cr, int count);
void SplitPixels(const Rgba64* from, WORD* luma, WORD* cb, WORD* cr, int count);

// The result takes its alpha from other pixels, which may be its own.
void JoinPixels(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, const Bgr24* from, Bgr24* to,
                int count);
void JoinPixels(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, const Bgra32* from, Bgra32* to,
                int count);
void JoinPixels(const WORD* luma, const WORD* cb, const WORD* cr, const Rgba64* from, Rgba64* to, int count);

struct LumaPlanes {
  CDIBHandle luma, cb, cr;
};

// For images of 24, 32 and 64 bits. The loop is that over the rows of the source. False when it is stopped,
// and without memory.
bool SplitIntoPlanes(const CDIB& source, LumaPlanes& planes, const RowLoop& loop);
// The output may be the source, which has the alpha.
bool JoinPlanes(const LumaPlanes& planes, const CDIB& source, const CDIB& output, const RowLoop& loop);
