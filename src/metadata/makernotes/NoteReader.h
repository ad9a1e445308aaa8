// The directory of entries within a camera's private note.
#pragma once

#include "metadata/MetadataItems.h"

// Appends the entries in their order. What an entry's offset names lies `base` bytes before it in the note;
// longer values keep the note's byte order. The number of entries tells the order, which is then stored. What
// lies outside the note is left out, or ends a strict reading with 0.
int ReadMakerNoteIfd(const uint8_t* note, int32_t base, uint32_t ifdOffset, uint32_t noteSize,
                     ExifMetadata& entries, uint32_t& littleEndian, int strict);
