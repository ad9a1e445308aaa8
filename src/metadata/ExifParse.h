// Values of Exif entries and media properties from text. The entry's type decides how the text is read.
#pragma once

#include "metadata/MetadataItems.h"

// As somebody has edited it.
namespace Exif {
int FormatFromText(ExifMetadataItem& item, const char16_t* text, uint32_t length);
}
namespace Media {
int FormatFromText(MediaMetadataItem& item, const char16_t* text, uint32_t length);
}

// Reads strictly. A refused text gives 0 and leaves the entry without value.
int SetFromNarrowText(ExifMetadataItem& item, const char* text);
// Every text that can be read gives one value.
int SetFromStringList(ExifMetadataItem& item, const dng_string_list* list);

// One value of the entry's type into `destination`, which has room for it; sets the count to 1.
int ParseValue(ExifMetadataItem& item, void* destination, const char* text);

int IsDigits(const char* text, int allowSign);
int IsDecimal(const char* text);   // without exponent
int IsAllZeros(const char* text);  // also when empty
