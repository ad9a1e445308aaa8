/*
 * Tests the reading of XMP dates and their transfer to IPTC datasets. Describe writes out the
 * parts that ParseXmpDateTime found, so one string can be compared per row. The IPTC test starts
 * from a stored text, applies a date with SetIptcDateTime and checks both the new text and whether
 * a change was reported.
 */
#include "metadata/xmp/XmpDateTime.h"

#include <gtest/gtest.h>

#include "metadata/MetadataItems.h"
#include "metadata/xmp/XmpMapping.h"

namespace {

std::string Describe(const char* text) {
  auto date = ParseXmpDateTime(text);
  if (!date) return "none";
  std::string all = FormatExifDate(date->time);
  if (date->hasTime)
    all = FormatExifDateTime(date->time) + " ." + date->fraction + " " +
          std::to_string(date->time.wMilliseconds);
  // An offset of 0 is shown only if a zone was given, which keeps +00:00 apart from Z and from no
  // zone.
  if (date->utcOffset || date->hasZone) all += " " + std::to_string(date->utcOffset);
  return all + (date->hasZone ? " zone" : "");
}

TEST(XmpDateTime, IsReadAsFarAsItGoes) {
  // A damaged tail costs only that part: 10:2 loses its minutes, and a space behind the fraction
  // loses the fraction. The date itself must be whole. Offsets are in minutes, and the hours stop
  // at 65535: 65535 * 60 = 3932100.
  const struct {
    const char *text, *parts;
  } rows[] = {
      {"2010-05-04T10:20:30+02:00", "2010:05:04 10:20:30 .0 0 120 zone"},
      {"2010-05-04T10:20:30.25Z", "2010:05:04 10:20:30 .25 25"},
      {"2010-05-04t10:20:30.05-08:00", "2010:05:04 10:20:30 .05 5 -480 zone"},
      {"2010-05-04T10:20:30.123456+05:30", "2010:05:04 10:20:30 .123456 0 330 zone"},
      {"2010-05-04T10:20+05", "2010:05:04 10:20:00 .0 0 300"},
      {"2010-05-04T10:20:30+00:00", "2010:05:04 10:20:30 .0 0 0 zone"},
      {"2010-05-04T10:20:30.5 ", "2010:05:04 10:20:30 .0 0"},
      {"2010-05-04T10:2", "2010:05:04 10:00:00 .0 0"},
      {"2010-05-04T10:20:30+99999999999:00", "2010:05:04 10:20:30 .0 0 3932100 zone"},
      {"2010-05-04", "2010:05:04"},
      {"2010-05", "none"},
      {"2010-May-04", "none"},
      {"", "none"},
  };
  for (auto& row : rows) EXPECT_EQ(Describe(row.text), row.parts) << row.text;
}

TEST(XmpDateTime, BecomesIptc) {
  // A time without a zone keeps the zone already stored, here -0800. Datasets 30 and 35 take only
  // texts already in IPTC form, and a refused text leaves the old one.
  const struct {
    uint32_t dataset;
    const char *before, *text, *after;
  } rows[] = {
      {55, "", "2010-05-04T10:20:30+02:00", "20100504"},
      {60, "", "2010-05-04T10:20:30-05:30", "102030-0530"},
      {60, "090000-0800", "2010-05-04T10:20:30", "102030-0800"},
      {60, "090000-0800", "2010-05-04T10:20:30+00:00", "102030+0000"},
      {62, "20090101", "2010-05-04", "20090101"},
      {55, "20090101", "10000-05-04T10:20:30", "20090101"},
      {30, "", "20100504", "20100504"},
      {30, "20090101", "2010-5-4", "20090101"},
      {35, "", "102030-0530", "102030-0530"},
      {35, "", "10203000530", ""},
      {35, "", "2010-05-04T10:20:30", ""},
  };
  for (auto& row : rows) {
    IptcMetadataItem item(IptcKey(2, row.dataset));
    const std::string_view before = row.before;
    item.SetValues({&before, 1});
    EXPECT_EQ(SetIptcDateTime(item, row.text), std::string(row.before) != row.after) << row.text;
    EXPECT_STREQ(item.value.text, row.after) << row.text;
  }
}

}  // namespace
