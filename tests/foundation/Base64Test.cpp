/*
 * Checks Base64 in both directions against fixed pairs, then how far decoding gets in damaged or
 * unfinished text.
 */
#include "foundation/text/Base64.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/Errors.h"

using namespace std::string_literals;

namespace {

TEST(Base64, GoesBothWays) {
  const struct {
    std::string bytes, text;
  } rows[] = {{"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {"\xFF\xEF\xBE\0!"s, "/+++ACE="}};
  for (auto& row : rows) {
    std::string text(row.text.size(), '#');
    auto bytes = reinterpret_cast<const BYTE*>(row.bytes.data());
    // Four characters for every three bytes begun are just enough, without a closing zero; one
    // less must fail.
    EXPECT_EQ(Base64Encode(text.data(), text.size(), bytes, row.bytes.size()), S_OK);
    EXPECT_EQ(text, row.text);
    EXPECT_TRUE(FAILED(Base64Encode(text.data(), text.size() - 1, bytes, row.bytes.size()))) << row.text;

    std::string back(row.text.size(), 0);
    size_t count;
    EXPECT_EQ(Base64Decode(reinterpret_cast<BYTE*>(back.data()), &count, row.text.data(), row.text.size()),
              S_OK);
    EXPECT_EQ(back.substr(0, count), row.bytes);
  }
}

TEST(Base64, StopsAtDamage) {
  const struct {
    std::string text;
    HRESULT result;
    size_t count;
  } rows[] = {{"YWJjYQ==YWJj", S_OK, 4},    {"YWJjYW-j", E_UNEXPECTED, 3}, {"YWJj=WJj", E_UNEXPECTED, 3},
              {"YWJjYWI", E_UNEXPECTED, 3}, {"YWJjY", E_UNEXPECTED, 3},    {"", E_POINTER, 0}};
  // Whole groups before the damage count: YWJj gives 3 bytes, and the broken group adds none.
  // Padding ends the text, so in the first row the last YWJj is ignored and 3 + 1 = 4 bytes are a
  // success.
  for (auto& row : rows) {
    BYTE bytes[12];
    size_t count = 0;
    EXPECT_EQ(Base64Decode(bytes, &count, row.text.data(), row.text.size()), row.result) << row.text;
    EXPECT_EQ(count, row.count) << row.text;
  }
}

}  // namespace
