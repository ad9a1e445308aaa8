// What Olympus writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetOlympusTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatOlympusTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);

// A second reading of such entries, with more tags and other words. Answers how many entries there are.
int ExpandOlympusEntries(HMODULE module, const ExifMetadata& entries, Table<char16_t>& names,
                         Table<char16_t>& values, uint32_t littleEndian);
