#include "platform/text/UserLocale.h"

#include <langinfo.h>
#include <locale.h>

#include <climits>
#include <memory>

#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

using Locale = std::unique_ptr<std::remove_pointer_t<locale_t>, decltype(&freelocale)>;

// Null when the environment names no locale, or one that isn't installed.
Locale OpenLocale(int mask, int category) {
  Locale locale(newlocale(mask, "", nullptr), freelocale);
  std::string name = locale ? nl_langinfo_l(_NL_LOCALE_NAME(category), locale.get()) : "C";
  return name == "POSIX" || name == "C" || name.starts_with("C.") ? Locale(nullptr, freelocale)
                                                                  : std::move(locale);
}

std::u16string Item(const Locale& locale, nl_item item) { return Utf16(nl_langinfo_l(item, locale.get())); }

// The system gives one byte for each group; the last one repeats unless CHAR_MAX or -1 follows.
std::u16string Grouping(const char* bytes) {
  std::string text;
  for (; *bytes > 0 && *bytes != CHAR_MAX; ++bytes) text += std::to_string(*bytes) + ';';
  if (text.empty()) return u"0";
  if (*bytes)
    text.pop_back();
  else
    text += '0';
  return Utf16(text);
}

std::u16string_view PictureOf(char16_t code) {
  switch (code) {
    case 'd': return u"dd";
    case 'e': return u"d";
    case 'm': return u"MM";
    case 'y': return u"yy";
    case 'Y': return u"yyyy";
    case 'D': return u"MM/dd/yy";
    case 'F': return u"yyyy-MM-dd";
    case 'H': return u"HH";
    case 'k': return u"H";
    case 'I': return u"hh";
    case 'l': return u"h";
    case 'M': return u"mm";
    case 'S': return u"ss";
    case 'p':
    case 'P': return u"tt";
    case 'R': return u"HH:mm";
    case 'T': return u"HH:mm:ss";
    case 'r': return u"hh:mm:ss tt";
    default: return {};
  }
}

UserLocale FromEnvironment() {
  UserLocale user;
  if (Locale numbers = OpenLocale(LC_NUMERIC_MASK, LC_NUMERIC)) {
    user.decimal = Item(numbers, RADIXCHAR);
    user.thousands = Item(numbers, THOUSEP);
    user.grouping = Grouping(nl_langinfo_l(GROUPING, numbers.get()));
  }
  if (Locale dates = OpenLocale(LC_TIME_MASK, LC_TIME)) {
    user.shortDate = PictureFromFormat(Item(dates, D_FMT), u"yyyy-MM-dd");
    user.time = PictureFromFormat(Item(dates, T_FMT), u"HH:mm:ss");
    user.am = Item(dates, AM_STR);
    user.pm = Item(dates, PM_STR);
  }
  return user;
}

// Never destroyed: modules write numbers until the process has ended.
UserLocale& Current() {
  static auto* locale = new UserLocale(FromEnvironment());
  return *locale;
}

}  // namespace

std::u16string PictureFromFormat(std::u16string_view format, std::u16string_view otherwise) {
  std::u16string picture;
  for (size_t i = 0; i < format.size(); ++i) {
    char16_t c = format[i];
    if (c != '%') {
      if ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') return std::u16string(otherwise);
      picture += c;
      continue;
    }
    bool unpadded = format.substr(i + 1, 1) == u"-";
    if (unpadded) ++i;
    auto part = ++i < format.size() ? PictureOf(format[i]) : std::u16string_view();
    if (part.empty()) return std::u16string(otherwise);
    picture += unpadded ? part.substr(0, 1) : part;
  }
  return picture;
}

const UserLocale& TheUserLocale() { return Current(); }

void SetUserLocale(const UserLocale& locale) { Current() = locale; }

}  // namespace platform
