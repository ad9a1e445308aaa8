/*
 * Converts between calendar fields and FILETIME, whose 64 bits count ticks of 100 ns from the
 * first day of 1601, and reads the clocks and the time zone. The conversions pass through a signed
 * tick count and chrono's calendar, which knows no time zone. Only the local file time and the
 * bias ask the C library for the zone.
 */
#include "platform/system/Time.h"

#include <chrono>
#include <ctime>

#include "platform/Errors.h"

namespace {

using namespace std::chrono;
using Ticks = duration<int64_t, std::ratio<1, 10'000'000>>;  // 100 ns

constexpr auto kFirstDay = sys_days(year(1601) / 1 / 1);

// A count with the top bit set comes out negative, which the conversions below refuse.
int64_t ToTicks(const FILETIME& time) {
  return static_cast<int64_t>(uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime);
}

FILETIME ToFileTime(int64_t ticks) { return {static_cast<DWORD>(ticks), static_cast<DWORD>(ticks >> 32)}; }

}  // namespace

BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* result) {
  year_month_day date(year(time->wYear), month(time->wMonth), day(time->wDay));
  // 30827 is the last whole year whose ticks fit into 63 bits.
  if (!date.ok() || time->wYear < 1601 || time->wYear > 30827 || time->wHour > 23 || time->wMinute > 59 ||
      time->wSecond > 59 || time->wMilliseconds > 999)
    return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  Ticks ticks = sys_days(date) - kFirstDay + hours(time->wHour) + minutes(time->wMinute) +
                seconds(time->wSecond) + milliseconds(time->wMilliseconds);
  *result = ToFileTime(ticks.count());
  return TRUE;
}

BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* result) {
  Ticks ticks(ToTicks(*time));
  if (ticks < Ticks::zero()) return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  // The whole days give the date and the rest the clock: 864'000'000'000 ticks are 2 January 1601,
  // 0:00.
  auto days = floor<std::chrono::days>(ticks);
  year_month_day date(kFirstDay + days);
  hh_mm_ss clock(floor<milliseconds>(ticks - days));
  auto word = [](auto value) { return static_cast<WORD>(value); };
  *result = {.wYear = word(int(date.year())),
             .wMonth = word(unsigned(date.month())),
             .wDayOfWeek = word(weekday(kFirstDay + days).c_encoding()),
             .wDay = word(unsigned(date.day())),
             .wHour = word(clock.hours().count()),
             .wMinute = word(clock.minutes().count()),
             .wSecond = word(clock.seconds().count()),
             .wMilliseconds = word(clock.subseconds().count())};
  return TRUE;
}

BOOL FileTimeToLocalFileTime(const FILETIME* time, FILETIME* local) {
  int64_t ticks = ToTicks(*time);
  // Seconds since 1970 for localtime_r; the second term is negative. The fraction lost here only
  // serves the lookup, the result is built from the full ticks.
  time_t sinceEpoch =
      ticks / Ticks::period::den + duration_cast<seconds>(kFirstDay.time_since_epoch()).count();
  tm zone{};
  if (ticks < 0 || !localtime_r(&sinceEpoch, &zone)) return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  *local = ToFileTime(ticks + zone.tm_gmtoff * Ticks::period::den);
  return TRUE;
}

DWORD GetTimeZoneInformation(TIME_ZONE_INFORMATION* zone) {
  tzset();
  // tzset has to run first, as it sets timezone: seconds west of UTC without summer time, so -3600
  // gives -60.
  zone->Bias = static_cast<LONG>(timezone / 60);
  return 0;
}

LONG CompareFileTime(const FILETIME* a, const FILETIME* b) {
  // Compared without a sign, so a time with the top bit set counts as later.
  auto left = static_cast<uint64_t>(ToTicks(*a)), right = static_cast<uint64_t>(ToTicks(*b));
  return (left > right) - (left < right);
}

DWORD GetTickCount() {
  auto time = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<DWORD>(std::chrono::duration_cast<std::chrono::milliseconds>(time).count());
}

BOOL QueryPerformanceCounter(LARGE_INTEGER* count) {
  count->QuadPart = steady_clock::now().time_since_epoch().count();
  return TRUE;
}

BOOL QueryPerformanceFrequency(LARGE_INTEGER* perSecond) {
  perSecond->QuadPart = steady_clock::period::den;
  return TRUE;
}
