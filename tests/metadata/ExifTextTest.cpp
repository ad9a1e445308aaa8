/*
 * Checks the texts in which Exif and media values are shown to the user. Small builders make items
 * of one tag and type from plain numbers or bytes, the two Text helpers format them into a buffer
 * of limited size, and tables compare the outcome. Further tests shrink the buffer, format the
 * tags of films and sounds, and look up the names and groups of the tags.
 */
#include "metadata/exif/ExifText.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "metadata/exif/ExifTags.h"
#include "platform/text/Unicode.h"

using platform::Utf8;

namespace {

template <class Item = ExifMetadataItem, class T>
Item Make(uint16_t tag, uint16_t type, std::vector<T> values) {
  Item item(tag, type);
  // The count is in elements of the Exif type, not of T: {28, 10} as Rational is 2 * 4 / 8 = 1
  // element. Parts of rationals must therefore come in pairs, or the division drops the last one.
  item.SetValues(type, static_cast<uint32_t>(values.size() * sizeof(T) / GetExifElementSize(type)),
                 values.data());
  return item;
}

ExifMetadataItem Rationals(uint16_t tag, std::vector<uint32_t> parts) {
  return Make(tag, ExifType::Rational, parts);
}
ExifMetadataItem SRationals(uint16_t tag, std::vector<int32_t> parts) {
  return Make(tag, ExifType::SRational, parts);
}
ExifMetadataItem Shorts(uint16_t tag, std::vector<uint16_t> values) {
  return Make(tag, ExifType::Short, values);
}
ExifMetadataItem Bytes(uint16_t tag, const std::string& bytes) {
  return Make(tag, ExifType::Undefined, std::vector<char>(bytes.begin(), bytes.end()));
}
ExifMetadataItem Ascii(uint16_t tag, const char* text) {
  // The length 0xFFFFFFFF stands for the whole text up to its terminating zero.
  return ExifMetadataItem(tag, ExifType::Ascii, text, 0xFFFFFFFF);
}

// The length counts UTF-16 units including the terminator. Utf8 reads up to that terminator, so
// the formatter has to write one even when it reports failure.
std::string Text(const ExifMetadataItem& item, uint32_t length = 200, int expected = 1) {
  std::vector<char16_t> out(length, u'#');
  EXPECT_EQ(Exif::FormatToText(item, out.data(), length, nullptr), expected) << item.tag;
  return Utf8(out.data());
}
std::string Text(const MediaMetadataItem& item) {
  char16_t out[200] = u"#";
  EXPECT_EQ(Media::FormatToText(item, out, 200, nullptr), 1) << item.tag;
  return Utf8(out);
}

// Some values are logarithms of base 2: 8 in 37377 is 1/2^8 = 1/256 s, and 5 in 37381 is 2^(5/2),
// about 5.7. 37385 is a set of bits: 0x5F has bit 0 for a fired flash, bits 1 and 2 for detected
// light, bits 3 and 4 for automatic mode and bit 6 for red-eye reduction. A number without a name
// is shown as it is, and unknown tags as a list in brackets, with bytes in hexadecimal.
TEST(ExifText, ShowsEachTagInItsForm) {
  using namespace std::string_literals;
  // Fractions of degrees and minutes move down to the next unit: 503/10 degrees is 50, 18' and
  // 1234/100 minutes is 12' 20.4". A zero denominator in the degrees or in a time empties the
  // text, though the call still returns 1. Byte strings with zeros inside need the s suffix, or
  // they would end at the first zero.
  const struct {
    ExifMetadataItem item;
    const char* text;
  } rows[] = {
      {Rationals(33437, {28, 10}), "f/2.8"},
      {Rationals(33437, {8, 1}), "f/8"},
      {Rationals(33434, {1, 250}), "1/250 s"},
      {Rationals(33434, {10, 1}), "10 s"},
      {Rationals(33434, {10, 0}), "∞ s"},
      {SRationals(37377, {8, 1}), "1/256 s"},
      {SRationals(37377, {-1, 1}), "2.000000 s"},
      {SRationals(37377, {5, 0}), "∞"},
      {Rationals(37378, {4, 1}), "f/4"},
      {Rationals(37381, {5, 1}), "f/5.7"},
      {SRationals(37379, {3, 1}), "8.000000 foot-Lamberts"},
      {SRationals(37379, {-1, 1}), "未知"},
      {SRationals(37380, {-1, 3}), "-1/3"},
      {SRationals(37380, {-2, 3}), "-0.666667"},
      {Rationals(37382, {5, 2}), "2.5 m"},
      {Rationals(37382, {0xFFFFFFFF, 1}), "∞"},
      {Shorts(274, {6}), "顺时针旋转 90°"},
      {Shorts(274, {9}), "9"},
      {Shorts(37384, {10}), "阴天"},
      {Shorts(40961, {65535}), "未校准"},
      {Shorts(41994, {2}), "锐利"},
      {Shorts(41989, {0}), "未知"},
      {Shorts(41989, {50}), "50 mm"},
      {Shorts(37385, {0x00}), "未闪光 "},
      {Shorts(37385, {0x09}), "已闪光 强制闪光"},
      {Shorts(37385, {0x5F}), "已闪光, 检测到反射光 自动模式（防红眼）"},
      {Shorts(37396, {1, 2, 65535}), "圆形 x= 1, y= 2, d= -1"},
      {Shorts(40962, {640}), "640 pixels"},
      {Shorts(50000, {1, 2, 3}), "(1,2,3)"},
      {Bytes(50000, "\x01\xAB\xFF"), "(01,ab,ff)"},
      {Bytes(36864, "0230"), "2.3"},
      {Bytes(36864, "0231"), "2.31"},
      {Bytes(40960, "0100"), "1.0"},
      {Bytes(37121, "\1\2\3\0"s), "YCbCr"},
      {Bytes(37121, "\1\2\3\7"s), "(01,02,03,07)"},
      {Bytes(41729, "\1"), "直接拍摄的图像"},
      {Bytes(37510, "ASCII\0\0\0Hi\0\0"s), "Hi"},
      {Bytes(37510, "UNICODE\0\x4B\x6D\xD5\x8B"s), "测试"},
      {Bytes(37510, "JIS\0\0\0\0\0\x83\x65"s), "テ"},
      {Bytes(37510, "OTHER\0\0\0abc"s), ""},
      {Ascii(271, "Nikon"), "Nikon"},
      {Ascii(45068, "N"), "节"},
      {Ascii(45068, "X"), "X"},
      {Rationals(45062, {25, 2}), "12.5 m"},
      {Rationals(45063, {9, 1, 5, 1, 42, 1}), " 9: 5:42"},
      {Rationals(45063, {9, 1, 5, 0, 42, 1}), ""},
      {Rationals(45058, {51, 1, 30, 1, 1234, 100, 'n', 0}), "51, 30' 12.340000\"N"},
      {Rationals(45058, {515, 10, 0, 1, 0, 1}), "51, 30' 0.000000\""},
      {Rationals(45060, {503, 10, 0, 1, 0, 1}), "50, 18' 0.000000\""},
      {Rationals(45060, {7, 1, 1234, 100, 0, 0}), "7, 12' 20.400000\""},
      {Rationals(45060, {7, 0, 12, 1, 3, 1}), ""},
  };
  for (auto& row : rows) EXPECT_EQ(Text(row.item), row.text) << row.item.tag;
}

// A list or a number with a unit that is cut returns 0 but leaves its beginning, while a cut Ascii
// text counts as success: "a long name" in 8 units keeps 7 characters. A comment shorter than its
// 8-byte encoding prefix fails with an empty text.
TEST(ExifText, StaysWithinItsBuffer) {
  EXPECT_EQ(Text(Shorts(50000, {1, 2, 3}), 9), "(1,2,3)");
  EXPECT_EQ(Text(Shorts(50000, {1, 2, 3}), 7, 0), "(1,2,");
  EXPECT_EQ(Text(Rationals(37386, {50, 1}), 5, 0), "50 m");
  EXPECT_EQ(Text(Ascii(271, "a long name"), 8), "a long ");
  EXPECT_EQ(Text(Shorts(274, {1}), 2), "正");
  EXPECT_EQ(Text(Shorts(37385, {0x5F}), 8, 0), "已闪光, 检测");
  EXPECT_EQ(Text(Bytes(37510, "ASCII"), 8, 0), "");
  EXPECT_EQ(Text(ExifMetadataItem(), 8, 0), "");
}

// Durations are minutes and seconds without hours: 3725 = 62 * 60 + 5 gives 62:05, and the
// fraction of 75.9 is dropped. Values too large for that, or of another type than the tag expects,
// are shown as plain numbers.
TEST(ExifText, ShowsFilmsAndSounds) {
  const struct {
    MediaMetadataItem item;
    const char* text;
  } rows[] = {
      {Make<MediaMetadataItem>(61440, ExifType::Long, std::vector<uint32_t>{6}), "视频"},
      {Make<MediaMetadataItem>(61440, ExifType::Long, std::vector<uint32_t>{1}), "动画"},
      {Make<MediaMetadataItem>(61441, ExifType::Double, std::vector<double>{75.9}), "1:15"},
      {Make<MediaMetadataItem>(61441, ExifType::Double, std::vector<double>{1e300}), "1e+300"},
      {Make<MediaMetadataItem>(61441, ExifType::Short, std::vector<uint16_t>{7}), "7"},
      {Make<MediaMetadataItem>(61704, ExifType::Long, std::vector<uint32_t>{3725}), "62:05"},
      {Make<MediaMetadataItem>(61704, ExifType::Long, std::vector<uint32_t>{0xFFFFFFFF}), "4294967295"},
      {Make<MediaMetadataItem>(61710, ExifType::Byte, std::vector<uint8_t>{1}), "联合立体声"},
      {Make<MediaMetadataItem>(61710, ExifType::Long, std::vector<uint32_t>{1, 2}), "(1,2)"},
      {MediaMetadataItem(61442, "abcdefgh", 6), "abcdef"},
  };
  for (auto& row : rows) EXPECT_EQ(Text(row.item), row.text) << row.item.tag;
}

TEST(ExifTags, HaveNames) {
  char16_t name[40];
  EXPECT_GT(LoadTagName(nullptr, 33437, name, 40), 0);
  EXPECT_EQ(Utf8(name), "F 值");
  EXPECT_EQ(LoadTagName(nullptr, 0xC612, name, 40), 1);
  // A tag without a name is shown by its number in hexadecimal, and that counts as success.
  EXPECT_EQ(Utf8(name), "C612");
  EXPECT_EQ(LoadTagGroupName(nullptr, GetTagGroup(45082), name, 40), 1);
  EXPECT_EQ(Utf8(name), "GPS");
  EXPECT_EQ(GetTagGroup(0xC612), 0xFFFFFFFF);
  EXPECT_EQ(GetTagFlags(40963), 4u);
  EXPECT_TRUE(IsListedTag(45069));
  EXPECT_FALSE(IsListedTag(296));

  // An int is needed here, as a 16-bit counter would wrap to 0 and never reach 65536.
  for (int tag = 0; tag < 65536; ++tag) {
    if (!GetTagNameId(tag)) continue;
    EXPECT_GT(LoadTagName(nullptr, tag, name, 40), 0) << tag;
  }
}

}  // namespace
