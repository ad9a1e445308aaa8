// An XMP packet into the three sets, and what is shown of them.
#include "ShowMetadata.h"
#include "metadata/MetadataListItems.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string packet(reinterpret_cast<const char*>(bytes), size);
  auto* item =
      new CBlobMetadataItem(MetadataType::XmpPacket, packet.c_str(), static_cast<uint32_t>(size + 1));
  auto* list = new CMetadataList;
  list->Add(item);
  item->Release();
  ShowMetadata(list);
  list->Release();
  return 0;
}
