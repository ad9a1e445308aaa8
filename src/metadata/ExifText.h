// What Exif entries and media properties say, as text for people and as numbers. Texts with numbers come from
// the given module, or from the library's own when it is null.
#pragma once

#include "metadata/MetadataItems.h"

// 0 when the text doesn't fit or the entry has none to show; `out` then holds what was written so far, and
// always ends in a zero.
namespace Exif {
int FormatToText(const ExifMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module);
}
namespace Media {
int FormatToText(const MediaMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module);
}

// The first value as a number. 0 and a value of 0 when there is none, or when it doesn't fit.
int GetAsU32(const ExifEntry& item, uint32_t* out);
int GetAsDouble(const ExifEntry& item, double* out);

// The number of a value that is shown by name, or the letter of a reference; 0 for tags without such values.
int GetValueNumberText(const ExifEntry& item, char16_t* out, uint32_t outLength);
int GetMediaFlagsText(const ExifEntry& item, char16_t* out);

// Null for other types than ASCII.
const char* GetAsciiText(const ExifEntry& item);

// One of the values as narrow text; 0 when there is none and for texts.
int FormatValueNarrow(const ExifEntry& item, char* out, int outSize, int index);

// "2024:03:05 14:07:09", or the date alone for the GPS date, which leaves the time as it was.
int ParseExifDateTime(const ExifEntry& item, SYSTEMTIME* out);
