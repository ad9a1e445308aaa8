// Dates of XMP, such as "2010-05-04T10:20:30.25+02:00", from and in the forms of Exif and IPTC.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/Types.h"

struct IptcMetadataItem;

struct XmpDateTime {
  SYSTEMTIME time{};           // a fraction of 1 to 3 digits is the milliseconds as it stands: .25 gives 25
  std::string fraction = "0";  // the digits
  int utcOffset = 0;           // minutes, positive in the east
  bool hasTime = false, hasZone = false;
};

// Nothing without a year, a month and a day. The time is read as far as it is one.
std::optional<XmpDateTime> ParseXmpDateTime(std::string_view text);
// The time alone, of a text with "T" in it.
std::optional<XmpDateTime> ParseXmpGpsTime(std::string_view text);

// A fraction of "0" says nothing. It, or the zone, is also left out when the text would exceed 63 characters.
std::string FormatXmpDateTime(const SYSTEMTIME& time, std::string_view fraction,
                              std::optional<int> utcOffset);
std::string FormatExifDateTime(const SYSTEMTIME& time);
std::string FormatExifDate(const SYSTEMTIME& time);

bool IsSameDate(const SYSTEMTIME& a, const SYSTEMTIME& b);
bool IsSameTime(const SYSTEMTIME& a, const SYSTEMTIME& b);  // to the second

bool IsIptcDateTime(uint32_t key);
// Sets a date or a time; a time without a zone keeps the dataset's own. False, with nothing changed, for a
// text that is neither. XMP holds the release date and time as IPTC does.
bool SetIptcDateTime(IptcMetadataItem& item, std::string_view text);
