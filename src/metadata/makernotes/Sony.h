// What Sony writes into its notes.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetSonyTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatSonyTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);

// Tags 0x0114 and 0x0010, which pack many settings, laid out in another way by each family of cameras. Their
// byte order is the same in all notes.
void ExpandSonyCameraSettings(const ExifMetadataItem& entry, std::u16string_view modelText,
                              Table<char16_t>& names, Table<char16_t>& values, HMODULE module);
void ExpandSonyCameraInfo(const ExifMetadataItem& entry, std::u16string_view modelText,
                          Table<char16_t>& names, Table<char16_t>& values, HMODULE module);

OptionalText LookupSonyLensName(uint32_t key);
OptionalText LookupSonyModelName(uint32_t key);
OptionalText FormatSonyHdrLevel(int32_t value, HMODULE module);
