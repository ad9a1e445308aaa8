#include "metadata/makernotes/Olympus.h"

namespace {

OptionalText Version(const NoteValue& value, const NoteRow&, HMODULE module) {
  return value.GetExifText(module, 8);
}

constexpr NoteRow kTags[] = {
    {0x0200, 35471, FromU32, {{0, 35434}, {1, 35485}, {2, 35380}, {3, 35444}}},
    {0x0201, 35415, FromI16, {{1, 35474}, {2, 35400}, {3, 35477}}},
    {0x0202, 35420, FromI16, {{0, 35434}, {1, 35420}}},
    {0x0204, 35373, FromExif},
    {0x0207, 35470, Version},
    {0x0208, 35446, FromExif},
};

}  // namespace

OptionalText GetOlympusTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatOlympusTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return FormatNoteValue(kTags, NoteValue(entry, littleEndian), module);
}
