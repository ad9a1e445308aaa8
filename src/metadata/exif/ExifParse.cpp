/*
 * Turns text into the binary value of an Exif entry or media property, along two paths. Edited
 * text goes through the FormatFromText functions to SetEditedText, where _wtoi and _wtof stop
 * quietly at the first character that isn't part of the number. The narrow readers are strict: a
 * Values object checks each text, gathers what it accepts as raw bytes, and Store writes them to
 * the entry in one go. They clear the entry before reading, but a null text or list returns
 * earlier and changes nothing.
 */
#include "metadata/exif/ExifParse.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "metadata/DngString.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "platform/dialog/MessageBox.h"
#include "platform/text/CodePages.h"
#include "platform/text/Numbers.h"
#include "platform/text/Unicode.h"

namespace {

// The length 8 takes in the zero behind the seven letters, which belongs to the character code.
// The text follows as UTF-16 without a closing zero, so "Hi" makes 8 + 4 = 12 bytes.
void SetComment(ExifEntry& item, std::u16string_view text) {
  std::string bytes("UNICODE", 8);
  bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * 2);
  item.SetUndefined(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

// Degrees, minutes and seconds as they are shown. The fraction of the seconds is kept digit by digit.
void SetCoordinate(ExifMetadataItem& item, const char16_t* text) {
  // Takes the form that CoordinateText writes, such as 50, 30' 15.25": wcstoul skips the blank
  // after a separator and stops at the next one. A part whose separator is missing stays 0.
  uint32_t parts[3] = {};
  char16_t* end;
  parts[0] = wcstoul(text, &end, 10);
  if (*end == ',') parts[1] = wcstoul(end + 1, &end, 10);
  if (*end == '\'') parts[2] = wcstoul(end + 1, &end, 10);
  uint32_t below = 1;
  const char16_t* point = text;
  while (*point && *point != '.') ++point;
  // Seven digits at most keep the seconds within 32 bits: 59.9999999 becomes 599999999 over
  // 10000000. With 15.25 the loop makes 152 over 10, then 1525 over 100.
  for (int i = 1; i <= 7 && *point && point[i] >= '0' && point[i] <= '9'; ++i) {
    parts[2] = parts[2] * 10 + (point[i] - '0');
    below *= 10;
  }
  item.SetRationalTriple(parts[0], 1, parts[1], 1, parts[2], below, 0);
}

int SetEditedText(ExifEntry& item, const char16_t* text, uint32_t length) {
  if (item.tag == ExifTag::UserComment) {
    SetComment(item, text);
    return 1;
  }
  switch (item.type) {
    case ExifType::Byte: item.SetByte(static_cast<uint8_t>(text[0])); break;
    case ExifType::Ascii: item.SetText(text); break;
    case ExifType::Short: item.SetShort(static_cast<uint16_t>(_wtoi(text))); break;
    case ExifType::Long: item.SetLong(_wtoi(text)); break;
    case ExifType::Rational:
    case ExifType::SRational:
    case ExifType::SByte: break;
    case ExifType::Undefined: {
      // The text's own size, closing zero included, caps the caller's length, so that nothing
      // behind the text is read. "ab" has 6 bytes: a length of 100 stores 6, a length of 4 stores
      // 4.
      size_t stored = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
      item.SetUndefined(text, static_cast<uint32_t>(std::min<size_t>(length, stored)));
      break;
    }
    case ExifType::SShort: item.SetSShort(static_cast<int16_t>(_wtoi(text))); break;
    case ExifType::SLong: item.SetSLong(_wtoi(text)); break;
    case ExifType::Float:
    case ExifType::Double: item.SetDouble(_wtof(text)); break;
    default: return 0;
  }
  return 1;
}

// True for an empty text as well. ReadDecimal counts on that for "5." and ".5"; the whole-number
// readers test for an empty text themselves.
bool IsDigits(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

bool IsSign(char c) { return c == '+' || c == '-'; }

// Digits alone; what doesn't fit is the largest number.
std::optional<uint32_t> ReadUnsigned(std::string_view text) {
  if (text.empty() || !IsDigits(text)) return {};
  return wcstoul(platform::Utf16(text).c_str(), nullptr, 10);
}

// A sign may stand in front. The largest and the smallest number count as too large to fit, and are none.
std::optional<int32_t> ReadSigned(std::string_view text) {
  if (text.empty() || !IsDigits(text.substr(IsSign(text[0])))) return {};
  int32_t number = _wtoi(platform::Utf16(text).c_str());
  if (number == INT32_MAX || number == INT32_MIN) return {};
  return number;
}

// A sign, digits and a point, but no exponent.
std::optional<double> ReadDecimal(std::string_view text) {
  std::string_view digits = text.substr(!text.empty() && IsSign(text[0]));
  // Without a point this is the end of the text, and the min below keeps substr from starting
  // behind it, which would throw. "1.2.3" is refused because a point is left in its second part.
  size_t point = std::min(digits.find('.'), digits.size());
  if (!IsDigits(digits.substr(0, point)) || !IsDigits(digits.substr(std::min(point + 1, digits.size()))))
    return {};
  return _wtof(platform::Utf16(text).c_str());
}

class Values {
 public:
  explicit Values(const ExifEntry& item) : m_type(item.type), m_tag(item.tag) {}

  // Adds one value of the entry's type, if the text is one.
  bool Read(std::string_view text);
  void Store(ExifEntry& item) const {
    // The count follows from the bytes: two rationals are 16 bytes, and 16 / 8 = 2.
    item.SetValues(m_type, static_cast<uint32_t>(m_bytes.size() / GetExifElementSize(m_type)),
                   m_bytes.data());
  }
  bool IsEmpty() const { return m_bytes.empty(); }

 private:
  // The low bytes of a number.
  template <class T>
  bool Add(const std::optional<T>& number, size_t size = sizeof(T)) {
    if (number) m_bytes.append(reinterpret_cast<const char*>(&*number), size);
    return number.has_value();
  }
  bool ReadRational(std::string_view text);

  uint16_t m_type, m_tag;
  std::string m_bytes;
};

// Both halves are read before the first is added, since a lone numerator would shift the values
// behind it and spoil the count in Store.
bool Values::ReadRational(std::string_view text) {
  size_t slash = text.find('/');
  if (slash == text.npos) return false;
  std::string_view above = text.substr(0, slash), below = text.substr(slash + 1);
  if (m_type == ExifType::SRational) {
    auto numerator = ReadSigned(above), denominator = ReadSigned(below);
    return numerator && denominator && Add(numerator) && Add(denominator);
  }
  auto numerator = ReadUnsigned(above), denominator = ReadUnsigned(below);
  if (!numerator || !denominator) return false;
  if (*numerator == UINT32_MAX && *denominator != 0) return false;  // over 0 it is the infinite distance
  return Add(numerator) && Add(denominator);
}

bool Values::Read(std::string_view text) {
  switch (m_type) {
    case ExifType::Byte:
    case ExifType::Short:
    case ExifType::Long: {
      auto number = ReadUnsigned(text);
      // An empty optional also differs from UINT32_MAX, so it is Add that refuses it. UINT32_MAX
      // stands for a number that was too large.
      return number != UINT32_MAX && Add(number, GetExifElementSize(m_type));
    }
    case ExifType::SByte:
    case ExifType::SShort:
    case ExifType::SLong: return Add(ReadSigned(text), GetExifElementSize(m_type));
    case ExifType::Rational:
    case ExifType::SRational: return ReadRational(text);
    case ExifType::Undefined:
      // One digit for each component: the texts "1", "2", "3", "0" make the four bytes 1 2 3 0.
      if (m_tag != ExifTag::ComponentsConfiguration || text.empty() || !IsDigits(text.substr(0, 1)))
        return false;
      m_bytes += static_cast<char>(text[0] - '0');
      return true;
    case ExifType::Float: {
      auto number = ReadDecimal(text);
      // Narrowed first, so that the four bytes added are those of a float and not half a double.
      return number && Add(std::optional(static_cast<float>(*number)));
    }
    case ExifType::Double: return Add(ReadDecimal(text));
  }
  return false;
}

}  // namespace

int Exif::FormatFromText(ExifMetadataItem& item, const char16_t* text, uint32_t length) {
  if (!text) return 0;
  if (item.tag == ExifTag::GPSLatitude || item.tag == ExifTag::GPSLongitude) {
    SetCoordinate(item, text);
    return 1;
  }
  return SetEditedText(item, text, length);
}

int Media::FormatFromText(MediaMetadataItem& item, const char16_t* text, uint32_t length) {
  if (!text) return 0;
  if (item.type == ExifType::SByte && item.tag != ExifTag::UserComment)
    MessageBoxW(nullptr, u"Media::FormatFromText not working for UNICODE yet", u"ERROR", MB_ICONEXCLAMATION);
  return SetEditedText(item, text, length);
}

int SetFromNarrowText(ExifMetadataItem& item, const char* text) {
  if (!text) return 0;
  item.ClearValue();
  if (item.type == ExifType::Ascii) {
    item.SetValues(ExifType::Ascii, static_cast<uint32_t>(std::strlen(text) + 1), text);
    return 1;
  }
  if (item.type == ExifType::Undefined) {
    if (item.tag == ExifTag::UserComment) {
      SetComment(item, platform::FromCodePage(CP_ACP, text));
      return 1;
    }
    // Only two tags take a number here, as one byte. ComponentsConfiguration is refused, as its
    // values come through SetFromStringList.
    auto number = ReadUnsigned(text);
    if ((item.tag != ExifTag::FileSource && item.tag != ExifTag::SceneType) || !number ||
        *number == UINT32_MAX)
      return 0;
    item.SetUndefined(&*number, 1);
    return 1;
  }
  Values value(item);
  if (!value.Read(text)) return 0;
  value.Store(item);
  return 1;
}

int SetFromStringList(ExifMetadataItem& item, const dng_string_list* list) {
  if (!list) return 0;
  item.ClearValue();
  Values values(item);
  // A text that can't be read adds nothing and is passed over: "1", "x", "3" give a Short entry
  // the two values 1 and 3.
  for (int i = 0; i < list->Count(); ++i)
    if (std::string text = (*list)[i].Get_SystemEncoding(); !text.empty()) values.Read(text);
  // An empty list is a success that just clears the entry.
  if (values.IsEmpty()) return list->Count() == 0;
  values.Store(item);
  return 1;
}
