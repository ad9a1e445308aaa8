/*
 * Gives the value of an entry in forms that code can use: a double, a 32-bit number, short number
 * text or a SYSTEMTIME. GetAsDouble does the reading by type, GetAsU32 cuts and checks its result,
 * and GetValueNumberText prints that for tags with named values. FormatValueNarrow writes one
 * chosen value, rationals as two numbers with a slash, the way ReadRational takes them. Entries
 * are only read here, never changed.
 */
#include "metadata/exif/ExifValues.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "metadata/exif/ExifNames.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "platform/text/CodePages.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

std::u16string WideText(const ExifEntry& item) { return platform::FromCodePage(CP_ACP, item.GetAscii()); }

template <class T>
int GetQuotient(const ExifEntry& item, double* out) {
  // Without a denominator *out keeps the 0 that GetAsDouble put there.
  auto numerator = item.Get<T>(0), denominator = item.Get<T>(1);
  if (denominator) *out = double(numerator) / denominator;
  return denominator != 0;
}

}  // namespace

int GetAsDouble(const ExifEntry& item, double* out) {
  *out = 0;
  // Only the first value is read. A text that doesn't start with a number gives 0 and still counts
  // as success.
  if (item.count == 0) return 0;
  switch (item.type) {
    case ExifType::Byte:
    case ExifType::Undefined: *out = item.Get<uint8_t>(); break;
    case ExifType::Ascii: *out = _wtof(WideText(item).c_str()); break;
    case ExifType::Short: *out = item.Get<uint16_t>(); break;
    case ExifType::Long: *out = item.Get<uint32_t>(); break;
    case ExifType::Rational: return GetQuotient<uint32_t>(item, out);
    case ExifType::SByte: *out = item.Get<int8_t>(); break;
    case ExifType::SShort: *out = item.Get<int16_t>(); break;
    case ExifType::SLong: *out = item.Get<int32_t>(); break;
    case ExifType::SRational: return GetQuotient<int32_t>(item, out);
    case ExifType::Float: *out = item.Get<float>(); break;
    case ExifType::Double: *out = item.Get<double>(); break;
    default: return 0;
  }
  return 1;
}

// Every quotient of two 32-bit numbers has the right whole part as a double. Negative numbers keep their
// bits.
int GetAsU32(const ExifEntry& item, uint32_t* out) {
  *out = 0;
  double number;
  if (!GetAsDouble(item, &number)) return 0;
  // Read again as a whole number, so "1e3" gives 1 and not 1000.
  if (item.type == ExifType::Ascii) number = _wtoi(WideText(item).c_str());
  number = std::trunc(number);
  // Among signed quotients only -2147483648/-1 gets over INT32_MAX, and its bits would look like a
  // negative number.
  double largest = item.type == ExifType::SRational ? INT32_MAX : UINT32_MAX;
  // Asked this way round, NAN is refused too. The conversion then goes through int64_t, because a
  // negative double has no defined result as unsigned: -1.5 is cut to -1 and gives 0xFFFFFFFF.
  if (!(number >= INT32_MIN && number <= largest)) return 0;
  *out = static_cast<uint32_t>(static_cast<int64_t>(number));
  return 1;
}

// A result of 1 doesn't promise a text: with the wrong type, or several values of a numeric tag,
// out stays empty. outLength must be at least 1, as the first character is written in any case.
int GetValueNumberText(const ExifEntry& item, char16_t* out, uint32_t outLength) {
  constexpr uint16_t kReferences[] = {ExifTag::GPSLatitudeRef, ExifTag::GPSLongitudeRef,
                                      ExifTag::GPSDestLatitudeRef, ExifTag::GPSDestLongitudeRef,
                                      ExifTag::GPSDestDistanceRef};
  *out = 0;
  if (std::find(std::begin(kReferences), std::end(kReferences), item.tag) != std::end(kReferences)) {
    _snwprintf(out, outLength, u"%s", WideText(item).c_str());
    return 1;
  }
  // The focal length and the differential correction have names, but aren't written as their numbers.
  uint16_t type = item.tag == ExifTag::Flash ? ExifType::Short : GetNamedValueType(item.tag);
  if (!type || item.tag == ExifTag::FocalLengthIn35mmFilm || item.tag == ExifTag::GPSDifferential) return 0;
  if (type != item.type) return 1;
  if (type == ExifType::Ascii)
    _snwprintf(out, outLength, u"%.1s", WideText(item).c_str());
  else if (uint32_t number; item.count == 1 && GetAsU32(item, &number))
    _snwprintf(out, outLength, u"%u", number);
  return 1;
}

