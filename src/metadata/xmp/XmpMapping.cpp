#include "metadata/xmp/XmpMapping.h"

#include <algorithm>
#include <string>

#include "metadata/MetadataItems.h"
#include "metadata/xmp/XmpFlash.h"

namespace {

using namespace ExifType;
using enum XmpForm;

constexpr uint16_t kFlash = 37385;

constexpr bool kWrite = false, kRefresh = true;

constexpr ExifXmpMapping kExifRows[] = {
    {259, Short, kRefresh, Text, "tiff:Compression"},
    {270, Ascii, kWrite, LangAlt, "dc:description", "tiff:ImageDescription"},
    {271, Ascii, kRefresh, Text, "tiff:Make"},
    {272, Ascii, kRefresh, Text, "tiff:Model"},
    {274, Short, kRefresh, Text, "tiff:Orientation"},
    {282, Rational, kRefresh, Text, "tiff:XResolution"},
    {283, Rational, kRefresh, Text, "tiff:YResolution"},
    {296, Short, kRefresh, Text, "tiff:ResolutionUnit"},
    {305, Ascii, kRefresh, Text, "xmp:CreatorTool", "tiff:Software"},
    {306, Ascii, kWrite, Text, "xmp:ModifyDate", "tiff:DateTime"},
    {315, Ascii, kWrite, Array, "dc:creator", "tiff:Artist"},
    {318, Rational, kRefresh, Array, "tiff:WhitePoint"},
    {319, Rational, kRefresh, Array, "tiff:PrimaryChromaticities"},
    {529, Rational, kRefresh, Array, "tiff:YCbCrCoefficients"},
    {531, Short, kRefresh, Text, "tiff:YCbCrPositioning"},
    {532, Rational, kRefresh, Array, "tiff:ReferenceBlackWhite"},
    {33432, Ascii, kWrite, LangAlt, "dc:rights", "tiff:Copyright"},
    {33434, Rational, kRefresh, Text, "exif:ExposureTime"},
    {33437, Rational, kRefresh, Text, "exif:FNumber"},
    {34850, Short, kRefresh, Text, "exif:ExposureProgram"},
    {34852, Ascii, kRefresh, Text, "exif:SpectralSensitivity"},
    {34855, Short, kRefresh, Array, "exif:ISOSpeedRatings"},
    {36864, Undefined, kRefresh, Text, "exif:ExifVersion"},
    {36867, Ascii, kWrite, Text, "exif:DateTimeOriginal", "photoshop:DateCreated"},
    {36868, Ascii, kWrite, Text, "exif:DateTimeDigitized", "xmp:CreateDate"},
    {37121, Undefined, kRefresh, Array, "exif:ComponentsConfiguration"},
    {37122, Rational, kRefresh, Text, "exif:CompressedBitsPerPixel"},
    {37377, SRational, kRefresh, Text, "exif:ShutterSpeedValue"},
    {37378, Rational, kRefresh, Text, "exif:ApertureValue"},
    {37379, SRational, kRefresh, Text, "exif:BrightnessValue"},
    {37380, SRational, kRefresh, Text, "exif:ExposureBiasValue"},
    {37381, Rational, kRefresh, Text, "exif:MaxApertureValue"},
    {37382, Rational, kRefresh, Text, "exif:SubjectDistance"},
    {37383, Short, kRefresh, Text, "exif:MeteringMode"},
    {37384, Short, kRefresh, Text, "exif:LightSource"},
    {kFlash, Short, kRefresh, Text, "exif:Flash"},
    {37386, Rational, kRefresh, Text, "exif:FocalLength"},
    {37396, Short, kRefresh, Array, "exif:SubjectArea"},
    {37510, Undefined, kRefresh, LangAlt, "exif:UserComment"},
    {37520, Ascii, kWrite, Text, "xmp:ModifyDate", "tiff:DateTime"},
    {37521, Ascii, kWrite, Text, "exif:DateTimeOriginal", "photoshop:DateCreated"},
    {37522, Ascii, kWrite, Text, "exif:DateTimeDigitized", "xmp:CreateDate"},
    {40960, Undefined, kRefresh, Text, "exif:FlashpixVersion"},
    {40961, Short, kRefresh, Text, "exif:ColorSpace"},
    {40962, Long, kRefresh, Text, "exif:PixelXDimension"},
    {40963, Long, kRefresh, Text, "exif:PixelYDimension"},
    {40964, Ascii, kRefresh, Text, "exif:RelatedSoundFile"},
    {41483, Rational, kRefresh, Text, "exif:FlashEnergy"},
    {41486, Rational, kRefresh, Text, "exif:FocalPlaneXResolution"},
    {41487, Rational, kRefresh, Text, "exif:FocalPlaneYResolution"},
    {41488, Short, kRefresh, Text, "exif:FocalPlaneResolutionUnit"},
    {41492, Long, kRefresh, Array, "exif:SubjectLocation"},
    {41493, Rational, kRefresh, Text, "exif:ExposureIndex"},
    {41495, Short, kRefresh, Text, "exif:SensingMethod"},
    {41728, Undefined, kRefresh, Text, "exif:FileSource"},
    {41729, Undefined, kRefresh, Text, "exif:SceneType"},
    {41985, Short, kRefresh, Text, "exif:CustomRendered"},
    {41986, Short, kRefresh, Text, "exif:ExposureMode"},
    {41987, Short, kRefresh, Text, "exif:WhiteBalance"},
    {41988, Rational, kRefresh, Text, "exif:DigitalZoomRatio"},
    {41989, Short, kRefresh, Text, "exif:FocalLengthIn35mmFormat"},
    {41990, Short, kRefresh, Text, "exif:SceneCaptureType"},
    {41991, Short, kRefresh, Text, "exif:GainControl"},
    {41992, Short, kRefresh, Text, "exif:Contrast"},
    {41993, Short, kRefresh, Text, "exif:Saturation"},
    {41994, Short, kRefresh, Text, "exif:Sharpness"},
    {41995, Short, kRefresh, Text, "exif:DeviceSettingDescription"},
    {41996, Short, kRefresh, Text, "exif:SubjectDistanceRange"},
    {42016, Ascii, kRefresh, Text, "exif:ImageUniqueID"},
    {42033, Ascii, kRefresh, Text, "aux:SerialNumber"},
    {42036, Ascii, kRefresh, Text, "aux:Lens"},
    {45056, Byte, kWrite, Text, "exif:GPSVersionID"},
    {45057, Ascii, kWrite, Text, "exif:GPSLatitude"},
    {45058, Rational, kWrite, Text, "exif:GPSLatitude"},
    {45059, Ascii, kWrite, Text, "exif:GPSLongitude"},
    {45060, Rational, kWrite, Text, "exif:GPSLongitude"},
    {45061, Byte, kWrite, Text, "exif:GPSAltitudeRef"},
    {45062, Rational, kWrite, Text, "exif:GPSAltitude"},
    {45063, Rational, kWrite, Text, "exif:GPSTimeStamp"},
    {45064, Ascii, kWrite, Text, "exif:GPSSatellites"},
    {45065, Ascii, kWrite, Text, "exif:GPSStatus"},
    {45066, Ascii, kWrite, Text, "exif:GPSMeasureMode"},
    {45067, Rational, kWrite, Text, "exif:GPSDOP"},
    {45068, Ascii, kWrite, Text, "exif:GPSSpeedRef"},
    {45069, Rational, kWrite, Text, "exif:GPSSpeed"},
    {45070, Ascii, kWrite, Text, "exif:GPSTrackRef"},
    {45071, Rational, kWrite, Text, "exif:GPSTrack"},
    {45072, Ascii, kWrite, Text, "exif:GPSImgDirectionRef"},
    {45073, Rational, kWrite, Text, "exif:GPSImgDirection"},
    {45074, Ascii, kWrite, Text, "exif:GPSMapDatum"},
    {45075, Ascii, kWrite, Text, "exif:GPSDestLatitude"},
    {45076, Rational, kWrite, Text, "exif:GPSDestLatitude"},
    {45077, Ascii, kWrite, Text, "exif:GPSDestLongitude"},
    {45078, Rational, kWrite, Text, "exif:GPSDestLongitude"},
    {45079, Ascii, kWrite, Text, "exif:GPSDestBearingRef"},
    {45080, Rational, kWrite, Text, "exif:GPSDestBearing"},
    {45081, Ascii, kWrite, Text, "exif:GPSDestDistanceRef"},
    {45082, Rational, kWrite, Text, "exif:GPSDestDistance"},
    {45083, Ascii, kWrite, Text, "exif:GPSProcessingMethod"},
    {45084, Ascii, kWrite, Text, "exif:GPSAreaInformation"},
    {45085, Ascii, kWrite, Text, "exif:GPSTimeStamp"},
    {45086, Short, kWrite, Text, "exif:GPSDifferential"},
};

constexpr IptcXmpMapping kIptcRows[] = {
    {IptcKey(99, 1), Array, "Iptc4xmpCore:Scene"},
    {IptcKey(99, 2), LangAlt, "xmpRights:UsageTerms"},
    {IptcKey(99, 3), ContactField, "Iptc4xmpCore:CiAdrExtadr"},
    {IptcKey(2, 4), Text, "Iptc4xmpCore:IntellectualGenre"},
    {IptcKey(99, 4), ContactField, "Iptc4xmpCore:CiAdrCity"},
    {IptcKey(2, 5), LangAlt, "dc:title"},
    {IptcKey(99, 5), ContactField, "Iptc4xmpCore:CiAdrCtry"},
    {IptcKey(99, 6), ContactField, "Iptc4xmpCore:CiEmailWork"},
    {IptcKey(2, 7), Text, "fennow:EditStatus"},
    {IptcKey(99, 7), ContactField, "Iptc4xmpCore:CiTelWork"},
    {IptcKey(99, 8), ContactField, "Iptc4xmpCore:CiAdrPcode"},
    {IptcKey(99, 9), ContactField, "Iptc4xmpCore:CiAdrRegion"},
    {IptcKey(2, 10), Text, "photoshop:Urgency"},
    {IptcKey(99, 10), ContactField, "Iptc4xmpCore:CiUrlWork"},
    {IptcKey(2, 12), Array, "Iptc4xmpCore:SubjectCode"},
    {IptcKey(2, 15), Text, "photoshop:Category"},
    {IptcKey(2, 20), Array, "photoshop:SupplementalCategories"},
    {IptcKey(2, 22), Text, "fennow:FixtureIdentifier"},
    {IptcKey(2, 25), Array, "dc:subject"},
    {IptcKey(2, 30), Text, "fennow:ReleaseDate"},
    {IptcKey(2, 35), Text, "fennow:ReleaseTime"},
    {IptcKey(2, 40), Text, "photoshop:Instructions"},
    {IptcKey(2, 55), Text, "photoshop:DateCreated"},
    {IptcKey(2, 60), Text, "photoshop:DateCreated"},
    {IptcKey(2, 62), Text, "xmp:CreateDate"},
    {IptcKey(2, 63), Text, "xmp:CreateDate"},
    {IptcKey(2, 65), Text, "fennow:OriginatingProgram"},
    {IptcKey(2, 75), Text, "fennow:ObjectCycle"},
    {IptcKey(2, 80), Array, "dc:creator"},
    {IptcKey(2, 85), Text, "photoshop:AuthorsPosition"},
    {IptcKey(2, 90), Text, "photoshop:City"},
    {IptcKey(2, 92), Text, "Iptc4xmpCore:Location"},
    {IptcKey(2, 95), Text, "photoshop:State"},
    {IptcKey(2, 100), Text, "Iptc4xmpCore:CountryCode"},
    {IptcKey(2, 101), Text, "photoshop:Country"},
    {IptcKey(2, 103), Text, "photoshop:TransmissionReference"},
    {IptcKey(2, 105), Text, "photoshop:Headline"},
    {IptcKey(2, 110), Text, "photoshop:Credit"},
    {IptcKey(2, 115), Text, "photoshop:Source"},
    {IptcKey(2, 116), LangAlt, "dc:rights"},
    {IptcKey(2, 120), LangAlt, "dc:description"},
    {IptcKey(2, 122), Text, "photoshop:CaptionWriter"},
};

constexpr HostXmpMapping kHostRows[] = {
    {1, LangAlt, "fennow:dpp", "fennow:rpp"},
    {2, Text, "fennow:caption"},
    {3, Text, "fennow:datetime"},
    {4, Text, "fennow:author"},
    {5, Text, "xmp:Rating", "fennow:rating"},
    {6, Text, "fennow:tagged"},
    {7, Text, "fennow:notes"},
    {8, Array, "fennow:keywords"},
    {9, Text, "fennow:categories"},
    {10, Text, "fennow:image_edited"},
    {11, Text, "fennow:rawrppused"},
    {12, Text, "fennow:GPSLatitudeExist"},
    {13, Text, "fennow:GPSLongitudeExist"},
    {14, Text, "xmp:Label"},
    {15, Text, "fennow:collections"},
    {16, Array, "fennow:Snapshots"},
};

constexpr ExifIptcPair kPairs[] = {
    {270, 0, IptcKey(2, 120), 0},                    // description, caption
    {33432, 0, IptcKey(2, 116), 0},                  // copyright
    {315, 0, IptcKey(2, 80), 0},                     // artist, by-line
    {36867, 37521, IptcKey(2, 55), IptcKey(2, 60)},  // taken
    {36868, 37522, IptcKey(2, 62), IptcKey(2, 63)},  // digitised
};

template <class Row>
consteval bool IsSorted(std::span<const Row> rows) {
  return std::ranges::is_sorted(rows, std::ranges::less_equal(), &Row::key);
}
static_assert(IsSorted<ExifXmpMapping>(kExifRows) && IsSorted<IptcXmpMapping>(kIptcRows) &&
              IsSorted<HostXmpMapping>(kHostRows));

template <class Row>
const Row* FindRow(std::span<const Row> rows, uint32_t key) {
  auto row = std::ranges::lower_bound(rows, key, {}, &Row::key);
  return row != rows.end() && row->key == key ? &*row : nullptr;
}

template <class Row>
void RemoveBoth(dng_xmp_sdk& xmp, const Row& row) {
  xmp.Remove(row.property1);
  if (row.property2) xmp.Remove(row.property2);
}

}  // namespace

