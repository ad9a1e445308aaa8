// One number, or a few, as text.
#pragma once

#include <iterator>
#include <string>

#include "platform/text/Format.h"

template <class... Arguments>
std::u16string Print(const char16_t* format, Arguments... arguments) {
  char16_t text[400];  // the largest number has 309 digits
  _snwprintf(text, std::size(text), format, arguments...);
  return text;
}
