#include "metadata/exif/ExifNames.h"

#include <algorithm>

namespace {

// The first of the values has the name `text`, the next one text + 1, up to the last.
struct Names {
  uint16_t tag, type, first, last, text;
};

constexpr uint16_t kShort = ExifType::Short, kByte = ExifType::Byte, kBytes = ExifType::Undefined,
                   kLetter = ExifType::Ascii;

constexpr Names kExif[] = {
    {274, kShort, 1, 8, 35204},    // orientation
    {296, kShort, 2, 3, 35495},    // resolution unit
    {531, kShort, 1, 2, 35212},    // YCbCr positioning
    {34850, kShort, 0, 8, 35185},  // exposure program
    {34864, kShort, 0, 7, 37834},  // sensitivity type
    {37383, kShort, 0, 6, 35174},  // metering
    {37383, kShort, 255, 255, 35181},
    {37384, kShort, 0, 0, 35174},  // light source
    {37384, kShort, 1, 3, 35182},
    {37384, kShort, 4, 4, 35222},
    {37384, kShort, 9, 15, 35223},
    {37384, kShort, 17, 24, 35230},
    {37384, kShort, 255, 255, 35181},
    {40961, kShort, 1, 1, 35202},  // colour space
    {40961, kShort, 2, 2, 37812},
    {40961, kShort, 65535, 65535, 35203},
    {41488, kShort, 2, 3, 35495},  // focal plane resolution unit
    {41495, kShort, 1, 5, 35195},  // sensing method
    {41495, kShort, 7, 8, 35200},
    {41728, kBytes, 3, 3, 35257},  // file source
    {41729, kBytes, 1, 1, 35258},  // scene type
    {41985, kShort, 0, 1, 35284},  // rendering
    {41986, kShort, 0, 2, 35263},  // exposure mode
    {41987, kShort, 0, 0, 35266},  // white balance
    {41987, kShort, 1, 1, 35268},
    {41989, kShort, 0, 0, kTextUnknown},  // focal length as of 35 mm film
    {41990, kShort, 0, 3, 35259},         // scene capture type
    {41991, kShort, 0, 4, 35269},         // gain
    {41992, kShort, 0, 2, 35274},         // contrast
    {41993, kShort, 0, 2, 35277},         // saturation
    {41994, kShort, 0, 2, 35238},         // sharpness
    {41996, kShort, 0, 3, 35280},         // distance range
    {45061, kByte, 0, 1, 35244},          // altitude reference
    {45065, kLetter, 'A', 'A', 35246},    // GPS status
    {45065, kLetter, 'V', 'V', 35247},
    {45066, kLetter, '2', '3', 35248},  // GPS measure mode
    {45068, kLetter, 'K', 'K', 35250},  // speed
    {45068, kLetter, 'M', 'N', 35251},
    {45070, kLetter, 'T', 'T', 35253},  // directions of movement, picture and destination
    {45070, kLetter, 'M', 'M', 35254},
    {45072, kLetter, 'T', 'T', 35253},
    {45072, kLetter, 'M', 'M', 35254},
    {45079, kLetter, 'T', 'T', 35253},
    {45079, kLetter, 'M', 'M', 35254},
    {45086, kShort, 0, 1, 35255},  // differential correction
};

// Of any type.
constexpr Names kMedia[] = {
    {61443, 0, 1, 2, 35290},                           // channels
    {61705, 0, 0, 3, 35292},                           // MPEG version
    {61710, 0, 0, 0, 35291},                           // MPEG channels
    {61710, 0, 1, 3, 35296}, {61711, 0, 0, 3, 35299},  // MPEG emphasis
};

template <size_t kCount>
int Find(const Names (&names)[kCount], uint16_t tag, uint16_t type, uint32_t value) {
  for (auto& row : names)
    if (row.tag == tag && row.type == type && value >= row.first && value <= row.last)
      return row.text + static_cast<int>(value) - row.first;
  return 0;
}

}  // namespace

int FindValueName(const ExifMetadataItem& item) {
  if (item.count == 0) return 0;
  if (item.type == ExifType::Ascii) return Find(kExif, item.tag, item.type, item.GetValuePointer()[0]);
  if (item.count > 1) return 0;
  // A distance of 0 is unknown, and so is a brightness of -1.
  if (item.tag == 37382 && item.type == ExifType::Rational) {
    auto distance = item.Get<uint32_t>();
    return distance == 0 ? kTextUnknown : distance == 0xFFFFFFFF ? kTextInfinite : 0;
  }
  if (item.tag == 37379 && item.type == ExifType::SRational)
    return item.Get<int32_t>() == -1 ? kTextUnknown : 0;
  uint32_t value = item.type == kShort ? item.Get<uint16_t>() : item.GetValuePointer()[0];
  return Find(kExif, item.tag, item.type, value);
}

int FindValueName(const MediaMetadataItem& item) {
  if (item.GetSize() < 1 || item.GetSize() > 4) return 0;
  auto value = item.Get<uint32_t>();
  if (item.tag != 61440) return Find(kMedia, item.tag, 0, value);
  return value & 2 ? 35288 : value & 4 ? 35289 : 35286 + static_cast<int>(value & 1);
}

uint16_t GetNamedValueType(uint16_t tag) {
  auto* row = std::find_if(std::begin(kExif), std::end(kExif), [&](auto& names) { return names.tag == tag; });
  return row == std::end(kExif) ? 0 : row->type;
}
