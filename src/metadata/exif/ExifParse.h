// Values of Exif entries and media properties from text. The entry's type decides how the text is read.
#pragma once

#include "metadata/MetadataItems.h"

// As somebody has edited it: numbers are read as far as they go, and rationals stay as they are, since one
// number can't express them. The length only matters for raw bytes.
namespace Exif {
int FormatFromText(ExifMetadataItem& item, const char16_t* text, uint32_t length);
}
namespace Media {
int FormatFromText(MediaMetadataItem& item, const char16_t* text, uint32_t length);
}

// Reads strictly. A refused text gives 0 and leaves the entry without value.
int SetFromNarrowText(ExifMetadataItem& item, const char* text);
// Takes every text that can be read for one value; 0 when there are texts, but none of them can.
int SetFromStringList(ExifMetadataItem& item, const dng_string_list* list);
