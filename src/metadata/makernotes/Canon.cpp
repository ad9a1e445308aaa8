/*
 * Turns one entry of a Canon note into lines of a name and a value. ExpandCanonEntry is the way
 * in: tags 1 and 4 hold a row of words, which ForEachWord walks, handing each word and its
 * position to the formatter for that tag, while the other tags go through kTags and give one line
 * at most. The formatters look positions up in their own tables, after special cases for the
 * self-timer, the ISO speed and the signed adjustments.
 */
#include "metadata/makernotes/Canon.h"

#include "foundation/text/PrintText.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifText.h"

namespace {

constexpr uint16_t kCameraSettings = 1, kShotInfo = 4;
constexpr uint16_t kSelfTimer = 2, kIso = 16;  // positions in the camera settings

// 1234567 stands for picture 4567 in folder 123.
OptionalText FileNumber(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto number = value.Get<uint32_t>();
  return number ? OptionalText(Print(u"%3.3d-%4.4d", *number / 10000, *number % 10000)) : std::nullopt;
}

constexpr NoteTexts kFlash = {{0, 35389}, {1, 35343}, {2, 35437},  {3, 35455},        {4, 35467},
                              {5, 35344}, {6, 35438}, {16, 35379}, {kAnyOther, 35485}};
constexpr NoteTexts kFocusMode = {{0, 35439}, {1, 35341}, {2, 35340}, {3, 35428},
                                  {6, 35428}, {4, 35463}, {5, 35364}, {kAnyOther, 35485}};
constexpr NoteTexts kProgram = {{0, 35398},  {1, 35422},  {2, 35416},        {3, 35381}, {4, 35465},
                                {5, 35430},  {6, 35351},  {7, 35459},        {8, 35449}, {9, 35473},
                                {10, 35420}, {11, 35443}, {kAnyOther, 35485}};
constexpr NoteTexts kFocusPoint = {{12288, 35433}, {12289, 35349}, {12290, 35456},
                                   {12291, 35359}, {12292, 35418}, {kAnyOther, 35485}};
constexpr NoteTexts kExposureMode = {{0, 35374}, {1, 35451}, {2, 35484},        {3, 35350},
                                     {4, 35422}, {5, 35337}, {kAnyOther, 35485}};
constexpr NoteTexts kWhiteBalance = {{0, 35343},  {1, 35476},  {2, 35361},        {3, 35483},  {4, 35393},
                                     {5, 35385},  {6, 35369},  {15, 35369},       {7, 37815},  {8, 35460},
                                     {9, 35422},  {10, 37816}, {11, 37817},       {12, 37818}, {14, 37819},
                                     {16, 35569}, {17, 37820}, {kAnyOther, 35485}};
// Words arrive here unsigned, so negative values are listed as 65536 minus their size: 65504 is
// -32 and mirrors 32.
constexpr NoteTexts kExposureBias = {
    {0, 35318},     {12, 35319},    {16, 35321},    {20, 35323},    {32, 35325},    {44, 35327},
    {48, 35329},    {52, 35331},    {64, 35333},    {65472, 35334}, {65484, 35332}, {65488, 35330},
    {65492, 35328}, {65504, 35326}, {65516, 35324}, {65520, 35322}, {65524, 35320}, {kAnyOther, 35485}};

constexpr NoteRow kTags[] = {
    {6, 35405, FromExif},
    {7, 35383, FromExif},
    {8, 35402, FileNumber},
    {9, 35442, FromExif},
    {12, 35357, FromU32, {{kAnyOther, u"%d"}}},
    {149, 37845, FromExif},
    {180, 35710, FromU16, {{1, 35202}, {2, 37812}}},
};

// Position 2 has no row because FormatCanonCameraSetting prints it itself. Position 16 gets here
// only with a value other than 0.
constexpr NoteSetting kCameraSettingTexts[] = {
    {1, 35421, {{1, 35420}, {2, 35434}}},
    {4, 35388, kFlash},
    {5, 35365, {{0, 35463}, {1, 35364}}},
    {7, 35395, kFocusMode},
    {10, 35404, {{0, 35417}, {1, 35426}, {2, 35468}, {kAnyOther, 35485}}},
    {11, 35375, kProgram},
    {13, 35366, {{kAnyOther, u"%d"}}},
    {14, 35457, {{kAnyOther, u"%d"}}},
    {15, 35461, {{kAnyOther, u"%d"}}},
    {16, 35408, {{15, 35343}, {16, 35314}, {17, 35315}, {18, 35316}, {19, 35317}, {kAnyOther, 35485}}},
    {17, 35427, {{3, 35377}, {4, 35445}, {5, 35360}, {kAnyOther, 35485}}},
    {19, 35339, kFocusPoint},
    {20, 35378, kExposureMode},
};

constexpr NoteSetting kShotInfoTexts[] = {
    {7, 35490, kWhiteBalance},
    {15, 35386, kExposureBias},
};

// Words of 16 bits, of which the first one tells how many bytes they are. Some cameras write them in the
// other order than the rest of the note.
template <class Add>
void ForEachWord(const NoteValue& value, const Add& add) {
  // Without a first word the size is 0, so the loop below doesn't run.
  const uint16_t size = value.Get<uint16_t>().value_or(0);
  // A size larger than the entry itself shows the other byte order. With 46 words the size is 92,
  // or 0x005C; read the wrong way round it is 0x5C00, which would be 11776 words, so it is swapped
  // back to 92.
  const bool isSwapped = size / 2u > value.GetCount();
  const uint32_t count = (isSwapped ? __builtin_bswap16(size) : size) / 2;
  // The size fits in neither order, so nothing is read.
  if (count > value.GetCount()) return;
  // Position 0 is the size itself. The count is at most 32767, so the 16-bit position can't wrap
  // around.
  for (uint16_t position = 1; position < count; ++position) {
    const auto word = value.Get<uint16_t>(position);
    if (!word) return;
    add(position, isSwapped ? __builtin_bswap16(*word) : *word);
  }
}

// One significant digit is enough below 9.5 s: 20 gives "2 s" and 5 gives "0.5 s". From 95 on,
// that format could round up to 10 and print "1e+01", so %g takes over: 100 gives "10 s" and 105
// gives "10.5 s".
std::u16string SelfTimer(uint16_t tenths) { return Print(tenths < 95 ? u"%.1g s" : u"%g s", tenths / 10.0); }

// Empty when there are no photo entries or none with an ISO speed; the caller then adds no line.
std::u16string PhotoIso(const ExifMetadata* photoEntries) {
  const ExifMetadataItem* iso = photoEntries ? photoEntries->FindItem(ExifTag::ISOSpeedRatings) : nullptr;
  return iso ? NoteValue(*iso, 1).GetExifText(nullptr, 32) : u"";
}

// Contrast, saturation and sharpness: the top bits can have another meaning.
int Adjustment(uint16_t value) {
  // Numbers above 16384 have their top bit set to make them negative: 0x7FFF is 32767, becomes
  // 65535 and so -1. 0xFFFF is -1 from the start and stays so.
  const auto number = static_cast<int16_t>(value);
  return number > 16384 ? static_cast<int16_t>(number + 32768) : number;
}

}  // namespace

