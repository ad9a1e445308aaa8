// An XMP packet into the three sets, and what is shown of them.
#include <memory>
#include <string>

#include "ShowMetadata.h"
#include "metadata/MetadataListItems.h"
#include "metadata/XmpReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string packet(reinterpret_cast<const char*>(bytes), size);
  auto* item =
      new CBlobMetadataItem(MetadataType::XmpPacket, packet.c_str(), static_cast<uint32_t>(size + 1));
  auto* list = new CMetadataList;
  list->Add(item);
  item->Release();
  for (int invertRating : {0, 1}) {
    ExifMetadata* exif;
    IptcMetadata* iptc;
    QelMetadata* fields;
    ExtractMetadataFromList(list, 0, &exif, &iptc, &fields, 1, invertRating);
    ShowMetadata(exif, iptc, fields);
    delete exif;
    delete iptc;
    delete fields;
  }
  list->Release();
  return 0;
}
