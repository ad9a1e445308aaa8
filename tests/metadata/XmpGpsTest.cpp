/*
 * Tests the conversion of GPS values between XMP texts and Exif entries, in both directions for
 * coordinates and into Exif for versions. An empty expected text stands for a refusal, and the
 * reading tests derive the expected result from it.
 */
#include "metadata/xmp/XmpGps.h"

#include <gtest/gtest.h>

#include <string>

#include "metadata/MetadataItems.h"
#include "tests/metadata/ExifEntryText.h"

namespace {

TEST(XmpGps, ReadsCoordinates) {
  // The decimals of the minutes become seconds: 0.29 * 60 = 17.40, stored as 1740/100. At most
  // seven decimals are kept, and the rest is cut off, so 51.99999... stays below 60 seconds.
  const struct {
    const char *text, *values;
  } rows[] = {
      {"48,51.5N", "48/1 51/1 300/10"},
      {"48,51.29N", "48/1 51/1 1740/100"},  // not 17.39 seconds
      {"48,51,30N", "48/1 51/1 30/1"},
      {"48, 51 W", "48/1 51/1 0/1"},
      {"48,51.500000000000N", "48/1 51/1 300000000/10000000"},
      {"48,51.016666666667N", "48/1 51/1 10000000/10000000"},
      {"48,51.99999999999999999999999999N", "48/1 51/1 599999999/10000000"},
      {"48.5N", ""},
      {"1,2,3,4", ""},
      {"1,2,N", ""},
      {"-1,2.5N", ""},
      {"99999999999,2.5N", ""},
      {"1,N", ""},
  };
  for (auto& row : rows) {
    ExifMetadataItem item(45058, ExifType::Rational);
    EXPECT_EQ(XmpCoordinateToExif(item, row.text), *row.values != 0) << row.text;
    EXPECT_EQ(GetEntryText(item), row.values) << row.text;
  }
}

TEST(XmpGps, WritesCoordinates) {
  // Parts that are not whole are carried down into the minutes: 488583/10000 is 48 degrees, and
  // 0.8583 * 60 = 51.498. Carrying also goes up: 1/7 degree and 360/7 minutes make 60 minutes,
  // written as 1,0.
  const struct {
    uint32_t parts[8];
    const char *letter, *text;
  } rows[] = {
      {{48, 1, 51, 1, 30, 1}, "N", "48,51,30N"},
      {{48, 1, 51, 1, 30, 1}, "", "48,51,30"},
      {{48, 1, 51, 1, 30, 1, 's'}, "N", "48,51,30S"},
      {{48, 1, 5150, 100, 0, 1}, "N", "48,51.500000000000N"},
      {{488583, 10000, 0, 1, 0, 1}, "N", "48,51.498000000000N"},  // not 49 degrees
      {{1, 7, 360, 7, 0, 1}, "N", "1,0.000000000000N"},
      {{4294967295, 4294967294, 59, 1, 60, 1}, "N", "2,0.000000013970N"},
      {{48, 1, 51, 0, 30, 1}, "N", ""},
  };
  for (auto& row : rows) {
    ExifMetadataItem item(45058, ExifType::Rational), letter(45057, ExifType::Ascii, row.letter, 0xFFFFFFFF);
    // A fourth fraction exists only if its numerator is set. It then holds the letter, which wins
    // over the separate entry.
    item.SetValues(ExifType::Rational, row.parts[6] ? 4 : 3, row.parts);
    EXPECT_EQ(CoordinateToXmp(item, &letter), row.text);
  }
}

TEST(XmpGps, ReadsVersions) {
  // Four numbers are required, and a fifth is ignored.
  const struct {
    const char *text, *values;
  } rows[] = {{"2.2.0.0", "2 2 0 0"}, {"2.3.0.0.1", "2 3 0 0"}, {"2.2", ""}, {"2.2.x.0", ""}};
  for (auto& row : rows) {
    ExifMetadataItem item(45056, ExifType::Byte);
    EXPECT_EQ(XmpVersionToGpsVersion(item, row.text), *row.values != 0) << row.text;
    EXPECT_EQ(GetEntryText(item), row.values) << row.text;
  }
}

}  // namespace
