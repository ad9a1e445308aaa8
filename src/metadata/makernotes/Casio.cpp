/*
 * Gives the name and the value of one Casio entry, both from the row of kTags with the entry's
 * tag. The two functions don't depend on each other, but must share that table so that a value
 * gets the name that belongs to it.
 */
#include "metadata/makernotes/Casio.h"

namespace {

constexpr NoteTexts kStrengths = {{0, 35434}, {1, 35419}, {2, 35400}};

// In tag 0x0014 the numbers 64 and 80 share a text, the same one that kStrengths has for 0.
constexpr NoteRow kTags[] = {
    {0x0001, 35454, FromU16, {{1, 35464}, {2, 35444}, {3, 35431}, {4, 35448}, {5, 35416}}},
    {0x0002, 35453, FromU16, {{1, 35376}, {2, 35434}, {3, 35382}}},
    {0x0003, 35397, FromU16, {{2, 35420}, {3, 35347}, {4, 35424}, {5, 35407}}},
    {0x0004, 35388, FromU16, {{1, 35343}, {2, 35437}, {3, 35436}, {4, 35455}}},
    {0x0005, 35387, FromU16, {{11, 35489}, {13, 35434}, {15, 35475}}},
    {0x0006, 35435, FromExif},
    {0x0007, 35490, FromU16, {{1, 35343}, {2, 35483}, {3, 35370}, {4, 35393}, {5, 35460}, {129, 35422}}},
    {0x000A, 35372, FromU16},  // the digital zoom has a name, but no number's meaning is known
    {0x000B, 35461, FromU16, kStrengths},
    {0x000C, 35366, FromU16, kStrengths},
    {0x000D, 35457, FromU16, kStrengths},
    {0x0014,
     35358,
     FromU16,
     {{64, 35434}, {80, 35434}, {100, 35400}, {125, 35311}, {244, 35313}, {250, 35312}}},
};

}  // namespace

OptionalText GetCasioTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatCasioTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  // An entry without values gives no text, before anything tries to read its first number.
  return entry.count ? FormatNoteValue(kTags, NoteValue(entry, littleEndian), module) : std::nullopt;
}
