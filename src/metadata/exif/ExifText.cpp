/*
 * Writes an entry as readable text into a buffer of fixed size. Formatter tries the forms from the
 * most special to the plainest: a named value, the user comment, the tag's own form, a unit around
 * the number, and last the bare values. An entry whose type or count doesn't suit a special form
 * drops through to the next one. The helpers build strings, and Output alone writes to the buffer,
 * so it knows what room is left. Its answer whether a text fitted is what FormatToText mostly
 * returns; words, comments and Ascii texts may be cut and still count as shown.
 */
#include "metadata/exif/ExifText.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "foundation/text/LocaleFormat.h"
#include "foundation/text/PrintText.h"
#include "foundation/text/ResourceStrings.h"
#include "metadata/exif/ExifNames.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifValues.h"
#include "platform/text/CodePages.h"

namespace {

// Texts put one behind another into the caller's buffer.
class Output {
 public:
  // One place is held back for the closing zero, so m_nRoom counts only characters that can still
  // be written. With a length of 0 the buffer isn't touched, here or in Put.
  Output(char16_t* out, uint32_t length) : m_at(out), m_nRoom(length ? length - 1 : 0) {
    if (length) *out = 0;
  }
  size_t Room() const { return m_nRoom; }
  // Whether all of it fitted.
  bool Put(std::u16string_view text) {
    // copy takes what fits, and m_at then stands on the new zero, which the next text overwrites.
    // With room for 3, "abcd" leaves "abc" and returns false.
    size_t length = text.copy(m_at, m_nRoom);
    if (length) *(m_at += length) = 0;
    m_nRoom -= length;
    return length == text.size();
  }

 private:
  char16_t* m_at;
  size_t m_nRoom;
};

// Writes the text of an entry, with the words of one module.
class Formatter {
 public:
  Formatter(char16_t* out, uint32_t length, HMODULE module)
      : m_out(out, length), m_module(module ? module : g_hResourceModule) {}

  bool Format(const ExifMetadataItem& item);
  bool Format(const MediaMetadataItem& item);

 private:
  std::u16string Load(int number) const {
    std::u16string text;
    LoadResourceString(text, number, m_module);
    return text;
  }
  // A word too long for the buffer is shown in part.
  bool PutWord(int number) {
    m_out.Put(Load(number));
    return true;
  }
  bool PutValues(const ExifEntry& item, std::u16string_view prefix = {}, std::u16string_view suffix = {});
  std::u16string ValueText(const ExifEntry& item, uint32_t index) const;
  std::u16string FlashText(uint16_t flash) const;
  std::u16string SubjectText(const ExifEntry& item) const;
  std::optional<std::u16string> OwnText(const ExifEntry& item) const;
  bool PutComment(const ExifEntry& item);

