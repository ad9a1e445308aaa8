// Which metadata the encoder of a file's format can put back into the file.
#pragma once

#include <span>

#include "platform/Types.h"

// Sets one flag for each kind. With `nativeOnly` what is kept in the form that the format itself has for it
// counts. False, and the flags as they were, when no encoder knows the file; false, too, when some kind could
// be written but `checkWritable` finds that the file can't. `isRawFamily` tells of raw pictures.
bool QueryMetadataWriteSupport(const char16_t* path, std::span<const GUID> kinds, bool* writable,
                               bool nativeOnly, bool checkWritable, bool* isRawFamily);
void GetMetadataWriteSupport(const char16_t* path, bool nativeOnly, bool* exif, bool* iptc, bool* xmp,
                             bool* isRawFamily, bool checkWritable);
// Whether neither Exif nor IPTC can be written natively.
bool IsMetadataReadOnlyFormat(const char16_t* path, bool* isRawFamily = nullptr);
