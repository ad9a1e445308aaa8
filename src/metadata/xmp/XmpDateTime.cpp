/*
 * Reads the date texts of XMP into a time with fraction and zone, and writes such times in the
 * forms of XMP and Exif. The parsers take piece after piece off the front of one text, so each
 * depends on what the one before it left there. A date has to be complete, while a time keeps the
 * fields read before the first that doesn't fit. SetIptcDateTime builds on this to change IPTC
 * datasets, except for release dates and times, which it takes as texts.
 */
#include "metadata/xmp/XmpDateTime.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "metadata/MetadataItems.h"
#include "metadata/TextScan.h"
#include "metadata/xmp/XmpMapping.h"

namespace {

// On failure `out` keeps its value, but the token is gone from the text all the same.
bool TakeNumber(std::string_view& text, std::string_view delimiters, WORD& out) {
  std::string_view token = TakeToken(text, delimiters);
  if (!StartsWithDigit(token)) return false;
  out = static_cast<WORD>(ReadNumber(token));
  return true;
}

// Two digits, with the end or one of `followers` behind them.
bool TakeTwoDigits(std::string_view& text, std::string_view followers, WORD& out) {
  if (CountDigits(text.substr(0, 2)) != 2) return false;
  if (text.size() > 2 && followers.find(text[2]) == followers.npos) return false;
  out = static_cast<WORD>(ReadNumber(text.substr(0, 2)));
  text.remove_prefix(2);
  return true;
}

// Without minutes, the offset counts and the zone doesn't.
void ParseXmpTimeZone(std::string_view text, XmpDateTime& out) {
  // The caller has seen the sign, so the text isn't empty.
  int sign = text[0] == '-' ? -1 : 1;
  text.remove_prefix(1);
  WORD hours = 0, minutes = 0;
  if (!TakeNumber(text, ":", hours)) return;
  // Cut to two characters, so that whatever comes after the minutes doesn't make them fail.
  text = text.substr(0, 2);
  out.hasZone = TakeTwoDigits(text, "", minutes);
  // "-05:30" gives -(5 * 60 + 30) = -330. "+02" gives 120 with hasZone false.
  out.utcOffset = sign * (hours * 60 + minutes);
}

// "10:20:30.25+02:00" gives 10, 20 and 30, the fraction "25" with 25 milliseconds, and an offset
// of 120. Each return leaves the fields already set as they are; seconds may be missing, minutes
// may not.
void ParseXmpTime(std::string_view text, XmpDateTime& out) {
  if (!TakeNumber(text, ":", out.time.wHour)) return;
  if (!TakeTwoDigits(text, "+-.:Zz", out.time.wMinute)) return;
  if (text.starts_with(':')) {
    text.remove_prefix(1);
    if (!TakeTwoDigits(text, "+-.Zz", out.time.wSecond)) return;
  }
  if (text.starts_with('.')) {
    std::string_view digits = text.substr(1, CountDigits(text.substr(1)));
    text.remove_prefix(1 + digits.size());
    // With anything but a zone behind the digits, neither fraction nor zone is taken.
    if (!text.empty() && std::string_view("+-Zz").find(text[0]) == text.npos) return;
    if (!digits.empty()) out.fraction = digits;
    // Longer fractions, such as "1234", are kept only as digits, and the milliseconds stay 0.
    if (digits.size() <= 3) out.time.wMilliseconds = static_cast<WORD>(ReadNumber(digits));
  }
  if (text.starts_with('+') || text.starts_with('-')) ParseXmpTimeZone(text, out);
}

bool IsReleaseText(uint32_t key, std::string_view text) {
  // Eight digits for the date, as in "20100504"; six digits, a sign and four digits for the time,
  // as in "102030+0200".
  if (key == IptcKey(2, 30)) return text.size() == 8 && CountDigits(text) == 8;
  return text.size() == 11 && CountDigits(text) == 6 && (text[6] == '+' || text[6] == '-') &&
         CountDigits(text.substr(7)) == 4;
}

}  // namespace

