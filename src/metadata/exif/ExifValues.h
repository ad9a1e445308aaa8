// Exif entries and media properties as numbers, dates and plain text, as XMP and the other items need them.
#pragma once

#include "metadata/MetadataItems.h"

// The first value. 0 and a value of 0 when there is none, or when it is no such number.
int GetAsU32(const ExifEntry& item, uint32_t* out);
int GetAsDouble(const ExifEntry& item, double* out);

// The number of a value that is shown by name, or the letter of a reference; 0 for tags without such values.
int GetValueNumberText(const ExifEntry& item, char16_t* out, uint32_t outLength);
// `out` has room for 12 characters.
int GetMediaFlagsText(const ExifEntry& item, char16_t* out);

// Without a value, or a text of nothing but spaces, which many cameras write.
bool IsBlank(const ExifEntry& item);

// Null for other types than ASCII.
const char* GetAsciiText(const ExifEntry& item);

// One of the values; 0 when there is none, when it doesn't fit and for texts.
int FormatValueNarrow(const ExifEntry& item, char* out, int outSize, int index);

// "2024:03:05 14:07:09", or the date alone for the GPS date, which leaves the time as it was.
int ParseExifDateTime(const ExifEntry& item, SYSTEMTIME* out);
