// Rows of pixels apart into brightness and two differences of colour, and together again.
#pragma once

#include "platform/Types.h"

// Full-range YCbCr as JPEG files have it, in fixed point. Pixels start `step` channels apart; 8-bit ones
// begin with blue, green, red, 16-bit ones with red, green, blue.
struct CRGBToYCbCr {
  static void ConvertRow8(const uint8_t* row, uint8_t* y, uint8_t* cb, uint8_t* cr, int count, int step);
  static void ConvertRow16(const WORD* row, WORD* y, WORD* cb, WORD* cr, int count, int step);
};

struct CYCbCrToRGB {
  // Leaves what follows the three channels of a pixel.
  static void ConvertRow8(const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int count,
                          int step);
  // Pixels have a fourth channel, which becomes 0.
  static void ConvertRow16(const WORD* y, const WORD* cb, const WORD* cr, WORD* row, int count, int step);
};

// The YCC of photo discs.
struct CPhotoYCCToRGB {
  // Pixels of C2, C1, Y become blue, green, red; both rows may be one.
  static void ConvertRow(uint8_t* target, const uint8_t* source, int count);
  // Two neighbours share their C1 and C2.
  static void ConvertRowSubsampled(uint8_t* target, const uint8_t* y, const uint8_t* c1, const uint8_t* c2,
                                   int count);
};

// Blue, green, red to Y, Cb, Cr by other weights of brightness, which add up to 1; those of blue and red lie
// below 1.
void ConvertRowToYCbCrWithCoefficients(const uint8_t* source, uint8_t* target, int count, float blue,
                                       float green, float red);