std::optional<XmpDateTime> ParseXmpDateTime(std::string_view text) {
  XmpDateTime out;
  if (!TakeNumber(text, "-", out.time.wYear) || !TakeNumber(text, "-", out.time.wMonth) ||
      !TakeNumber(text, "Tt", out.time.wDay))
    return {};
  out.hasTime = !text.empty();
  if (out.hasTime) ParseXmpTime(text, out);
  return out;
}

std::optional<XmpDateTime> ParseXmpGpsTime(std::string_view text) {
  size_t at = text.find('T');
  if (at == text.npos) at = text.find('t');
  if (at == text.npos) return {};
  // The date is only a filler that makes the time a valid one. What stands in front of the "T"
  // isn't looked at.
  XmpDateTime out{.time = {.wYear = 2000, .wMonth = 1, .wDay = 1}, .hasTime = true};
  ParseXmpTime(text.substr(at + 1), out);
  return out;
}

std::string FormatXmpDateTime(const SYSTEMTIME& time, std::string_view fraction,
                              std::optional<int> utcOffset) {
  constexpr size_t kLongest = 63;
  char part[40];
  std::snprintf(part, sizeof(part), "%04d-%02d-%02dT%02d:%02d:%02d", time.wYear, time.wMonth, time.wDay,
                time.wHour, time.wMinute, time.wSecond);
  std::string text = part;
  // With a year of four digits the text has 19 characters here, which leaves room for a point and
  // 43 digits.
  if (!fraction.empty() && fraction != "0" && text.size() + 1 + fraction.size() <= kLongest)
    text.append(".").append(fraction);
  if (utcOffset) {
    // The sign is written once in front, so hours and minutes need the absolute value: -330
    // becomes "-05:30".
    const int offset = std::abs(*utcOffset);
    std::snprintf(part, sizeof(part), "%c%02d:%02d", *utcOffset < 0 ? '-' : '+', offset / 60, offset % 60);
    if (text.size() + std::strlen(part) <= kLongest) text += part;
  }
  return text;
}

std::string FormatExifDate(const SYSTEMTIME& time) {
  char text[24];
  std::snprintf(text, sizeof(text), "%04d:%02d:%02d", time.wYear, time.wMonth, time.wDay);
  return text;
}

std::string FormatExifDateTime(const SYSTEMTIME& time) {
  char text[24];
  std::snprintf(text, sizeof(text), " %02d:%02d:%02d", time.wHour, time.wMinute, time.wSecond);
  return FormatExifDate(time) + text;
}

bool IsSameDate(const SYSTEMTIME& a, const SYSTEMTIME& b) {
  return a.wYear == b.wYear && a.wMonth == b.wMonth && a.wDay == b.wDay;
}

bool IsSameTime(const SYSTEMTIME& a, const SYSTEMTIME& b) {
  return a.wHour == b.wHour && a.wMinute == b.wMinute && a.wSecond == b.wSecond;
}

bool IsIptcDateTime(uint32_t key) {
  for (uint32_t dataset : {30, 35, 55, 60, 62, 63})
    if (key == IptcKey(2, dataset)) return true;
  return false;
}

bool SetIptcDateTime(IptcMetadataItem& item, std::string_view text) {
  IptcMetadataItem result(item.key);
  if (item.key == IptcKey(2, 30) || item.key == IptcKey(2, 35)) {
    if (!IsReleaseText(item.key, text)) return false;
    result.SetValues({&text, 1});
  } else {
    auto date = ParseXmpDateTime(text);
    if (!date || !date->hasTime) return false;
    SYSTEMTIME own;
    int offset = date->utcOffset;
    // The dataset's own offset is used only if the text gives none. An offset without minutes,
    // such as "+02", counts as given although hasZone is false.
    if (offset == 0 && !date->hasZone) item.GetTime(&own, &offset);
    if (!result.SetDateTime(&date->time, offset)) return false;
  }
  item = result;
  return true;
}
