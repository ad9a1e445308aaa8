/*
 * Checks how an IPTC item stores its texts and gives them back, both raw and in the form for
 * display. Make and the two text helpers wrap the conversions, and the buffers start as "#" to
 * show whether a call wrote at all. The tests then cover the fixed forms of dates and times, the
 * length limits of datasets, and which items may hold several texts.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/Containers.h"
#include "metadata/MetadataItems.h"
#include "platform/text/Unicode.h"

using platform::Utf8;

namespace {

// The dataset stands in the upper 16 bits: Key(2, 120) is 0x780002.
constexpr uint32_t Key(uint32_t record, uint32_t dataset) { return dataset << 16 | record; }

IptcMetadataItem Make(uint32_t key, std::vector<std::string_view> texts) {
  IptcMetadataItem item(key);
  item.SetValues(texts);
  return item;
}

std::string Display(const IptcMetadataItem& item, uint32_t length, int expected = 1) {
  char16_t text[100] = u"#";
  EXPECT_EQ(item.GetDisplayText(text, length), expected);
  return Utf8(text);
}

std::string Text(const IptcMetadataItem& item, uint32_t length = 100) {
  char16_t text[100] = u"#";
  EXPECT_EQ(item.GetText(text, length), 1);
  return Utf8(text);
}

TEST(IptcMetadataItem, ShowsItsTexts) {
  EXPECT_EQ(Display(Make(Key(2, 10), {"5"}), 100), "Normal");
  EXPECT_EQ(Display(Make(Key(2, 10), {"3"}), 100), "3");
  EXPECT_EQ(Display(Make(Key(2, 75), {"p"}), 100), "evening");
  EXPECT_EQ(Text(Make(Key(2, 75), {"p"})), "p");
  EXPECT_EQ(Display(Make(Key(2, 120), {}), 100, 0), "#");
  EXPECT_EQ(Text(Make(Key(2, 120), {})), "");

  // A text that doesn't fit leaves the buffer alone.
  EXPECT_EQ(Display(Make(Key(2, 120), {"上传"}), 7), "上传");
  // Display text is measured in UTF-8: two characters of 3 bytes and a terminator need 7. At 6 the
  // call still returns 1 although nothing was written.
  EXPECT_EQ(Display(Make(Key(2, 120), {"上传"}), 6), "#");

  auto keywords = Make(Key(2, 25), {"cat", "dog"});
  EXPECT_EQ(Text(keywords), "cat,dog");
  // Only whole keywords are kept: "cat,dog" needs 8 units with its terminator, so 6 leave "cat".
  EXPECT_EQ(Text(keywords, 6), "cat");
  EXPECT_EQ(Display(keywords, 10), "cat,dog");
  EXPECT_EQ(Display(keywords, 5), "");
  // Room is counted in characters here and in bytes there.
  EXPECT_EQ(Text(Make(Key(2, 25), {"上传", "照片"}), 12), "上传,照片");
  // In bytes both words need 6 + 1 + 6 + 1 = 14, more than the 12 given; as UTF-16 they take only
  // 6 units.
  EXPECT_EQ(Display(Make(Key(2, 25), {"上传", "照片"}), 12), "上传");
}

TEST(IptcMetadataItem, HoldsDatesAndTimes) {
  const SYSTEMTIME time = {.wYear = 2011, .wMonth = 7, .wDay = 4, .wHour = 9, .wMinute = 5, .wSecond = 3};
  const struct {
    uint32_t key;
    int offset;
    const char* text;
  } rows[] = {
      {Key(2, 55), 0, "20110704"}, {Key(2, 60), -330, "090503-0530"}, {Key(2, 35), 60, "090503+0100"}};
  // The offset is in minutes and the sign covers hours and minutes together: -330 becomes -0530.
  // Asking an item for the wrong kind fails and clears the SYSTEMTIME, which is why the year goes
  // from 1 to 0.
  for (auto& row : rows) {
    IptcMetadataItem item(row.key);
    EXPECT_EQ(item.SetDateTime(&time, row.offset), 1);
    EXPECT_EQ(Text(item), row.text);
    SYSTEMTIME read = {.wYear = 1};
    int offset = 0;
    bool date = row.key == Key(2, 55);
    EXPECT_EQ(item.GetDate(&read), date);
    EXPECT_EQ(read.wYear, date ? 2011 : 0);
    EXPECT_EQ(item.GetTime(&read, &offset), !date);
    EXPECT_EQ(offset, row.offset);
    EXPECT_EQ(read.wHour * 10000 + read.wMinute * 100 + read.wSecond, date ? 0 : 90503);
  }

  // What the fixed form can't hold empties the item.
  SYSTEMTIME late = time;
  late.wYear = 10000;
  auto date = Make(Key(2, 55), {"x"}), clock = Make(Key(2, 60), {"x"}), caption = Make(Key(2, 120), {"x"});
  EXPECT_EQ(date.SetDateTime(&late, 0), 0);
  // 100 hours need three digits where the form has two, as the year 10000 needs five instead of
  // four.
  EXPECT_EQ(clock.SetDateTime(&time, 100 * 60), 0);
  EXPECT_EQ(caption.SetDateTime(&time, 0), 0);
  EXPECT_EQ(date.count + clock.count + caption.count, 0);

  SYSTEMTIME read;
  int offset;
  // A time without its zone is refused.
  EXPECT_EQ(Make(Key(2, 60), {"005154"}).GetTime(&read, &offset), 0);
}

TEST(IptcMetadataItem, CutsTextsToTheirLimits) {
  IptcMetadataItem country(Key(2, 100)), unknown(Key(3, 1)), caption(Key(2, 120));
  EXPECT_EQ(country.SetText(u"China"), 1);
  EXPECT_EQ(Text(country), "Chi");
  EXPECT_EQ(unknown.SetText(u"China"), 1);
  // A dataset without a known limit still gets one text, but an empty one.
  EXPECT_EQ(unknown.count, 1);
  EXPECT_EQ(Text(unknown), "");
  // Never within a character.
  caption.SetText((u"x" + std::u16string(2000, u'照')).c_str());
  // The x and 1023 characters take 3070 bytes; one more would end at 3073.
  EXPECT_EQ(std::string(caption.GetAt(0)).size(), 1 + 1023u * 3);
  EXPECT_EQ(caption.GetMaxLength(0), 2000u);
}

TEST(IptcMetadataItem, HoldsSeveralTextsWhereAllowed) {
  IptcMetadataItem keywords(Key(2, 25)), caption(Key(2, 120));
  caption.SetText(u"old");
  Table<char16_t> texts, read;
  char16_t cat[] = u"猫", dog[] = u"狗";
  EXPECT_EQ(keywords.SetTexts(texts), 1);
  // An empty table leaves one empty text, not an item without any.
  EXPECT_EQ(keywords.count, 1);
  texts.Add(cat);
  texts.Add(dog);
  EXPECT_EQ(keywords.SetTexts(texts), 1);
  // A refused call must keep what the caption held before.
  EXPECT_EQ(caption.SetTexts(texts), 0);
  EXPECT_EQ(Text(caption), "old");
  EXPECT_EQ(keywords.GetTexts(read), 1);
  ASSERT_EQ(read.m_nCount, 2);
  EXPECT_EQ(Utf8(read.GetAt(1)), "狗");
}

}  // namespace
