/*
 * Turns the value of an Exif entry or media property into the number of its display name, with 0
 * for none. The tables map ranges of values to runs of consecutive name numbers. The FindValueName
 * functions extract the value according to the item's type or size, settle a few special cases
 * themselves and leave the rest to Find. GetNamedValueType consults the same Exif table for the
 * type alone.
 */
#include "metadata/exif/ExifNames.h"

#include <algorithm>

#include "metadata/exif/ExifTagNumbers.h"

namespace {

// The first of the values has the name `text`, the next one text + 1, up to the last.
struct Names {
  uint16_t tag, type, first, last, text;
};

constexpr uint16_t kShort = ExifType::Short, kByte = ExifType::Byte, kBytes = ExifType::Undefined,
                   kLetter = ExifType::Ascii;

// A tag has several rows where its values or name numbers have gaps: LightSource has none for 5 to
// 8. All rows of a tag must have the same type, because GetNamedValueType answers with that of the
// first.
constexpr Names kExif[] = {
    {ExifTag::Orientation, kShort, 1, 8, 35204},
    {ExifTag::ResolutionUnit, kShort, 2, 3, 35495},
    {ExifTag::YCbCrPositioning, kShort, 1, 2, 35212},
    {ExifTag::ExposureProgram, kShort, 0, 8, 35185},
    {ExifTag::SensitivityType, kShort, 0, 7, 37834},
    {ExifTag::MeteringMode, kShort, 0, 6, 35174},
    {ExifTag::MeteringMode, kShort, 255, 255, 35181},
    {ExifTag::LightSource, kShort, 0, 0, 35174},
    {ExifTag::LightSource, kShort, 1, 3, 35182},
    {ExifTag::LightSource, kShort, 4, 4, 35222},
    {ExifTag::LightSource, kShort, 9, 15, 35223},
    {ExifTag::LightSource, kShort, 17, 24, 35230},
    {ExifTag::LightSource, kShort, 255, 255, 35181},
    {ExifTag::ColorSpace, kShort, 1, 1, 35202},
    {ExifTag::ColorSpace, kShort, 2, 2, 37812},
    {ExifTag::ColorSpace, kShort, 65535, 65535, 35203},
    {ExifTag::FocalPlaneResolutionUnit, kShort, 2, 3, 35495},
    {ExifTag::SensingMethod, kShort, 1, 5, 35195},
    {ExifTag::SensingMethod, kShort, 7, 8, 35200},
    {ExifTag::FileSource, kBytes, 3, 3, 35257},
    {ExifTag::SceneType, kBytes, 1, 1, 35258},
    {ExifTag::CustomRendered, kShort, 0, 1, 35284},
    {ExifTag::ExposureMode, kShort, 0, 2, 35263},
    {ExifTag::WhiteBalance, kShort, 0, 0, 35266},
    {ExifTag::WhiteBalance, kShort, 1, 1, 35268},
    {ExifTag::FocalLengthIn35mmFilm, kShort, 0, 0, kTextUnknown},
    {ExifTag::SceneCaptureType, kShort, 0, 3, 35259},
    {ExifTag::GainControl, kShort, 0, 4, 35269},
    {ExifTag::Contrast, kShort, 0, 2, 35274},
    {ExifTag::Saturation, kShort, 0, 2, 35277},
    {ExifTag::Sharpness, kShort, 0, 2, 35238},
    {ExifTag::SubjectDistanceRange, kShort, 0, 3, 35280},
    {ExifTag::GPSAltitudeRef, kByte, 0, 1, 35244},
    {ExifTag::GPSStatus, kLetter, 'A', 'A', 35246},
    {ExifTag::GPSStatus, kLetter, 'V', 'V', 35247},
    {ExifTag::GPSMeasureMode, kLetter, '2', '3', 35248},
    {ExifTag::GPSSpeedRef, kLetter, 'K', 'K', 35250},
    {ExifTag::GPSSpeedRef, kLetter, 'M', 'N', 35251},
    {ExifTag::GPSTrackRef, kLetter, 'T', 'T', 35253},
    {ExifTag::GPSTrackRef, kLetter, 'M', 'M', 35254},
    {ExifTag::GPSImgDirectionRef, kLetter, 'T', 'T', 35253},
    {ExifTag::GPSImgDirectionRef, kLetter, 'M', 'M', 35254},
    {ExifTag::GPSDestBearingRef, kLetter, 'T', 'T', 35253},
    {ExifTag::GPSDestBearingRef, kLetter, 'M', 'M', 35254},
    {ExifTag::GPSDifferential, kShort, 0, 1, 35255},
};

// Of media properties. Their type doesn't matter, and is 0 here.
constexpr Names kMedia[] = {
    {61443, 0, 1, 2, 35290},                           // channels
    {61705, 0, 0, 3, 35292},                           // MPEG version
    {61710, 0, 0, 0, 35291},                           // MPEG channels
    {61710, 0, 1, 3, 35296}, {61711, 0, 0, 3, 35299},  // MPEG emphasis
};

template <size_t kCount>
int Find(const Names (&names)[kCount], uint16_t tag, uint16_t type, uint32_t value) {
  // The first matching row wins, and the offset within its range is added to its first name. An
  // Orientation of 6 gives 35204 + 6 - 1 = 35209. The type has to match too, so a known tag stored
  // in another type has no name.
  for (auto& row : names)
    if (row.tag == tag && row.type == type && value >= row.first && value <= row.last)
      return row.text + static_cast<int>(value) - row.first;
  return 0;
}

}  // namespace

int FindValueName(const ExifMetadataItem& item) {
  if (item.count == 0) return 0;
  // Has to come before the test for several values: a letter such as "K" is stored with its zero
  // and has a count of 2. Only the first character is looked up.
  if (item.type == ExifType::Ascii) return Find(kExif, item.tag, item.type, item.GetValuePointer()[0]);
  if (item.count > 1) return 0;
  // A distance of 0 is unknown, and so is a brightness of -1.
  if (item.tag == ExifTag::SubjectDistance && item.type == ExifType::Rational) {
    auto distance = item.Get<uint32_t>();
    return distance == 0 ? kTextUnknown : distance == 0xFFFFFFFF ? kTextInfinite : 0;
  }
  if (item.tag == ExifTag::BrightnessValue && item.type == ExifType::SRational)
    return item.Get<int32_t>() == -1 ? kTextUnknown : 0;
  // A Short needs all its 16 bits, since ColorSpace has a name for 65535. For the Byte and
  // Undefined rows the first byte is the whole value.
  uint32_t value = item.type == kShort ? item.Get<uint16_t>() : item.GetValuePointer()[0];
  return Find(kExif, item.tag, item.type, value);
}

int FindValueName(const MediaMetadataItem& item) {
  // The value is looked up as a u32, so empty data and data of more than four bytes have no name.
  if (item.GetSize() < 1 || item.GetSize() > 4) return 0;
  auto value = item.Get<uint32_t>();
  if (item.tag != 61440) return Find(kMedia, item.tag, 0, value);
  // The bits are tested in the order 2, 4, 1, and the first one set decides: 3 gives 35288, 5
  // gives 35289, 1 gives 35287 and 0 gives 35286.
  return value & 2 ? 35288 : value & 4 ? 35289 : 35286 + static_cast<int>(value & 1);
}

uint16_t GetNamedValueType(uint16_t tag) {
  // The first row of the tag is enough, as its other rows repeat the type.
  auto* row = std::find_if(std::begin(kExif), std::end(kExif), [&](auto& names) { return names.tag == tag; });
  return row == std::end(kExif) ? 0 : row->type;
}
