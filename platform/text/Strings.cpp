#include "platform/text/Strings.h"

#include <locale.h>
#include <strings.h>
#include <wctype.h>

#include <cstdint>
#include <string>

#include "platform/text/CaseFold.h"

size_t wcslen(const char16_t* text) { return std::char_traits<char16_t>::length(text); }

char16_t* wcsncpy(char16_t* destination, const char16_t* source, size_t count) {
  for (size_t i = 0; i < count; ++i) destination[i] = *source ? *source++ : u'\0';
  return destination;
}

char16_t towupper(char16_t c) {
  if (c < 0x80) return c >= 'a' && c <= 'z' ? c - 0x20 : c;
  // Unicode's own case pairs, which this locale has on every system, whatever the process has set.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  wint_t upper = unicode ? towupper_l(c, unicode) : c;
  return upper < 0x10000 ? static_cast<char16_t>(upper) : c;
}

int _wcsicmp(const char16_t* a, const char16_t* b) { return _wcsnicmp(a, b, SIZE_MAX); }

int _wcsnicmp(const char16_t* a, const char16_t* b, size_t count) {
  for (; count; --count, ++a, ++b) {
    int difference = static_cast<int>(platform::FoldCase(*a)) - static_cast<int>(platform::FoldCase(*b));
    if (difference || !*a) return difference;
  }
  return 0;
}

int _stricmp(const char* a, const char* b) {
  static const locale_t plain = newlocale(LC_CTYPE_MASK, "C", nullptr);
  return strcasecmp_l(a, b, plain);
}
