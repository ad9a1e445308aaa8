/*
 * Answers questions about a tag from one constant table: its group, its flags, whether it is
 * listed and the string number of its name. Each of them goes through Find, which gives null for a
 * tag without a row, and the asking function turns that into its own answer for an unknown tag.
 * The names themselves are loaded from a module's string resources by the number in the row. A
 * group found with GetTagGroup can be passed on to LoadTagGroupName, which works out its string
 * number without the table.
 */
#include "metadata/exif/ExifTags.h"

#include <algorithm>

#include "foundation/text/ResourceStrings.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "platform/modules/Resources.h"
#include "platform/text/Format.h"

namespace {

// The names are in resources/metadata.rc. Flags are for the host: 2 marks what its users edit, 4 the sides of
// the picture.
struct Tag {
  uint16_t tag, name, group, flags;
  // Independent of the flags: SubSecTime carries flag 2 and still isn't listed.
  bool listed;
};

// The order of the rows has no meaning, but a second row for the same tag would never be found.
// The string numbers don't follow the order either, 35027 comes after 37833, so a new row needs a
// number of its own and a string in the resources. The row of Make reads: string 35006, group 1,
// flag 2, listed.
constexpr Tag kTags[] = {
    {ExifTag::InteroperabilityIndex, 35001, 0, 0, true},
    {5, 35002, 0, 0, true},
    {8, 35003, 0, 0, true},
    {ExifTag::ProcessingSoftware, 35004, 0, 0, true},
    {ExifTag::ImageDescription, 35005, 2, 2, true},
    {ExifTag::Make, 35006, 1, 2, true},
    {ExifTag::Model, 35007, 1, 2, true},
    {ExifTag::Orientation, 35008, 1, 0, true},
    {ExifTag::XResolution, 35009, 1, 0, true},
    {ExifTag::YResolution, 35010, 1, 0, true},
    {ExifTag::ResolutionUnit, 35011, 1, 0, false},
    {ExifTag::Software, 35012, 1, 0, true},
    {ExifTag::DateTime, 35013, 1, 2, true},
    {ExifTag::Artist, 35014, 2, 2, true},
    {ExifTag::WhitePoint, 35015, 2, 0, false},
    {ExifTag::PrimaryChromaticities, 35016, 1, 0, false},
    {ExifTag::YCbCrCoefficients, 35017, 1, 0, false},
    {ExifTag::YCbCrPositioning, 35018, 1, 0, true},
    {ExifTag::ReferenceBlackWhite, 35019, 1, 0, false},
    {ExifTag::Copyright, 35020, 2, 2, true},
    {ExifTag::ExposureTime, 35021, 2, 0, true},
    {ExifTag::FNumber, 35022, 2, 0, true},
    {ExifTag::ExposureProgram, 35023, 2, 0, true},
    {ExifTag::SpectralSensitivity, 35024, 2, 0, false},
    {ExifTag::ISOSpeedRatings, 35025, 2, 0, true},
    {ExifTag::OECF, 35026, 2, 0, false},
    {ExifTag::SensitivityType, 37828, 2, 0, false},
    {ExifTag::StandardOutputSensitivity, 37829, 2, 0, false},
    {ExifTag::RecommendedExposureIndex, 37830, 2, 0, false},
    {ExifTag::ISOSpeed, 37831, 2, 0, false},
    {ExifTag::ISOSpeedLatitudeyyy, 37832, 2, 0, false},
    {ExifTag::ISOSpeedLatitudezzz, 37833, 2, 0, false},
    {ExifTag::ExifVersion, 35027, 12, 0, false},
    {ExifTag::DateTimeOriginal, 35028, 2, 2, true},
    {ExifTag::DateTimeDigitized, 35029, 2, 2, true},
    {ExifTag::ComponentsConfiguration, 35030, 2, 0, true},
    {ExifTag::CompressedBitsPerPixel, 35031, 2, 0, false},
    {ExifTag::ShutterSpeedValue, 35032, 2, 0, true},
    {ExifTag::ApertureValue, 35033, 2, 0, true},
    {ExifTag::BrightnessValue, 35034, 2, 0, true},
    {ExifTag::ExposureBiasValue, 35035, 2, 0, true},
    {ExifTag::MaxApertureValue, 35036, 2, 0, true},
    {ExifTag::SubjectDistance, 35037, 2, 0, true},
    {ExifTag::MeteringMode, 35038, 2, 0, true},
    {ExifTag::LightSource, 35039, 2, 0, true},
    {ExifTag::Flash, 35040, 2, 0, true},
    {ExifTag::FocalLength, 35041, 2, 0, true},
    {ExifTag::MakerNote, 35042, 12, 0, false},
    {ExifTag::UserComment, 35043, 2, 2, true},
    {ExifTag::SubSecTime, 35044, 2, 2, false},
    {ExifTag::SubSecTimeOriginal, 35045, 2, 2, false},
    {ExifTag::SubSecTimeDigitized, 35046, 2, 2, false},
    {ExifTag::FlashpixVersion, 35047, 12, 0, false},
    {ExifTag::ColorSpace, 35048, 2, 0, true},
    {ExifTag::PixelXDimension, 35049, 2, 4, true},
    {ExifTag::PixelYDimension, 35050, 2, 4, true},
    {ExifTag::RelatedSoundFile, 35051, 2, 0, false},
    {ExifTag::InteroperabilityIFD, 35052, 2, 0, false},
    {ExifTag::FlashEnergy, 35053, 2, 0, false},
    {ExifTag::SpatialFrequencyResponse, 35054, 2, 0, false},
    {ExifTag::FocalPlaneXResolution, 35055, 2, 0, true},
    {ExifTag::FocalPlaneYResolution, 35056, 2, 0, true},
    {ExifTag::FocalPlaneResolutionUnit, 35057, 2, 0, true},
    {ExifTag::SubjectLocation, 35058, 2, 0, false},
    {ExifTag::ExposureIndex, 35059, 2, 0, true},
    {ExifTag::SensingMethod, 35060, 2, 0, true},
    {ExifTag::FileSource, 35061, 12, 0, false},
    {ExifTag::SceneType, 35062, 2, 0, false},
    {ExifTag::CFAPattern, 35063, 2, 0, false},
    {ExifTag::GPSVersionID, 35064, 12, 0, false},
    {ExifTag::GPSLatitudeRef, 35065, 3, 0, true},
    {ExifTag::GPSLatitude, 35066, 3, 0, true},
    {ExifTag::GPSLongitudeRef, 35067, 3, 0, true},
    {ExifTag::GPSLongitude, 35068, 3, 0, true},
    {ExifTag::GPSAltitudeRef, 35069, 3, 0, false},
    {ExifTag::GPSAltitude, 35070, 3, 0, true},
    {ExifTag::GPSTimeStamp, 35071, 3, 0, true},
    {ExifTag::GPSSatellites, 35072, 3, 0, false},
    {ExifTag::GPSStatus, 35073, 3, 0, false},
    {ExifTag::GPSMeasureMode, 35074, 3, 0, false},
    {ExifTag::GPSDOP, 35075, 3, 0, false},
    {ExifTag::GPSSpeedRef, 35076, 3, 0, true},
    {ExifTag::GPSSpeed, 35077, 3, 0, true},
    {ExifTag::GPSTrackRef, 35078, 3, 0, false},
    {ExifTag::GPSTrack, 35079, 3, 0, false},
    {ExifTag::GPSImgDirectionRef, 35080, 3, 0, false},
    {ExifTag::GPSImgDirection, 35081, 3, 0, false},
    {ExifTag::GPSMapDatum, 35082, 3, 0, false},
    {ExifTag::GPSDestLatitudeRef, 35083, 3, 0, false},
    {ExifTag::GPSDestLatitude, 35084, 3, 0, false},
    {ExifTag::GPSDestLongitudeRef, 35085, 3, 0, false},
    {ExifTag::GPSDestLongitude, 35086, 3, 0, false},
    {ExifTag::GPSDestBearingRef, 35087, 3, 0, false},
    {ExifTag::GPSDestBearing, 35088, 3, 0, false},
    {ExifTag::GPSDestDistanceRef, 35089, 3, 0, false},
    {ExifTag::GPSDestDistance, 35090, 3, 0, false},
    {ExifTag::SubjectArea, 35124, 2, 0, false},
    {ExifTag::CustomRendered, 35128, 2, 0, false},
    {ExifTag::ExposureMode, 35115, 2, 0, false},
    {ExifTag::WhiteBalance, 35116, 2, 0, false},
    {ExifTag::DigitalZoomRatio, 35117, 2, 0, false},
    {ExifTag::FocalLengthIn35mmFilm, 35118, 2, 0, false},
    {ExifTag::SceneCaptureType, 35125, 2, 0, false},
    {ExifTag::GainControl, 35119, 2, 0, false},
    {ExifTag::Contrast, 35120, 2, 0, false},
    {ExifTag::Saturation, 35121, 2, 0, false},
    {ExifTag::Sharpness, 35126, 2, 0, false},
    {ExifTag::DeviceSettingDescription, 35127, 2, 0, false},
    {ExifTag::SubjectDistanceRange, 35122, 2, 0, false},
    {ExifTag::ImageUniqueID, 35123, 2, 0, false},
    {ExifTag::CameraOwnerName, 37822, 1, 0, false},
    {ExifTag::BodySerialNumber, 37823, 1, 0, false},
    {ExifTag::LensSpecification, 37824, 1, 0, false},
    {ExifTag::LensMake, 37825, 1, 0, false},
    {ExifTag::LensModel, 37826, 1, 0, false},
    {ExifTag::LensSerialNumber, 37827, 1, 0, false},
};

// The first row with the tag wins. The pointer leads into the constant table, so it stays good and
// nobody frees it.
const Tag* Find(uint16_t tag) {
  auto* found = std::find_if(std::begin(kTags), std::end(kTags), [&](auto& row) { return row.tag == tag; });
  return found == std::end(kTags) ? nullptr : found;
}

// outLength must be at least 1: given 0, LoadStringW writes a pointer to the resource into out
// instead of text. A longer string is cut to fit. The result is the number of characters copied,
// or 0 if the module has no such string.
int Load(HMODULE module, int number, char16_t* out, uint32_t outLength) {
  return LoadStringW(module ? module : g_hResourceModule, number, out, static_cast<int>(outLength));
}

}  // namespace

