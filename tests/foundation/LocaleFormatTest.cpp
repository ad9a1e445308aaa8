/*
 * Checks how numbers, file sizes, dates and times turn into text under German settings, which are
 * put in place before any test runs. Most tests are tables of an input and the exact text
 * expected, among them buffers that are just large enough or one character short. A result that
 * doesn't fit comes back empty instead of cut.
 */
#include "foundation/text/LocaleFormat.h"

#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "platform/text/UserLocale.h"

using platform::Utf8;

namespace {

// Before main, since the library reads the user's settings only once.
const bool kIsGerman =
    (platform::SetUserLocale(
         {.decimal = u",", .thousands = u".", .shortDate = u"dd.MM.yyyy", .time = u"H:mm:ss"}),
     true);

TEST(LocaleFormat, GroupsNumbers) {
  ASSERT_TRUE(kIsGerman);
  const struct {
    int64_t number;
    const char* expected;
  } rows[] = {{-1234567, "-1.234.567"},
              {999, "999"},
              {5000000123, "5.000.000.123"},
              {INT64_MAX, "9.223.372.036.854.775.807"}};
  for (auto& row : rows) {
    char16_t text[40];
    FormatInt64ForLocale(row.number, text, 40);
    EXPECT_EQ(Utf8(text), row.expected);
  }
  // "1.234" needs six characters with its terminator, one more than there is. The signs put in
  // beforehand show that the text is really emptied.
  char16_t small[5] = u"####";
  FormatNumberForLocale(1234, small, 5);
  EXPECT_EQ(Utf8(small), "");
}

TEST(LocaleFormat, FileSizesChangeTheirUnitAtAThousand) {
  // The unit changes at 1000, but a unit is 1024 of the one below: 1000 bytes are 0.98 KB, shown
  // as 1,0. The limit is tested before rounding, so 1023999 bytes, or 999.999 KB, still read
  // 1000,0 KB. Nothing follows GB, hence the long last number.
  const struct {
    int64_t size;
    const char* expected;
  } rows[] = {
      {0, "0 bytes"},      {999, "999 bytes"},        {1000, "1,0 KB"},       {1023999, "1000,0 KB"},
      {1024000, "1,0 MB"}, {1048575999, "1000,0 MB"}, {1048576000, "1,0 GB"}, {INT64_MAX, "8589934592,0 GB"}};
  for (auto& row : rows) {
    char16_t text[64];
    FormatFileSize(nullptr, row.size, text);
    EXPECT_EQ(Utf8(text), row.expected);
  }
}

TEST(LocaleFormat, DecimalSeparatorGoesBothWays) {
  char16_t text[32] = u"12,25 mm";
  EXPECT_EQ(ParseLocaleNumber(text), 12.25);
  // The 4 counts all digits, not decimals: 12.256 becomes 12,26. The result points at the
  // separator, here behind "-12", and is null when the text has none, as with 1200.
  EXPECT_EQ(FormatDoubleLocale(-12.256, text, 4), text + 3);
  EXPECT_EQ(Utf8(text), "-12,26");
  EXPECT_EQ(FormatDoubleLocale(1200, text, 4), nullptr);
  EXPECT_EQ(Utf8(text), "1200");
}

TEST(LocaleFormat, DatesAndTimes) {
  // The third field is the day of the week, the fourth the day. With day 0 the date is left out
  // and the time still shown.
  const SYSTEMTIME time{2024, 3, 0, 5, 14, 7, 9, 0}, noDay{2024, 0, 0, 0, 14, 7, 9, 0};
  const struct {
    const SYSTEMTIME& time;
    int length, date, clock;
    const char* expected;
  } rows[] = {{time, 40, 1, 1, "05.03.2024 14:07:09"},
              {time, 40, 1, 0, "05.03.2024"},
              {time, 40, 0, 1, "14:07:09"},
              {noDay, 40, 1, 1, "14:07:09"},
              {time, 40, 0, 0, ""},
              {time, 20, 1, 1, "05.03.2024 14:07:09"},
              {time, 19, 1, 1, ""},
              {time, 11, 1, 1, ""},
              {time, 5, 1, 0, ""}};
  for (auto& row : rows) {
    // Date, space and time take 19 characters, so a length of 20 just fits and 19 gives nothing.
    // At 11 the date alone would fit, yet the text is still empty. The sign behind the stated
    // length shows a write past the end.
    char16_t text[41];
    text[row.length] = u'#';
    FormatSystemTimeLocal(&row.time, text, row.length, row.date, row.clock);
    EXPECT_EQ(Utf8(text), row.expected);
    EXPECT_EQ(text[row.length], u'#') << row.expected;
  }
  char16_t text[160];
  GetDateTimePattern(text, 1, 1);
  EXPECT_EQ(Utf8(text), "dd.MM.yyyy H:mm:ss");
  FormatExifDateTime(&time, text);
  EXPECT_EQ(Utf8(text), "2024:03:05 14:07:09");
}

TEST(LocaleFormat, ComparesTimes) {
  const SYSTEMTIME earlier{2023, 12, 0, 31, 23, 59, 59, 999}, later{2024, 1, 0, 1}, noDay{2024, 0, 0, 0};
  EXPECT_EQ(CompareSystemTimes(&earlier, &later), -1);
  EXPECT_EQ(CompareSystemTimes(&later, &earlier), 1);
  // A time without month and day sorts before a complete one, even of an earlier year, but still
  // counts as valid.
  EXPECT_EQ(CompareSystemTimes(&noDay, &earlier), -1);
  EXPECT_TRUE(IsValidSystemTime(&noDay));
  for (WORD year : {1700, 2400}) {
    SYSTEMTIME wrong{year, 1, 0, 1};
    EXPECT_FALSE(IsValidSystemTime(&wrong)) << year;
  }
}

}  // namespace
