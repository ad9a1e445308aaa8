// Writes a maker note that holds some entries of another one.
#pragma once

#include "metadata/MetadataItems.h"

// What the entries take as a directory with its values. They can share bytes in the note that they came from,
// so that the sum may be larger than any note.
uint64_t GetIfdBlockSize(const ExifMetadata& entries);

// Begins with the first bytes of the old note. The caller deletes the blob as an array; 0 without entries.
int BuildMakerNoteBlob(const uint8_t* note, uint32_t littleEndian, const ExifMetadata& collected,
                       int32_t base, uint32_t headerLength, uint8_t** blobOut, uint32_t* blobSizeOut);

// Answers how many bytes it wrote at the data position.
uint32_t WriteIfdEntry(uint8_t* blob, const ExifMetadataItem& entry, uint32_t entryPosition, int32_t base,
                       uint32_t dataPosition, uint32_t littleEndian);
