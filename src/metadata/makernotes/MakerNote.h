// A camera's private note as lines of name and value.
#pragma once

#include "metadata/MetadataItems.h"

enum class MakerNoteMake : uint32_t {
  Canon = 13,
  Casio,
  Olympus,
  Nikon,
  Fujifilm,
  Minolta,
  Pentax,  // and Samsung's cameras of the same make
  Sony,
  Panasonic,
  Samsung,
  Epson,
};

// All of them append to two tables that own their texts, and answer 0 when a note can't be read or the tables
// are still empty. `noteOffset` is the note's place, counted from the TIFF header of its file.
int DecodeMakerNote(const ExifMetadata* entries, int32_t noteOffset, Table<char16_t>& names,
                    Table<char16_t>& values);

// Texts come from the library's own ones when the module is null. The make is stored when it is asked for.
// With `collect`, all entries that gave lines become a note of their own, which the caller deletes as an
// array.
int DecodeMakerNoteEx(const ExifMetadata* entries, int32_t noteOffset, Table<char16_t>& names,
                      Table<char16_t>& values, HMODULE resourceModule, MakerNoteMake* makeOut,
                      uint32_t initialOrder, int collect, uint8_t** blobOut, uint32_t* blobSizeOut);

// The entries are those of the photo; `initialOrder` is not 0 for little-endian, and tried first.
int DecodeMakerNoteData(const ExifMetadata* entries, const uint8_t* note, uint32_t noteSize,
                        const char16_t* makeText, const char16_t* modelText, int32_t base,
                        uint32_t initialOrder, HMODULE resourceModule, Table<char16_t>& names,
                        Table<char16_t>& values, MakerNoteMake* makeOut, int collect, uint8_t** blobOut,
                        uint32_t* blobSizeOut);
