// A text for menus: in UTF-16 or in the ANSI code page, as callers have it, or none.
#pragma once

#include <cstring>
#include <optional>

#include "platform/classlib/Wnd.h"
#include "platform/text/CodePages.h"

class MenuText : public std::optional<CString> {
 public:
  MenuText(std::nullptr_t = nullptr) {}
  MenuText(const CString& text) : optional(text) {}
  MenuText(const char16_t* text) {
    if (text) emplace(text);
  }
  // None for a text without end or one that can't be converted.
  MenuText(const char* text) {
    constexpr size_t kTooLong = size_t{1} << 30;
    size_t length = text ? strnlen(text, kTooLong) : kTooLong;
    if (length == kTooLong) return;
    int size = static_cast<int>(length) + 1;
    CString converted(static_cast<size_t>(size), u'\0');
    int written = MultiByteToWideChar(CP_ACP, 0, text, size, converted.data(), size);
    if (written <= 0) return;
    converted.resize(static_cast<size_t>(written) - 1);
    emplace(std::move(converted));
  }
};
