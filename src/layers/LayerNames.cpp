#include "layers/LayerNames.h"

#include <algorithm>

#include "foundation/text/PrintText.h"
#include "foundation/text/ResourceStrings.h"
#include "foundation/text/StringTokenizer.h"

namespace {

constexpr int kLayerWord = 8833, kCopyWord = 8838;
constexpr std::u16string_view kWhiteSpace = u" \t\n\v\f\r";

std::u16string Word(int number) {
  std::u16string text;
  LoadResourceString(text, number, g_hResourceModule);
  return text;
}

std::u16string MakePrefix(const std::u16string& base, bool isCopy) {
  if (base.empty()) return Word(kLayerWord);
  if (!isCopy) return base + u' ';
  const std::u16string mark = u' ' + Word(kCopyWord);
  const std::u16string_view name = Trimmed(base, kWhiteSpace);
  const size_t found = name.rfind(mark);  // of a copy, whose number goes
  if (found == name.npos || found == 0) return base + mark;
  return std::u16string(name.substr(0, found + mark.size()));
}

// Of a name that starts with the prefix; 0 when what follows is no number of ours.
int NumberAfter(std::u16string_view rest) {
  rest = Trimmed(rest, kWhiteSpace);
  if (rest.empty()) return 1;
  if (rest.front() == u'0') return 0;
  int64_t number = 0;
  for (char16_t digit : rest) {
    if (digit < u'0' || digit > u'9') return 0;
    number = number * 10 + digit - u'0';
    if (number >= INT32_MAX) return 0;  // there is none after it
  }
  return static_cast<int>(number);
}

}  // namespace

std::u16string MakeUniqueLayerName(const std::u16string& base, bool isCopy,
                                   std::span<const std::u16string> taken) {
  const std::u16string prefix = MakePrefix(base, isCopy);
  int last = 0;
  for (const std::u16string& name : taken)
    if (name.starts_with(prefix))
      last = std::max(last, NumberAfter(std::u16string_view(name).substr(prefix.size())));
  return prefix + u' ' + std::u16string(Print(u"%d", last + 1));
}
