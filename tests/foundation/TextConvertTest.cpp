/*
 * Checks the text helpers: copies, upper case, conversion between UTF-8 and UTF-16, hashing,
 * removing blanks and filling in resource strings. Much of it is about sizes, which count
 * characters in some functions and bytes in others, and about what a buffer holds after a failure.
 */
#include "foundation/text/TextConvert.h"

#include <gtest/gtest.h>

#include <memory>

#include "foundation/text/FormatResourceString.h"
#include "platform/text/CodePages.h"
#include "platform/text/Unicode.h"

namespace {

TEST(TextConvert, DuplicatesAreNewText) {
  std::unique_ptr<char16_t[]> wide(DuplicateStringW(u"上传")), none(DuplicateStringW(nullptr));
  std::unique_ptr<char[]> narrow(DuplicateStringA("abc"));
  EXPECT_EQ(platform::Utf8(wide.get()), "上传");
  EXPECT_EQ(none[0], 0);
  EXPECT_STREQ(narrow.get(), "abc");
}

TEST(TextConvert, UppercaseKeepsTwoCharactersFree) {
  const struct {
    int size;
    const char* expected;
  } rows[] = {{6, "ÉABC"}, {4, "ÉA"}, {2, ""}, {1, ""}, {0, "##"}, {-1, "##"}};
  for (auto& row : rows) {
    // The zero after the first two signs makes an untouched buffer read ##, and the signs behind
    // it would show up if a terminator were missing. Size 6 leaves room for four characters, size
    // 2 for none.
    char16_t text[] = u"##\0####";
    CopyUppercase(text, u"éabc", row.size);
    EXPECT_EQ(platform::Utf8(text), row.expected) << row.size;
  }
}

TEST(TextConvert, Utf8GoesBothWays) {
  char* utf8 = nullptr;
  // The null pointer asks for a new array, which the caller deletes. The six bytes are 2 for é, 3
  // for 上 and the terminator.
  ASSERT_EQ(WideToUtf8(u"é上", &utf8, -1), 6);
  std::unique_ptr<char[]> owned(utf8);
  EXPECT_STREQ(utf8, "é上");

  char16_t buffer[3], *wide = buffer;
  EXPECT_EQ(Utf8ToWide(utf8, &wide, 3), 3);
  EXPECT_EQ(platform::Utf8(buffer), "é上");
  // The size includes the terminator, so two places are too few for two characters.
  EXPECT_EQ(Utf8ToWide(utf8, &wide, 2), 0);
  wide = nullptr;
  EXPECT_EQ(Utf8ToWide(utf8, &wide, 3), 0);
  wide = buffer;
  EXPECT_EQ(Utf8ToWide(nullptr, &wide, -1), 0);
  EXPECT_EQ(wide, nullptr);
}

TEST(TextConvert, ABufferThatIsTooSmallIsLeftEmpty) {
  char buffer[4];
  EXPECT_EQ(WideToMultiByteBuffer(buffer, u"abc", 4, CP_ACP), buffer);
  EXPECT_STREQ(buffer, "abc");
  // Four letters and the terminator need five bytes.
  EXPECT_EQ(WideToMultiByteBuffer(buffer, u"abcd", 4, CP_ACP), nullptr);
  EXPECT_STREQ(buffer, "");
}

TEST(TextConvert, HashesText) {
  // The last argument 1 hashes as upper case: A is 65 and 65 % 7 = 2, while a is 97 and 97 % 7 =
  // 6.
  EXPECT_EQ(HashString("a", 7, 1), 2u);
  EXPECT_EQ(HashString("a", 7, 0), 6u);
  EXPECT_EQ(HashString("ab", 1000, 0), 604u);    // (97 + 1) * 98
  // As an unsigned number -1 becomes 4294967295, which leaves 295 when divided by 1000.
  EXPECT_EQ(HashString("\xFF", 1000, 0), 295u);  // bytes are signed
  EXPECT_EQ(HashString("", 7, 1), 0u);
  EXPECT_EQ(HashString(nullptr, 7, 1), 0u);
}

TEST(TextConvert, RemovesSpaces) {
  char16_t text[] = u" a b  c ";
  RemoveSpaces(text);
  EXPECT_EQ(platform::Utf8(text), "abc");
}

TEST(FormatResourceString, TellsWhatWentWrong) {
  char16_t text[8] = u"before";
  EXPECT_EQ(FormatResourceString(text, sizeof text, nullptr, 3999), E_INVALIDARG);
  EXPECT_EQ(FormatResourceString(text, 3, nullptr, 3013, 1, u"a"), E_INVALIDARG);
  EXPECT_EQ(platform::Utf8(text), "before");
  EXPECT_EQ(FormatResourceString(text, sizeof text, nullptr, 3013, 1, u"a"), S_OK);
  EXPECT_EQ(platform::Utf8(text), "1 of a");
  // The size is in bytes: 16 bytes hold 8 characters, so the text is cut to seven and a
  // terminator. The cut text stays in the buffer although the call reports an error.
  EXPECT_EQ(FormatResourceString(text, sizeof text, nullptr, 3013, 1, u"long"),
            STRSAFE_E_INSUFFICIENT_BUFFER);
  EXPECT_EQ(platform::Utf8(text), "1 of lo");
}

}  // namespace