  Output m_out;
  HMODULE m_module;
};

// Not a number without a denominator, so that everything made from it is none either.
double Quotient(const ExifEntry& item, uint32_t index = 0) {
  // Rational i takes up the numbers 2i and 2i + 1. Read as unsigned, -1/2 would come out as
  // 4294967295/2.
  if (item.type == ExifType::SRational) {
    auto denominator = item.Get<int32_t>(2 * index + 1);
    return denominator ? item.Get<int32_t>(2 * index) / double(denominator) : NAN;
  }
  auto denominator = item.Get<uint32_t>(2 * index + 1);
  return denominator ? item.Get<uint32_t>(2 * index) / double(denominator) : NAN;
}

// Needs a denominator other than 0, which ValueText checks. 1/250 stays a fraction, while 10/2500
// is divided and gives 0.004.
std::u16string RationalText(const ExifEntry& item, uint32_t index) {
  if (item.type == ExifType::Rational) {
    auto numerator = item.Get<uint32_t>(2 * index), denominator = item.Get<uint32_t>(2 * index + 1);
    if (numerator == 1 && denominator != 1) return Print(u"1/%u", denominator);
  } else {
    auto numerator = item.Get<int32_t>(2 * index), denominator = item.Get<int32_t>(2 * index + 1);
    bool whole = denominator == 1 || denominator == -1;
    if (numerator == 1 || (numerator == -1 && !whole)) return Print(u"%d/%d", numerator, denominator);
  }
  return Print(u"%g", Quotient(item, index));
}

std::u16string Formatter::ValueText(const ExifEntry& item, uint32_t index) const {
  switch (item.type) {
    case ExifType::Byte: return Print(u"%u", item.Get<uint8_t>(index));
    case ExifType::Short: return Print(u"%u", item.Get<uint16_t>(index));
    case ExifType::Long: return Print(u"%u", item.Get<uint32_t>(index));
    case ExifType::SByte: return Print(u"%d", item.Get<int8_t>(index));
    case ExifType::Undefined: return Print(u"%02x", item.Get<uint8_t>(index));
    case ExifType::SShort: return Print(u"%d", item.Get<int16_t>(index));
    case ExifType::SLong: return Print(u"%d", item.Get<int32_t>(index));
    case ExifType::Float: return Print(u"%g", item.Get<float>(index));
    case ExifType::Double: return Print(u"%g", item.Get<double>(index));
    // A rational with the denominator 0 shows the word for infinite, whatever its numerator is.
    default: return item.Get<uint32_t>(2 * index + 1) ? RationalText(item, index) : Load(kTextInfinite);
  }
}

bool Formatter::PutValues(const ExifEntry& item, std::u16string_view prefix, std::u16string_view suffix) {
  if (item.type == ExifType::Ascii) {
    m_out.Put(platform::FromCodePage(CP_ACP, item.GetAscii()));
    return true;
  }
  if (!GetExifElementSize(item.type) || prefix.size() >= m_out.Room()) return false;
  bool several = item.count >= 2;
  m_out.Put(prefix);
  if (several) m_out.Put(u"(");
  for (uint32_t i = 0; i < item.count; ++i) {
    if (i && (m_out.Room() < 2 || !m_out.Put(u","))) return false;
    std::u16string text = ValueText(item, i);
    // A number is written whole or not at all, and one place must stay free behind it, which the
    // bracket needs. "(8,8,8)" just fits a length of 8; with 7 the last value is refused and
    // "(8,8," remains.
    if (text.size() >= m_out.Room()) return false;
    m_out.Put(text);
  }
  return (!several || m_out.Put(u")")) && m_out.Put(suffix);
}

// Needs four digits, which OwnText checks. A 0 at either end is left out, but not one in the
// middle: "0230" gives 2.3, "0221" gives 2.21 and "0100" gives 1.0.
std::u16string VersionText(const uint8_t* digits) {
  std::u16string text;
  if (digits[0] != '0') text += digits[0];
  text += {char16_t(digits[1]), u'.', char16_t(digits[2])};
  if (digits[3] != '0') text += digits[3];
  return text;
}

// Bit 0 chooses the first word, and bit 1 counts only when bit 2 is set. Bits 3 and 4 together
// choose the mode, where 0 adds nothing, and bit 6 adds the last word. 0x19 has bits 0, 3 and 4,
// so it gives string 35214, a blank and string 35220.
std::u16string Formatter::FlashText(uint16_t flash) const {
  std::u16string text = Load(flash & 1 ? 35214 : 35215);
  if (flash & 4) text += u", " + Load(flash & 2 ? 35216 : 35217);
  text += u" ";
  constexpr int kModes[] = {0, 35219, 35218, 35220};
  if (int mode = kModes[flash >> 3 & 3]) text += Load(mode);
  if (flash & 0x40) text += Load(35221);
  return text;
}

// The first 8 bytes name the character code.
bool Formatter::PutComment(const ExifEntry& item) {
  if (item.count < 8) return false;
  std::string_view bytes(reinterpret_cast<const char*>(item.GetValuePointer()), item.count);
  std::string_view code = bytes.substr(0, 8);
  bytes.remove_prefix(8);

  using namespace std::string_view_literals;
  std::u16string text;
  // The codes hold zeros, so they need the sv ending: a plain literal would stop at its first zero
  // and never equal eight bytes. An unknown code leaves the text empty.
  if (code == "ASCII\0\0\0"sv || code == "\0\0\0\0\0\0\0\0"sv) {
    text = platform::FromCodePage(CP_ACP, bytes);
  } else if (code == "JIS\0\0\0\0\0"sv) {
    text = platform::FromCodePage(932, bytes);
  } else if (code == "UNICODE\0"sv) {
    // An odd last byte is left out, as it is only half a character.
    text.resize(bytes.size() / 2);
    bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * 2);
  }
  m_out.Put(text.c_str());  // up to its padding
  return true;
}

