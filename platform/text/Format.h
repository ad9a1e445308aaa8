// The printf family over UTF-16. Arguments carry their own type, so a format that doesn't fit them (it may
// come from a translated text) prints nothing in that place instead of reading foreign memory. The decimal
// point is always ".", whatever locale the host has set.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <type_traits>

namespace platform {

// %s, %S and %hs all print the text that was given, in whichever width; narrow text is in the ANSI code page.
struct FormatArgument {
  enum class Kind { Integer, Real, Wide, Narrow, Pointer } kind;
  int bytes = 0;  // of an integer: %x of a negative int has 8 digits, not 16
  union {
    int64_t integer;
    double real;
    const char16_t* wide;
    const char* narrow;
    const void* pointer;
  };

  template <class T>
  requires std::integral<T> || std::is_enum_v<T> FormatArgument(T value)
      : kind(Kind::Integer), bytes(sizeof(T)), integer(static_cast<int64_t>(value)) {}
  FormatArgument(double value) : kind(Kind::Real), real(value) {}
  FormatArgument(const char16_t* value) : kind(Kind::Wide), wide(value) {}
  FormatArgument(const char* value) : kind(Kind::Narrow), narrow(value) {}
  FormatArgument(const void* value) : kind(Kind::Pointer), pointer(value) {}
};

using FormatArguments = std::initializer_list<FormatArgument>;

}  // namespace platform

// Writes at most `count` characters with the terminator, which is always there (unless count is 0). Answers
// the number of characters before it, or -1 when the text was cut.
int _vsnwprintf(char16_t* buffer, size_t count, const char16_t* format, platform::FormatArguments arguments);

template <class... Arguments>
int _snwprintf(char16_t* buffer, size_t count, const char16_t* format, Arguments... arguments) {
  return _vsnwprintf(buffer, count, format, {platform::FormatArgument(arguments)...});
}

// Without a limit: only for a buffer that holds the longest text the format can give.
template <class... Arguments>
int swprintf(char16_t* buffer, const char16_t* format, Arguments... arguments) {
  return _vsnwprintf(buffer, PTRDIFF_MAX, format, {platform::FormatArgument(arguments)...});
}
