// A settings document as plain text, in which single parameters are read and changed without parsing it.
// Callers pass the whole opening tag of a parameter: "<int id=\"CroppedRotatedWidth\">".
#pragma once

#include <string>

class CCommandXmlText {
 public:
  explicit CCommandXmlText(const char16_t* text) : m_text(text ? text : u"") {}

  const std::u16string& GetText() const { return m_text; }

  // 0 when there is none.
  int GetCommandXmlInt(const char16_t* tag) const;
  int GetCommandXmlString(const char16_t* tag, std::u16string& value) const;

  // Answer 0 when there is no such parameter, and no list to which one could be added.
  int SetCommandXmlInt(const char16_t* tag, int value);
  int AddCommandXmlInt(const char16_t* tag, int value);

  // The same reads on another text.
  static int GetCommandXmlIntOf(const char16_t* text, const char16_t* tag) {
    return CCommandXmlText(text).GetCommandXmlInt(tag);
  }
  static int GetCommandXmlStringOf(const char16_t* text, const char16_t* tag, std::u16string& value) {
    return CCommandXmlText(text).GetCommandXmlString(tag, value);
  }

  // The size of the developed picture, for which the settings have no field. 1 when both numbers are there.
  int GetCroppedRotatedSize(int& width, int& height) const;
  int SetCroppedRotatedSize(int width, int height);

 private:
  // Where a value begins and how long it is; false when it isn't there.
  bool Find(std::u16string_view tag, std::u16string_view end, size_t& start, size_t& length) const;

  std::u16string m_text;
};
