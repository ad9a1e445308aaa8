/*
 * Folds texts given in UTF-8 by way of UTF-16 and compares them with literals. One character stays
 * one: ẞ becomes ß and not ss, and U+10400 is folded as a whole pair.
 */
#include "platform/text/CaseFold.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

namespace {

TEST(CaseFold, FoldsOneCharacterForOne) {
  struct {
    const char *text, *folded;
  } rows[] = {{"Az09[`{", "az09[`{"}, {"ÀÉÖ×ÞŸ", "àéö×þÿ"},
              {"ĀāĹĺŽž", "āāĺĺžž"},   {"ΣΣς", "σσσ"},
              {"ЖЁ", "жё"},           {"İı", "İı"},
              {"ẞß", "ßß"},           {"K", "k"},
              {"上传", "上传"},       {"\U00010400", "\U00010428"}};
  for (auto& row : rows)
    EXPECT_EQ(platform::Utf8(platform::FoldCase(platform::Utf16(row.text))), row.folded) << row.text;
}

}  // namespace
