// The camera settings in Minolta's notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

// Appends a line for each setting that is known. The size of the picture comes last.
void ExpandMinoltaCameraSettings(const ExifMetadataItem& entry, HMODULE module, Table<char16_t>& names,
                                 Table<char16_t>& values);

OptionalText GetMinoltaSettingName(int position, HMODULE module);
OptionalText FormatMinoltaSetting(int position, int32_t value, HMODULE module);
