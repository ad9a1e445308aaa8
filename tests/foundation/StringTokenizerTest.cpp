/*
 * Checks cutting text into tokens and trimming it in place.
 */
#include "foundation/text/StringTokenizer.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

using platform::Utf8;

TEST(StringTokenizer, CutsAtDelimiters) {
  CStringTokenizer text(u"a b;;rest c");
  EXPECT_EQ(Utf8(text.NextToken(' ')), "a");
  EXPECT_EQ(Utf8(text.NextToken(u" ;")), "b");
  // The two semicolons enclose an empty token, which isn't skipped.
  EXPECT_EQ(Utf8(text.NextToken(u" ;")), "");
  // No semicolon is left: the answer is null and the position stays, so Rest still returns the
  // remaining text.
  EXPECT_EQ(text.NextToken(';'), nullptr);
  EXPECT_EQ(Utf8(text.Rest()), "rest c");
  EXPECT_EQ(Utf8(text.Rest()), "");
}

TEST(StringTokenizer, TrimsBothEnds) {
  char16_t text[] = u" \r a b\n ", blanks[] = u"   ";
  TrimChars(text, u" \r\n");
  EXPECT_EQ(Utf8(text), "a b");
  TrimChar(blanks, ' ');
  EXPECT_EQ(Utf8(blanks), "");
}
