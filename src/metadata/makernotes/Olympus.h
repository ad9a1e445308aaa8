// What Olympus writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetOlympusTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatOlympusTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);
