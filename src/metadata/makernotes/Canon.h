// What Canon writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

// All lines of one entry. The photo's own entries hold the ISO speed that some settings leave to them.
void ExpandCanonEntry(const ExifMetadataItem& entry, Table<char16_t>& names, Table<char16_t>& values,
                      HMODULE module, const ExifMetadata* photoEntries, uint32_t littleEndian);

// The line of one setting in tag 1, and of one in tag 4.
void FormatCanonCameraSetting(uint16_t position, uint16_t value, Table<char16_t>& names,
                              Table<char16_t>& values, HMODULE module, const ExifMetadata* photoEntries);
void FormatCanonShotInfo(uint16_t position, uint16_t value, Table<char16_t>& names, Table<char16_t>& values,
                         HMODULE module);
