// What Nikon writes into its notes: the first form, and all later ones.
#pragma once

#include "metadata/makernotes/NoteRow.h"

OptionalText GetNikonTagNameV1(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatNikonTagValueV1(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);

OptionalText GetNikonTagName(const ExifMetadataItem& entry, HMODULE module);
OptionalText FormatNikonTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian);
