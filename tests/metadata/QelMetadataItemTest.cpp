/*
 * Tests QelMetadataItem, which stores its values as texts and gives them back joined, as a number
 * or as a flag, depending on its id. Make builds an item from texts, and Text reads it back
 * through a buffer of limited length. The setters are tested for what they accept, what they
 * refuse and what they leave in the item.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/Containers.h"
#include "metadata/DngString.h"
#include "metadata/MetadataItems.h"

namespace {

QelMetadataItem Make(uint32_t id, std::vector<std::string_view> texts) {
  QelMetadataItem item(id);
  item.SetValues(texts);
  return item;
}

std::string Text(const QelMetadataItem& item, uint32_t length, int expected = 1) {
  // The mark shows whether GetText wrote anything, since it may return 1 and still leave the
  // buffer alone.
  char text[100] = "#";
  EXPECT_EQ(item.GetText(text, length), expected);
  return text;
}

TEST(QelMetadataItem, GivesItsText) {
  EXPECT_EQ(Text(Make(2, {}), 100, 0), "#");
  EXPECT_EQ(Text(Make(2, {"abc"}), 4), "abc");
  EXPECT_EQ(Text(Make(2, {"abc"}), 3), "#");
  EXPECT_EQ(Text(Make(8, {"cat", "dog"}), 100), "cat,dog");
  // The length includes the closing zero. \"cat,horse\" would need 10, so horse is skipped, but
  // dog still fits: \"cat,dog\" needs 8.
  EXPECT_EQ(Text(Make(8, {"cat", "horse", "dog"}), 9), "cat,dog");
  EXPECT_EQ(Make(2, {"abc"}).GetLength(), 3u);
  EXPECT_EQ(Make(8, {"abc", "d"}).GetLength(), 0u);
}

TEST(QelMetadataItem, HoldsFlagsAndARating) {
  const struct {
    uint32_t id;
    const char* text;
    int result;
    uint32_t number;
  } rows[] = {
      {5, "4", 1, 4},   {5, "6", 0, 0},      {5, "45", 0, 0}, {6, "true", 1, 1},
      {6, "yes", 0, 0}, {13, "False", 1, 0}, {2, "4", 0, 0},
  };
  for (auto& row : rows) {
    // Starting from 9 proves that a refused text sets the number to 0 rather than leaving it.
    uint32_t number = 9;
    EXPECT_EQ(Make(row.id, {row.text}).GetNumber(&number), row.result) << row.text;
    EXPECT_EQ(number, row.number) << row.text;
  }
  QelMetadataItem flag(10), caption(2);
  EXPECT_EQ(flag.SetBool(5), 1);
  EXPECT_EQ(Text(flag, 100), "True");
  EXPECT_EQ(caption.SetBool(1), 0);
}

TEST(QelMetadataItem, TakesTexts) {
  QelMetadataItem item(2), keywords(8);
  EXPECT_EQ(item.SetText(u"照片"), 1);
  EXPECT_EQ(Text(item, 100), "照片");
  EXPECT_EQ(item.SetNonEmptyText(nullptr), 0);
  // An empty text is accepted and clears the item, while a null pointer is refused.
  EXPECT_EQ(item.SetNonEmptyText(""), 1);
  EXPECT_EQ(item.count, 0);
  EXPECT_EQ(item.SetText(std::string(30'000'000, 'x').c_str()), 1);
  EXPECT_EQ(item.GetLength(), 20'480'000u);

  Table<char16_t> texts;
  char16_t cat[] = u"cat", dog[] = u"dog";
  texts.Add(cat);
  texts.Add(dog);
  EXPECT_EQ(item.SetTexts(texts), 0);
  EXPECT_EQ(keywords.SetTexts(texts), 1);
  EXPECT_EQ(Text(keywords, 100), "cat,dog");

  dng_string_list list;
  // A list of nothing but an empty string succeeds and leaves no values. Only an item that takes
  // several texts accepts a list.
  list.Append(dng_string());
  EXPECT_EQ(item.SetStrings(&list), 0);
  EXPECT_EQ(keywords.SetStrings(&list), 1);
  EXPECT_EQ(keywords.count, 0);
  dng_string abc;
  abc.Set("abc");
  list.Append(abc);
  EXPECT_EQ(keywords.SetStrings(&list), 1);
  EXPECT_EQ(keywords.count, 1);
  EXPECT_EQ(Text(keywords, 100), "abc");
}

}  // namespace
