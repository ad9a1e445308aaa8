#include "platform/system/Time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

#include "platform/Errors.h"

namespace {

uint64_t Steps(const FILETIME& time) { return uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime; }

TEST(Time, DatesAndFileTimesAgree) {
  const struct {
    SYSTEMTIME time;
    uint64_t steps;
  } rows[] = {{{.wYear = 1601, .wMonth = 1, .wDayOfWeek = 1, .wDay = 1}, 0},
              {{.wYear = 1970, .wMonth = 1, .wDayOfWeek = 4, .wDay = 1}, 116444736000000000},
              {{2024, 2, 4, 29, 23, 59, 58, 123}, 133537247981230000}};
  for (auto& row : rows) {
    FILETIME file;
    ASSERT_TRUE(SystemTimeToFileTime(&row.time, &file)) << row.time.wYear;
    EXPECT_EQ(Steps(file), row.steps) << row.time.wYear;
    SYSTEMTIME back;
    ASSERT_TRUE(FileTimeToSystemTime(&file, &back));
    EXPECT_EQ(0, memcmp(&back, &row.time, sizeof back)) << row.time.wYear;
  }
}

TEST(Time, RefusesWhatDoesNotExist) {
  FILETIME file;
  for (SYSTEMTIME time : {SYSTEMTIME{2023, 2, 0, 29}, {2023, 0, 0, 1}, {1600, 1, 0, 1}, {2023, 1, 0, 1, 24}})
    EXPECT_FALSE(SystemTimeToFileTime(&time, &file)) << time.wYear;
  SYSTEMTIME time;
  file = {0, 0x80000000};
  EXPECT_FALSE(FileTimeToSystemTime(&file, &time));
  EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
}

TEST(Time, LocalTimeFollowsTheSummerTimeOfThatDay) {
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  const struct {
    WORD month;
    uint64_t hours;
  } rows[] = {{1, 1}, {7, 2}};
  for (auto& row : rows) {
    SYSTEMTIME time{.wYear = 2024, .wMonth = row.month, .wDay = 1};
    FILETIME utc, local;
    SystemTimeToFileTime(&time, &utc);
    ASSERT_TRUE(FileTimeToLocalFileTime(&utc, &local));
    EXPECT_EQ(Steps(local) - Steps(utc), row.hours * 36'000'000'000) << row.month;
    EXPECT_EQ(CompareFileTime(&utc, &local), -1);
    EXPECT_EQ(CompareFileTime(&utc, &utc), 0);
  }
  unsetenv("TZ");
  tzset();
}

}  // namespace
