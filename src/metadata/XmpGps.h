// Places of XMP, such as "48,51.5N", as Exif entries. Each answers false, with nothing changed, for a text
// that is something else.
#pragma once

#include <string_view>

struct ExifMetadataItem;

// Degrees, minutes and seconds.
bool XmpCoordinateToExif(ExifMetadataItem& item, std::string_view text);
bool XmpCoordinateToRefLetter(ExifMetadataItem& item, std::string_view text);
bool XmpVersionToGpsVersion(ExifMetadataItem& item, std::string_view text);
