/*
 * Writes changes into metadata lists and reads the results back, for many entries and for the
 * eight combinations of flags. The sources carry facts as Exif and IPTC chains, as an XMP packet,
 * or both. One broad test runs through the mapping tables with sample values, while the others pin
 * down single rules: how dates and coordinates are joined from halves, which carrier gets an
 * entry, when blank values count, and which time zone is kept. Results are compared as names with
 * values, or as single XMP properties where "none" means that there is no such property.
 */
#include "metadata/xmp/MetadataWriter.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <set>

#include "metadata/MetadataLookup.h"
#include "metadata/xmp/XmpMapping.h"
#include "tests/metadata/ExchangeLists.h"

namespace {

// What can't stand alone is lost with its other half, and facts that stand in several places follow one
// another.
bool IsShared(const std::string& name) {
  // These are beginnings of names, so one may cover several tags: "Exif 3752" stands for 37520 to
  // 37522, and "2:6" includes 2:60, 2:62 and 2:63.
  for (const char* shared :
       {"Exif 270", "Exif 306", "Exif 315", "Exif 33432", "Exif 3686", "Exif 3752", "Exif 4505", "Exif 45060",
        "Exif 45063", "Exif 4507", "Exif 45085", "2:55", "2:6", "2:80", "2:116", "2:120"})
    if (name.starts_with(shared)) return true;
  return false;
}

// Neither a fraction of a second nor a time can be emptied without its date.
bool IsPartOfDate(const std::string& name) {
  return name.starts_with("Exif 3752") || name == "2:60" || name == "2:63";
}

void SetText(ExifMetadataItem& item, const char* text) {
  // The count includes the final zero, so "N" is stored with a count of 2.
  item.SetValues(ExifType::Ascii, static_cast<uint32_t>(std::strlen(text) + 1), text);
}

// One of two values for each row.
ExifMetadataItem Sample(const ExifXmpMapping& row, int which) {
  // Dates, fractions of seconds and reference letters must have a valid form to survive the way
  // through XMP. Other texts can be arbitrary and become "first" or "second".
  constexpr struct {
    uint16_t first, last;
    const char* texts[2];
  } kTexts[] = {
      {306, 306, {"2011:07:04 09:05:03", "2012:08:05 10:06:04"}},
      {36867, 36868, {"2011:07:04 09:05:03", "2012:08:05 10:06:04"}},
      {37520, 37522, {"25", "50"}},
      {45057, 45057, {"N", "S"}},
      {45059, 45059, {"E", "W"}},
      {45075, 45075, {"N", "S"}},
      {45077, 45077, {"E", "W"}},
      {45085, 45085, {"2011:07:04", "2012:08:05"}},
  };
  ExifMetadataItem item(row.key, row.type);
  const uint8_t number = which ? 3 : 2;
  switch (row.key) {
    case 36864:
    // Four characters without a final zero. The comma makes the set call run first and then
    // returns the item.
    case 40960: return item.SetUndefined(which ? "0230" : "0221", 4), item;
    case 37385: return item.SetShort(which ? 0x4F : 0x19), item;
    // A character code of 8 bytes comes first, then a single letter in UTF-16 little endian, which
    // makes 10 bytes.
    case 37510: return item.SetUndefined(which ? "UNICODE\0b\0" : "UNICODE\0a\0", 10), item;
    case 45056: return item.SetBytes(which ? "\2\3\0\0" : "\2\2\0\0", 4), item;
    case 45058:
    case 45060:
    case 45063:
    case 45076:
    // Three whole numbers with no reference letter, such as 2, 6 and 5. The letter is a separate
    // tag with its own row.
    case 45078: return item.SetRationalTriple(number, 1, 6, 1, 5, 1, 0), item;
  }
  switch (row.type) {
    case ExifType::Ascii: {
      auto* found = std::ranges::find_if(
          kTexts, [&](auto& text) { return row.key >= text.first && row.key <= text.last; });
      SetText(item, found != std::end(kTexts) ? found->texts[which] : which ? "second" : "first");
      break;
    }
    case ExifType::Byte: item.SetByte(number); break;
    case ExifType::Short: item.SetShort(number); break;
    case ExifType::Long: item.SetLong(number); break;
    case ExifType::Undefined: item.SetUndefined(&number, 1); break;
    // Sevenths have no finite decimal form, so a value that was rounded on its way would be
    // noticed.
    case ExifType::Rational: item.SetRational(number, 7); break;
    // `number` is promoted to int before the minus, so this is -2/7 or -3/7 and no wrapped byte.
    case ExifType::SRational: item.SetSRational(-number, 7); break;
  }
  return item;
}

IptcMetadataItem Sample(const IptcXmpMapping& row, int which) {
  IptcMetadataItem item(row.key);
  const std::string_view date = which ? "20120805" : "20110704", time = which ? "100604+0200" : "090503-0530";
  const std::string_view texts[] = {which ? "second" : "first", "other"};
  // The dataset number is in the upper half of the key. Rows outside IIM get 0, so their keys
  // can't be mistaken for a date or time dataset.
  const uint32_t dataset = row.IsInIim() ? row.key >> 16 : 0;
  if (dataset == 30 || dataset == 55 || dataset == 62)
    item.SetValues({&date, 1});
  else if (dataset == 35 || dataset == 60 || dataset == 63)
    item.SetValues({&time, 1});
  else
    item.SetValues({texts, row.form == XmpForm::Array ? 2u : 1u}, item.GetMaxLength(1));
  return item;
}

QelMetadataItem Sample(const HostXmpMapping& row, int which) {
  QelMetadataItem item(row.key);
  // Digits are valid text and also suit the fields that hold numbers.
  const std::string_view texts[] = {which ? "4" : "2", "other"};
  item.SetValues({texts, row.form == XmpForm::Array ? 2u : 1u});
  return item;
}

// The two overloads let ExpectChanges empty an item of any kind without knowing its type.
void Empty(ExifMetadataItem& item) { item.ClearValue(); }
void Empty(TextEntry& item) { item.Clear(); }

using MetadataWriter = XmpTest;

// Every few rows at a time, so that they are as good as alone.
template <class Row, class Item>
void ExpectChanges(const List& source, const Way& way, std::span<const Row> rows,
                   MetadataSet<Item> Sets::*set) {
  constexpr size_t kStep = 5;
  // The reference is what a write without changes gives, so conversions that happen anyway aren't
  // taken for effects of a change.
  const Values before = Read(source.Write(way), way.preferXmp);
  // The first five runs change values and the next five empty the same rows. With 12 rows, run 1
  // changes rows 1, 6 and 11, and run 6 empties them.
  for (size_t run = 0; run < 2 * kStep; ++run) {
    const bool empties = run >= kStep;
    Sets changes;
    Values expected = before;
    std::set<std::string> changed;
    for (size_t i = run % kStep; i < rows.size(); i += kStep) {
      Item change = Sample(rows[i], 1);
      // Name and value must be taken before the item is emptied below.
      const std::string name = GetName(change);
      if (empties && IsPartOfDate(name)) continue;
      changed.insert(name);
      expected[name] = GetValue(change);
      // The name leaves `expected`, so if it can still be read afterwards, the loop over `after`
      // puts it back with an empty value and the comparison fails.
      if (empties) Empty(change), expected.erase(name);
      (changes.*set).AddSorted(new Item(change));
    }
    Values after = Read(source.Write(way, changes), way.preferXmp);
    // Names that nobody expected get an empty expectation here. In the other direction,
    // after[name] makes an empty value for one that was lost. Both cases then fail in the same
    // comparison.
    for (auto& [name, value] : after) expected.try_emplace(name);
    for (auto& [name, value] : expected) {
      // A shared fact may move along with a change to its relatives, so it is checked only in the
      // runs that change it directly.
      if (IsShared(name) && !changed.contains(name)) continue;
      EXPECT_EQ(after[name], value) << name << ", " << way.GetName() << (empties ? ", emptied" : "");
    }
  }
}

TEST_F(MetadataWriter, EveryChangeIsThereOnReading) {
  Sets all;
  for (auto& row : GetExifXmpMappings()) all.Add(Sample(row, 0));
  // IPTC rows are added in two steps, because rows outside IIM have no place in a chain. The
  // chains are built after the first step and the packet after the second.
  auto addIptc = [&](bool inIim) {
    for (auto& row : GetIptcXmpMappings())
      if (row.IsInIim() == inIim) all.iptc.AddSorted(new IptcMetadataItem(Sample(row, 0)));
  };
  addIptc(true);
  const List chains = List().AddChains(all);
  // Has the same chains as the list before, but the added precedence item tells the reader to
  // treat IPTC differently.
  const List iptcWins = List().AddChains(all).Add(new CDWORDMetadataItem(MetadataType::IptcPrecedence, 1));
  addIptc(false);
  for (auto& row : GetHostXmpMappings()) {
    const bool isMark = row.key == 12 || row.key == 13;  // of a coordinate that was removed
    if (!isMark) all.fields.AddSorted(new QelMetadataItem(Sample(row, 0)));
  }
  // With no flags set everything goes into XMP, so this source has to give all values back from
  // the packet alone.
  const List packet = List().Write({}, all);
  for (const List* source : {&chains, &iptcWins, &packet}) {
    for (int bits = 0; bits < 8; ++bits) {
      // Each of the three sources is written in eight ways, and each way is tried with changes to
      // all three kinds of rows.
      const Way way{bits & 1, bits >> 1 & 1, bits >> 2 & 1};
      ExpectChanges(*source, way, GetExifXmpMappings(), &Sets::exif);
      ExpectChanges(*source, way, GetIptcXmpMappings(), &Sets::iptc);
      ExpectChanges(*source, way, GetHostXmpMappings(), &Sets::fields);
    }
  }
}

// Whole numbers over 1, without a reference letter: 48, 51, 30 is read as 48,51,30.
ExifMetadataItem Triple(uint16_t tag, uint32_t a, uint32_t b, uint32_t c) {
  ExifMetadataItem item(tag, ExifType::Rational);
  item.SetRationalTriple(a, 1, b, 1, c, 1, 0);
  return item;
}

TEST_F(MetadataWriter, HalvesFindTheirOtherHalf) {
  Sets entries;
  // The coordinate needs its letter from 45057 and the time its date from 45085. Together the
  // latter two say 2011-07-04T01:02:03Z.
  entries.Add(Triple(45058, 48, 51, 30)).Add(Triple(45063, 1, 2, 3)).Add(45057, "S").Add(45085, "2011:07:04");
  // The fraction is padded with blanks, which must not get into the joined date: it ends in 03.25.
  entries.Add(36867, "2011:07:04 09:05:03").Add(37521, "25  ");
  Sets datasets;
  // Date and time of the same moment in separate datasets. The zone stands only in the time.
  datasets.AddIptc(62, "20110704").AddIptc(63, "090503-0530");
  const List exif = List().AddChains(entries), iptc = List().AddChains(datasets),
             xmp = List().AddPacket(
                 Packet("<exif:GPSLatitude>48,51,30S</exif:GPSLatitude>"
                        "<photoshop:DateCreated>2011-07-04T09:05:03+02:00</photoshop:DateCreated>"));
  // Each row changes one half and names the property that should join it with the old other half.
  // A new time of 010203+0000 keeps the old zone and ends in 01:02:03-05:30. Emptying the date
  // 45085 removes the whole time stamp, but if a new time comes along, the old date is kept for
  // it.
  const struct {
    const List& source;
    void (*change)(Sets&);
    XmpProperty property;
    const char* text;
  } rows[] = {
      {exif, [](Sets& to) { to.Add(Triple(45058, 7, 6, 5)); }, "exif:GPSLatitude", "7,6,5S"},
      {exif, [](Sets& to) { to.Add(45057, "N"); }, "exif:GPSLatitude", "48,51,30N"},
      {exif, [](Sets& to) { to.Add(45057, ""); }, "exif:GPSLatitude", "48,51,30"},
      {exif, [](Sets& to) { to.Add(Triple(45063, 4, 5, 6)); }, "exif:GPSTimeStamp", "2011-07-04T04:05:06Z"},
      {exif, [](Sets& to) { to.Add(45085, "2012:08:05"); }, "exif:GPSTimeStamp", "2012-08-05T01:02:03Z"},
      {exif, [](Sets& to) { to.Add(45085, ""); }, "exif:GPSTimeStamp", "none"},
      {exif, [](Sets& to) { to.Add(45085, "").Add(Triple(45063, 4, 5, 6)); }, "exif:GPSTimeStamp",
       "2011-07-04T04:05:06Z"},
      {exif, [](Sets& to) { to.Add(36867, "2012:08:05 01:02:03"); }, "exif:DateTimeOriginal",
       "2012-08-05T01:02:03.25"},
      {exif, [](Sets& to) { to.Add(37521, "5"); }, "photoshop:DateCreated", "2011-07-04T09:05:03.5"},
      {exif, [](Sets& to) { to.AddIptc(55, "20120805"); }, "exif:DateTimeOriginal", "2012-08-05T09:05:03"},
      {exif, [](Sets& to) { to.AddIptc(60, "010203-0100"); }, "photoshop:DateCreated",
       "2011-07-04T01:02:03-01:00"},
      {iptc, [](Sets& to) { to.AddIptc(62, "20120805"); }, "xmp:CreateDate", "2012-08-05T09:05:03-05:30"},
      {iptc, [](Sets& to) { to.AddIptc(63, "010203+0000"); }, "xmp:CreateDate", "2011-07-04T01:02:03-05:30"},
      {iptc, [](Sets& to) { to.Add(37522, "5"); }, "xmp:CreateDate", "2011-07-04T09:05:03.5-05:30"},
      {iptc, [](Sets& to) { to.AddIptc(55, "20120805"); }, "photoshop:DateCreated", "none"},
      {xmp, [](Sets& to) { to.Add(Triple(45058, 7, 6, 5)); }, "exif:GPSLatitude", "7,6,5S"},
      {xmp, [](Sets& to) { to.AddIptc(60, "090503-0100"); }, "exif:DateTimeOriginal",
       "2011-07-04T09:05:03-01:00"},
      {xmp, [](Sets& to) { to.Add(36867, "2012:08:05 01:02:03").AddIptc(55, "20120805"); },
       "photoshop:DateCreated", "2012-08-05T01:02:03+02:00"},
  };
  for (auto& row : rows) {
    Sets changes;
    row.change(changes);
    // Each source has just one carrier for the old half, so the result must not depend on which
    // side wins.
    for (int preferXmp : {0, 1}) {
      EXPECT_EQ(row.source.Write({preferXmp}, changes).GetProperty(row.property), row.text)
          << "row " << &row - rows << (preferXmp ? ", XMP wins" : "");
    }
  }
}

TEST_F(MetadataWriter, KeepsWhatTheTargetCanHold) {
  Sets make, other;
  make.Add(271, "A");
  other.Add(271, "B").Add(270, "sea").Add(36867, "2011:07:04 09:05:03");
  const List source = List().AddChains(make).AddPacket(Packet(""));
  // Without writeExif the maker from the chain moves into the packet, and no Exif item is left in
  // the result.
  EXPECT_EQ(source.Write({}).GetProperty("tiff:Make"), "A");
  EXPECT_FALSE(ListHasType(source.Write({}), MetadataType::Exif));

  const List kept = source.Write({.writeExif = 1, .writeIptc = 1}, other);
  // With writeExif the chain can hold the maker, so the packet doesn't repeat it. The description
  // is written to XMP even so.
  EXPECT_EQ(kept.GetProperty("tiff:Make"), "none");
  EXPECT_EQ(kept.GetProperty("dc:description", XmpForm::LangAlt), "sea");
  EXPECT_EQ(GetExifFromMetadataList(kept)->tag, 36867);  // new entries come first
  // A caption is made of a description, but no date.
  EXPECT_EQ(GetName(*GetIptcFromMetadataList(kept)), "2:120");
  EXPECT_EQ(GetIptcFromMetadataList(kept)->next, nullptr);

  const List refreshed = List().AddPacket(Packet("<tiff:Make>A</tiff:Make>")).Write({.writeExif = 1}, other);
  // A property that the packet already had is brought up to date and not left at "A", although
  // Exif is written too.
  EXPECT_EQ(refreshed.GetProperty("tiff:Make"), "B");
}

// Some cameras write a tag into two directories, and programs differ in which one they read.
TEST_F(MetadataWriter, ChangesEveryEntryOfATag) {
  // The empty date checks that clearing a tag reaches both entries as well. They stay in the chain
  // with an empty text.
  for (const char* date : {"2011:07:04 09:05:03", ""}) {
    // UINT32_MAX as the size means that the text is measured up to its final zero.
    auto* chain = new ExifMetadataItem(306, ExifType::Ascii, "2001:01:01 00:00:00", UINT32_MAX);
    chain->next = new ExifMetadataItem(271, ExifType::Ascii, "A", UINT32_MAX);
    // The second 306 stands behind another tag, so a writer that stops at the first match or looks
    // only at neighbours would miss it.
    chain->next->next = new ExifMetadataItem(*chain);
    Sets change;
    change.Add(306, date);
    const List written = List().Add(new CExifMetadataItem(chain)).Write({.writeExif = 1}, change);
    int entries = 0;
    for (auto* item = GetExifFromMetadataList(written); item; item = item->next)
      entries += item->tag == 306 && item->GetAscii() == date;
    EXPECT_EQ(entries, 2) << date;
  }
}

TEST_F(MetadataWriter, BlankTextsOfCamerasLeaveXmpAlone) {
  Sets blank;
  // Empty, only spaces, and a date of zeros are three ways in which a camera says nothing.
  blank.Add(270, "").Add(315, "   ").Add(271, "").Add(306, "0000:00:00 00:00:00");
  // Goes one step further than an empty text: the entry remains but has no value at all.
  blank.exif.FindItem(271)->ClearValue();
  const List source = List().AddChains(blank).AddPacket(
      Packet("<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>sea</rdf:li></rdf:Alt></dc:description>"
             "<dc:creator><rdf:Seq><rdf:li>Ann</rdf:li></rdf:Seq></dc:creator><tiff:Make>M</tiff:Make>"
             "<xmp:ModifyDate>2011</xmp:ModifyDate>"));
  // Exif would win here, since preferXmp is 0. Blank entries must still not push out the texts of
  // the packet.
  const List written = source.Write({});
  EXPECT_EQ(written.GetProperty("dc:description", XmpForm::LangAlt), "sea");
  EXPECT_EQ(written.GetProperty("dc:creator", XmpForm::Array), "Ann");
  EXPECT_EQ(written.GetProperty("tiff:Make"), "M");
  EXPECT_EQ(written.GetProperty("xmp:ModifyDate"), "2011");
}

TEST_F(MetadataWriter, WhatCannotBeReadKeepsNothingAway) {
  Sets camera;
  camera.Add(36867, "2011:07:04 09:05:03").Add(274, "6");
  // Replaces the text by a number, the form in which an orientation is stored.
  camera.exif.FindItem(274)->SetShort(6);
  const List source = List().AddChains(camera).AddPacket(Packet(
      "<photoshop:DateCreated>2010-01-01</photoshop:DateCreated><tiff:Orientation>3</tiff:Orientation>"));
  const List written = source.Write({.preferXmp = 1});
  // XMP wins, but its date has no time of day and doesn't keep the full Exif date from being used.
  // The orientation in XMP is readable, so 3 does beat the 6 of the camera.
  EXPECT_EQ(written.GetProperty("exif:DateTimeOriginal"), "2011-07-04T09:05:03");
  EXPECT_EQ(written.GetProperty("tiff:Orientation"), "3");
}

TEST_F(MetadataWriter, TimesKeepTheirZone) {
  Sets old, change;
  old.AddIptc(60, "090909-0500").AddIptc(35, "090909-0500");
  // The new times come with +0000, but the old entries are in -0500. The digits are taken as they
  // are and only the zone is replaced, so 101010 isn't converted to another hour.
  change.AddIptc(60, "101010+0000").AddIptc(35, "101010+0000");
  const List written = List().AddChains(old).Write({.writeIptc = 1}, change);
  for (auto* item = GetIptcFromMetadataList(written); item; item = item->next)
    EXPECT_EQ(GetValue(*item), "101010-0500") << GetName(*item);

  // With no older entry to give a zone, the local one is used. Kolkata is 5:30 ahead, which can't
  // be confused with a zone of full hours.
  setenv("TZ", "Asia/Kolkata", 1);
  const List made = List().Write({.writeIptc = 1}, change);
  unsetenv("TZ");
  // Makes the C library forget the zone at once, so later tests aren't affected.
  tzset();
  EXPECT_EQ(GetValue(*GetIptcFromMetadataList(made)), "101010+0530");
  EXPECT_EQ(GetIptcFromMetadataList(made)->next, nullptr);  // no date, no time
  EXPECT_EQ(made.GetProperty("fennow:ReleaseTime"), "101010+0530");
}

TEST_F(MetadataWriter, FollowsItsOptions) {
  const List source = List().AddPacket(
      Packet("<fennow:tagged>True</fennow:tagged><fennow:image_edited>True</fennow:image_edited>"
             "<fennow:Snapshots><rdf:Bag><rdf:li>a</rdf:li></rdf:Bag></fennow:Snapshots>"
             "<tiff:Make>M</tiff:Make>"));
  // Calls the writer directly to reach the options that Way doesn't set here. No changes are
  // passed, so every difference comes from the options alone.
  auto write = [&](int enabled, int clearMarkers, int reread, int removeSnapshots) {
    MD_MetadataList* out;
    WriteMetadataToList(source, 0, nullptr, nullptr, nullptr, 1, 1, enabled, &out, clearMarkers, reread, 0,
                        removeSnapshots);
    return List(out);
  };
  // When disabled, the writer gives an empty list, and not even the packet of the source is
  // carried over.
  EXPECT_EQ(static_cast<MD_MetadataList*>(write(0, 0, 0, 0))->GetCount(), 0);
  EXPECT_EQ(write(1, 1, 0, 0).GetProperty("fennow:image_edited"), "none");
  // Clearing the markers takes away image_edited but must leave the tag mark.
  EXPECT_EQ(write(1, 1, 0, 0).GetProperty("fennow:tagged"), "True");
  EXPECT_EQ(write(1, 0, 0, 1).GetProperty("fennow:Snapshots", XmpForm::Array), "none");
  // The maker stands only in the packet. It becomes an Exif entry when `reread` is set, and
  // otherwise no Exif item is made.
  EXPECT_EQ(GetExifFromMetadataList(write(1, 0, 0, 0)), nullptr);
  EXPECT_EQ(GetValue(*GetExifFromMetadataList(write(1, 0, 1, 0))), "M");

  // Without anything to say there is no packet; one that can't be read goes.
  EXPECT_EQ(static_cast<MD_MetadataList*>(List().Write({}))->GetCount(), 0);
  EXPECT_EQ(static_cast<MD_MetadataList*>(List().AddPacket("torn").Write({}))->GetCount(), 0);
}

TEST_F(MetadataWriter, CopiesTheHostsFields) {
  dng_xmp_sdk target, source;
  target.Parse(Packet("<fennow:rating>3</fennow:rating>"));
  source.Parse(
      Packet("<xmp:Rating>5</xmp:Rating><fennow:notes>n</fennow:notes>"
             "<fennow:keywords><rdf:Bag><rdf:li>a</rdf:li><rdf:li>b</rdf:li></rdf:Bag></fennow:keywords>"
             "<fennow:rpp><rdf:Alt><rdf:li xml:lang='x-default'>r</rdf:li></rdf:Alt></fennow:rpp>"));
  EXPECT_TRUE(CopyHostProperties(target, source));
  // The second call finds nothing left to copy and reports that the target didn't change.
  EXPECT_FALSE(CopyHostProperties(target, source));
  // The target's own rating of 3 stays, although the source has 5. Elements of an array are read
  // as one value joined by a bar, so the keywords a and b give "a|b".
  const Values expected = {{"field 1", "r"}, {"field 5", "3"}, {"field 7", "n"}, {"field 8", "a|b"}};
  EXPECT_EQ(Read(List().AddPacket(target.Serialize()), 1), expected);
}

}  // namespace
