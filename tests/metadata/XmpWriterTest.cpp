/*
 * Writes changed Exif items, IPTC datasets and host fields to XMP and compares what can then be
 * read by property path. Most tests fill a Sets with changes, let a List holding zero or more
 * packets write them, and ask the resulting List for properties. An expected "none" means that the
 * property is gone, which differs from one that is there but empty. The fixture must be alive
 * throughout, as it starts the toolkit that packets and properties need.
 */
#include "metadata/xmp/XmpWriter.h"

#include "metadata/xmp/XmpMapping.h"
#include "tests/metadata/ExchangeLists.h"

namespace {

using XmpWriter = XmpTest;

// Packs the numbers as the item's raw bytes, taking the low bytes of each, so it counts on a
// little-endian machine. Negative numbers wrap: -1 becomes 4294967295, which an SRational reads as
// -1 again and a Rational doesn't.
template <class... Numbers>
ExifMetadataItem Item(uint16_t tag, uint16_t type, Numbers... numbers) {
  const uint32_t values[] = {static_cast<uint32_t>(numbers)...};
  std::string bytes;
  const bool isQuotient = type == ExifType::Rational || type == ExifType::SRational;
  // A quotient is two numbers of 4 bytes, so 1 and 250 make 8 bytes but one value. That is why the
  // count below is halved for these types.
  const size_t size = isQuotient ? 4 : GetExifElementSize(type);
  for (uint32_t value : values) bytes.append(reinterpret_cast<const char*>(&value), size);
  ExifMetadataItem item(tag, type);
  item.SetValues(type, static_cast<uint32_t>(sizeof...(numbers) / (isQuotient ? 2 : 1)), bytes.data());
  return item;
}

// Each item is written over a packet in which the same property says "old". So a row tells three
// outcomes apart: a new text, "none" where the property was removed, and "old" where the writer
// left it alone, as for the latitude with 51/0 minutes.
TEST_F(XmpWriter, GivesEveryEntryItsForm) {
  using namespace ExifType;
  using enum XmpForm;
  // An item without values removes the property, as does an exposure time of the wrong type. A
  // distance with denominator 0 is still written as it stands, while a version with one byte
  // instead of four changes nothing.
  const struct {
    ExifMetadataItem item;
    XmpProperty property;
    XmpForm form;
    const char* text;
  } rows[] = {
      {Item(274, Short, 6), "tiff:Orientation", Text, "6"},
      {Item(33434, Rational, 1, 250), "exif:ExposureTime", Text, "1/250"},
      {Item(33434, Rational), "exif:ExposureTime", Text, "none"},
      {Item(33434, Undefined, 1), "exif:ExposureTime", Text, "none"},  // not what it should be
      {Item(37380, SRational, -1, 3), "exif:ExposureBiasValue", Text, "-1/3"},
      {Item(34855, Short, 100, 200), "exif:ISOSpeedRatings", Array, "100|200"},
      {Item(37121, Undefined, 1, 2, 3, 0), "exif:ComponentsConfiguration", Array, "1|2|3|0"},
      {Item(37382, Rational, -1, 1), "exif:SubjectDistance", Text, "4294967295/0"},
      {Item(36864, Undefined, '0', '2', '2', '1'), "exif:ExifVersion", Text, "0221"},
      {Item(45056, Byte, 2, 2, 0, 0), "exif:GPSVersionID", Text, "2.2.0.0"},
      {Item(45056, Byte, 2), "exif:GPSVersionID", Text, "old"},
      {Item(45083, Undefined, 'G', 'P', 'S', 0, 0, 0, 0, 0), "exif:GPSProcessingMethod", Text, "old"},
      {Item(45083, Undefined), "exif:GPSProcessingMethod", Text, "none"},
      {Item(45058, Rational, 48, 1, 51, 0, 30, 1), "exif:GPSLatitude", Text, "old"},
      {ExifMetadataItem(315, Ascii, "Ann; Bob", 9), "dc:creator", Array, "Ann; Bob"},
      {ExifMetadataItem(45066, Ascii, "3", 2), "exif:GPSMeasureMode", Text, "3"},
  };
  for (auto& row : rows) {
    Sets change;
    change.Add(row.item);
    dng_xmp_sdk old;
    dng_string text;
    text.Set("old");
    // The old value is plain text even where the row expects an array, so the writer also has to
    // replace one form by another.
    old.SetString(row.property, text);
    EXPECT_EQ(List().AddPacket(old.Serialize()).Write({}, change).GetProperty(row.property, row.form),
              row.text)
        << row.item.tag;
  }
}

// The comment is 1 + 5000 * 2 = 10001 bytes long in UTF-8. The single x in front gives every é an
// even position to begin at, counted from one, so a cut after 4096 bytes would split one.
TEST_F(XmpWriter, CutsCommentsAtTheEndOfACharacter) {
  std::u16string comment = u"x";
  comment.append(5000, u'\u00e9');
  // The length 8 takes in the literal's closing zero, which the 8-byte character code in front of
  // an Exif user comment needs.
  std::string bytes("UNICODE", 8);
  bytes.append(reinterpret_cast<const char*>(comment.data()), comment.size() * 2);
  Sets change;
  change.Add(ExifMetadataItem(37510, ExifType::Undefined, bytes.data(), static_cast<uint32_t>(bytes.size())));
  const std::string text = List().Write({}, change).GetProperty("exif:UserComment", XmpForm::LangAlt);
  // 4095 is 1 + 2047 * 2: the x and 2047 whole characters.
  EXPECT_EQ(text.size(), 4095u);
  // Half a character would show up as a replacement character if something on the way had mended
  // the text.
  EXPECT_EQ(text.find("\uFFFD"), text.npos);
}

// Exif packs the flash into bits: 0 is fired, 1 and 2 the return, 3 and 4 the mode, 5 the function
// and 6 the red eyes. 0x0F is 0001111 in binary, hence fired, return 3, mode 1 and nothing more;
// 0x58 is 1011000, hence mode 3 and red eyes.
TEST_F(XmpWriter, WritesTheFlashAsStructure) {
  const struct {
    int flash;
    const char* fields;  // fired, return, mode, function, red eyes
  } rows[] = {
      {0x0F, "True 3 1 False False "}, {0x58, "False 0 3 False True "}, {0x20, "False 0 0 True False "}};
  for (auto& row : rows) {
    Sets change;
    change.Add(Item(37385, ExifType::Short, row.flash));
    // The packet holds the flash as a plain value, which must make way for the structure.
    const List written = List().AddPacket(Packet("<exif:Flash>1</exif:Flash>")).Write({}, change);
    std::string fields;
    for (const char* path : {"exif:Flash/exif:Fired", "exif:Flash/exif:Return", "exif:Flash/exif:Mode",
                             "exif:Flash/exif:Function", "exif:Flash/exif:RedEyeMode"})
      fields += written.GetProperty({NS_EXIF, path}) + " ";
    EXPECT_EQ(fields, row.fields) << row.flash;
    // The way back puts the fields together to the same number, so 0x0F is read as 15.
    EXPECT_EQ(Read(written, 0)["Exif 37385"], "3: " + std::to_string(row.flash));
  }
}

// Date and time are separate datasets in IPTC but one property in XMP. The expected texts treat
// the zone +0000 as none given: it neither counts as a change nor replaces a zone that XMP has,
// and it isn't written where XMP has none.
TEST_F(XmpWriter, WritesDatasets) {
  const List source =
      List().AddPacket(Packet("<photoshop:DateCreated>2011-07-04T09:05:03.25+02:00</photoshop:DateCreated>"
                              "<exif:DateTimeOriginal>other</exif:DateTimeOriginal>"
                              "<fennow:ReleaseTime>090503-0530</fennow:ReleaseTime>"));
  // With the date and time that XMP has, only another zone is a change: the fraction .25 stays and
  // +02:00 becomes -05:30. Another day drops the fraction but keeps +02:00. An empty date removes
  // both the created and the original date.
  const struct {
    void (*change)(Sets&);
    XmpProperty property;
    const char* text;
  } rows[] = {
      // What XMP says already stays, fraction and all.
      {[](Sets& to) { to.AddIptc(55, "20110704").AddIptc(60, "090503+0000"); }, "exif:DateTimeOriginal",
       "other"},
      {[](Sets& to) { to.AddIptc(55, "20110704").AddIptc(60, "090503-0530"); }, "exif:DateTimeOriginal",
       "2011-07-04T09:05:03.25-05:30"},
      {[](Sets& to) { to.AddIptc(55, "20110705").AddIptc(60, "090503+0000"); }, "photoshop:DateCreated",
       "2011-07-05T09:05:03+02:00"},
      {[](Sets& to) { to.AddIptc(55, ""); }, "photoshop:DateCreated", "none"},
      {[](Sets& to) { to.AddIptc(55, ""); }, "exif:DateTimeOriginal", "none"},
      {[](Sets& to) { to.AddIptc(62, "20110704").AddIptc(63, "090503+0000"); }, "exif:DateTimeDigitized",
       "2011-07-04T09:05:03"},
      {[](Sets& to) { to.AddIptc(35, "101010+0000"); }, "fennow:ReleaseTime", "101010-0530"},
      {[](Sets& to) { to.AddIptc(90, "Bonn"); }, "photoshop:City", "Bonn"},
      {[](Sets& to) { to.AddIptc(85, ""); }, "photoshop:AuthorsPosition", "none"},
  };
  for (auto& row : rows) {
    Sets changes;
    row.change(changes);
    // Several rows ask for the same property, so a failure names the row by its index.
    EXPECT_EQ(source.Write({}, changes).GetProperty(row.property), row.text) << "row " << &row - rows;
  }
}

TEST_F(XmpWriter, WritesTheHostsFields) {
  // The host's own rating is written as it is, and only the common one is turned round: with
  // invert, 2 becomes 4. A rating of 0 and an empty one stay what they are.
  const struct {
    const char* rating;
    int invert;
    const char *own, *common;
  } rows[] = {{"2", 0, "2", "2"}, {"2", 1, "2", "4"}, {"0", 1, "0", "0"}, {"", 1, "", ""}};
  for (auto& row : rows) {
    dng_xmp_sdk xmp;
    QelMetadataItem rating(5);
    rating.SetText(row.rating);
    // The result of the search is used without a check, so field 5 has to keep its mapping.
    WriteQelItemToXmp(*FindHostXmpMapping(5), rating, xmp, row.invert);
    const List list = List().AddPacket(xmp.Serialize());
    EXPECT_EQ(list.GetProperty("fennow:rating"), row.own);
    EXPECT_EQ(list.GetProperty("xmp:Rating"), row.common);
  }
  // Setting field 1 writes fennow:dpp and takes away the fennow:rpp that the packet brought along,
  // though the change doesn't name it.
  Sets change;
  change.AddField(1, "d");
  const List written =
      List()
          .AddPacket(
              Packet("<fennow:rpp><rdf:Alt><rdf:li xml:lang='x-default'>r</rdf:li></rdf:Alt></fennow:rpp>"))
          .Write({}, change);
  EXPECT_EQ(written.GetProperty("fennow:dpp", XmpForm::LangAlt), "d");
  EXPECT_EQ(written.GetProperty("fennow:rpp", XmpForm::LangAlt), "none");
}

}  // namespace
