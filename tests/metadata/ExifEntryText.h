// What an Exif entry holds, as tests write it down.
#pragma once

#include <string>

#include "metadata/exif/ExifValues.h"

// A text as it is, or all numbers with blanks between them; "" for none.
inline std::string GetEntryText(const ExifEntry& item) {
  if (auto text = GetAsciiText(item)) return text;
  std::string all;
  char one[32];
  for (uint32_t i = 0; i < item.count; ++i)
    if (FormatValueNarrow(item, one, sizeof(one), i)) all += (i ? " " : "") + std::string(one);
  return all;
}
