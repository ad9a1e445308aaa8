// What Samsung's own cameras write into their notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetSamsungTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatSamsungTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);

// Tag 0x0021 packs five settings.
void ExpandSamsungPictureWizard(const ExifMetadataItem& entry, Table<char16_t>& names,
                                Table<char16_t>& values, HMODULE module, uint32_t littleEndian);
