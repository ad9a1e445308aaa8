// A record's text in the ANSI code page, for modules that know no other. It stands where the wide one stood.
#pragma once

#include <string>

#include "platform/text/CodePages.h"

class CNarrowText {
 public:
  explicit CNarrowText(const char16_t* text)
      : m_isNull(!text), m_text(text ? platform::ToCodePage(CP_ACP, text) : std::string()) {}

  // Null where there was no text.
  const char16_t* Get() const {
    return m_isNull ? nullptr : reinterpret_cast<const char16_t*>(m_text.c_str());
  }

 private:
  const bool m_isNull;
  const std::string m_text;
};
