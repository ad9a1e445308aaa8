// Several texts in one.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "metadata/TextScan.h"

inline std::string JoinNonEmptyStrings(std::span<const std::string_view> texts, std::string_view separator) {
  std::string all;
  for (std::string_view text : texts) {
    // A separator goes only between two non-empty texts: "a", "" and "b" with ";" give "a;b".
    if (!all.empty() && !text.empty()) all += separator;
    all += text;
  }
  return all;
}

// What stands between the delimiters, without empty pieces.
inline std::vector<std::string> SplitString(std::string_view text, std::string_view delimiters) {
  std::vector<std::string> pieces;
  // TakeToken shortens the text on every pass, which ends the loop. "a,,b" split at "," gives "a"
  // and "b".
  while (!text.empty())
    if (std::string_view piece = TakeToken(text, delimiters); !piece.empty()) pieces.emplace_back(piece);
  return pieces;
}
