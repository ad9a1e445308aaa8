/*
 * Gives the name and the value of one Fujifilm entry, both from the row of kTags with the entry's
 * tag. Most rows turn a 16-bit number into a text by a list, and a few leave the formatting to the
 * Exif code.
 */
#include "metadata/makernotes/Fujifilm.h"

namespace {

// None of the lists here has a kAnyOther row, so a number that a camera adds needs its own pair.
constexpr NoteTexts kSharpness = {{1, 35469}, {2, 38165},   {3, 35434},  {4, 35399},
                                  {5, 38166}, {130, 38167}, {132, 38168}};
constexpr NoteTexts kWhiteBalances = {{0, 35343},    {256, 35370},  {512, 35361},  {768, 37819},
                                      {769, 37901},  {770, 37899},  {771, 38170},  {772, 38171},
                                      {1024, 38113}, {1280, 35385}, {3840, 35369}, {3841, 35569},
                                      {3842, 35570}, {3843, 38172}, {3844, 38173}, {4080, 38154}};
constexpr NoteTexts kColours = {{0, 35434},   {128, 38112}, {256, 35400}, {384, 38111}, {512, 35419},
                                {768, 38174}, {769, 38175}, {770, 38176}, {771, 38177}, {784, 38178}};
// The numbers have gaps: 21 and 26 have no text, and after 28 come only 256, 512 and 768.
constexpr NoteTexts kPictureModes = {
    {0, 35343},  {1, 35448},  {2, 35416},  {3, 35420},   {4, 35473},   {5, 35431},  {6, 35452},  {7, 38180},
    {8, 37926},  {9, 38181},  {10, 35540}, {11, 38182},  {12, 38028},  {13, 38183}, {14, 35538}, {15, 38184},
    {16, 37874}, {17, 37875}, {18, 37880}, {19, 37820},  {20, 38185},  {22, 35444}, {23, 38186}, {24, 38187},
    {25, 38188}, {27, 38189}, {28, 38190}, {256, 37942}, {512, 37943}, {768, 35422}};

// Tag 0x1004 has the same five pairs as the first five of kColours, but not the later ones, so it
// keeps its own list.
constexpr NoteRow kTags[] = {
    {0x1000, 35453, FromExif},
    {0x1001, 35461, FromU16, kSharpness},
    {0x1002, 35490, FromU16, kWhiteBalances},
    {0x1003, 35362, FromU16, kColours},
    {0x1004, 35481, FromU16, {{0, 35434}, {128, 38112}, {256, 35400}, {384, 38111}, {512, 35419}}},
    {0x1010, 35388, FromU16, {{0, 35343}, {1, 35437}, {2, 35436}, {3, 35455}, {4, 38179}}},
    {0x1011, 35391, FromExif},
    {0x1020, 35420, FromU16, {{0, 35436}, {1, 35437}}},
    {0x1021, 35395, FromU16, {{0, 35343}, {1, 35422}}},
    {0x1030, 35466, FromU16, {{0, 35436}, {1, 35437}}},
    {0x1031, 35447, FromU16, kPictureModes},
};

}  // namespace

OptionalText GetFujifilmTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatFujifilmTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  // The count is checked first, so an entry without values gives no text and no line.
  return entry.count ? FormatNoteValue(kTags, NoteValue(entry, littleEndian), module) : std::nullopt;
}
