/*
 * Runs the text-to-number conversions, MulDiv and a few string functions through tables of edge
 * cases. The conversions take the number at the start of a text and ignore what follows. Values
 * out of range are clamped by the integer conversions, while MulDiv reports them as -1.
 */
#include "platform/text/Numbers.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/text/Strings.h"
#include "platform/text/Unicode.h"

namespace {

TEST(Numbers, ReadTheNumberAtTheStart) {
  // Both functions read the same text by different rules: "2e3" is 2 as a whole number, which ends
  // at the e, but 2000 as a real one.
  const struct {
    const char16_t* text;
    int whole;
    double real;
  } rows[] = {
      {u" \t-12.5 mm", -12, -12.5},
      {u"+7", 7, 7},
      {u"", 0, 0},
      {u"x1", 0, 0},
      {u"--5", 0, 0},
      {u"1,5", 1, 1},
      {u".25", 0, 0.25},
      {u"2e3", 2, 2000},
      {u"4e", 4, 4},
      {u"nan", 0, 0},
      {u"1e999", 1, INFINITY},
      {u"1e-999", 1, 0},
      {u"99999999999999999999", INT32_MAX, 1e20},
      {u"-99999999999", INT32_MIN, -99999999999.0},
  };
  for (auto& row : rows) {
    EXPECT_EQ(_wtoi(row.text), row.whole) << platform::Utf8(row.text);
    EXPECT_EQ(_wtof(row.text), row.real) << platform::Utf8(row.text);
  }
}

TEST(Numbers, UnsignedTakesTheBaseFromTheText) {
  const struct {
    // Base 0 takes 0x as hexadecimal and a leading 0 as octal, so "017" is 15. In "0xg" no digit
    // follows the x, so the number is just the "0" and one character is used.
    const char16_t* text;
    int base;
    ULONG value;
    int used;
  } rows[] = {{u"0x1fG", 0, 31, 4}, {u"017", 0, 15, 3},
              {u" 19", 0, 19, 3},   {u"-1", 10, 0xFFFFFFFF, 2},
              {u"0xg", 0, 0, 1},    {u"99999999999", 0, 0xFFFFFFFF, 11},
              {u"z", 0, 0, 0},      {u"ff", 16, 255, 2}};
  for (auto& row : rows) {
    char16_t* end = nullptr;
    EXPECT_EQ(wcstoul(row.text, &end, row.base), row.value) << platform::Utf8(row.text);
    EXPECT_EQ(end - row.text, row.used) << platform::Utf8(row.text);
  }
}

TEST(Numbers, MulDivRoundsHalvesAwayFromZero) {
  const struct {
    // 2000000000 * 96 / 72 is too large for an int and gives -1. With 1000000000 just the product
    // is too large, so it has to be computed in more than 32 bits.
    int number, numerator, denominator, result;
  } rows[] = {{5, 1, 2, 3},  {-5, 1, 2, -3},           {5, -1, -2, 3},
              {4, 1, 3, 1},  {2000000000, 96, 72, -1}, {1000000000, 96, 72, 1333333333},
              {1, 1, 0, -1}, {INT32_MIN, 1, -1, -1}};
  for (auto& row : rows)
    EXPECT_EQ(MulDiv(row.number, row.numerator, row.denominator), row.result) << row.number;
}

TEST(Strings, CompareWithoutCaseInAnyScript) {
  EXPECT_EQ(_wcsicmp(u"Élan", u"éLAN"), 0);
  EXPECT_LT(_wcsicmp(u"a", u"B"), 0);
  EXPECT_GT(_wcsicmp(u"ab", u"A"), 0);
  EXPECT_EQ(_wcsnicmp(u"abX", u"ABy", 2), 0);
  EXPECT_EQ(towupper(u'ß'), u'ß');
  EXPECT_EQ(towupper(u'я'), u'Я');
}

TEST(Strings, BoundedCopyTerminatesOnlyShorterTexts) {
  char16_t text[] = u"######";
  // The limit is used up before the null, so the old "###" stays visible behind "abc".
  wcsncpy(text, u"abcdef", 3);
  EXPECT_EQ(platform::Utf8(text), "abc###");
  // A shorter text is filled up with nulls to the limit: places 2 and 3 become 0, place 4 is left
  // alone.
  wcsncpy(text, u"xy", 4);
  EXPECT_EQ(text[3], 0);
  EXPECT_EQ(text[4], u'#');
}

}  // namespace