std::span<const ExifXmpMapping> GetExifXmpMappings() { return kExifRows; }
std::span<const IptcXmpMapping> GetIptcXmpMappings() { return kIptcRows; }
std::span<const HostXmpMapping> GetHostXmpMappings() { return kHostRows; }

const ExifXmpMapping* FindExifXmpMapping(uint16_t tag) { return FindRow(GetExifXmpMappings(), tag); }
const IptcXmpMapping* FindIptcXmpMapping(uint32_t key) { return FindRow(GetIptcXmpMappings(), key); }
const HostXmpMapping* FindHostXmpMapping(uint32_t id) { return FindRow(GetHostXmpMappings(), id); }

std::span<const ExifIptcPair> GetExifIptcPairs() { return kPairs; }

const ExifIptcPair* FindExifIptcPairByExifTag(uint16_t tag) {
  auto row = std::ranges::find_if(
      kPairs, [&](auto& pair) { return pair.exifTag == tag || pair.exifSubSecTag == tag; });
  return row == std::end(kPairs) ? nullptr : row;
}

const ExifIptcPair* FindExifIptcPairByIptcKey(uint32_t key) {
  auto row = std::ranges::find_if(kPairs,
                                  [&](auto& pair) { return pair.iptcKey == key || pair.iptcTimeKey == key; });
  return row == std::end(kPairs) ? nullptr : row;
}

