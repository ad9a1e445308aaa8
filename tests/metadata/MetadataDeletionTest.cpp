/*
 * Deletes chosen entries, or whole kinds of them, from metadata lists and compares what can still
 * be read with what should be left. The lists carry the same facts in an XMP packet and in Exif
 * and IPTC chains, so a fact is gone only when no carrier brings it back. Expected values come
 * from writing the same source without changes and dropping the names that were deleted. That way
 * the writer's own conversions appear on both sides and don't disturb the comparison.
 */
#include "metadata/xmp/MetadataDeletion.h"

#include "metadata/xmp/XmpMapping.h"
#include "tests/metadata/ExchangeLists.h"

namespace {

using MetadataDeletion = XmpTest;

// An entry in `deleted` chooses by its key. Its text needn't match, as the tests pass "" to delete
// a caption that says "sea".
List Delete(const List& source, const Way& way, const Sets& deleted) {
  MD_MetadataList* out;
  DeleteMetadataFromList(source, way.preferXmp, &deleted.exif, &deleted.iptc, &deleted.fields, way.writeExif,
                         way.writeIptc, 1, &out);
  return List(out);
}

TEST_F(MetadataDeletion, TakesWhatSaysTheSame) {
  Sets all, caption, others;
  all.Add(270, "sea")
      .Add(271, "M")
      .Add(37500, "note")
      .AddIptc(120, "sea")
      .AddIptc(90, "Bonn")
      .AddField(5, "3");
  all.AddIptc(4, "Paris", 99).AddIptc(8, "75001", 99);
  // Write with no flags set puts the facts into the packet, and AddChains then adds them as Exif
  // and IPTC.
  const List source = List().Write({}, all).AddChains(all);
  caption.AddIptc(120, "");
  others.Add(271, "").Add(37500, "").AddIptc(90, "").AddIptc(4, "", 99).AddField(5, "");
  // Runs through all eight combinations of the three flags. The lowest bit is preferXmp, so odd
  // numbers let XMP win.
  for (int bits = 0; bits < 8; ++bits) {
    const Way way{bits & 1, bits >> 1 & 1, bits >> 2 & 1};
    Values expected = Read(source.Write(way), way.preferXmp);
    // Deleting 2:120 alone must take Exif 270 too, since both hold the caption.
    for (auto* name : {"2:120", "Exif 270"}) expected.erase(name);
    EXPECT_EQ(Read(Delete(source, way, caption), way.preferXmp), expected) << way.GetName();
    expected = Read(source.Write(way), way.preferXmp);
    // The location 99:8 isn't deleted, so it must survive the removal of its neighbour 99:4.
    for (auto* name : {"Exif 271", "2:90", "99:4", "field 5"}) expected.erase(name);
    EXPECT_EQ(Read(Delete(source, way, others), way.preferXmp), expected) << way.GetName();
  }
}

TEST_F(MetadataDeletion, MarksCoordinatesThatTheFileKeeps) {
  Sets place, latitude;
  ExifMetadataItem item(45058, ExifType::Rational);
  item.SetRationalTriple(48, 1, 51, 1, 30, 1, 0);
  place.Add(item).Add(45057, "N");
  latitude.Add(item).Add(45057, "");
  // The source has no packet here. The deletion has to create one just to hold the mark.
  const List written = Delete(List().AddChains(place), {.preferXmp = 1}, latitude);
  EXPECT_EQ(written.GetProperty("fennow:GPSLatitudeExist"), "False");
  EXPECT_EQ(written.GetProperty("exif:GPSLatitude"), "none");
  // The file comes with its own Exif again.
  const List file = List(written).AddChains(place);
  // The chain holds the latitude again, yet reading with XMP first must not show it, because the
  // mark says that it was removed.
  EXPECT_EQ(Read(file, 1).count("Exif 45058"), 0u);
  // A new place takes the mark away.
  EXPECT_EQ(file.Write({.preferXmp = 1}, place).GetProperty("exif:GPSLatitude"), "48,51,30N");
  EXPECT_EQ(file.Write({.preferXmp = 1}, place).GetProperty("fennow:GPSLatitudeExist"), "none");
}

TEST_F(MetadataDeletion, StripsWholeKinds) {
  Sets all;
  all.Add(271, "M").AddIptc(90, "Bonn").AddField(7, "n");
  const List source = List().Write({}, all).AddChains(all);
  const struct {
    uint32_t mask;
    Values left;
  } rows[] = {
      {kStripExif, {{"2:90", "Bonn"}, {"field 7", "n"}}},
      {kStripIptc, {{"Exif 271", "M"}, {"field 7", "n"}}},
      {kStripExif | kStripIptc, {{"field 7", "n"}}},
      {kStripHost, {{"Exif 271", "M"}, {"2:90", "Bonn"}}},
  };
  for (auto& row : rows) {
    MD_MetadataList* out;
    // Exif and IPTC facts stand in the packet as well as in the chains, so emptying the chain
    // alone would let them return on reading.
    StripMetadata(source, row.mask, &out);
    const List stripped(out);
    EXPECT_EQ(out->GetCount(), 3);  // an emptied kind replaces that of the file
    EXPECT_EQ(Read(stripped, 0), row.left) << row.mask;
  }
}

}  // namespace