int GetMediaFlagsText(const ExifEntry& item, char16_t* out) {
  *out = 0;
  if (item.tag != 61440 || item.GetSize() < 1 || item.GetSize() > 4) return 0;
  // No length is passed, so out must hold 11 characters, enough for 4294967295 and the zero.
  swprintf(out, u"%u", item.Get<uint32_t>());
  return 1;
}

// A text of spaces alone is blank. For other types only a missing value is, so the number 0 isn't.
bool IsBlank(const ExifEntry& item) {
  if (item.type != ExifType::Ascii) return item.count == 0;
  return item.GetAscii().find_first_not_of(' ') == std::string_view::npos;
}

const char* GetAsciiText(const ExifEntry& item) {
  return item.type == ExifType::Ascii ? reinterpret_cast<const char*>(item.GetValuePointer()) : nullptr;
}

int FormatValueNarrow(const ExifEntry& item, char* out, int outSize, int index) {
  if (index < 0 || static_cast<uint32_t>(index) >= item.count) return 0;
  char16_t text[32];
  auto print = [&](const char16_t* format, auto... numbers) {
    int length = _snwprintf(text, std::size(text), format, numbers...);
    // All or nothing: a text that doesn't fit leaves out as it was. The longest, two signed
    // numbers with a slash, has 23 characters and fits the 32.
    if (length < 0 || length >= outSize) return 0;
    std::copy_n(text, length + 1, out);
    return 1;
  };
  switch (item.type) {
    case ExifType::Byte: return print(u"%u", item.Get<uint8_t>(index));
    case ExifType::Undefined:
      if (item.tag != ExifTag::ComponentsConfiguration && item.tag != ExifTag::FileSource &&
          item.tag != ExifTag::SceneType)
        return 0;
      return print(u"%u", item.Get<uint8_t>(index));
    case ExifType::Short: return print(u"%u", item.Get<uint16_t>(index));
    case ExifType::Long: return print(u"%u", item.Get<uint32_t>(index));
    case ExifType::Rational:
      return print(u"%u/%u", item.Get<uint32_t>(2 * index), item.Get<uint32_t>(2 * index + 1));
    case ExifType::SByte: return print(u"%d", item.Get<int8_t>(index));
    case ExifType::SShort: return print(u"%d", item.Get<int16_t>(index));
    case ExifType::SLong: return print(u"%d", item.Get<int32_t>(index));
    case ExifType::SRational:
      return print(u"%d/%d", item.Get<int32_t>(2 * index), item.Get<int32_t>(2 * index + 1));
    case ExifType::Float: return print(u"%g", item.Get<float>(index));
    case ExifType::Double: return print(u"%g", item.Get<double>(index));
  }
  return 0;
}

int ParseExifDateTime(const ExifEntry& item, SYSTEMTIME* out) {
  bool dateOnly = item.tag == ExifTag::GPSDateStamp;
  // YYYY:MM:DD with its zero takes 11 characters, and 20 with a time behind it.
  if (item.type != ExifType::Ascii || item.count < (dateOnly ? 11u : 20u)) return 0;

  int pieces[6] = {};
  std::u16string text = WideText(item);
  size_t at = 0;
  for (int i = 0; i < (dateOnly ? 3 : 6); ++i) {
    at = text.find_first_not_of(u": ", at);
    if (at == text.npos || text[at] < '0' || text[at] > '9') return 0;
    pieces[i] = _wtoi(&text[at]);
    // Behind the last piece this is npos, from where the next search finds nothing, so a text with
    // too few pieces is refused.
    at = text.find_first_of(u": ", at);
  }
  auto [year, month, day, hour, minute, second] = pieces;
  SYSTEMTIME time = {.wYear = WORD(year), .wMonth = WORD(month), .wDay = WORD(day)};
  // A date alone keeps the time that out already holds, so that must be filled in before the call.
  time.wHour = dateOnly ? out->wHour : WORD(hour);
  time.wMinute = dateOnly ? out->wMinute : WORD(minute);
  time.wSecond = dateOnly ? out->wSecond : WORD(second);
  *out = time;
  return 1;
}