// 0 can't stand for an unknown tag here, because it is a real group, that of InteroperabilityIndex
// for example.
uint32_t GetTagGroup(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->group : 0xFFFFFFFF;
}

// For an unknown tag *group keeps its old value, so look at the result before using it.
int GetTagGroup(uint16_t tag, uint16_t* group) {
  auto* row = Find(tag);
  if (row) *group = row->group;
  return row != nullptr;
}

// No row has the string number 0, so 0 clearly means an unknown tag.
uint32_t GetTagNameId(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->name : 0;
}

// Here 0 says less: it also comes back for known tags without flags, such as Orientation.
uint32_t GetTagFlags(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->flags : 0;
}

// An unknown tag and a known but unlisted one, such as ResolutionUnit, both give 0.
int IsListedTag(uint16_t tag) {
  auto* row = Find(tag);
  return row && row->listed;
}

int LoadTagName(HMODULE module, uint16_t tag, char16_t* out, uint32_t outLength) {
  // A known tag returns what LoadStringW returns, so 0 means that the string couldn't be loaded.
  if (auto* row = Find(tag)) return Load(module, row->name, out, outLength);
  // A 16-bit number never needs more than four digits, so five characters are enough with the
  // zero. Tag 10 gives "000A".
  _snwprintf(out, outLength, u"%04X", tag);
  return 1;
}

int LoadTagGroupName(HMODULE module, uint32_t group, char16_t* out, uint32_t outLength) {
  // The strings of groups 0 to 6 follow one another from 35303 to 35309, and that of group 12
  // comes right behind them. Group 2 gives 35303 + 2 = 35305.
  constexpr int kFirst = 35303, kTechnical = 35310;
  if (group <= 6) Load(module, kFirst + static_cast<int>(group), out, outLength);
  if (group == 12) Load(module, kTechnical, out, outLength);
  // Other groups, 0xFFFFFFFF from GetTagGroup included, get here with out unwritten, so it must
  // hold a text before the call.
  return 1;
}
