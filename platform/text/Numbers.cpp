#include "platform/text/Numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>

namespace {

const char16_t* SkipBlanks(const char16_t* text) {
  while (*text == ' ' || (*text >= '\t' && *text <= '\r')) ++text;
  return text;
}

bool ReadSign(const char16_t*& text) {
  bool negative = *text == '-';
  if (*text == '-' || *text == '+') ++text;
  return negative;
}

int DigitValue(char16_t c) {
  if (c >= '0' && c <= '9') return c - '0';
  char16_t lower = c | 0x20;
  return lower >= 'a' && lower <= 'z' ? lower - 'a' + 10 : 99;
}

// Stops counting well above 32 bits, so that no text overflows it.
int64_t ReadInteger(const char16_t*& text, int base) {
  int64_t value = 0;
  for (; DigitValue(*text) < base; ++text)
    value = std::min<int64_t>(value * base + DigitValue(*text), int64_t{1} << 40);
  return value;
}

}  // namespace

int _wtoi(const char16_t* text) {
  text = SkipBlanks(text);
  bool negative = ReadSign(text);
  int64_t value = ReadInteger(text, 10);
  return static_cast<int>(std::clamp<int64_t>(negative ? -value : value, INT32_MIN, INT32_MAX));
}

double _wtof(const char16_t* text) {
  text = SkipBlanks(text);
  bool negative = ReadSign(text);
  if (*text == '-') return 0;  // one sign only; from_chars would take the second
  std::string number;          // narrow, since from_chars knows no other
  while ((*text >= '0' && *text <= '9') || *text == '.' || *text == '-' || *text == '+' ||
         (*text | 0x20) == 'e')
    number += static_cast<char>(*text++);
  double value = 0;
  auto read = std::from_chars(number.data(), number.data() + number.size(), value);
  bool tiny = number.find('-') != std::string::npos || number.starts_with('0') || number.starts_with('.');
  if (read.ec == std::errc::result_out_of_range && !tiny) value = HUGE_VAL;
  return negative ? -value : value;
}

ULONG wcstoul(const char16_t* text, char16_t** end, int base) {
  const char16_t* at = SkipBlanks(text);
  bool negative = ReadSign(at);
  bool hexadecimal = at[0] == '0' && (at[1] | 0x20) == 'x' && DigitValue(at[2]) < 16;
  if (hexadecimal && (base == 0 || base == 16)) {
    at += 2;
    base = 16;
  }
  if (base == 0) base = *at == '0' ? 8 : 10;
  const char16_t* digits = at;
  int64_t value = ReadInteger(at, base);
  if (end) *end = const_cast<char16_t*>(at == digits ? text : at);
  if (value > UINT32_MAX) return UINT32_MAX;
  return static_cast<ULONG>(negative ? -value : value);
}

char* _gcvt(double value, int digits, char* buffer) {
  // Sign, point, up to 17 digits and an exponent always fit into 32 characters.
  *std::to_chars(buffer, buffer + 32, value, std::chars_format::general, std::clamp(digits, 1, 17)).ptr = 0;
  return buffer;
}

int MulDiv(int number, int numerator, int denominator) {
  if (denominator == 0) return -1;
  int64_t product = int64_t{number} * numerator, divisor = denominator;
  if (divisor < 0) {
    product = -product;
    divisor = -divisor;
  }
  int64_t result = (product + (product < 0 ? -divisor : divisor) / 2) / divisor;
  return result < INT32_MIN || result > INT32_MAX ? -1 : static_cast<int>(result);
}
