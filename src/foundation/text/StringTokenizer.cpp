#include "foundation/text/StringTokenizer.h"

#include <algorithm>
#include <utility>

void TrimChars(char16_t* text, const char16_t* set) {
  std::u16string_view kept = Trimmed(text, set);
  *std::copy(kept.begin(), kept.end(), text) = 0;
}

void TrimChar(char16_t* text, char16_t character) {
  const char16_t set[] = {character, 0};
  TrimChars(text, set);
}

bool ContainsChar(const char16_t* text, char16_t character) {
  return std::u16string_view(text).find(character) != std::u16string_view::npos;
}

const char16_t* CStringTokenizer::NextToken(std::u16string_view delimiters) {
  size_t end = m_text.find_first_of(delimiters, m_next);
  if (end == m_text.npos) return nullptr;
  m_text[end] = 0;
  return &m_text[std::exchange(m_next, end + 1)];
}

const char16_t* CStringTokenizer::Rest() { return &m_text[std::exchange(m_next, m_text.size())]; }
