#include "foundation/text/LocaleFormat.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "platform/modules/Resources.h"
#include "platform/system/Time.h"
#include "platform/text/Format.h"
#include "platform/text/Locale.h"
#include "platform/text/Numbers.h"

namespace {

constexpr UINT kBytesText = 3009;  // followed by the larger units

std::u16string LocaleText(DWORD item) {
  char16_t text[80] = u"";
  GetLocaleInfoW(LOCALE_USER_DEFAULT, item, text, std::size(text));
  return text;
}

UINT LocaleNumber(DWORD item) { return _wtoi(LocaleText(item).c_str()); }

struct UserFormats {
  std::u16string decimal = LocaleText(LOCALE_SDECIMAL), thousands = LocaleText(LOCALE_STHOUSAND);
  std::u16string date = LocaleText(LOCALE_SSHORTDATE), time = LocaleText(LOCALE_STIMEFORMAT);
  NUMBERFMTW number{.NumDigits = 0,
                    .LeadingZero = LocaleNumber(LOCALE_ILZERO),
                    .Grouping = LocaleNumber(LOCALE_SGROUPING),  // "3;0" reads as 3
                    .lpDecimalSep = decimal.c_str(),
                    .lpThousandSep = thousands.c_str(),
                    .NegativeOrder = LocaleNumber(LOCALE_INEGNUMBER)};
  char16_t DecimalPoint() const { return decimal.empty() ? u'.' : decimal[0]; }
};

const UserFormats& Formats() {
  static const UserFormats formats;
  return formats;
}

}  // namespace

void FormatNumberForLocale(int number, char16_t* out, int length) {
  FormatInt64ForLocale(number, out, length);
}

void FormatInt64ForLocale(int64_t number, char16_t* out, int length) {
  if (length < 1) return;
  char16_t digits[24];
  _snwprintf(digits, std::size(digits), u"%lld", number);
  if (!GetNumberFormatW(LOCALE_USER_DEFAULT, 0, digits, &Formats().number, out, length)) *out = 0;
}

void FormatFileSize(HMODULE module, int64_t size, char16_t* out) {
  constexpr int kNumberRoom = 24, kUnitRoom = 40;
  int unit = 0;  // bytes, and three times 1024 of the one before
  while (unit < 3 && size >= int64_t{1000} << 10 * unit) ++unit;
  if (unit == 0)
    _snwprintf(out, kNumberRoom, u"%lld", size);
  else
    _snwprintf(out, kNumberRoom, u"%.1f", static_cast<float>(size) / static_cast<float>(1 << 10 * unit));
  char16_t* end = std::find(out, out + kNumberRoom, u'\0');
  std::replace(out, end, u'.', Formats().DecimalPoint());

  char16_t name[kUnitRoom - 1];
  if (LoadStringW(module, kBytesText + unit, name, std::size(name))) _snwprintf(end, kUnitRoom, u" %s", name);
}

double ParseLocaleNumber(char16_t* text) {
  for (char16_t* at = text; *at; ++at) {
    if (*at != Formats().DecimalPoint()) continue;
    *at = '.';
    break;
  }
  return static_cast<float>(_wtof(text));
}

char16_t* FormatDoubleLocale(double value, char16_t* out, int digits) {
  char text[32];
  _gcvt(value, digits, text);
  char16_t* separator = nullptr;
  for (const char* at = text; *at; ++at, ++out) {
    if (*at == '.') separator = out;
    *out = *at == '.' ? Formats().DecimalPoint() : *at;
  }
  *out = 0;
  return separator;
}

void FormatSystemTimeLocal(const SYSTEMTIME* time, char16_t* out, int length, int showDate, int showTime) {
  if (length < 1) return;
  char16_t date[160] = u"", clock[160] = u"";  // more than the pictures make
  if (showDate) GetDateFormatW(LOCALE_USER_DEFAULT, 0, time, Formats().date.c_str(), date, std::size(date));
  if (showTime) GetTimeFormatW(LOCALE_USER_DEFAULT, 0, time, Formats().time.c_str(), clock, std::size(clock));
  std::u16string text = date;
  if (*date && *clock) text += u' ';
  text += clock;
  if (text.size() >= static_cast<size_t>(length)) text.clear();
  out[text.copy(out, text.size())] = 0;
}

void FormatFileTimeLocal(const FILETIME* utc, char16_t* out, int length, int showDate, int showTime) {
  FILETIME local;
  SYSTEMTIME time;
  if (FileTimeToLocalFileTime(utc, &local) && FileTimeToSystemTime(&local, &time))
    FormatSystemTimeLocal(&time, out, length, showDate, showTime);
  else if (length > 0)
    *out = 0;
}

void GetDateTimePattern(char16_t* out, int showDate, int showTime) {
  std::u16string pattern = showDate ? Formats().date : u"";
  if (showTime) pattern.append(pattern.empty() ? u"" : u" ").append(Formats().time);
  out[pattern.copy(out, 159)] = 0;
}

int FormatExifDateTime(const SYSTEMTIME* time, char16_t* out) {
  _snwprintf(out, 50, u"%04hd:%02hd:%02hd %02hd:%02hd:%02hd", time->wYear, time->wMonth, time->wDay,
             time->wHour, time->wMinute, time->wSecond);
  return 1;
}

bool IsValidSystemTime(const SYSTEMTIME* time) {
  return time->wYear > 1700 && time->wYear < 2400 && time->wMonth < 13 && time->wDay < 32;
}

bool IsFileTimeSet(const FILETIME* time) { return time->dwLowDateTime || time->dwHighDateTime; }

int CompareSystemTimes(const SYSTEMTIME* a, const SYSTEMTIME* b) {
  FILETIME left{}, right{};  // a time that does not exist comes first
  SystemTimeToFileTime(a, &left);
  SystemTimeToFileTime(b, &right);
  return CompareFileTime(&left, &right);
}
