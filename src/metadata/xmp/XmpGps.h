// Places of XMP, such as "48,51.5N", from and as Exif entries.
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

struct ExifEntry;
struct ExifMetadataItem;

// These answer false, with nothing changed, for a text that is something else. A coordinate becomes degrees,
// minutes and seconds.
bool XmpCoordinateToExif(ExifMetadataItem& item, std::string_view text);
bool XmpCoordinateToRefLetter(ExifMetadataItem& item, std::string_view text);
bool XmpVersionToGpsVersion(ExifMetadataItem& item, std::string_view text);

// These are empty for an entry that is something else. The letter counts when the coordinate has none of its
// own; it may be null.
std::string CoordinateToXmp(const ExifEntry& item, const ExifEntry* letter);
std::string GpsVersionToXmp(const ExifEntry& item);
std::string GpsTimeToXmp(const ExifEntry& item, SYSTEMTIME date);
