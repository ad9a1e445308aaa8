// Reading metadata texts piece by piece.
#pragma once

#include <algorithm>
#include <string_view>

#include "platform/text/Numbers.h"
#include "platform/text/Unicode.h"

constexpr bool StartsWithDigit(std::string_view text) {
  return !text.empty() && text[0] >= '0' && text[0] <= '9';
}

constexpr size_t CountDigits(std::string_view text) {
  return std::min(text.find_first_not_of("0123456789"), text.size());
}

inline int ReadNumber(std::string_view text) { return _wtoi(platform::Utf16(text).c_str()); }

// Takes the piece up to the next delimiter, and the delimiter, off the text. Those in front don't count.
constexpr std::string_view TakeToken(std::string_view& text, std::string_view delimiters) {
  text.remove_prefix(std::min(text.find_first_not_of(delimiters), text.size()));
  std::string_view token = text.substr(0, text.find_first_of(delimiters));
  text.remove_prefix(std::min(token.size() + 1, text.size()));
  return token;
}
