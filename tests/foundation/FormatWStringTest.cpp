/*
 * Formats into a string that grows with the text, up to a limit of 43008 characters, behind which
 * the rest is cut off without an error.
 */
#include "foundation/text/FormatWString.h"

#include <gtest/gtest.h>

TEST(FormatWString, TakesTextsOfAnyLengthUpToItsLimit) {
  // The lengths lie on both sides of 2048 and of the limit.
  for (size_t length : {1, 2048, 2049, 43007, 43008, 43009, 50000}) {
    const std::u16string whole(length, 'a');
    std::u16string text = u"before";
    FormatWString(text, u"%s", whole.c_str());
    EXPECT_TRUE(text == whole.substr(0, 43008)) << length << " became " << text.size();
  }
  std::u16string text;
  FormatWString(text, u"%d of %s", 3, u"five");
  EXPECT_TRUE(text == u"3 of five");
  FormatWString(text, u"%s", u"");
  // An empty result leaves the target as it was.
  EXPECT_TRUE(text == u"3 of five");
}