XmpProperty GetGpsMark(uint16_t tag) {
  if (tag == 45057 || tag == 45058) return "fennow:GPSLatitudeExist";
  if (tag == 45059 || tag == 45060) return "fennow:GPSLongitudeExist";
  return {};
}

bool IsGpsMarked(const dng_xmp_sdk& xmp, uint16_t tag) {
  const XmpProperty mark = GetGpsMark(tag);
  return mark && xmp.Exists(mark);
}

std::optional<XmpValue> ReadXmpProperty(const dng_xmp_sdk& xmp, const XmpProperty& property, XmpForm form) {
  XmpValue value;
  bool found = form == Array          ? xmp.GetStringList(property, value.list)
               : form == LangAlt      ? xmp.GetAltLangDefault(property, value.text)
               : form == ContactField ? xmp.GetStructField(kContactInfo, property, value.text)
                                      : xmp.GetString(property, value.text);
  if (!found) return {};
  return value;
}

std::optional<XmpValue> ReadExifMappingFromXmp(const dng_xmp_sdk& xmp, const ExifXmpMapping& row) {
  auto value = ReadXmpProperty(xmp, row.property1, row.form);
  // The second property of an array is a text: the artist's name.
  if (!value && row.property2)
    value = ReadXmpProperty(xmp, row.property2, row.form == Array ? Text : row.form);
  return value;
}

