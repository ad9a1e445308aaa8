// Times as days since the end of 1899.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <string>
#include <vector>

#include "platform/Errors.h"
#include "platform/system/Time.h"
#include "platform/text/Locale.h"
#include "platform/text/Strings.h"
#include "platform/text/UserLocale.h"

namespace {

using namespace std::chrono;

constexpr auto kDayZero = sys_days(year(1899) / 12 / 30);
// 109205 days, which turn a day number of this kind into one counted from 1601.
constexpr int64_t kDaysFrom1601 = (kDayZero - sys_days(year(1601) / 1 / 1)).count();
constexpr int kSecondsOfDay = 86400;

struct Number {
  // The digits are counted because the value alone cannot tell a full year from a short one.
  int value = 0, digits = 0;
  bool afterColon = false;  // belongs to the time
};

struct Parts {
  std::vector<Number> numbers;
  bool am = false, pm = false;
};

bool IsDigit(char16_t c) { return c >= '0' && c <= '9'; }

// Takes the word away from the start of the text.
bool Skip(const char16_t*& text, const std::u16string& word) {
  // An empty word would match without moving the text on, and the loop in Split would never end.
  if (word.empty() || _wcsnicmp(text, word.c_str(), word.size()) != 0) return false;
  text += word.size();
  return true;
}

// False for a text with words that no date has.
bool Split(const char16_t* text, Parts& parts) {
  const auto& user = platform::TheUserLocale();
  // The mark holds only for a number directly behind the colon; a space between them clears it.
  for (bool colon = false; *text;) {
    if (IsDigit(*text)) {
      Number number{.afterColon = colon};
      // At most four digits make a number, so a longer run falls apart: "20240131" becomes 2024
      // and 131.
      for (; IsDigit(*text) && number.digits < 4; ++number.digits)
        number.value = number.value * 10 + (*text++ - '0');
      parts.numbers.push_back(number);
    } else if (Skip(text, user.am)) {
      parts.am = true;
    } else if (Skip(text, user.pm)) {
      parts.pm = true;
    } else if ((*text | 0x20) >= 'a' && (*text | 0x20) <= 'z') {
      return false;
    } else {
      colon = *text++ == ':';
    }
  }
  return true;
}

int FullYear(const Number& number) {
  if (number.digits > 2) return number.value;
  // Short years lie between 1930 and 2029: 29 gives 2029, 30 gives 1930.
  return number.value + (number.value < 30 ? 2000 : 1900);
}

// The first three numbers, in the order of the user's picture unless the year stands first in full.
void ReadDate(const std::vector<Number>& numbers, SYSTEMTIME& time) {
  std::u16string order = u"yMd";
  if (numbers[0].digits < 3) {
    const auto& picture = platform::TheUserLocale().shortDate;
    // Sorts the letters by where the picture first has them: "dd.MM.yyyy" finds d at 0, M at 3 and
    // y at 6, which makes "dMy".
    std::ranges::sort(order, {}, [&](char16_t letter) { return picture.find(letter); });
  }
  for (int i = 0; i < 3; ++i) {
    if (order[i] == 'y') time.wYear = static_cast<WORD>(FullYear(numbers[i]));
    if (order[i] == 'M') time.wMonth = static_cast<WORD>(numbers[i].value);
    if (order[i] == 'd') time.wDay = static_cast<WORD>(numbers[i].value);
  }
}

// Needs at least five numbers, which the caller has checked; the ranges of a 24-hour time are left
// to SystemTimeToFileTime.
bool ReadTime(const Parts& parts, SYSTEMTIME& time) {
  const auto& numbers = parts.numbers;
  int hour = numbers[3].value;
  if (parts.am || parts.pm) {
    if (hour < 1 || hour > 12) return false;
    // 12 am becomes 0, 12 pm stays 12 and 1 pm becomes 13.
    hour = hour % 12 + (parts.pm ? 12 : 0);
  }
  time.wHour = static_cast<WORD>(hour);
  time.wMinute = static_cast<WORD>(numbers[4].value);
  if (numbers.size() > 5) time.wSecond = static_cast<WORD>(numbers[5].value);
  return true;
}

}  // namespace

HRESULT VarDateFromStr(const char16_t* text, LCID, ULONG, double* date) {
  Parts parts;
  if (!Split(text, parts)) return DISP_E_TYPEMISMATCH;
  size_t count = parts.numbers.size();
  // A time needs at least hour and minute, so four numbers are refused. The colon test keeps
  // "10:30:00" from being read as a date.
  if ((count != 3 && count != 5 && count != 6) || parts.numbers[1].afterColon || parts.numbers[2].afterColon)
    return DISP_E_TYPEMISMATCH;

  SYSTEMTIME time{};
  ReadDate(parts.numbers, time);
  if (count > 3 && !ReadTime(parts, time)) return DISP_E_TYPEMISMATCH;
  FILETIME checked;
  // Only the check matters here: it refuses 31 April or minute 60, and the file time is dropped.
  if (!SystemTimeToFileTime(&time, &checked)) return DISP_E_TYPEMISMATCH;

  auto day = sys_days(year(time.wYear) / time.wMonth / time.wDay) - kDayZero;
  // 6:00 is 21600 seconds, a part of 0.25. On the day before day zero this gives -1.25, not -0.75.
  double part = (time.wHour * 3600 + time.wMinute * 60 + time.wSecond) / double{kSecondsOfDay};
  *date = day.count() < 0 ? day.count() - part : day.count() + part;  // the time counts away from zero
  return S_OK;
}

BOOL VariantTimeToSystemTime(double date, SYSTEMTIME* result) {
  // Written as a negation so that NaN, which fails every comparison, is refused too.
  if (!(date > -kDaysFrom1601 && date < 2958466)) return FALSE;  // up to the end of 9999
  double day = std::trunc(date);
  // The fraction counts forward even for negative dates: -1.25 is day -1 at 21600 seconds.
  // Rounding may give 86400, which the sum below carries into the next day.
  int64_t second = std::lround(std::fabs(date - day) * kSecondsOfDay);
  int64_t ticks = ((kDaysFrom1601 + static_cast<int64_t>(day)) * kSecondsOfDay + second) * 10'000'000;
  FILETIME time{static_cast<DWORD>(ticks), static_cast<DWORD>(ticks >> 32)};
  return FileTimeToSystemTime(&time, result);
}
