// Conversions of rows that the compiler doesn't make wide by itself. Each handles a whole number of groups
// from the left and answers how many pixels that were; 0 on a processor without the registers.
#pragma once

#include "platform/Types.h"

int Convert24To32Wide(const BYTE* from, BYTE* to, int width);
int Convert24ToGrey8Wide(const BYTE* from, BYTE* to, int width);

// Blue, green, red to brightness and two colours, and back.
int Split24ToYCbCrWide(const BYTE* row, BYTE* y, BYTE* cb, BYTE* cr, int width);
int JoinYCbCrTo24Wide(const BYTE* y, const BYTE* cb, const BYTE* cr, BYTE* row, int width);
// To red, green, blue with the alpha of `from`, which may be the row itself.
int JoinYCbCrTo64Wide(const WORD* y, const WORD* cb, const WORD* cr, const WORD* from, WORD* row, int width);