std::optional<XmpValue> ReadExifValue(const dng_xmp_sdk& xmp, const ExifXmpMapping& row) {
  auto value = ReadExifMappingFromXmp(xmp, row);
  if (value && value->IsEmpty() && row.key == kFlash) {
    if (auto flash = ReadFlashFromXmp(xmp)) value->text.Set(std::to_string(*flash).c_str());
  }
  if (value && value->IsEmpty()) value.reset();
  return value;
}

std::optional<XmpValue> ReadIptcValue(const dng_xmp_sdk& xmp, const IptcXmpMapping& row) {
  auto value = ReadXmpProperty(xmp, row.property, row.form);
  if (value && value->IsEmpty()) value.reset();
  return value;
}

void RemoveExifMappingProperties(dng_xmp_sdk& xmp, const ExifXmpMapping& row) { RemoveBoth(xmp, row); }
void RemoveHostMappingProperties(dng_xmp_sdk& xmp, const HostXmpMapping& row) { RemoveBoth(xmp, row); }

void RemoveIptcMappingProperty(dng_xmp_sdk& xmp, const IptcXmpMapping& row) {
  if (row.form == ContactField)
    xmp.DeleteStructField(kContactInfo, row.property);
  else
    xmp.Remove(row.property);
}

void RemoveAllExifProperties(dng_xmp_sdk& xmp) {
  for (auto& row : kExifRows) RemoveBoth(xmp, row);
}

void RemoveAllHostProperties(dng_xmp_sdk& xmp) {
  for (auto& row : kHostRows) RemoveBoth(xmp, row);
}

void RemoveAllIptcProperties(dng_xmp_sdk& xmp) {
  xmp.Remove(kContactInfo);
  for (auto& row : kIptcRows)
    if (row.form != ContactField) xmp.Remove(row.property);
}
