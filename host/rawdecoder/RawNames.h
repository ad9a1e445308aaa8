// How the names of raw photos end.
#pragma once

#include <strings.h>

#include <string_view>

// As a decoder's record lists them.
inline constexpr char kCr2Endings[] = "cr2\0";
inline constexpr char kRawEndings[] =
    "dng\0crw\0nef\0nrw\0arw\0srf\0sr2\0raf\0orf\0rw2\0pef\0srw\0mrw\0erf\0kdc\0dcr\0iiq\0"
    "3fr\0fff\0gpr\0mef\0mos\0rwl\0";

inline bool IsRawEnding(const char* ending) {
  for (const char* list : {kCr2Endings, kRawEndings})
    for (; *list; list += std::string_view(list).size() + 1)
      if (strcasecmp(list, ending) == 0) return true;
  return false;
}
