// What Epson writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

// Appends the lines of one entry.
void ExpandEpsonEntry(const ExifMetadataItem& entry, Table<char16_t>& names, Table<char16_t>& values,
                      HMODULE module, uint32_t littleEndian);
