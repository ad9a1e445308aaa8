// An XMP packet into the three sets, what is shown of them, and all of it written back.
#include <cstdlib>
#include <string>

#include "ShowMetadata.h"
#include "metadata/MetadataListItems.h"
#include "metadata/xmp/MetadataWriter.h"
#include "metadata/xmp/XmpReader.h"

namespace {

// Wraps the input as an XMP packet in a metadata list, extracts the three sets from it, shows
// them, and has them written into a new list. Both values of invertRating are tried on the same
// source list. A packet that could be parsed before writing must still parse afterwards, or the
// run aborts.
void WriteBack(MD_MetadataList* list, int way, const ExifMetadata* exif, const IptcMetadata* iptc,
               const QelMetadata* fields) {
  MD_MetadataList* written = WriteMetadata({.source = list,
                                            .exif = exif,
                                            .iptc = iptc,
                                            .fields = fields,
                                            .writeExif = (way & 2) != 0,
                                            .writeIptc = (way & 4) != 0,
                                            .preferXmp = (way & 1) != 0,
                                            .reread = true});
  dng_xmp_sdk before, after;
  if (ParseXmpPacket(list, before) && !ParseXmpPacket(written, after)) std::abort();  // nobody could read it
  written->Release();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  std::string packet(reinterpret_cast<const char*>(bytes), size);
  auto* list = new CMetadataList;
  // The extra byte is the zero that c_str() puts after the text.
  AddNewItem(*list,
             new CBlobMetadataItem(MetadataType::XmpPacket, packet.c_str(), static_cast<uint32_t>(size + 1)));
  for (int invertRating : {0, 1}) {
    ExifMetadata* exif;
    IptcMetadata* iptc;
    QelMetadata* fields;
    ExtractMetadataFromList(list, 0, &exif, &iptc, &fields, 1, invertRating);
    ShowMetadata(exif, iptc, fields);
    // The low three bits choose the way of writing, so the input's length matters. A size of 5
    // gives 5 (IPTC, XMP preferred) and then 6 (EXIF and IPTC).
    WriteBack(list, static_cast<int>(size) + invertRating, exif, iptc, fields);
    // The sets belong to the caller and are needed until WriteBack is done.
    delete exif;
    delete iptc;
    delete fields;
  }
  list->Release();
  return 0;
}
