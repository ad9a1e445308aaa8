/*
 * Searches an exchange list from the front for the first item of a type and hands out its data as
 * a typed pointer. FindMetadataItem does the search and leaves its caller a reference to release;
 * FindData releases it before returning, so its pointers rely on the list's own reference.
 * FindBlob builds on FindData and splits the leading byte count from the bytes.
 */
#include "metadata/MetadataLookup.h"

#include "metadata/MetadataList.h"

namespace {

template <class T>
T* FindData(MD_MetadataList* list, const GUID& type) {
  MD_MetadataItem* item = FindMetadataItem(list, type);
  if (!item) return nullptr;
  void* data = item->GetData();
  item->Release();
  return static_cast<T*>(data);
}

template <class T>
const T* FindBlob(MD_MetadataList* list, const GUID& type, uint32_t* size, uint32_t atLeast = 0) {
  auto* block = FindData<const uint32_t>(list, type);
  // A block with fewer bytes than asked for is answered like a missing one: with atLeast 4, a
  // count of 3 gives null. The size is written on success only, so callers go by the pointer.
  if (!block || *block < atLeast) return nullptr;
  if (size) *size = *block;
  return reinterpret_cast<const T*>(block + 1);
}

}  // namespace

ExifMetadataItem* GetExifFromMetadataList(MD_MetadataList* list) {
  return FindData<ExifMetadataItem>(list, MetadataType::Exif);
}
IptcMetadataItem* GetIptcFromMetadataList(MD_MetadataList* list) {
  return FindData<IptcMetadataItem>(list, MetadataType::Iptc);
}
QelMetadataItem* GetQelFromMetadataList(MD_MetadataList* list) {
  return FindData<QelMetadataItem>(list, MetadataType::Qel);
}
MediaMetadataItem* GetMediaFromMetadataList(MD_MetadataList* list) {
  return FindData<MediaMetadataItem>(list, MetadataType::Media);
}

int GetDwordFromMetadataList(MD_MetadataList* list) {
  if (!list) return 0;
  auto* value = FindBlob<int>(list, MetadataType::IptcPrecedence, nullptr, sizeof(int));
  return value ? *value : -1;
}

const char* GetXmpPacketFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<char>(list, MetadataType::XmpPacket, size);
}
const char* GetPrimaryTextFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<char>(list, MetadataType::PrimaryText, size);
}
const char* GetSecondaryTextFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<char>(list, MetadataType::SecondaryText, size);
}
const uint8_t* GetEmbeddedFileFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<uint8_t>(list, MetadataType::EmbeddedFile, size);
}
const uint8_t* GetAuxiliaryBlobFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<uint8_t>(list, MetadataType::AuxiliaryBlob, size);
}
const uint8_t* GetRecordBlobFromMetadataList(MD_MetadataList* list, uint32_t* size) {
  return FindBlob<uint8_t>(list, MetadataType::Record, size, 12);
}

int ListHasType(MD_MetadataList* list, const GUID& type) {
  MD_MetadataItem* item = FindMetadataItem(list, type);
  if (item) item->Release();
  return item != nullptr;
}

MD_MetadataItem* FindMetadataItem(MD_MetadataList* list, const GUID& type) {
  for (int i = 0, count = list ? list->GetCount() : 0; i < count; ++i) {
    MD_MetadataItem* item = list->GetItem(i);
    GUID own;
    // The match keeps the reference that GetItem gave and passes it to the caller; the others are
    // released on the way.
    if (*item->GetTypeId(&own) == type) return item;
    item->Release();
  }
  return nullptr;
}

void MergeMissingItems(MD_MetadataList* destination, MD_MetadataList* source) {
  if (!destination || !source) return;
  for (int i = 0; i < source->GetCount(); ++i) {
    MD_MetadataItem* item = source->GetItem(i);
    GUID type;
    // The check sees what earlier passes have added, so of two source items of one type only the
    // first goes over.
    if (!ListHasType(destination, *item->GetTypeId(&type))) destination->Add(item);
    item->Release();
  }
}