// Fractions of degrees and of minutes are spread over what stands below them, in whole numbers: 50.3 degrees
// would otherwise come out as 17 minutes and 60 seconds.
std::u16string CoordinateText(const ExifEntry& item) {
  // Room for four rationals of 8 bytes, the most that OwnText lets through. With three, the letter
  // stays 0 and none is added at the end.
  uint32_t parts[8] = {};
  std::copy_n(item.GetValuePointer(), item.GetSize(), reinterpret_cast<uint8_t*>(parts));
  auto& [d, dBelow, m, mBelow, s, sBelow, letter, unused] = parts;
  bool noMinutes = m == 0 && mBelow <= 1, noSeconds = s == 0 && sBelow <= 1;

  double degrees, minutes, seconds;
  if (dBelow >= 2 && noMinutes && noSeconds) {
    // 64 bits, since the product with 60 can outgrow 32. 503/10 degrees leave 3, then 3 * 60 =
    // 180, and 180 / 10 = 18 minutes with 0 seconds.
    uint64_t rest = uint64_t{d % dBelow} * 60;
    degrees = d / dBelow;
    minutes = static_cast<double>(rest / dBelow);
    seconds = static_cast<double>(rest % dBelow * 60) / dBelow;
  } else if (mBelow >= 2 && noSeconds) {
    // This is an empty text and not a missing one, so Format shows nothing instead of falling back
    // to the bare rationals.
    if (!dBelow) return {};
    degrees = double(d) / dBelow;
    minutes = m / mBelow;
    // 3025/100 minutes give 30 whole ones and 25 * 60 / 100 = 15 seconds.
    seconds = static_cast<double>(uint64_t{m % mBelow} * 60) / mBelow;
  } else {
    if (!dBelow || !mBelow || !sBelow) return {};
    degrees = double(d) / dBelow;
    minutes = double(m) / mBelow;
    seconds = double(s) / sBelow;
  }
  std::u16string text = Print(u"%g, %g' %.6f\"", degrees, minutes, seconds);
  // The lowest byte of the fourth rational's numerator is taken as a letter, and 'n' is raised to
  // 'N'.
  auto reference = static_cast<uint8_t>(letter);
  if (reference) text += reference >= 'a' && reference <= 'z' ? reference - 'a' + 'A' : reference;
  return text;
}

// Indexes kNames without a test, so each byte must be 0 to 6, as OwnText makes sure. 1 2 3 0 gives
// YCbCr, 4 5 6 0 gives RGB.
std::u16string ComponentsText(const uint8_t* components) {
  constexpr const char16_t* kNames[] = {u"", u"Y", u"Cb", u"Cr", u"R", u"G", u"B"};
  std::u16string text;
  std::for_each_n(components, 4, [&](uint8_t component) { text += kNames[component]; });
  return text;
}

std::u16string Formatter::SubjectText(const ExifEntry& item) const {
  int16_t v[4] = {};
  std::copy_n(item.GetValuePointer(), item.GetSize(), reinterpret_cast<uint8_t*>(v));
  constexpr const char16_t* kForms[] = {u" x= %d, y= %d", u" x= %d, y= %d, d= %d",
                                        u" x= %d, y= %d, w= %d, h= %d"};
  // A count of 2, 3 or 4 becomes form 0, 1 or 2, for the string number and the format alike. A
  // format with fewer places ignores the numbers left over.
  int form = static_cast<int>(item.count) - 2;
  return Load(35241 + form) + Print(kForms[form], v[0], v[1], v[2], v[3]);
}

