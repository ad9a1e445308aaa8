// Makes the exchange lists that encoder modules write: the source's metadata with what has been changed.
#pragma once

#include "metadata/MetadataItems.h"

class MD_MetadataList;
class dng_xmp_sdk;

struct MetadataWrite {
  MD_MetadataList* source = nullptr;
  // What has changed; an item without a value deletes what there was.
  const ExifMetadata* exif = nullptr;
  const IptcMetadata* iptc = nullptr;
  const QelMetadata* fields = nullptr;
  // A target that keeps Exif or IPTC itself gets them as chains; XMP holds everything else.
  bool writeExif = false, writeIptc = false;
  bool preferXmp = false;     // it wins over the source's chains
  bool clearMarkers = false;  // lets go of what the host noted about its own editing
  bool reread = false;        // fills the chains up with what only XMP holds
  bool invertRating = false;
  bool removeSnapshots = false;  // lets go of stored versions
};
// A new list.
MD_MetadataList* WriteMetadata(const MetadataWrite& write);

// The same for hosts; `enabled` 0 gives an empty list.
void WriteMetadataToList(MD_MetadataList* source, int preferXmp, const ExifMetadata* exifChanges,
                         const IptcMetadata* iptcChanges, const QelMetadata* qelChanges, int writeExif,
                         int writeIptc, int enabled, MD_MetadataList** out, int clearMarkers, int reread,
                         int invertRating, int removeSnapshots);

// Nothing, when there never was any metadata in it.
void AddXmpPacket(MD_MetadataList& list, const dng_xmp_sdk& xmp);

void ClearHostEditMarkers(dng_xmp_sdk& xmp);
// Copies the host's fields that the target lacks, and answers whether there were any.
bool CopyHostProperties(dng_xmp_sdk& target, const dng_xmp_sdk& source);
