// Texts on their way to and from XMP. They always hold valid UTF-8 without U+FFFE and U+FFFF; the XMP toolkit
// refuses anything else.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "platform/text/CodePages.h"
#include "platform/text/Unicode.h"

class dng_string {
 public:
  const char* Get() const { return m_text.c_str(); }
  // From UTF-8; what is no character is replaced.
  void Set(const char* text) { SetWide(platform::Utf16(text)); }

  // In the ANSI code page.
  std::string Get_SystemEncoding() const { return platform::ToCodePage(CP_ACP, platform::Utf16(m_text)); }
  void Set_SystemEncoding(const char* text) { SetWide(platform::FromCodePage(CP_ACP, text)); }

 private:
  void SetWide(std::u16string text) {
    std::replace_if(
        text.begin(), text.end(), [](char16_t unit) { return unit >= 0xFFFE; }, u'\xFFFD');
    m_text = platform::Utf8(text);
  }

  std::string m_text;
};

class dng_string_list {
 public:
  int Count() const { return static_cast<int>(m_texts.size()); }
  const dng_string& operator[](int index) const { return m_texts[index]; }
  void Append(const dng_string& text) { m_texts.push_back(text); }

 private:
  std::vector<dng_string> m_texts;
};
