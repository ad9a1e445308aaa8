#include "foundation/text/Wildcard.h"

#include <string_view>

namespace {

using Text = std::u16string_view;

// The set between "[" and "]". A hyphen joins its neighbours when it has both.
bool IsInSet(Text set, char16_t c) {
  for (size_t i = 0; i < set.size(); ++i) {
    bool range = set[i] == '-' && i > 0 && set[i - 1] != '\\' && set[i - 1] != '[' && i + 1 < set.size();
    if (!range && set[i] == c) return true;
    if (range && set[i - 1] <= c && c <= set[i + 1]) return true;
  }
  return false;
}

// Whether the first element of the pattern matches the character; moves `at` behind it.
bool MatchOne(Text pattern, size_t& at, char16_t c, bool extended) {
  char16_t first = pattern[at++];
  if (first == '?') return true;
  if (extended && first == '\\') return at < pattern.size() && pattern[at++] == c;
  if (extended && first == '[') {
    bool negated = at < pattern.size() && pattern[at] == '!';
    size_t start = at + negated, end = pattern.find(u']', start);
    if (end == pattern.npos) return false;
    at = end + 1;
    return IsInSet(pattern.substr(start, end - start), c) != negated;
  }
  return first == c;
}

BOOL Match(Text text, Text pattern, bool extended) {
  if (text.empty() && pattern.starts_with(u'*')) return TRUE;
  size_t at = 0, star = pattern.npos, retry = 0;
  for (size_t i = 0; i < text.size();) {
    if (at < pattern.size() && pattern[at] == '*') {
      star = ++at;
      retry = i;
    } else if (at < pattern.size() && MatchOne(pattern, at, text[i], extended)) {
      ++i;
    } else if (star != pattern.npos) {  // the last star takes one more character; earlier ones needn't move
      at = star;
      i = ++retry;
    } else {
      return FALSE;
    }
  }
  Text rest = pattern.substr(at);
  return rest.empty() || rest == u"*";
}

}  // namespace

BOOL WildcardMatch(const char16_t* text, const char16_t* pattern) { return Match(text, pattern, false); }
BOOL WildcardMatchEx(const char16_t* text, const char16_t* pattern) { return Match(text, pattern, true); }