void FormatCanonCameraSetting(uint16_t position, uint16_t value, Table<char16_t>& names,
                              Table<char16_t>& values, HMODULE module, const ExifMetadata* photoEntries) {
  if (position == kSelfTimer) {
    // A self-timer of 0 adds no line.
    if (value) AddNoteLine(names, values, LoadTagName(module, 35458), SelfTimer(value));
  } else if (position == kIso && value == 0) {
    // A 0 leaves the speed to the photo's own entries; other values are looked up in the table
    // below.
    if (std::u16string iso = PhotoIso(photoEntries); !iso.empty())
      AddNoteLine(names, values, LoadTagName(module, 35408), iso);
  } else {
    // Only contrast, saturation and sharpness are signed. Other positions must stay unsigned to
    // match the numbers in their tables.
    const bool isAdjustment = position >= 13 && position <= 15;
    AddNoteSetting(kCameraSettingTexts, position, isAdjustment ? Adjustment(value) : value, names, values,
                   module);
  }
}

void FormatCanonShotInfo(uint16_t position, uint16_t value, Table<char16_t>& names, Table<char16_t>& values,
                         HMODULE module) {
  AddNoteSetting(kShotInfoTexts, position, value, names, values, module);
}

void ExpandCanonEntry(const ExifMetadataItem& entry, Table<char16_t>& names, Table<char16_t>& values,
                      HMODULE module, const ExifMetadata* photoEntries, uint32_t littleEndian) {
  const NoteValue value(entry, littleEndian);
  // Both tags are handled before kTags, which has no rows for them.
  if (entry.tag == kCameraSettings) {
    ForEachWord(value, [&](uint16_t position, uint16_t word) {
      FormatCanonCameraSetting(position, word, names, values, module, photoEntries);
    });
  } else if (entry.tag == kShotInfo) {
    ForEachWord(value, [&](uint16_t position, uint16_t word) {
      FormatCanonShotInfo(position, word, names, values, module);
    });
  } else if (auto text = FormatNoteValue(kTags, value, module)) {
    // The name is used without a check. This relies on the value having come from a row of the
    // same table, which holds the name too.
    AddNoteLine(names, values, *GetNoteName(kTags, entry.tag, module), *text);
  }
}
