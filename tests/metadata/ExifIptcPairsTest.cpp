/*
 * Checks how entries that Exif and IPTC both hold, such as 270 and 2:120 or 36867 and 2:55 with
 * 2:60, are brought into agreement. Each table row fills a fresh Sets, runs SyncExifIptcPairs with
 * one precedence and compares whatever is left on both sides, so a stray extra entry fails too.
 * Further tests cover the cutting of long texts, the joining of several names, and the one-way
 * IptcChainToExifWhereXmpLacks, which a property in XMP can hold back.
 */
#include "metadata/xmp/ExifIptcPairs.h"

#include "metadata/MetadataLookup.h"
#include "metadata/TextLists.h"
#include "metadata/xmp/XmpMapping.h"
#include "tests/metadata/ExchangeLists.h"

namespace {

// Precedence decides only between two filled values that differ; a side that is missing or blank
// is filled from the other, whichever is passed.
constexpr int kExifWins = 0, kIptcWins = 1;

// Exif dates carry no zone here, so a new 2:60 gets +0000, while one overruled by Exif keeps its
// own: 09:05:04 over 090503-0530 gives 090504-0530. The other way the zone is dropped without
// shifting the hour. 37521 belongs to the time in 36867: it turns to 0 when IPTC changes 09:05:04
// to 09:05:03, but stays 25 when both times agree already. A 2:55 without 2:60 makes no Exif date.
TEST(ExifIptcPairs, AgreeInWholeSets) {
  const struct {
    const char* name;
    int precedence;
    void (*add)(Sets&);
    Values expected;
  } rows[] = {
      {"made of Exif",
       kIptcWins,
       [](Sets& to) {
         to.Add(270, "sea").Add(315, "Ann; Bob").Add(36867, "2011:07:04 09:05:03").Add(37521, "25");
       },
       {{"Exif 270", "sea"},
        {"Exif 315", "Ann; Bob"},
        {"Exif 36867", "2011:07:04 09:05:03"},
        {"Exif 37521", "25"},
        {"2:120", "sea"},
        {"2:80", "Ann; Bob"},
        {"2:55", "20110704"},
        {"2:60", "090503+0000"}}},
      {"made of IPTC",
       kExifWins,
       [](Sets& to) { to.AddIptc(116, "mine").AddIptc(62, "20110704").AddIptc(63, "090503-0530"); },
       {{"Exif 33432", "mine"},
        {"Exif 36868", "2011:07:04 09:05:03"},
        {"2:116", "mine"},
        {"2:62", "20110704"},
        {"2:63", "090503-0530"}}},
      {"a date without time",
       kExifWins,
       [](Sets& to) { to.AddIptc(55, "20110704"); },
       {{"2:55", "20110704"}}},
      {"Exif wins",
       kExifWins,
       [](Sets& to) {
         to.Add(270, "a").AddIptc(120, "b").Add(36867, "2011:07:04 09:05:04");
         to.AddIptc(55, "20110704").AddIptc(60, "090503-0530");
       },
       {{"Exif 270", "a"},
        {"2:120", "a"},
        {"Exif 36867", "2011:07:04 09:05:04"},
        {"2:55", "20110704"},
        {"2:60", "090504-0530"}}},
      {"IPTC wins",
       kIptcWins,
       [](Sets& to) {
         to.Add(270, "a").AddIptc(120, "b").Add(36867, "2011:07:04 09:05:04").Add(37521, "25");
         to.AddIptc(55, "20110704").AddIptc(60, "090503-0530");
       },
       {{"Exif 270", "b"},
        {"2:120", "b"},
        {"Exif 36867", "2011:07:04 09:05:03"},
        {"Exif 37521", "0"},
        {"2:55", "20110704"},
        {"2:60", "090503-0530"}}},
      {"the same time in another zone",
       kIptcWins,
       [](Sets& to) {
         to.Add(36867, "2011:07:04 09:05:03")
             .Add(37521, "25")
             .AddIptc(55, "20110704")
             .AddIptc(60, "090503-0530");
       },
       {{"Exif 36867", "2011:07:04 09:05:03"},
        {"Exif 37521", "25"},
        {"2:55", "20110704"},
        {"2:60", "090503-0530"}}},
      {"blank ones say nothing",
       kExifWins,
       [](Sets& to) {
         to.Add(270, "  ")
             .AddIptc(120, "b")
             .Add(36867, "")
             .AddIptc(55, "20110704")
             .AddIptc(60, "090503-0530");
         to.Add(33432, "c").AddIptc(116, "");
       },
       {{"Exif 270", "b"},
        {"2:120", "b"},
        {"Exif 36867", "2011:07:04 09:05:03"},
        {"2:55", "20110704"},
        {"2:60", "090503-0530"},
        {"Exif 33432", "c"},
        {"2:116", "c"}}},
  };
  for (auto& row : rows) {
    Sets sets;
    row.add(sets);
    SyncExifIptcPairs(sets.exif, sets.iptc, row.precedence);
    Values values;
    AddValues(values, sets.exif);
    AddValues(values, sets.iptc);
    EXPECT_EQ(values, row.expected) << row.name;
  }
}

TEST(ExifIptcPairs, CutWhatIsMadeAtTheEndOfACharacter) {
  // The single x puts the two-byte characters at odd offsets. The text grows to 4001 bytes, and
  // 3071 is 1 + 2 * 1535, so the cut falls between two characters.
  std::string text = "x";
  while (text.size() < 4000) text += "\u00e9";
  Sets sets;
  sets.Add(270, text.c_str()).Add(33432, text.c_str()).AddIptc(116, "old");
  SyncExifIptcPairs(sets.exif, sets.iptc, kExifWins);
  EXPECT_EQ(GetValue(*sets.iptc.FindItem(IptcKey(2, 120))), text.substr(0, 3071));
  // An entry that existed before takes all 4001 bytes; only the newly made 2:120 is cut.
  EXPECT_EQ(GetValue(*sets.iptc.FindItem(IptcKey(2, 116))), text);
}

TEST(ExifIptcPairs, JoinByLines) {
  Sets sets;
  const std::string_view names[] = {"Ann", "", "Bob"};
  sets.AddIptc(80, "");
  sets.iptc.GetAt(0)->SetValues(names);
  SyncExifIptcPairs(sets.exif, sets.iptc, kExifWins);
  EXPECT_EQ(GetValue(*sets.exif.FindItem(315)), "Ann; Bob");
  // Both characters of the separator count singly: ";;" parts the names without a space, and empty
  // pieces vanish.
  EXPECT_EQ(SplitString("; Ann;;Bob ", "; "), (std::vector<std::string>{"Ann", "Bob"}));
}

using ExifIptcPairsInXmp = XmpTest;

TEST_F(ExifIptcPairsInXmp, UpdateEntriesThatXmpLacks) {
  Sets sets;
  sets.Add(270, "old").Add(33432, "old").AddIptc(120, "new").AddIptc(116, "new").AddIptc(80, "new");
  const List list = List().AddChains(sets);
  ItemChain<ExifMetadataItem> exif;
  ItemChain<IptcMetadataItem> iptc;
  exif.Assign(GetExifFromMetadataList(list), [](auto&) { return true; });
  iptc.Assign(GetIptcFromMetadataList(list), [](auto&) { return true; });
  dng_xmp_sdk xmp;
  xmp.Parse(Packet("<dc:rights><rdf:Alt><rdf:li xml:lang='x-default'>r</rdf:li></rdf:Alt></dc:rights>"));
  // Copies only into entries that Exif already has: 2:80 holds a text, yet no 315 appears. 33432
  // stays "old" because the packet contains dc:rights.
  IptcChainToExifWhereXmpLacks(iptc, xmp, exif);
  EXPECT_EQ(GetValue(*exif.Find(270)), "new");
  EXPECT_EQ(GetValue(*exif.Find(33432)), "old");
  EXPECT_EQ(exif.Find(315), nullptr);
}

}  // namespace
