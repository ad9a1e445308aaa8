/*
 * Converts between UTF-16 and code pages and checks lengths, errors and replacement characters.
 * The ANSI and OEM pages are settings shared by the whole process: a test picks them first and
 * then converts, and the fixture puts UTF-8 back.
 */
#include "platform/text/CodePages.h"

#include <gtest/gtest.h>

#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace {

struct CodePages : testing::Test {
  ~CodePages() override { platform::SetCodePages(CP_UTF8, CP_UTF8); }
};

TEST_F(CodePages, CountTheTerminatorAndReportSmallBuffers) {
  char narrow[8];
  // With -1 the terminator counts: 2 bytes for é, 3 for 上 and 1 for the zero make 6. With a length
  // of 2 it is left out, which makes 5.
  EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, u"é上", -1, nullptr, 0, nullptr, nullptr), 6);
  EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, u"é上", 2, narrow, 5, nullptr, nullptr), 5);
  SetLastError(0);
  EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, u"é上", -1, narrow, 5, nullptr, nullptr), 0);
  EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);

  char16_t wide[3];
  EXPECT_EQ(MultiByteToWideChar(CP_UTF8, 0, "é上", -1, wide, 3), 3);
  EXPECT_EQ(platform::Utf8(wide), "é上");
  EXPECT_EQ(MultiByteToWideChar(CP_UTF8, 0, "é上", -1, wide, 2), 0);
  EXPECT_EQ(MultiByteToWideChar(12345, 0, "a", -1, wide, 3), 0);
  EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
}

TEST_F(CodePages, ReplaceWhatHasNoCounterpart) {
  platform::SetCodePages(936, 437);
  EXPECT_EQ(platform::ToCodePage(CP_ACP, u"a上😀b"), "a\xC9\xCF?b");
  // The literal is split because b is a hexadecimal digit and would join \xFF. The final 0x81
  // begins a pair that has no second byte.
  EXPECT_EQ(platform::Utf8(platform::FromCodePage(CP_THREAD_ACP,
                                                  "a\xC9\xCF\xFF"
                                                  "b\x81")),
            "a上\uFFFDb\uFFFD");
  EXPECT_EQ(platform::ToCodePage(CP_OEMCP, u"é上"), "\x82?");

  // Neither TRUE nor FALSE, so the check shows that the call wrote to it.
  BOOL substituted = 7;
  char narrow[4];
  WideCharToMultiByte(CP_ACP, 0, u"上", -1, narrow, 4, nullptr, &substituted);
  EXPECT_FALSE(substituted);
  WideCharToMultiByte(CP_OEMCP, 0, u"上", -1, narrow, 4, "_", &substituted);
  EXPECT_TRUE(substituted);
  EXPECT_STREQ(narrow, "_");
}

TEST_F(CodePages, OemTextComesBack) {
  platform::SetCodePages(CP_UTF8, 437);
  char oem[16], text[16];
  CharToOemA("Café", oem);
  EXPECT_STREQ(oem, "Caf\x82");
  OemToCharA(oem, text);
  EXPECT_STREQ(text, "Café");
}

TEST_F(CodePages, ABackslashCanBeATrailByte) {
  EXPECT_FALSE(IsDBCSLeadByte(0xC5));
  platform::SetCodePages(936, 936);
  EXPECT_TRUE(IsDBCSLeadByte(0xC5));
  // A backslash may be the second byte of a pair but never begins one, so a search for it must
  // skip whole characters.
  EXPECT_FALSE(IsDBCSLeadByte('\\'));
}

}  // namespace