// The text of a tag with a form of its own, unless type, count or value don't fit it.
std::optional<std::u16string> Formatter::OwnText(const ExifEntry& item) const {
  auto is = [&](uint16_t type, uint32_t count) { return item.type == type && item.count == count; };
  auto four = [&](uint8_t first, uint8_t last) {
    const uint8_t* bytes = item.GetValuePointer();
    // Type and count are tested first, because only then are there four bytes to look at.
    return is(ExifType::Undefined, 4) &&
           std::all_of(bytes, bytes + 4, [&](uint8_t byte) { return byte >= first && byte <= last; });
  };
  switch (item.tag) {
    case ExifTag::ExifVersion:
    case ExifTag::FlashpixVersion:
      if (four('0', '9')) return VersionText(item.GetValuePointer());
      break;
    case ExifTag::ComponentsConfiguration:
      if (four(0, 6)) return ComponentsText(item.GetValuePointer());
      break;
    case ExifTag::ShutterSpeedValue: {
      // The value is an exponent of two: 8 gives 1/256 s, and -2 gives 4 seconds. A wrong type, a
      // denominator of 0 and an overflow all end up not finite, and the entry then falls back to
      // its bare value.
      double speed = is(ExifType::SRational, 1) ? Quotient(item) : NAN, time = std::exp2(std::fabs(speed));
      if (std::isfinite(time)) return Print(speed < 0 ? u"%f s" : u"1/%.0f s", time);
      break;
    }
    case ExifTag::ApertureValue:
    case ExifTag::MaxApertureValue: {
      double number = is(ExifType::Rational, 1) ? std::exp2(Quotient(item) / 2) : NAN;
      if (!std::isfinite(number)) break;
      std::u16string text = Print(u"f/%.1f", number);
      // One digit always stands behind the point, so a closing 0 means ".0". Value 4 gives 2^(4/2)
      // = 4.0, shown as f/4; value 3 is shown as f/2.8.
      return text.back() == '0' ? text.substr(0, text.size() - 2) : text;
    }
    case ExifTag::BrightnessValue: {
      double light = is(ExifType::SRational, 1) ? std::exp2(Quotient(item)) : NAN;
      if (std::isfinite(light)) return Print(u"%f foot-Lamberts", light);
      break;
    }
    case ExifTag::Flash:
      if (is(ExifType::Short, 1)) return FlashText(item.Get<uint16_t>());
      break;
    case ExifTag::SubjectArea:
      if (item.type == ExifType::Short && item.count >= 2 && item.count <= 4) return SubjectText(item);
      break;
    case ExifTag::GPSLatitude:
    case ExifTag::GPSLongitude:
    case ExifTag::GPSDestLatitude:
    case ExifTag::GPSDestLongitude:
      if (item.count != 3 && item.count != 4) break;
      if (item.type == ExifType::Rational || item.type == ExifType::SRational) return CoordinateText(item);
      break;
    case ExifTag::GPSTimeStamp: {
      if (!is(ExifType::Rational, 3)) break;
      double hour = Quotient(item), minute = Quotient(item, 1), second = Quotient(item, 2);
      // One part that isn't a number makes the sum none either, so a single test covers all three.
      if (std::isnan(hour + minute + second)) return u"";
      return Print(u"%2.2g:%2.2g:%2.2g", hour, minute, second);
    }
  }
  return {};
}

// One value with its unit.
struct Unit {
  uint16_t tag, type;
  const char16_t *before, *behind;
} constexpr kUnits[] = {
    {ExifTag::ExposureTime, ExifType::Rational, u"", u" s"},
    {ExifTag::FNumber, ExifType::Rational, u"f/", u""},
    {ExifTag::SubjectDistance, ExifType::Rational, u"", u" m"},
    {ExifTag::FocalLength, ExifType::Rational, u"", u" mm"},
    {ExifTag::FocalLengthIn35mmFilm, ExifType::Short, u"", u" mm"},
    {ExifTag::GPSAltitude, ExifType::Rational, u"", u" m"},
};

bool Formatter::Format(const ExifMetadataItem& item) {
  if (int name = FindValueName(item)) return PutWord(name);
  if (item.tag == ExifTag::UserComment && item.type == ExifType::Undefined) return PutComment(item);
  if (auto text = OwnText(item)) return m_out.Put(*text);
  if (item.tag == ExifTag::PixelXDimension || item.tag == ExifTag::PixelYDimension)
    return PutValues(item, {}, u" pixels");
  // Tag, type and count must all fit: FNumber 28/10 becomes f/2.8, but with two values it is shown
  // without f/.
  for (auto& unit : kUnits)
    if (unit.tag == item.tag && unit.type == item.type && item.count == 1)
      return PutValues(item, unit.before, unit.behind);
  return PutValues(item);
}

bool Formatter::Format(const MediaMetadataItem& item) {
  if (int name = FindValueName(item)) return PutWord(name);
  bool small = item.GetSize() >= 1 && item.GetSize() <= 4;
  if (item.tag == 61444 && small) {
    char16_t number[32];
    FormatInt64ForLocale(item.Get<uint32_t>(), number, std::size(number));
    return m_out.Put(number);
  }
  double seconds = NAN;  // of a film or a sound
  if (item.tag == 61441 && item.GetSize() >= 8) seconds = item.Get<double>();
  if (item.tag == 61704 && small) seconds = item.Get<uint32_t>();
  // False for NAN, so an entry without seconds goes on to its bare values. It also keeps the
  // conversion to int in range.
  if (std::fabs(seconds) <= INT32_MAX) {
    int whole = static_cast<int>(seconds);
    // Minutes aren't split into hours: 3725.9 seconds are cut to 3725 and give 62:05.
    return m_out.Put(Print(u"%d:%2.2d", whole / 60, whole % 60));
  }
  return PutValues(item);
}

}  // namespace

int Exif::FormatToText(const ExifMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module) {
  // Clears the whole buffer and not only its start, so outLength must not exceed its true size.
  std::fill_n(out, outLength, 0);
  return Formatter(out, outLength, module).Format(item);
}

int Media::FormatToText(const MediaMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module) {
  return Formatter(out, outLength, module).Format(item);
}
