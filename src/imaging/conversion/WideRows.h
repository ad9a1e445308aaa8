// Conversions of rows that the compiler doesn't make wide by itself. Each handles a whole number of groups
// from the left and answers how many pixels that were; 0 on a processor without the registers.
#pragma once

#include "platform/Types.h"

int Convert24To32Wide(const uint8_t* from, uint8_t* to, int width);
int Convert24ToGrey8Wide(const uint8_t* from, uint8_t* to, int width);

// Blue, green, red to brightness and two colours, and back.
int Split24ToYCbCrWide(const uint8_t* row, uint8_t* y, uint8_t* cb, uint8_t* cr, int width);
int JoinYCbCrTo24Wide(const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int width);
// To red, green, blue with the alpha of `from`, which may be the row itself.
int JoinYCbCrTo64Wide(const WORD* y, const WORD* cb, const WORD* cr, const WORD* from, WORD* row, int width);
