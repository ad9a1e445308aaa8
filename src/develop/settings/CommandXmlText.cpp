/*
 * Finds a parameter by its literal opening tag and reads or replaces the text up to the closing
 * tag. All access but adding goes through Find, which takes the first match. The cropped size is
 * built on the same calls, replacing a number where it exists and adding it otherwise.
 */
#include "develop/settings/CommandXmlText.h"

#include "foundation/xml/XmlValues.h"

namespace {

constexpr const char16_t* kWidthTag = u"<int id=\"CroppedRotatedWidth\">";
constexpr const char16_t* kHeightTag = u"<int id=\"CroppedRotatedHeight\">";

}  // namespace

// Callers may use start and length only after true: they stay unset without the tag, and length
// means nothing without the end.
bool CCommandXmlText::Find(std::u16string_view tag, std::u16string_view end, size_t& start,
                           size_t& length) const {
  size_t at = m_text.find(tag);
  if (at == m_text.npos || at < 2) return false;  // no parameter stands first in a document
  start = at + tag.size();
  size_t close = m_text.find(end, start);
  length = close - start;
  return close != m_text.npos;
}

// A missing parameter and a stored 0 give the same answer.
int CCommandXmlText::GetCommandXmlInt(const char16_t* tag) const {
  size_t start, length;
  if (!Find(tag, u"</int>", start, length)) return 0;
  return XmlReadNumber<int>(m_text.substr(start, length).c_str());
}

// Hands over the characters as they stand in the document, escapes included; value is untouched
// when the answer is 0.
int CCommandXmlText::GetCommandXmlString(const char16_t* tag, std::u16string& value) const {
  size_t start, length;
  if (!Find(tag, u"</string>", start, length)) return 0;
  value = m_text.substr(start, length);
  return 1;
}

int CCommandXmlText::SetCommandXmlInt(const char16_t* tag, int value) {
  size_t start, length;
  if (!Find(tag, u"</int>", start, length)) return 0;
  m_text.replace(start, length, XmlNumber(value));
  return 1;
}

// Doesn't look for an existing parameter, so SetCommandXmlInt has to be tried first to avoid a
// second one.
int CCommandXmlText::AddCommandXmlInt(const char16_t* tag, int value) {
  size_t end = m_text.find(u"</parameters>");
  if (end == m_text.npos) return 0;
  const std::u16string number{XmlNumber(value)};
  m_text.insert(end, std::u16string(u"\t\t") + tag + number + u"</int>\n");
  return 1;
}

int CCommandXmlText::GetCroppedRotatedSize(int& width, int& height) const {
  width = GetCommandXmlInt(kWidthTag);
  height = GetCommandXmlInt(kHeightTag);
  return width && height;
}

int CCommandXmlText::SetCroppedRotatedSize(int width, int height) {
  auto set = [this](const char16_t* tag, int value) {
    return SetCommandXmlInt(tag, value) || AddCommandXmlInt(tag, value);
  };
  set(kWidthTag, width);
  return set(kHeightTag, height);
}
