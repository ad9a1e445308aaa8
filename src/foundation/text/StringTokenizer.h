// Cutting texts into pieces.
#pragma once

#include <string>
#include <string_view>

// The text without the characters of `set` at both ends.
constexpr std::u16string_view Trimmed(std::u16string_view text, std::u16string_view set) {
  while (!text.empty() && set.find(text.back()) != set.npos) text.remove_suffix(1);
  while (!text.empty() && set.find(text.front()) != set.npos) text.remove_prefix(1);
  return text;
}

// The same in place.
void TrimChars(char16_t* text, const char16_t* set);
void TrimChar(char16_t* text, char16_t character);

bool ContainsChar(const char16_t* text, char16_t character);

class CStringTokenizer {
 public:
  explicit CStringTokenizer(const char16_t* text) : m_text(text) {}

  // The piece before the next delimiter, or null when none is left; the last piece is what Rest answers.
  const char16_t* NextToken(char16_t delimiter) { return NextToken(std::u16string_view(&delimiter, 1)); }
  const char16_t* NextToken(std::u16string_view delimiters);

  // What is left; the next call answers the empty text.
  const char16_t* Rest();

 private:
  std::u16string m_text;
  size_t m_next = 0;
};
