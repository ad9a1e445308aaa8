// Finds what an exchange list holds. Each takes null for an empty list; what is answered stays valid while
// the list holds the item.
#pragma once

#include "metadata/MetadataItems.h"

class MD_MetadataItem;
class MD_MetadataList;

// The first item of the chain, or null.
ExifMetadataItem* GetExifFromMetadataList(MD_MetadataList* list);
IptcMetadataItem* GetIptcFromMetadataList(MD_MetadataList* list);
QelMetadataItem* GetQelFromMetadataList(MD_MetadataList* list);
MediaMetadataItem* GetMediaFromMetadataList(MD_MetadataList* list);

// Whether XMP may replace IPTC datasets: -1 when the list doesn't say, 0 without a list.
int GetDwordFromMetadataList(MD_MetadataList* list);

// Bytes and their number, or null. A text counts its zero, which modules have been known to leave out.
const char* GetXmpPacketFromMetadataList(MD_MetadataList* list, uint32_t* size);
const char* GetPrimaryTextFromMetadataList(MD_MetadataList* list, uint32_t* size);
const char* GetSecondaryTextFromMetadataList(MD_MetadataList* list, uint32_t* size);
const uint8_t* GetEmbeddedFileFromMetadataList(MD_MetadataList* list, uint32_t* size);
const uint8_t* GetAuxiliaryBlobFromMetadataList(MD_MetadataList* list, uint32_t* size);
const uint8_t* GetRecordBlobFromMetadataList(MD_MetadataList* list, uint32_t* size);  // of 12 bytes or more

int ListHasType(MD_MetadataList* list, const GUID& type);
// With a reference for the caller, or null.
MD_MetadataItem* FindMetadataItem(MD_MetadataList* list, const GUID& type);
// Adds the items of the types that the destination lacks.
void MergeMissingItems(MD_MetadataList* destination, MD_MetadataList* source);
