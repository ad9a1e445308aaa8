/*
 * Checks the locale calls against settings that the tests install themselves through
 * platform::SetUserLocale. These settings stay in force from one call to the next, so the fixture
 * resets them when each test ends. Two helpers wrap the calls and return UTF-8, which lets a whole
 * result be compared as one string. Number formatting, date pictures, the conversion of system
 * formats to pictures and the reading of dates are driven by tables that mix ordinary input with
 * input to be refused.
 */
#include "platform/text/Locale.h"

#include <gtest/gtest.h>

#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "platform/text/UserLocale.h"

namespace {

const platform::UserLocale kGerman{
    .decimal = u",", .thousands = u".", .shortDate = u"dd.MM.yyyy", .time = u"HH:mm:ss"};

struct Locale : testing::Test {
  // Runs even after a failed test, so kGerman can't leak into the next one.
  ~Locale() override { platform::SetUserLocale({}); }
};

std::string Info(DWORD item) {
  // Starts out empty, so a query that writes nothing gives "".
  char16_t text[80] = u"";
  GetLocaleInfoW(LOCALE_USER_DEFAULT, item, text, 80);
  return platform::Utf8(text);
}

TEST_F(Locale, AnswersWithTheUsersSettings) {
  platform::SetUserLocale(kGerman);
  // Joins ",", "." and "3;0". The grouping isn't among the fields that kGerman sets.
  EXPECT_EQ(Info(LOCALE_SDECIMAL) + Info(LOCALE_STHOUSAND) + Info(LOCALE_SGROUPING), ",.3;0");
  EXPECT_EQ(Info(LOCALE_SSHORTDATE), "dd.MM.yyyy");
  EXPECT_EQ(Info(LOCALE_IDEFAULTANSICODEPAGE), "65001");

  char16_t small[4];
  // Size 0 asks for the room needed: ten characters of dd.MM.yyyy and the terminating null make
  // 11. Four are too few, so the next call returns 0.
  EXPECT_EQ(GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_SSHORTDATE, nullptr, 0), 11);
  EXPECT_EQ(GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_SSHORTDATE, small, 4), 0);
  EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
}

TEST_F(Locale, GroupsDigits) {
  const struct {
    const char16_t* value;
    UINT grouping;
    const char* expected;
  } rows[] = {{u"1234567", 3, "1,234,567"},
              {u"-123456", 3, "-123,456"},
              {u"123", 3, "123"},
              {u"1234567", 0, "1234567"},
              {u"1.5", 3, ""},
              {u"", 3, ""}};
  for (auto& row : rows) {
    // The separators come from this structure, so the user's settings play no part. The digits are
    // grouped from the right, and "-123456" gets no comma directly after its sign.
    NUMBERFMTW format{
        .Grouping = row.grouping, .lpDecimalSep = u".", .lpThousandSep = u",", .NegativeOrder = 1};
    char16_t text[20] = u"";
    GetNumberFormatW(LOCALE_USER_DEFAULT, 0, row.value, &format, text, 20);
    EXPECT_EQ(platform::Utf8(text), row.expected);
  }
}

TEST_F(Locale, WritesDatesByTheirPicture) {
  // The third field is the weekday. It is 0 in both although neither date is a Sunday, and no
  // expected text depends on it.
  const SYSTEMTIME morning{2024, 3, 0, 5, 0, 7, 9, 0}, evening{2024, 12, 0, 31, 23, 59, 58, 0};
  const struct {
    const SYSTEMTIME& time;
    const char16_t* picture;
    const char* expected;
  } rows[] = {{morning, u"yyyy/M/d", "2024/3/5"},       {morning, u"dd. MM. yy", "05. 03. 24"},
              {morning, u"H:mm:ss", "0:07:09"},         {morning, u"h:mm tt", "12:07 AM"},
              {evening, u"tt hh.mm.ss", "PM 11.59.58"}, {evening, u"yyyy年M月d日", "2024年12月31日"}};
  for (auto& row : rows) {
    char16_t text[40];
    // One picture may mix date and time letters. Hour 0 is "0" with H but "12" with h, and tt adds
    // the AM.
    GetDateFormatW(LOCALE_USER_DEFAULT, 0, &row.time, row.picture, text, 40);
    EXPECT_EQ(platform::Utf8(text), row.expected);
  }
  // February has no 30th day, so even asking for the size fails.
  SYSTEMTIME wrong{2023, 2, 0, 30};
  EXPECT_EQ(GetDateFormatW(LOCALE_USER_DEFAULT, 0, &wrong, u"d", nullptr, 0), 0);
}

TEST_F(Locale, TakesItsPicturesFromTheSystem) {
  const struct {
    const char16_t* format;
    const char* picture;
  } rows[] = {{u"%d.%m.%Y", "dd.MM.yyyy"}, {u"%-d/%-m/%y", "d/M/yy"}, {u"%Y年%m月%d日", "yyyy年MM月dd日"},
              {u"%r", "hh:mm:ss tt"},      {u"%T", "HH:mm:ss"},       {u"%a %d %b %Y", "other"},
              {u"kl. %H.%M", "other"},     {u"%H:%M %Z", "other"},    {u"%d%", "other"}};
  // The second argument is returned whole when a format has a part without a counterpart, such as
  // a weekday, plain letters or a lone % at the end.
  for (auto& row : rows)
    EXPECT_EQ(platform::Utf8(platform::PictureFromFormat(row.format, u"other")), row.picture);
}

std::string Read(const char16_t* text) {
  double date = 0;
  SYSTEMTIME time{};
  if (FAILED(VarDateFromStr(text, LOCALE_USER_DEFAULT, 0, &date))) return "no date";
  if (!VariantTimeToSystemTime(date, &time)) return "no time";
  char16_t back[40];
  GetDateFormatW(LOCALE_USER_DEFAULT, 0, &time, u"yyyy-MM-dd HH:mm:ss", back, 40);
  return platform::Utf8(back);
}

TEST_F(Locale, ReadsDatesInTheUsersOrder) {
  // Without settings the month comes first, with kGerman the day, and a leading year overrides
  // both. "31.12.99" has no month 31 for the American reading. The hour 65536 would turn into 0 if
  // it were cut to 16 bits before its range was checked.
  const struct {
    const char16_t* text;
    const char *american, *german;
  } rows[] = {
      {u"3/5/2024", "2024-03-05 00:00:00", "2024-05-03 00:00:00"},
      {u" 03.05.24  11:59:58 pm", "2024-03-05 23:59:58", "2024-05-03 23:59:58"},
      {u"2024-02-29 12:01 AM", "2024-02-29 00:01:00", "2024-02-29 00:01:00"},
      {u"1/2/1801 18:30:01", "1801-01-02 18:30:01", "1801-02-01 18:30:01"},
      {u"31.12.99", "no date", "1999-12-31 00:00:00"},
      {u"2023-02-29", "no date", "no date"},
      {u"10:11:12 1/2/24", "no date", "no date"},
      {u"5 of 3 in 2024", "no date", "no date"},
      {u"2024-01-01 65536:00", "no date", "no date"},
      {u"", "no date", "no date"},
  };
  for (auto& row : rows) {
    platform::SetUserLocale({});
    EXPECT_EQ(Read(row.text), row.american) << platform::Utf8(row.text);
    platform::SetUserLocale(kGerman);
    EXPECT_EQ(Read(row.text), row.german) << platform::Utf8(row.text);
  }
}

}  // namespace
