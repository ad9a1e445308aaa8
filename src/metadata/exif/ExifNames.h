// Values of Exif entries and media properties that are shown by name. The names are in resources/metadata.rc.
#pragma once

#include "metadata/MetadataItems.h"

inline constexpr int kTextUnknown = 35174, kTextInfinite = 35407;

// The number of the name, or 0.
int FindValueName(const ExifMetadataItem& item);
int FindValueName(const MediaMetadataItem& item);

// The type in which the tag's values have names, or 0.
uint16_t GetNamedValueType(uint16_t tag);
