// What Casio writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetCasioTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatCasioTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);
