// Shortens UTF-8 text without splitting a character, which would make all of it invalid.
#pragma once

#include <string_view>

inline std::string_view CutUtf8(std::string_view text, size_t limit) {
  if (text.size() <= limit) return text;
  while (limit > 0 && (text[limit] & 0xC0) == 0x80) --limit;
  return text.substr(0, limit);
}
