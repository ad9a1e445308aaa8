/*
 * Checks loading a string by its number and through a pointer that holds either text or a number.
 */
#include "foundation/text/ResourceStrings.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

using platform::Utf8;

TEST(ResourceStrings, MissingBlockKeepsTheTextMissingEntryEmptiesIt) {
  std::u16string text = u"before";
  EXPECT_EQ(LoadResourceString(text, 5014, nullptr), 0);
  EXPECT_EQ(Utf8(text), "before");
  EXPECT_EQ(LoadResourceString(text, 8102, nullptr), 1);
  EXPECT_EQ(Utf8(text), "曲线");
  // 8102 and 8103 share the block of sixteen from 8096 to 8111, so here only the entry is missing.
  EXPECT_EQ(LoadResourceString(text, 8103, nullptr), 0);
  EXPECT_EQ(Utf8(text), "");
}

TEST(ResourceStrings, TextOrNumber) {
  EXPECT_EQ(Utf8(WStringFromTextOrId(nullptr)), "");
  EXPECT_EQ(Utf8(WStringFromTextOrId(u"Levels")), "Levels");
  EXPECT_EQ(Utf8(WStringFromTextOrId(MAKEINTRESOURCEW(8102))), "曲线");
}
