// Exif entries and media properties as people read them. Words come from the given module, or from the
// library's own texts when it is null.
#pragma once

#include "metadata/MetadataItems.h"

// 0 when the text doesn't fit or the entry has none to show; `out` then holds what was written so far, and
// always ends in a zero.
namespace Exif {
int FormatToText(const ExifMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module);
}
namespace Media {
int FormatToText(const MediaMetadataItem& item, char16_t* out, uint32_t outLength, HMODULE module);
}
