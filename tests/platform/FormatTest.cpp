/*
 * Checks the printf family for UTF-16 text, with the rules of Windows: what the conversions write,
 * how a result is cut to its buffer, and what becomes of a format that doesn't fit its arguments.
 */
#include "platform/text/Format.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

namespace {

template <class... Arguments>
std::string Format(const char16_t* format, Arguments... arguments) {
  char16_t text[400];
  _snwprintf(text, std::size(text), format, arguments...);
  return platform::Utf8(text);
}

TEST(Format, WritesWhatTheCallersAskFor) {
  // %hd keeps 16 bits: 70000 - 65536 = 4464. %x follows the size of its argument, so INT64_MIN
  // gives 16 digits. %s takes UTF-16, %S and %hs take narrow text.
  const struct {
    std::string text;
    const char* expected;
  } rows[] = {
      {Format(u"%d of %u, 100%%", -3, 4000000000u), "-3 of 4000000000, 100%"},
      {Format(u"%5d|%09d|%03u|%2.2d|%.4d", 20, 123, 7, 5, 12), "   20|000000123|007|05|0012"},
      {Format(u"%ld %d %I64d %lld", -1, 0xFFFFFFFFu, int64_t{-5000000000}, int64_t{1} << 62),
       "-1 -1 -5000000000 4611686018427387904"},
      {Format(u"%04hd:%02hd", uint16_t{2024}, uint16_t{3}), "2024:03"},
      {Format(u"%hd %hu", 70000, -1), "4464 65535"},
      {Format(u"%x %04X %x", 255, 0xabc, -1), "ff 0ABC ffffffff"},
      {Format(u"%d %x", INT32_MIN, INT64_MIN), "-2147483648 8000000000000000"},
      {Format(u"%c%c", u'上', 'x'), "上x"},
      {Format(u"%s %S %hs %5s|%-5s|", u"上传", "é", "b", u"c", u"d"), "上传 é b     c|d    |"},
      {Format(u"%s", static_cast<const char16_t*>(nullptr)), "(null)"},
      {Format(u"%f %.1f %.12f %5.3lf %.0f", 0.5, 1234.56, -1.0 / 3, 2.0f, 1e15),
       "0.500000 1234.6 -0.333333333333 2.000 1000000000000000"},
      {Format(u"%g %g %g %2.2g", 0.1, 1e6, 123456789.0, 7.0), "0.1 1e+06 1.23457e+08  7"},
      {Format(u"%p", reinterpret_cast<void*>(0xAB12)), "000000000000AB12"},
  };
  for (auto& row : rows) EXPECT_EQ(row.text, row.expected);
}

TEST(Format, CutsAndTerminates) {
  char16_t text[5] = u"####";
  EXPECT_EQ(_snwprintf(text, 4, u"%s", u"abc"), 3);
  // Four characters leave no room for the null in a buffer of 4: the result is -1, but "abc" is
  // kept and terminated.
  EXPECT_EQ(_snwprintf(text, 4, u"%s", u"abcd"), -1);
  EXPECT_EQ(platform::Utf8(text), "abc");
  // With no room at all not even a null is written, so the 'a' stays.
  EXPECT_EQ(_snwprintf(text, 0, u"%d", 1), -1);
  EXPECT_EQ(text[0], u'a');
  EXPECT_EQ(swprintf(text, u"%d", 1234), 4);
}

// Formats come from translated texts too.
TEST(Format, SurvivesAFormatThatDoesNotFit) {
  // An argument of the wrong kind, or none, writes nothing, and the text around it stays.
  EXPECT_EQ(Format(u"%s|%d|%f|%d", 5, u"x", 1), "|||");
  EXPECT_EQ(Format(u"50% off, 100%", 5), "50% off, 100%");
  // 400 units less the null, however many digits are asked for.
  EXPECT_EQ(Format(u"%.99999f", 1.0).size(), 399u);
}

}  // namespace
