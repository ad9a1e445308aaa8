// Brings what XMP knows about a picture together with its Exif entries and IPTC datasets.
#pragma once

#include "metadata/MetadataItems.h"

class MD_MetadataList;
class dng_xmp_sdk;
struct XmpValue;

// False without a packet that can be read.
bool ParseXmpPacket(MD_MetadataList* list, dng_xmp_sdk& xmp);

// Makes three sets for the caller to delete. XMP fills in what the list's own items lack, and with
// `preferXmp` replaces them; whether it replaces IPTC datasets is also up to the list. The host's fields come
// from XMP alone. `includeXmpOnlyIptc` adds those under record 99; `invertRating` turns 1 to 5 into 5 to 1.
void ExtractMetadataFromList(MD_MetadataList* list, int preferXmp, ExifMetadata** exifOut,
                             IptcMetadata** iptcOut, QelMetadata** qelOut, int includeXmpOnlyIptc,
                             int invertRating);

// False, with nothing changed, for a value that the entry can't hold.
bool SetExifValueFromXmp(ExifMetadataItem& item, const XmpValue& value);

// Both replace the values that XMP holds. Coordinates that were removed in XMP leave the chain, and the marks
// that say so leave the packet.
void ApplyXmpToExifChain(dng_xmp_sdk& xmp, ExifMetadataItem*& head);
void ApplyXmpToIptcChain(const dng_xmp_sdk& xmp, IptcMetadataItem* head);
