// What Panasonic writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetPanasonicTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatPanasonicTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);
OptionalText FormatPanasonicSceneMode(int16_t value, HMODULE module);

// Two tags whose values mean different things from camera to camera. They append one line at most.
void ExpandPanasonicAfMode(const ExifMetadataItem& entry, std::u16string_view model, Table<char16_t>& names,
                           Table<char16_t>& values, HMODULE module, uint32_t littleEndian);
void ExpandPanasonicContrastMode(const ExifMetadataItem& entry, std::u16string_view model,
                                 Table<char16_t>& names, Table<char16_t>& values, HMODULE module,
                                 uint32_t littleEndian);
