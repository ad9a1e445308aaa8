// Puts Exif entries, IPTC datasets and the host's fields into the XMP properties that hold them. What is
// blank isn't written.
#pragma once

#include <functional>

#include "metadata/MetadataItems.h"

class dng_xmp_sdk;
struct ExifXmpMapping;
struct HostXmpMapping;
struct IptcXmpMapping;

// They find what travels with an item: the letter of a coordinate, the time of a date. Null when there is
// none.
using ExifFinder = std::function<const ExifMetadataItem*(uint16_t tag)>;
using IptcFinder = std::function<const IptcMetadataItem*(uint32_t key)>;

// The entry that a letter, a fraction of a second or the GPS date is written with; else the tag itself.
uint16_t GetMainExifTag(uint16_t tag);

// False when the property can't hold such an entry, so that its old value should go.
bool WriteExifItemToXmp(const ExifFinder& find, const ExifXmpMapping& row, const ExifMetadataItem& item,
                        dng_xmp_sdk& xmp);
// The times of dates are written with them.
void WriteIptcItemToXmp(const IptcFinder& find, const IptcXmpMapping& row, const IptcMetadataItem& dataset,
                        dng_xmp_sdk& xmp);
void WriteQelItemToXmp(const HostXmpMapping& row, const QelMetadataItem& item, dng_xmp_sdk& xmp,
                       int invertRating);

// Minutes that the user's standard time is ahead of UTC.
int GetLocalOffset();
