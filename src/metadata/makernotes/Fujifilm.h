// What Fujifilm writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetFujifilmTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatFujifilmTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);
