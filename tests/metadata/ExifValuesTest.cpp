/*
 * Checks how a stored Exif value is read back as a whole number, a real number, narrow text or a
 * date. Make builds an item without a type and lets a lambda store the value, which also sets the
 * type under test. Output variables start with odd contents such as 9 or "#", so the tests can
 * tell a result that was cleared from one that was left alone.
 */
#include "metadata/exif/ExifValues.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "platform/text/Unicode.h"

namespace {

template <class Set>
ExifMetadataItem Make(uint16_t tag, Set set) {
  ExifMetadataItem item(tag, 0);
  set(item);
  return item;
}

// Whole numbers are cut towards zero and negative ones wrap: -7/2 gives -3, that is 0xFFFFFFFD.
// INT32_MIN over -1 is refused as a whole number because the quotient overflows a signed 32-bit
// integer, but it works as a real one. Text may have leading spaces and trailing letters.
TEST(ExifValues, AreNumbers) {
  const struct {
    const char* name;
    ExifMetadataItem item;
    int result;
    uint32_t whole;
    int realResult;
    double real;
  } rows[] = {
      {"text", Make(1, [](auto& i) { i.SetText(u" 12.5x"); }), 1, 12, 1, 12.5},
      {"short", Make(1, [](auto& i) { i.SetShort(65535); }), 1, 65535, 1, 65535},
      {"negative", Make(1, [](auto& i) { i.SetSShort(-2); }), 1, 0xFFFFFFFE, 1, -2},
      {"rational", Make(1, [](auto& i) { i.SetRational(7, 2); }), 1, 3, 1, 3.5},
      {"over zero", Make(1, [](auto& i) { i.SetRational(7, 0); }), 0, 0, 0, 0},
      {"signed rational", Make(1, [](auto& i) { i.SetSRational(-7, 2); }), 1, 0xFFFFFFFD, 1, -3.5},
      {"overflow", Make(1, [](auto& i) { i.SetSRational(INT32_MIN, -1); }), 0, 0, 1, 2147483648.},
      {"large", Make(1, [](auto& i) { i.SetDouble(1e10); }), 0, 0, 1, 1e10},
      {"nothing", ExifMetadataItem(1, ExifType::Double), 0, 0, 0, 0},
      {"no type", ExifMetadataItem(1, 0), 0, 0, 0, 0},
  };
  for (auto& row : rows) {
    uint32_t whole = 9;
    double real = 9;
    EXPECT_EQ(GetAsU32(row.item, &whole), row.result) << row.name;
    // On failure the output is set to 0 and doesn't keep the 9.
    EXPECT_EQ(whole, row.whole) << row.name;
    EXPECT_EQ(GetAsDouble(row.item, &real), row.realResult) << row.name;
    EXPECT_EQ(real, row.real) << row.name;
  }
}

// A result of 1 with an empty text means that the tag has named values but the item's type doesn't
// suit it, as with a Long in 274. A result of 0 means there is no number to give, and the text is
// emptied as well.
TEST(ExifValues, OfNamedValuesAreWrittenAsNumbers) {
  const struct {
    ExifMetadataItem item;
    int result;
    const char* text;
  } rows[] = {
      {Make(274, [](auto& i) { i.SetShort(6); }), 1, "6"},
      {Make(274, [](auto& i) { i.SetLong(6); }), 1, ""},
      {Make(37385, [](auto& i) { i.SetShort(16); }), 1, "16"},
      {Make(41728, [](auto& i) { i.SetUndefined("\3", 1); }), 1, "3"},
      {Make(45057, [](auto& i) { i.SetText(u"N"); }), 1, "N"},
      {Make(45057, [](auto& i) { i.SetShort(6); }), 1, ""},
      {Make(45065, [](auto& i) { i.SetText(u"Active"); }), 1, "A"},
      {Make(41989, [](auto& i) { i.SetShort(0); }), 0, ""},
      {Make(271, [](auto& i) { i.SetText(u"Nikon"); }), 0, ""},
  };
  for (auto& row : rows) {
    char16_t text[20] = u"#";
    EXPECT_EQ(GetValueNumberText(row.item, text, 20), row.result) << row.item.tag;
    EXPECT_EQ(platform::Utf8(text), row.text) << row.item.tag;
  }
}

TEST(ExifValues, AreNarrowText) {
  char text[24] = "#";
  auto item = Make(1, [](auto& i) { i.SetRational(3, 4); });
  EXPECT_EQ(FormatValueNarrow(item, text, 24, 1), 0);
  // "3/4" needs four bytes with its terminator. With three the call fails and writes nothing, so
  // the "#" is still there.
  EXPECT_EQ(FormatValueNarrow(item, text, 3, 0), 0);
  EXPECT_STREQ(text, "#");
  EXPECT_EQ(FormatValueNarrow(item, text, 4, 0), 1);
  EXPECT_STREQ(text, "3/4");
  item.SetDouble(0.25);
  EXPECT_EQ(FormatValueNarrow(item, text, 24, 0), 1);
  EXPECT_STREQ(text, "0.25");
  item.SetUndefined("\3", 1);
  EXPECT_EQ(FormatValueNarrow(item, text, 24, 0), 0);
}

// 306 needs both date and time, 45085 a date alone. Blank or non-numeric fields make either fail.
TEST(ExifValues, AreDates) {
  const struct {
    uint16_t tag;
    const char16_t* text;
    int result;
  } rows[] = {
      {306, u"2024:03:05 14:07:09", 1}, {306, u"2024:03:05", 0},   {306, u"2024:03:05   :  :  ", 0},
      {306, u"    :  :     :  :  ", 0}, {45085, u"2024:03:05", 1}, {45085, u"2024:xx:05", 0},
  };
  for (auto& row : rows) {
    SYSTEMTIME time = {.wDayOfWeek = 3, .wHour = 99, .wMilliseconds = 5};
    EXPECT_EQ(ParseExifDateTime(Make(row.tag, [&](auto& i) { i.SetText(row.text); }), &time), row.result);
    if (!row.result) continue;
    EXPECT_EQ(time.wYear * 10000 + time.wMonth * 100 + time.wDay, 20240305);
    // Without a time in the text the hour keeps its earlier 99, whereas the day of the week and
    // the milliseconds are set to 0 in both cases.
    EXPECT_EQ(time.wHour, row.tag == 306 ? 14 : 99);
    EXPECT_EQ(time.wDayOfWeek + time.wMilliseconds, 0);
  }
}

}  // namespace
