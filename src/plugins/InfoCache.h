// A module's description as the registry keeps it, so that it need not be loaded to learn what it offers. The
// value is a row of counted blocks: 16 bits of length, then the bytes.
#pragma once

#include <memory>

#include "foundation/ByteBuffer.h"
#include "plugins/PlugInDescription.h"

// What comes first: the plug-in's state, and the file that it was told from.
struct InfoCacheHeader {
  WORD orderKey = 0, flags = 0;
  DWORD fileSize = 0;     // its low 32 bits
  uint64_t fileTime = 0;  // the last write
  WORD version = 0;
};

// False, with nothing useful written, when a record is too long for a counted block.
bool WriteInfoCache(CByteBuffer& buffer, const PlugInKind& kind, const InfoCacheHeader& header,
                    const PlugInDescription* description);

// A shorter header leaves the missing fields zero.
bool ReadInfoCacheHeader(CByteBuffer& buffer, InfoCacheHeader& header);

// What follows the header; null when the blocks don't hold what they promise.
std::shared_ptr<PlugInDescription> ReadInfoCacheDescription(CByteBuffer& buffer, const PlugInKind& kind);
