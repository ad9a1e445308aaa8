/*
 * Walks through the data of the items whose type is in kKnown and touches every byte that a later
 * reader would follow. Bad pointers show up as faults during the walk, not as a result; false
 * comes only from a chain that loops. Types that the table lacks pass unread.
 */
#include "plugins/MetadataCheck.h"

#include <cstring>

#include "metadata/MetadataItems.h"
#include "metadata/MetadataList.h"
#include "plugins/TouchMemory.h"

namespace {

void TouchValue(const ExifEntry& entry) {
  // Nobody copies one that claims 4 GB.
  if (entry.GetSize() <= UINT32_MAX) TouchMemory(entry.GetValuePointer(), entry.GetSize());
}

void TouchValue(const TextEntry& entry) {
  for (int i = 0; i < entry.count; ++i)
    if (const char* text = entry.GetAt(i)) TouchMemory(text, std::strlen(text));
}

template <class Item>
bool IsWholeChain(const void* data) {
  // A loop comes back to where the walk was at some power of two.
  const Item* earlier = nullptr;
  // `earlier` is moved to the current item after 1, 2, 4, 8... steps. In a loop A, B, C it is A,
  // then B, then A again at step 4, and the seventh visit meets A and ends the walk.
  size_t steps = 0, next = 1;
  for (auto* item = static_cast<const Item*>(data); item; item = item->next) {
    if (item == earlier) return false;
    // The item comes before its value, whose pointer and size are read from it.
    TouchMemory(item, sizeof *item);
    TouchValue(*item);
    if (++steps == next) earlier = item, next *= 2;
  }
  return true;
}

bool IsWholeBlob(const void* data) {
  if (!data) return true;
  // The length is touched before it is read. It doesn't count its own four bytes, so a length of
  // 10 means 14 bytes.
  TouchMemory(data, sizeof(uint32_t));
  TouchMemory(data, sizeof(uint32_t) + size_t{*static_cast<const uint32_t*>(data)});
  return true;
}

constexpr struct {
  GUID type;
  bool (*isWhole)(const void* data);
} kKnown[] = {{MetadataType::Exif, IsWholeChain<ExifMetadataItem>},
              {MetadataType::Media, IsWholeChain<MediaMetadataItem>},
              {MetadataType::Iptc, IsWholeChain<IptcMetadataItem>},
              {MetadataType::Qel, IsWholeChain<QelMetadataItem>},
              {MetadataType::XmpPacket, IsWholeBlob},
              {MetadataType::IptcPrecedence, IsWholeBlob},
              {MetadataType::EmbeddedFile, IsWholeBlob},
              {MetadataType::PrimaryText, IsWholeBlob},
              {MetadataType::SecondaryText, IsWholeBlob},
              {MetadataType::Record, IsWholeBlob},
              {MetadataType::AuxiliaryBlob, IsWholeBlob}};

}  // namespace

bool HasWholeItems(MD_MetadataList& list) {
  // A bad chain doesn't end the loop: the remaining items are still read, and each one is
  // released.
  bool isWhole = true;
  for (int i = 0; i < list.GetCount(); ++i) {
    MD_MetadataItem* item = list.GetItem(i);
    GUID type;
    item->GetTypeId(&type);
    for (auto& known : kKnown)
      if (known.type == type && !known.isWhole(item->GetData())) isWhole = false;
    item->Release();
  }
  return isWhole;
}
