/*
 * Answers questions about the user's locale from TheUserLocale, and writes whole numbers, dates
 * and times in the form the caller passes; LCID and flags are ignored. Each call first builds its
 * text as a string, then Deliver reports the room it takes or copies it out. Dates and times share
 * FormatPicture, which cuts the picture into runs of one letter and lets Part write each run.
 */
#include "platform/text/Locale.h"

#include <algorithm>
#include <string>

#include "platform/Errors.h"
#include "platform/system/Time.h"
#include "platform/text/CodePages.h"
#include "platform/text/Format.h"
#include "platform/text/UserLocale.h"

namespace {

int Deliver(const std::u16string& text, char16_t* buffer, int size) {
  int needed = static_cast<int>(text.size()) + 1;
  if (size == 0) return needed;
  // A buffer that is too small is left untouched; otherwise the terminator is copied along.
  if (size < needed) return platform::Fail(ERROR_INSUFFICIENT_BUFFER, 0);
  std::copy_n(text.c_str(), needed, buffer);
  return needed;
}

std::u16string Number(int value, int digits) {
  char16_t text[16];
  _snwprintf(text, std::size(text), digits == 1 ? u"%d" : digits == 2 ? u"%02d" : u"%04d", value);
  return text;
}

std::u16string Part(const SYSTEMTIME& time, char16_t letter, int count) {
  const auto& user = platform::TheUserLocale();
  // Longer runs count as two, so "ddd" gives the number of the day, not a name.
  int digits = std::min(count, 2);
  switch (letter) {
    case 'd': return Number(time.wDay, digits);
    case 'M': return Number(time.wMonth, digits);
    // 2005 is "5" for "y", "05" for "yy" and "2005" from three letters on.
    case 'y': return count > 2 ? Number(time.wYear, 4) : Number(time.wYear % 100, digits);
    case 'H': return Number(time.wHour, digits);
    // Hour 0 becomes 12, 13 becomes 1 and 12 stays 12.
    case 'h': return Number((time.wHour + 11) % 12 + 1, digits);
    case 'm': return Number(time.wMinute, digits);
    case 's': return Number(time.wSecond, digits);
    // A single "t" gives only the first character of the user's word.
    case 't': return (time.wHour < 12 ? user.am : user.pm).substr(0, count);
    default: return std::u16string(count, letter);
  }
}

std::u16string FormatPicture(const SYSTEMTIME& time, std::u16string_view picture) {
  std::u16string text;
  while (!picture.empty()) {
    // The last run finds no other letter, so the size bounds it. "dd.MM" gives the runs "dd", "."
    // and "MM".
    size_t count = std::min(picture.find_first_not_of(picture[0]), picture.size());
    text += Part(time, picture[0], static_cast<int>(count));
    picture.remove_prefix(count);
  }
  return text;
}

}  // namespace

int GetLocaleInfoW(LCID, DWORD item, char16_t* buffer, int size) {
  const auto& user = platform::TheUserLocale();
  switch (item) {
    case LOCALE_SDECIMAL: return Deliver(user.decimal, buffer, size);
    case LOCALE_STHOUSAND: return Deliver(user.thousands, buffer, size);
    case LOCALE_SGROUPING: return Deliver(user.grouping, buffer, size);
    case LOCALE_SSHORTDATE: return Deliver(user.shortDate, buffer, size);
    case LOCALE_STIMEFORMAT: return Deliver(user.time, buffer, size);
    // Fixed answers; the 1 for negative numbers is the only NegativeOrder that GetNumberFormatW
    // takes.
    case LOCALE_ILZERO:
    case LOCALE_INEGNUMBER: return Deliver(u"1", buffer, size);
    case LOCALE_IDEFAULTANSICODEPAGE: return Deliver(Number(GetACP(), 1), buffer, size);
    default: return platform::Fail(ERROR_INVALID_FLAGS, 0);
  }
}

int GetNumberFormatW(LCID, DWORD, const char16_t* value, const NUMBERFMTW* format, char16_t* buffer,
                     int size) {
  std::u16string text = value;
  // 1 behind a minus sign, else 0: the index of the first digit. A lone "-" is refused below.
  size_t start = text.starts_with(u'-');
  if (format->NumDigits != 0 || format->NegativeOrder != 1 || text.size() == start ||
      text.find_first_not_of(u"0123456789", start) != text.npos)
    return platform::Fail(ERROR_INVALID_PARAMETER, 0);
  // Goes from the end, so inserting doesn't shift the places still to come: 1234567 by threes gets
  // separators at 4 and at 1. The bound keeps one from standing before the first digit, and a
  // Grouping of 0 would never end the loop.
  if (format->Grouping)
    for (size_t at = text.size(); at > start + format->Grouping;)
      text.insert(at -= format->Grouping, format->lpThousandSep);
  return Deliver(text, buffer, size);
}

int GetDateFormatW(LCID, DWORD, const SYSTEMTIME* date, const char16_t* picture, char16_t* buffer, int size) {
  FILETIME checked;
  // Only a check, which sets the error itself. It covers the time fields too, so they must be
  // valid even if the picture shows only the date.
  if (!SystemTimeToFileTime(date, &checked)) return 0;
  return Deliver(FormatPicture(*date, picture), buffer, size);
}

int GetTimeFormatW(LCID, DWORD, const SYSTEMTIME* time, const char16_t* picture, char16_t* buffer, int size) {
  // The date fields are not checked and may be zero; a picture with date letters would print them
  // as they are.
  if (time->wHour > 23 || time->wMinute > 59 || time->wSecond > 59)
    return platform::Fail(ERROR_INVALID_PARAMETER, 0);
  return Deliver(FormatPicture(*time, picture), buffer, size);
}
