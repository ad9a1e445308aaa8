/*
 * Exercises the list that carries metadata items of different types, and the lookup functions that
 * find a value in it by type. Items and lists count their references, so the tests release their
 * own and check that the remaining holders still work. A type occurs at most once in a list:
 * adding it again replaces the older item, while merging leaves it alone.
 */
#include "metadata/MetadataList.h"

#include <gtest/gtest.h>

#include "metadata/MetadataListItems.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "tests/TempFolder.h"

namespace {

// The destructor releases `list`, so a test that releases it early must put a new one in its
// place.
struct MetadataList : testing::Test {
  ~MetadataList() override { list->Release(); }

  // The list holds the only reference then.
  int Add(MD_MetadataItem* item, MD_MetadataList* to = nullptr) {
    int index = (to ? to : list)->Add(item);
    item->Release();
    return index;
  }

  MD_MetadataList* list = new CMetadataList;
};

auto* NewExif(uint16_t tag) {
  ExifMetadata set;
  set.AddSorted(new ExifMetadataItem(tag, ExifType::Short));
  // `set` is destroyed on return, so the item must not depend on it afterwards.
  return new CExifMetadataItem(set);
}

TEST_F(MetadataList, HoldsOneItemOfEachType) {
  EXPECT_EQ(list->GetItem(0), nullptr);
  EXPECT_EQ(Add(NewExif(1)), 0);
  // The key holds the dataset in its upper 16 bits and the record in its lower ones: 0x78 is 120,
  // so this is 2:120.
  EXPECT_EQ(Add(new CIptcMetadataItem(new IptcMetadataItem(0x780002))), 1);
  // The old Exif item at index 0 leaves, IPTC moves down to 0, and the new item is appended at 1.
  EXPECT_EQ(Add(NewExif(2)), 1);
  EXPECT_EQ(list->GetCount(), 2);
  EXPECT_EQ(GetExifFromMetadataList(list)->tag, 2);
  EXPECT_EQ(GetIptcFromMetadataList(list)->key, 0x780002u);
  EXPECT_EQ(GetQelFromMetadataList(list), nullptr);

  list->RemoveType(MetadataType::Iptc);
  EXPECT_EQ(list->GetCount(), 1);
  EXPECT_EQ(GetExifFromMetadataList(list)->tag, 2);
  // Only index 0 is left, so this is out of range and must change nothing.
  list->RemoveAt(1);
  EXPECT_EQ(list->GetCount(), 1);
}

TEST_F(MetadataList, LeavesItemsToWhoeverHoldsThem) {
  Add(new CDWORDMetadataItem(MetadataType::IptcPrecedence, 5));
  // The lookup adds a reference for the caller, which is why the item outlives the list.
  MD_MetadataItem* item = FindMetadataItem(list, MetadataType::IptcPrecedence);
  list->Release();
  EXPECT_EQ(static_cast<CDWORDMetadataItem*>(item)->GetValue(), 5u);
  // One reference from the lookup and this one make 2, which shows that the list gave up its own.
  // Both are released below.
  EXPECT_EQ(item->AddRef(), 2u);
  item->Release();
  item->Release();
  list = new CMetadataList;
}

TEST_F(MetadataList, FindsBlobs) {
  // No list at all gives 0, but a list without the item gives -1.
  EXPECT_EQ(GetDwordFromMetadataList(nullptr), 0);
  EXPECT_EQ(GetDwordFromMetadataList(list), -1);
  Add(new CDWORDMetadataItem(MetadataType::IptcPrecedence, 1));
  EXPECT_EQ(GetDwordFromMetadataList(list), 1);

  uint32_t size = 99;
  Add(new CBlobMetadataItem(MetadataType::Record, "12345678", 8));
  // A record of 8 bytes isn't accepted where 12 are expected, and `size` keeps its old value on
  // failure.
  EXPECT_EQ(GetRecordBlobFromMetadataList(list, &size), nullptr);
  EXPECT_EQ(size, 99u);
  uint32_t record[3];
  InitImageResolutionRecord(record);
  Add(new CImageResolutionMetadata(MetadataType::Record, record));
  ASSERT_NE(GetRecordBlobFromMetadataList(list, &size), nullptr);
  EXPECT_EQ(size, 12u);

  Add(new CStringMetadataItem(MetadataType::XmpPacket, "abc"));
  EXPECT_STREQ(GetXmpPacketFromMetadataList(list, &size), "abc");
  // The size of a text includes its final zero.
  EXPECT_EQ(size, 4u);
}

TEST_F(MetadataList, CarriesWholeFiles) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/a.txt", "content");
  uint32_t size = 0;
  Add(new CFileMetadataItem(MetadataType::EmbeddedFile, (folder.Drive() + u"\\a.txt").c_str()));
  auto* bytes = GetEmbeddedFileFromMetadataList(list, &size);
  ASSERT_NE(bytes, nullptr);
  EXPECT_EQ(std::string(bytes, bytes + size), "content");

  // A file that can't be found still makes an item, so the presence of the type doesn't promise
  // any content.
  Add(new CFileMetadataItem(MetadataType::EmbeddedFile, (folder.Drive() + u"\\none").c_str()));
  EXPECT_TRUE(ListHasType(list, MetadataType::EmbeddedFile));
  EXPECT_EQ(GetEmbeddedFileFromMetadataList(list, &size), nullptr);
}

TEST_F(MetadataList, MergesOnlyWhatIsMissing) {
  MD_MetadataList* source = new CMetadataList;
  Add(NewExif(1));
  Add(NewExif(2), source);
  Add(new CStringMetadataItem(MetadataType::XmpPacket, "x"), source);
  MergeMissingItems(list, source);
  MergeMissingItems(list, nullptr);
  // The packet is read after its source is gone, so the merged list must hold a reference of its
  // own.
  source->Release();
  EXPECT_EQ(list->GetCount(), 2);
  EXPECT_EQ(GetExifFromMetadataList(list)->tag, 1);
  EXPECT_STREQ(GetXmpPacketFromMetadataList(list, nullptr), "x");
}

}  // namespace
