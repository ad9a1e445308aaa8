// Which XMP property holds an Exif entry, an IPTC dataset or a field of the host's own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "metadata/xmp/DngXmpSdk.h"

constexpr uint32_t IptcKey(uint32_t record, uint32_t dataset) { return dataset << 16 | record; }

enum class XmpForm : uint8_t {
  Text,
  Array,
  LangAlt,       // the default of several languages
  ContactField,  // a text within kContactInfo
};

inline constexpr XmpProperty kContactInfo = "Iptc4xmpCore:CreatorContactInfo";

// A date and its fraction of a second share a property, and so do a coordinate and its letter.
struct ExifXmpMapping {
  uint16_t key;      // the tag
  uint16_t type;     // of an entry that is made from XMP
  bool refreshOnly;  // a file that keeps Exif itself only has it updated where XMP holds it already
  XmpForm form;
  XmpProperty property1, property2;  // the second one is read where the first is missing
};

// Record 99 isn't IPTC's: it holds what only XMP knows.
struct IptcXmpMapping {
  uint32_t key;
  XmpForm form;
  XmpProperty property;

  bool IsInIim() const { return (key & 0xFFFF) == 2; }
};

struct HostXmpMapping {
  uint32_t key;
  XmpForm form;
  XmpProperty property1, property2;
};

// In the order of their keys.
std::span<const ExifXmpMapping> GetExifXmpMappings();
std::span<const IptcXmpMapping> GetIptcXmpMappings();
std::span<const HostXmpMapping> GetHostXmpMappings();

// Null for a tag, dataset or field that isn't kept in XMP.
const ExifXmpMapping* FindExifXmpMapping(uint16_t tag);
const IptcXmpMapping* FindIptcXmpMapping(uint32_t key);
const HostXmpMapping* FindHostXmpMapping(uint32_t id);

// An Exif entry and an IPTC dataset that say the same. Dates have a second entry and dataset for the time.
struct ExifIptcPair {
  uint16_t exifTag, exifSubSecTag;
  uint32_t iptcKey, iptcTimeKey;
};
std::span<const ExifIptcPair> GetExifIptcPairs();
const ExifIptcPair* FindExifIptcPairByExifTag(uint16_t tag);
const ExifIptcPair* FindExifIptcPairByIptcKey(uint32_t key);

// The host leaves a mark for a coordinate that its user has removed. Other entries have none.
XmpProperty GetGpsMark(uint16_t tag);
bool IsGpsMarked(const dng_xmp_sdk& xmp, uint16_t tag);

// What a property holds: a text, or a list. Both can be empty.
struct XmpValue {
  dng_string text;
  dng_string_list list;

  bool IsEmpty() const { return list.Count() == 0 && *text.Get() == 0; }
};

// Nothing when the packet lacks the property.
std::optional<XmpValue> ReadXmpProperty(const dng_xmp_sdk& xmp, const XmpProperty& property, XmpForm form);
std::optional<XmpValue> ReadExifMappingFromXmp(const dng_xmp_sdk& xmp, const ExifXmpMapping& row);
// Nothing for an empty property as well. The structure of the flash becomes its number.
std::optional<XmpValue> ReadExifValue(const dng_xmp_sdk& xmp, const ExifXmpMapping& row);
std::optional<XmpValue> ReadIptcValue(const dng_xmp_sdk& xmp, const IptcXmpMapping& row);

void RemoveExifMappingProperties(dng_xmp_sdk& xmp, const ExifXmpMapping& row);
void RemoveIptcMappingProperty(dng_xmp_sdk& xmp, const IptcXmpMapping& row);
void RemoveHostMappingProperties(dng_xmp_sdk& xmp, const HostXmpMapping& row);
void RemoveAllExifProperties(dng_xmp_sdk& xmp);
void RemoveAllIptcProperties(dng_xmp_sdk& xmp);
void RemoveAllHostProperties(dng_xmp_sdk& xmp);
