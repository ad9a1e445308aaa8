/*
 * Checks the entries that metadata is made of, and the sorted sets that own them. Sets are built
 * from linked chains or item by item, and are then read back as arrays, linked lists or chains
 * handed to the caller. The entries are tested for where they store a value, how they count text
 * and numbers, and how they treat sizes that can't be right. Copies are checked for depth: values
 * are duplicated, but the link to the next item is not.
 */
#include "metadata/MetadataItems.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "metadata/MetadataSets.h"
#include "platform/Setup.h"

namespace {

template <class Item>
std::vector<uint32_t> Keys(const MetadataSet<Item>& set) {
  std::vector<uint32_t> keys;
  for (int i = 0; i < set.m_nCount; ++i) keys.push_back(set.GetAt(i)->GetKey());
  return keys;
}

// The division drops an incomplete last element. The caller chooses T, so a rational can be looked
// at as pairs of uint32_t.
template <class T>
std::vector<T> Values(const ExifEntry& entry) {
  std::vector<T> values;
  for (size_t i = 0; i < entry.GetSize() / sizeof(T); ++i) values.push_back(entry.Get<T>(i));
  return values;
}

// The chain comes as 306, 271, 306 and must end up sorted. Looking up a key that occurs twice
// gives the first of them, at index 1.
TEST(MetadataSet, CopiesAChainInTheOrderOfItsKeys) {
  ExifMetadataItem a(306, 0), b(271, 0), c(306, 0);
  a.SetText(u"2024:01:02 03:04:05");
  b.SetText(u"cam");
  c.SetShort(7);
  a.next = &b;
  b.next = &c;
  ExifMetadata set(&a);
  EXPECT_EQ(Keys(set), (std::vector<uint32_t>{271, 306, 306}));
  EXPECT_EQ(set.FindItem(271)->GetAscii(), "cam");
  EXPECT_EQ(set.FindItem(306), set.GetAt(1));
  EXPECT_EQ(set.FindItem(272), nullptr);
}

// The set holds 3, 5, 7 when the second 5 arrives. It goes behind the first one, and the index
// returned is 2.
TEST(MetadataSet, AddsBehindThoseOfTheSameKey) {
  IptcMetadata set;
  for (uint32_t key : {5, 7, 3}) set.AddSorted(new IptcMetadataItem(key));
  auto* added = new IptcMetadataItem(5);
  EXPECT_EQ(set.AddSorted(added), 2);
  EXPECT_EQ(Keys(set), (std::vector<uint32_t>{3, 5, 5, 7}));
  EXPECT_EQ(set.GetAt(2), added);
}

TEST(MetadataSet, GivesItsItemsAsChains) {
  QelMetadata set;
  EXPECT_EQ(set.LinkItems(), nullptr);
  EXPECT_EQ(set.ToChain(), nullptr);
  for (uint32_t id : {1, 2, 3}) set.AddSorted(new QelMetadataItem(id));

  std::vector<uint32_t> ids;
  // LinkItems only sets the links in ascending order. The items still belong to the set, so
  // nothing is deleted in this loop.
  for (auto* item = set.LinkItems(); item; item = item->next) ids.push_back(item->id);
  EXPECT_EQ(ids, (std::vector<uint32_t>{1, 2, 3}));

  std::unique_ptr<QelMetadata> clone(set.Clone());
  EXPECT_EQ(Keys(*clone), ids);
  // The originals have just been linked, so this would fail if cloning copied the links as well.
  EXPECT_EQ(clone->GetAt(0)->next, nullptr);

  ids.clear();
  // ToChain gives the items away, in descending order, and whoever takes them must delete them.
  for (auto* item = set.ToChain(); item;) {
    ids.push_back(item->id);
    // exchange moves `item` on to its successor before the old one is deleted, so the link isn't
    // read from freed memory.
    delete std::exchange(item, item->next);
  }
  EXPECT_EQ(ids, (std::vector<uint32_t>{3, 2, 1}));
}

TEST(ExifMetadataItem, KeepsShortValuesInTheRecord) {
  ExifMetadataItem item(1, 0);
  item.SetText(u"a text of 20 letters");
  EXPECT_FALSE(item.IsInRecord());
  // The 20 letters and their zero lay outside the record. The short must replace them completely,
  // leaving count 1 and not 21.
  item.SetShort(7);
  EXPECT_EQ(item.count, 1u);
  EXPECT_EQ(item.value.bytes[0], 7);

  const uint16_t shorts[] = {1, 2, 3};
  // The record has room for 4 bytes: two shorts just fit, while three need 6 bytes and memory of
  // their own.
  item.SetValues(ExifType::Short, 2, shorts);
  EXPECT_TRUE(item.IsInRecord());
  item.SetValues(ExifType::Short, 3, shorts);
  EXPECT_FALSE(item.IsInRecord());
  EXPECT_EQ(Values<uint16_t>(item), (std::vector<uint16_t>{1, 2, 3}));

  // Neither 5 bytes nor a negative size is accepted, and the former three shorts stay untouched.
  item.SetBytes(shorts, 5);
  item.SetBytes(shorts, -1);
  EXPECT_EQ(Values<uint16_t>(item), (std::vector<uint16_t>{1, 2, 3}));
  item.SetBytes("\1\2\3\4", 4);
  EXPECT_EQ(Values<uint8_t>(item), (std::vector<uint8_t>{1, 2, 3, 4}));

  // The reference letter becomes a fourth rational with the denominator 0. Without a letter the
  // count is 3.
  item.SetRationalTriple(51, 1, 30, 1, 1234, 100, 'N');
  EXPECT_EQ(item.count, 4u);
  EXPECT_EQ(Values<uint32_t>(item), (std::vector<uint32_t>{51, 1, 30, 1, 1234, 100, 'N', 0}));
  item.SetRationalTriple(51, 1, 30, 1, 1234, 100, 0);
  EXPECT_EQ(item.count, 3u);
}

TEST(ExifMetadataItem, RefusesWhatNoEntryCanHold) {
  std::string debug;
  // The sink refers to the local `debug`, so it must be taken away again before this test ends.
  platform::SetDebugSink([&](const std::u16string& text) { debug.append(text.begin(), text.end()); });
  ExifMetadataItem invalid(7, 13), huge(8, ExifType::Double), fine(9, 0);
  invalid.count = 1;
  // 0x20000001 elements of 8 bytes make 0x100000008 bytes, of which 32 bits keep only the 8.
  huge.count = 0x20000001;  // 8 bytes when computed in 32 bits
  fine.SetLong(1);
  invalid.next = &huge;
  huge.next = &fine;
  ExifMetadata set(&invalid);
  platform::SetDebugSink(nullptr);
  // No value was ever stored for that count, so it is set back before `huge` is destroyed.
  huge.count = 0;
  // Refused entries become empty ones with key 0 and so sort to the front, and the valid entry
  // behind them in the chain is still copied.
  EXPECT_EQ(Keys(set), (std::vector<uint32_t>{0, 0, 9}));
  EXPECT_EQ(set.GetAt(0)->type, 0);
  EXPECT_EQ(debug, "Invalid meta data item typeID\nInvalid meta data item typeID\n");
}

TEST(ExifMetadataItem, ComesFromBytes) {
  const struct {
    const char* name;
    uint16_t type;
    std::string bytes;
    uint32_t size, count;
    std::string text;
  } rows[] = {
      {"empty text", ExifType::Ascii, "", 0, 1, ""},
      {"without a zero", ExifType::Ascii, "Nikon", 5, 6, "Nikon"},
      {"padded", ExifType::Ascii, std::string("D1\0\0\0\0", 6), 6, 3, "D1"},
      {"only padding", ExifType::Ascii, std::string(8, '\0'), 8, 0, ""},
      {"terminated", ExifType::Ascii, "D1X", 0xFFFFFFFF, 4, "D1X"},
      {"no numbers", ExifType::Short, "", 0, 0, ""},
      {"two numbers and a half", ExifType::Short, "abcde", 5, 2, ""},
      {"bytes", ExifType::Undefined, "abcde", 5, 5, ""},
  };
  for (auto& row : rows) {
    // The row with the size 0xFFFFFFFF is measured up to its zero, which c_str() provides. For
    // texts the count includes one final zero: "D1" with four zeros of padding counts 3.
    ExifMetadataItem item(1, row.type, row.bytes.c_str(), row.size);
    EXPECT_EQ(item.count, row.count) << row.name;
    EXPECT_EQ(item.GetAscii(), row.text) << row.name;
  }
}

TEST(MediaMetadataItem, HoldsTextsOfAnyLength) {
  MediaMetadataItem ab(1, "ab"), part(1, "abcdefgh", 6);
  EXPECT_EQ(ab.count, 3u);
  EXPECT_STREQ(reinterpret_cast<const char*>(ab.value.bytes), "ab");
  // With an explicit length the count is just that length, yet a zero must still follow in memory
  // for the text to end after "abcdef".
  EXPECT_EQ(part.count, 6u);
  EXPECT_STREQ(reinterpret_cast<const char*>(part.GetValuePointer()), "abcdef");
}

TEST(TextItems, CopyTextsThatAreMissing) {
  QelMetadataItem two(8), one(1);
  const std::string_view texts[] = {"a", "b"};
  two.SetValues(texts);
  // Makes a gap by hand: the second text is null while the count still says 2. The copy has to
  // give an empty text there.
  delete[] std::exchange(two.value.texts[1], nullptr);
  // This item claims one text without having any array of texts, and its copy must return null
  // instead of following a missing pointer.
  one.count = 1;

  QelMetadataItem copy(two);
  EXPECT_EQ(copy.count, 2);
  EXPECT_STREQ(copy.GetAt(0), "a");
  EXPECT_STREQ(copy.GetAt(1), "");
  copy.next = &one;
  copy = one;
  EXPECT_EQ(copy.id, 1u);
  EXPECT_EQ(copy.count, 1);
  EXPECT_EQ(copy.GetAt(0), nullptr);
  // Assignment takes over the key and the texts but keeps the target's own place in its chain. The
  // `next` of `one` is null and must not arrive here.
  EXPECT_EQ(copy.next, &one);
}

}  // namespace
