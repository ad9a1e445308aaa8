// Rows of pixels apart into brightness and two differences of colour, and together again.
#pragma once

#include "platform/Types.h"

// Full-range YCbCr as JPEG files have it, in fixed point. Pixels start `step` channels apart; 8-bit ones
// begin with blue, green, red, 16-bit ones with red, green, blue.
struct CRGBToYCbCr {
  static void ConvertRow8(const BYTE* row, BYTE* y, BYTE* cb, BYTE* cr, int count, int step);
  static void ConvertRow16(const WORD* row, WORD* y, WORD* cb, WORD* cr, int count, int step);
};

struct CYCbCrToRGB {
  // Leaves what follows the three channels of a pixel.
  static void ConvertRow8(const BYTE* y, const BYTE* cb, const BYTE* cr, BYTE* row, int count, int step);
  // Pixels have a fourth channel, which becomes 0.
  static void ConvertRow16(const WORD* y, const WORD* cb, const WORD* cr, WORD* row, int count, int step);
};

// The YCC of photo discs.
struct CPhotoYCCToRGB {
  // Pixels of C2, C1, Y become blue, green, red; both rows may be one.
  static void ConvertRow(BYTE* target, const BYTE* source, int count);
  // Two neighbours share their C1 and C2.
  static void ConvertRowSubsampled(BYTE* target, const BYTE* y, const BYTE* c1, const BYTE* c2, int count);
};

// Blue, green, red to Y, Cb, Cr by other weights of brightness, which add up to 1; those of blue and red lie
// below 1.
void ConvertRowToYCbCrWithCoefficients(const BYTE* source, BYTE* target, int count, float blue, float green,
                                       float red);
