/*
 * Checks how texts become typed Exif values, along two paths with different rules.
 * SetFromNarrowText and SetFromStringList read by the type the item already has and refuse
 * malformed numbers, while FormatFromText takes what a user typed and may change the type or leave
 * the value as it was. Results are read back through GetEntryText, so both the return value and
 * the stored numbers are compared.
 */
#include "metadata/exif/ExifParse.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "metadata/DngString.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/metadata/ExifEntryText.h"

namespace {

// The whole text must fit the form: no plus sign, no exponent, one decimal point, one slash. Range
// is treated by type: 258 in a Byte wraps to 258 - 256 = 2, while the largest 32-bit values,
// 4294967295 and 2147483647, are refused like anything beyond them. Over a zero denominator
// 4294967295 is accepted.
TEST(ExifParse, ReadsStrictly) {
  const struct {
    uint16_t type;
    const char* text;
    int result;
    const char* values;
  } rows[] = {
      {ExifType::Short, "65535", 1, "65535"},
      {ExifType::Short, "-1", 0, ""},
      {ExifType::Short, "+1", 0, ""},
      {ExifType::Byte, "258", 1, "2"},
      {ExifType::Long, "4294967294", 1, "4294967294"},
      {ExifType::Long, "4294967295", 0, ""},
      {ExifType::Long, "9999999999", 0, ""},
      {ExifType::Long, "", 0, ""},
      {ExifType::SShort, "-12", 1, "-12"},
      {ExifType::SLong, "2147483647", 0, ""},
      {ExifType::SLong, "-9999999999", 0, ""},
      {ExifType::SLong, "1-", 0, ""},
      {ExifType::Rational, "72/1", 1, "72/1"},
      {ExifType::Rational, "72", 0, ""},
      {ExifType::Rational, "72/1/1", 0, ""},
      {ExifType::Rational, "-1/3", 0, ""},
      {ExifType::Rational, "4294967295/00", 1, "4294967295/0"},
      {ExifType::Rational, "4294967295/1", 0, ""},
      {ExifType::SRational, "-1/3", 1, "-1/3"},
      {ExifType::SRational, "1/2147483647", 0, ""},
      {ExifType::Double, "2.5", 1, "2.5"},
      {ExifType::Double, "-.5", 1, "-0.5"},
      {ExifType::Double, "2.5.1", 0, ""},
      {ExifType::Double, "1e5", 0, ""},
      {ExifType::Float, "0.25", 1, "0.25"},
      {ExifType::Ascii, "Nikon D1X", 1, "Nikon D1X"},
      {ExifType::Ascii, "ab", 1, "ab"},
      {ExifType::Undefined, "1", 0, ""},
      {0, "1", 0, ""},
  };
  for (auto& row : rows) {
    ExifMetadataItem item(1, 0);
    item.SetText(u"an older value");
    // Empties the item but leaves it the type, which is all the parser has to go by. A refused
    // text must then leave no values, and nothing of the older text may come back.
    item.SetValues(row.type, 0, nullptr);
    EXPECT_EQ(SetFromNarrowText(item, row.text), row.result) << row.type << " " << row.text;
    EXPECT_EQ(GetEntryText(item), row.values) << row.type << " " << row.text;
  }
}

TEST(ExifParse, ReadsFileSourcesAndComments) {
  ExifMetadataItem source(41728, ExifType::Undefined), comment(37510, ExifType::Undefined);
  EXPECT_EQ(SetFromNarrowText(source, "3"), 1);
  EXPECT_EQ(GetEntryText(source), "3");
  EXPECT_EQ(SetFromNarrowText(comment, "é"), 1);
  // The length is given because the bytes contain zeros. Eight bytes name the encoding, then é
  // follows as the little-endian UTF-16 unit E9 00, with no terminator: 8 + 2 = 10.
  EXPECT_EQ(std::string(comment.GetValuePointer(), comment.GetValuePointer() + comment.count),
            std::string("UNICODE\0\xE9\0", 10));
}

// Unreadable members are skipped, so "1", "x", "", "3" gives two values. The result is 0 only when
// a list has members and none can be read; an empty list succeeds with no values.
TEST(ExifParse, TakesWhatItCanOfAList) {
  const struct {
    uint16_t tag, type;
    std::vector<const char*> texts;
    int result;
    const char* values;
  } rows[] = {
      {34855, ExifType::Short, {"1", "x", "", "3"}, 1, "1 3"},
      {42034, ExifType::Rational, {"24/1", "70/1", "28/10"}, 1, "24/1 70/1 28/10"},
      {37121, ExifType::Undefined, {"1", "2", "3", "0"}, 1, "1 2 3 0"},
      {1, ExifType::Double, {"", "0.5"}, 1, "0.5"},
      {34855, ExifType::Short, {"x"}, 0, ""},
      {34855, ExifType::Short, {}, 1, ""},
  };
  for (auto& row : rows) {
    ExifMetadataItem item(row.tag, row.type);
    dng_string_list list;
    for (auto* text : row.texts) {
      dng_string string;
      string.Set(text);
      list.Append(string);
    }
    EXPECT_EQ(SetFromStringList(item, &list), row.result) << row.tag;
    EXPECT_EQ(GetEntryText(item), row.values) << row.tag;
  }
}

// The decimals typed for the seconds set the denominator: 17.29 becomes 1729/100, and digits after
// the seventh are dropped. Missing parts become 0/1. Numbers are read more loosely than above:
// 65537 in a Short wraps to 1, and an A in a Byte is stored as its code 65.
TEST(ExifParse, TakesEditedTexts) {
  const struct {
    uint16_t tag, type;
    const char16_t* text;
    uint16_t newType;
    const char* values;
  } rows[] = {
      {45058, ExifType::Rational, u"51, 30' 12.340000\"", ExifType::Rational, "51/1 30/1 12340000/1000000"},
      {45058, ExifType::Rational, u"51, 30' 17.29\"", ExifType::Rational, "51/1 30/1 1729/100"},
      {45060, ExifType::Ascii, u"51, 30' 1.12345678901\"", ExifType::Rational, "51/1 30/1 11234567/10000000"},
      {45060, ExifType::Rational, u"7, 5", ExifType::Rational, "7/1 5/1 0/1"},
      {45060, ExifType::Rational, u"", ExifType::Rational, "0/1 0/1 0/1"},
      {1, ExifType::Float, u"1.5", ExifType::Double, "1.5"},
      {1, ExifType::Short, u"65537", ExifType::Short, "1"},
      {1, ExifType::Byte, u"A", ExifType::Byte, "65"},
      {1, ExifType::Rational, u"1/2", ExifType::Rational, "3/4"},
  };
  for (auto& row : rows) {
    ExifMetadataItem item(row.tag, row.type);
    // Gives rationals a known start, which shows that "1/2" for tag 1 returns 1 and still leaves
    // 3/4 in place.
    if (row.type == ExifType::Rational) item.SetRational(3, 4);
    EXPECT_EQ(Exif::FormatFromText(item, row.text, 1), 1);
    EXPECT_EQ(item.type, row.newType) << row.tag;
    EXPECT_EQ(GetEntryText(item), row.values) << row.tag;
  }

  ExifMetadataItem comment(37510, ExifType::Undefined), raw(1, ExifType::Undefined), none(1, 13);
  EXPECT_EQ(Exif::FormatFromText(comment, u"ab", 2), 1);
  // 8 bytes for the encoding and two UTF-16 units make 12. The raw item below gets 6 bytes, the
  // size of both letters and a terminating zero, although a length of 1000 is passed.
  EXPECT_EQ(comment.count, 12u);
  EXPECT_EQ(Exif::FormatFromText(raw, u"ab", 1000), 1);
  EXPECT_EQ(raw.count, 6u);
  EXPECT_EQ(Exif::FormatFromText(none, u"1", 1), 0);
  EXPECT_EQ(Exif::FormatFromText(raw, nullptr, 1), 0);
}

TEST(ExifParse, TellsThatSignedBytesCannotBeEdited) {
  std::string asked;
  platform::SetMessageBoxAnswer([&](const std::u16string& text, UINT) {
    asked = platform::Utf8(text);
    return 1;
  });
  MediaMetadataItem item(1, ExifType::SByte);
  item.SetSByte(-5);
  EXPECT_EQ(Media::FormatFromText(item, u"7", 1), 1);
  // The callback holds a reference to the local string above, so it must be removed before the
  // test returns.
  platform::SetMessageBoxAnswer(nullptr);
  EXPECT_EQ(asked, "Media::FormatFromText not working for UNICODE yet");
  // The call returned 1, yet the value is untouched; the message is the only sign of that.
  EXPECT_EQ(GetEntryText(item), "-5");
}

}  // namespace
