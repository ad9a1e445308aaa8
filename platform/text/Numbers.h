// Numbers from and to text. Stored files are read with these, so the host's locale never changes the decimal
// point.
#pragma once

#include <string>  // first: it takes the address of the wide wcstoul, which a second one would make ambiguous

#include "platform/Types.h"

// Leading blanks, a sign and what follows up to the first character that doesn't belong to the number; 0
// without digits. Too large an integer gives the nearest one that fits.
int _wtoi(const char16_t* text);
double _wtof(const char16_t* text);
ULONG wcstoul(const char16_t* text, char16_t** end, int base);  // base 0: 0x is hexadecimal, 0 octal

// The shortest form with up to `digits` significant digits; answers the buffer.
char* _gcvt(double value, int digits, char* buffer);

// number * numerator / denominator in 64 bits, halves away from zero; -1 when the result doesn't fit.
int MulDiv(int number, int numerator, int denominator);
