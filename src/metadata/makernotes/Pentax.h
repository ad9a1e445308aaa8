// What Pentax writes into its notes, and Samsung in those of its cameras that Pentax built.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetPentaxTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatPentaxTagValue(const ExifMetadataItem& entry, std::u16string_view model, HMODULE module,
                                  uint32_t littleEndian);

// The key is the first byte of the lens type plus 256 times the second one.
OptionalText LookupPentaxLensName(uint32_t key);
