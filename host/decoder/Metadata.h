// What files say about their pictures, turned into the records of the exchange list.
#pragma once

#include <string>

#include "host/decoder/TiffReader.h"

class MD_MetadataList;

// Where a page's metadata lies in its file. What is missing is empty.
struct MetadataBlocks {
  Bytes exif;                  // a TIFF structure
  uint32_t exifDirectory = 0;  // 0 for its first
  std::string iptc;            // datasets, one behind another
  std::string xmp;             // a packet
};

// Text whose code page nobody tells: UTF-8 or Chinese when it can be that, else Western.
std::u16string DecodeText(std::string_view text);

void AddMetadata(const MetadataBlocks& blocks, MD_MetadataList& list);
