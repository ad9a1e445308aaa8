// Exchange lists without some of their metadata. `out` gets a new list; the source is only read.
#pragma once

#include "metadata/MetadataItems.h"

class MD_MetadataList;

// Deletes what has the keys of the sets, each of which may be null, together with what says the same in Exif,
// IPTC or XMP.
void DeleteMetadataItems(MD_MetadataList* source, const ExifMetadata* exif, const IptcMetadata* iptc,
                         const QelMetadata* fields, MD_MetadataList** out);

// The same for a target that keeps Exif or IPTC itself or doesn't, as in WriteMetadataToList. A coordinate
// that such a file keeps all the same is marked as removed in XMP.
void DeleteMetadataFromList(MD_MetadataList* source, int preferXmp, const ExifMetadata* exif,
                            const IptcMetadata* iptc, const QelMetadata* fields, int writeExif, int writeIptc,
                            int enabled, MD_MetadataList** out);

enum StripMask : uint32_t { kStripExif = 1, kStripIptc = 2, kStripHost = 4 };
void StripMetadata(MD_MetadataList* source, uint32_t mask, MD_MetadataList** out);
