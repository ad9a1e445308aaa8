#include "plugins/InfoCache.h"

#include <gtest/gtest.h>

namespace {

PlugInDescription MakeDecoder() {
  PlugInDescription description{.first = 1, .second = 2, .name = "Decoder", .icon = 5};
  IDP_FormatInfoS format;
  format.id = FormatId("TIFF");
  format.description = "A picture";
  format.shortName = "Tiff";
  format.extensions = {"tif", "tiff"};
  format.flags = 9;
  format.metadataKinds = {{1, 2, 3, {4}}, {5, 6, 7, {8}}, {9, 9, 9, {9}}};
  description.formats = {format, {}};
  return description;
}

TEST(InfoCache, DecodersComeBackWhole) {
  PlugInDescription description = MakeDecoder();
  CByteBuffer written(0);
  InfoCacheHeader header{
      .orderKey = 3, .flags = 7, .fileSize = 11, .fileTime = uint64_t{1} << 40, .version = 200};
  ASSERT_TRUE(WriteInfoCache(written, kDecoderKind, header, &description));
  CByteBuffer buffer(written.Written());
  InfoCacheHeader read;
  ASSERT_TRUE(ReadInfoCacheHeader(buffer, read));
  EXPECT_EQ(read.fileTime, header.fileTime);
  EXPECT_EQ(read.version, 200);
  auto back = ReadInfoCacheDescription(buffer, kDecoderKind);
  ASSERT_TRUE(back);
  EXPECT_EQ(back->name, "Decoder");
  ASSERT_EQ(back->formats.size(), 2u);
  EXPECT_EQ(back->formats[0].extensions, description.formats[0].extensions);
  EXPECT_EQ(back->formats[0].metadataKinds, description.formats[0].metadataKinds);
  EXPECT_EQ(back->formats[0].flags, 9u);
  EXPECT_TRUE(buffer.Rest().empty());
}

// Stored by earlier versions, so its places are fixed.
TEST(InfoCache, HasItsFieldsInTheirPlaces) {
  PlugInDescription description = MakeDecoder();
  CByteBuffer written(0);
  ASSERT_TRUE(WriteInfoCache(written, kDecoderKind, {.orderKey = 3, .version = 200}, &description));
  auto bytes = written.Written();
  EXPECT_EQ(bytes[0], 18);
  EXPECT_EQ(bytes[2], 3);
  EXPECT_EQ(bytes[18], 200);
  EXPECT_EQ(bytes[20], 56);
  EXPECT_EQ(bytes[20 + 10], 'D');
  EXPECT_EQ(bytes[20 + 50], 5);
  EXPECT_EQ(bytes[20 + 54], 2) << "two records";
  size_t record = 20 + 58;
  EXPECT_EQ(bytes[record] + 256 * bytes[record + 1], 72 + 10 + 1 + 4 + 3 * 16);
  EXPECT_EQ(bytes[record + 2 + 56], 't');
}

TEST(InfoCache, WithoutADescriptionIsTheHeaderAlone) {
  CByteBuffer written(0);
  ASSERT_TRUE(WriteInfoCache(written, kPaneKind, {}, nullptr));
  EXPECT_EQ(written.Written().size(), 20u);
}

TEST(InfoCache, RefusesWhatDoesNotHoldItsPromises) {
  PlugInDescription description = MakeDecoder();
  CByteBuffer written(0);
  WriteInfoCache(written, kDecoderKind, {}, &description);
  auto whole = written.Written();
  for (size_t size = 20; size < whole.size(); ++size) {
    CByteBuffer buffer(whole.first(size));
    InfoCacheHeader header;
    ASSERT_TRUE(ReadInfoCacheHeader(buffer, header));
    EXPECT_FALSE(ReadInfoCacheDescription(buffer, kDecoderKind)) << size;
  }
  std::vector<uint8_t> bytes(whole.begin(), whole.end());
  bytes[20 + 57] = 0x7F;  // two thousand million records
  CByteBuffer buffer(std::span<const uint8_t>(bytes).subspan(20));
  EXPECT_FALSE(ReadInfoCacheDescription(buffer, kDecoderKind));
}

TEST(InfoCache, TooLongARecordIsNotWritten) {
  PlugInDescription description;
  description.records = {std::vector<BYTE>(70000)};
  CByteBuffer written(0);
  EXPECT_FALSE(WriteInfoCache(written, kPaneKind, {}, &description));
}

TEST(InfoCache, PanesAndTextsEndWhereTheirBytesDo) {
  PlugInDescription description{.name = std::string(60, 'n')};
  description.records = {{12, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8}};
  for (uint8_t claimed : {12, 13, 3}) {
    description.records[0][0] = claimed;  // a pane begins with its own size
    CByteBuffer written(0);
    ASSERT_TRUE(WriteInfoCache(written, kPaneKind, {}, &description));
    CByteBuffer buffer(written.Written().subspan(20));
    auto back = ReadInfoCacheDescription(buffer, kPaneKind);
    ASSERT_EQ(back != nullptr, claimed == 12) << int{claimed};
    EXPECT_TRUE(!back || back->name == std::string(39, 'n'));
  }
}

}  // namespace
