/*
 * Converts GPS coordinates, versions and times between Exif items and the texts of XMP. Texts are
 * read by taking numbers and separators off the front, and an Exif item is changed only when
 * everything needed has been read. In the other direction coordinates and times share ReadTriple,
 * which rejects zero denominators, so that the divisions after it can't fail. An empty text stands
 * for an item that can't be converted.
 */
#include "metadata/xmp/XmpGps.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <optional>

#include "metadata/MetadataItems.h"
#include "metadata/TextScan.h"
#include "metadata/xmp/XmpDateTime.h"

namespace {

// Takes a number off the text, blanks in front of it too.
std::optional<uint32_t> TakeNumber(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  uint32_t number;
  // Signs aren't accepted, and a number beyond 32 bits gives nothing.
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc()) return {};
  text.remove_prefix(end - text.data());
  return number;
}

bool Take(std::string_view& text, char c) {
  if (!text.starts_with(c)) return false;
  text.remove_prefix(1);
  return true;
}

// Takes digits only, and few enough for 64 bits; the caller stops at 18.
uint64_t ReadDigits(std::string_view digits) {
  uint64_t number = 0;
  for (char digit : digits) number = number * 10 + (digit - '0');
  return number;
}

uint64_t PowerOf10(size_t exponent) {
  uint64_t power = 1;
  while (exponent--) power *= 10;
  return power;
}

// Capitals and small letters are in the same order, so the index modulo 4 gives the capital: "w"
// at 7 becomes the "W" at 3.
constexpr std::string_view kLetters = "NSEWnsew";

// Three numbers that are there, and in a coordinate perhaps the letter as a fourth.
struct Triple {
  // Laid out like the item's values, which are copied over it as they are: three pairs of 32 bits,
  // then one more whose first half holds the letter.
  struct {
    uint32_t above, below;
  } parts[3];
  uint32_t letter, unused;
};

std::optional<Triple> ReadTriple(const ExifEntry& item) {
  const bool isSigned = item.type == ExifType::SRational;  // as some phones write it
  if ((item.type != ExifType::Rational && !isSigned) || item.count < 3 || item.count > 4) return {};
  // Zeroed, so that an item of three values leaves the letter 0.
  Triple triple{};
  std::memcpy(&triple, item.GetValuePointer(), item.GetSize());
  // Signed values are read as unsigned, where a negative one is above INT32_MAX. Either half being
  // negative makes the item unusable.
  for (auto& part : triple.parts)
    if (part.below == 0 || (isSigned && (part.above | part.below) > INT32_MAX)) return {};
  return triple;
}

}  // namespace

bool XmpCoordinateToExif(ExifMetadataItem& item, std::string_view text) {
  auto commas = std::count(text.begin(), text.end(), ',');
  // One comma means degrees and minutes with a fraction, as in "51,30.29N"; two mean whole
  // seconds, as in "51,30,17N".
  if (text.size() < 4 || commas < 1 || commas > 2) return false;
  auto degrees = TakeNumber(text);
  if (!degrees || !Take(text, ',')) return false;
  auto minutes = TakeNumber(text);
  if (!minutes) return false;

  uint32_t seconds = 0, below = 1;
  if (commas == 2) {
    auto whole = Take(text, ',') ? TakeNumber(text) : std::nullopt;
    if (!whole) return false;
    seconds = *whole;
  } else if (Take(text, '.')) {
    // A fraction of a minute, to the seventh digit of a second. Whole numbers keep 17.4 from becoming 17.39.
    std::string_view digits = text.substr(0, std::min<size_t>(CountDigits(text), 18));
    // "29" gives 29 * 60 = 1740 over 100, which is 17.4 seconds. Digits after the seventh only add
    // whole units: "12345678" gives 74074020 + 8 * 60 / 10 = 74074068 over 10000000. Seven digits
    // times 60 still fit into 32 bits.
    std::string_view first = digits.substr(0, 7), rest = digits.substr(first.size());
    below = static_cast<uint32_t>(PowerOf10(first.size()));
    seconds = static_cast<uint32_t>(ReadDigits(first) * 60 + ReadDigits(rest) * 60 / PowerOf10(rest.size()));
  }
  item.SetRationalTriple(*degrees, 1, *minutes, 1, seconds, below, 0);
  return true;
}

bool XmpCoordinateToRefLetter(ExifMetadataItem& item, std::string_view text) {
  size_t at = text.empty() ? kLetters.npos : kLetters.find(text.back());
  if (at == kLetters.npos) return false;
  // The closing zero is part of the value, hence the count of 2.
  const char letter[] = {kLetters[at % 4], 0};
  item.SetValues(ExifType::Ascii, 2, letter);
  return true;
}

bool XmpVersionToGpsVersion(ExifMetadataItem& item, std::string_view text) {
  uint8_t version[4];
  for (uint8_t& number : version) {
    std::string_view token = TakeToken(text, ".");
    if (!StartsWithDigit(token)) return false;
    number = static_cast<uint8_t>(ReadNumber(token));
  }
  // Set only once all four numbers are there, so a text such as "2.2" leaves the item alone.
  item.SetBytes(version, 4);
  return true;
}

std::string CoordinateToXmp(const ExifEntry& item, const ExifEntry* letter) {
  auto triple = ReadTriple(item);
  if (!triple) return {};
  auto& [degrees, minutes, seconds] = triple->parts;
  char text[80];
  // Whole numbers keep their seconds; anything else is written as minutes with a fraction.
  if (degrees.below == 1 && minutes.below == 1 && seconds.below == 1) {
    std::snprintf(text, sizeof(text), "%u,%u,%u", degrees.above, minutes.above, seconds.above);
  } else {
    // An integer division: 103/2 degrees give 51 here, and the remainder adds 30 minutes to the
    // rest.
    double whole = degrees.above / degrees.below;
    double rest = degrees.above % degrees.below * 60.0 / degrees.below +
                  double(minutes.above) / minutes.below + double(seconds.above) / seconds.below / 60;
    // What is written as 60 minutes is a degree.
    const double more = std::floor((rest + 5e-13) / 60);
    std::snprintf(text, sizeof(text), "%.0f,%.12f", whole + more, std::max(rest - more * 60, 0.0));
  }
  char reference = static_cast<char>(triple->letter);
  // The letter within the coordinate wins over the separate item.
  if (!reference && letter && !letter->GetAscii().empty()) reference = letter->GetAscii()[0];
  std::string result = text;
  // A reference of 0 or an unknown character isn't found, and the coordinate is written without a
  // letter.
  if (size_t at = kLetters.find(reference); at != kLetters.npos) result += kLetters[at % 4];
  return result;
}

std::string GpsVersionToXmp(const ExifEntry& item) {
  if (item.type != ExifType::Byte || item.count != 4) return {};
  std::string text;
  for (int i = 0; i < 4; ++i) text += (i ? "." : "") + std::to_string(item.Get<uint8_t>(i));
  return text;
}

std::string GpsTimeToXmp(const ExifEntry& item, SYSTEMTIME date) {
  auto triple = ReadTriple(item);
  if (!triple || item.count != 3) return {};
  // Fractions are cut off, not rounded: 305/10 seconds give 30.
  auto whole = [&](int i) { return static_cast<WORD>(triple->parts[i].above / triple->parts[i].below); };
  date.wHour = whole(0);
  date.wMinute = whole(1);
  date.wSecond = whole(2);
  // GPS time is UTC, so "Z" is appended here instead of having an offset formatted.
  return FormatXmpDateTime(date, {}, {}) + "Z";
}
