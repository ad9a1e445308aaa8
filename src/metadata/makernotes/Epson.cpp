/*
 * Turns one entry of an Epson note into lines of a name and a value. Four tags hold several
 * settings, which ExpandSettings reads as 16-bit or 32-bit numbers and adds as one line each; the
 * other tags go through kTags and give one line at most.
 */
#include "metadata/makernotes/Epson.h"

namespace {

// Reads only entries of one or two numbers; longer ones have no such meaning.
template <auto Read>
OptionalText OfFew(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // Read is one of the shared readers, wrapped so that it still fits into a NoteRow. Entries of
  // three or more numbers give no text and so no line.
  return value.GetCount() < 3 ? Read(value, row, module) : std::nullopt;
}

OptionalText ShortExif(const NoteValue& value, const NoteRow&, HMODULE module) {
  return value.GetExifText(module, 128);
}

constexpr NoteTexts kNumber = {{kAnyOther, u"%d"}};

constexpr NoteRow kTags[] = {
    {0x0201, 35571, OfFew<FromU16>, {{0, 35604}, {16, 35605}}},
    {0x0203, 35572, OfFew<FromU16>, {{0, 35606}, {1, 35607}}},
    {0x0206, 35573, OfFew<FromI16>, {{1, 35609}, {2, 35610}, {3, 35611}, {4, 35612}, {kAnyOther, 35608}}},
    {0x0209, 35574, FromText},
    {0x020B, 35576, FromU32, kNumber},
    {0x020C, 35577, FromU32, kNumber},
    {0x020D, 35578, ShortExif},
};

constexpr NoteTexts kLevel = {{129, 35615}, {130, 35616}, {131, 35613},
                              {132, 35617}, {133, 35618}, {kAnyOther, 35604}};

// Positions in this table and the next three must run from 0 without gaps, because ExpandSettings
// takes the size of the table for the number of values it needs.
constexpr NoteSetting kWords[] = {
    {0, 35585, kNumber}, {1, 35586, kNumber}, {2, 35587, kNumber}, {3, 35588, kNumber}};
constexpr NoteSetting kLongs[] = {
    {0, 35589, kNumber}, {1, 35590, kNumber}, {2, 35591, kNumber}, {3, 35592, kNumber}};
// Also the mark by which ExpandSettings finds the one setting that counts from 128.
constexpr uint16_t kNoiseReduction = 35598;

// Values are read unsigned, so -1 is listed as 0xFFFF. The last row is matched after 128 is taken
// off: 128 becomes 0 and has its own text, 130 becomes 2 and gives "N.R. Level 2".
constexpr NoteSetting kAdjustments[] = {
    {0, 35593, {{1, 35613}, {0xFFFF, 35614}}},
    {1, 35594, kLevel},
    {2, 35595, kLevel},
    {3, 35596, {{129, 35615}, {130, 35616}, {131, 35613}, {132, 35622}, {133, 35621}, {kAnyOther, 35604}}},
    {4, 35597, {{129, 35623}, {130, 35624}, {131, 35613}, {132, 35626}, {133, 35625}, {kAnyOther, 35604}}},
    {5, kNoiseReduction, {{0, 35604}, {kAnyOther, u"N.R. Level %d"}}},
};
constexpr NoteSetting kExtra[] = {{0, 35599, {{0, 35627}, {1, 35628}, {2, 35629}}},
                                  {1, 35600, kNumber},
                                  {2, 35601, kNumber},
                                  {3, 35602, kNumber},
                                  {4, 35603, kNumber}};

// All settings of an entry, or none when it is too short.
template <class T>
void ExpandSettings(const NoteValue& value, std::span<const NoteSetting> settings, Table<char16_t>& names,
                    Table<char16_t>& values, HMODULE module) {
  // Reading the last value first shows that the entry can be read as T up to its end, so the loop
  // may use each value without a check.
  if (value.GetCount() < settings.size() || !value.Get<T>(settings.size() - 1)) return;
  for (const NoteSetting& setting : settings) {
    // 64 bits hold every uint32_t and let the subtraction below go under 0 without wrapping
    // around.
    const int64_t number = *value.Get<T>(setting.position);
    const int from = setting.name == kNoiseReduction ? 128 : 0;
    AddNoteSetting({&setting, 1}, setting.position, number - from, names, values, module);
  }
}

}  // namespace

void ExpandEpsonEntry(const ExifMetadataItem& entry, Table<char16_t>& names, Table<char16_t>& values,
                      HMODULE module, uint32_t littleEndian) {
  const NoteValue value(entry, littleEndian);
  // These tags return at once; they have no rows in kTags.
  switch (entry.tag) {
    case 0x0400: return ExpandSettings<uint16_t>(value, kWords, names, values, module);
    case 0x0401: return ExpandSettings<uint32_t>(value, kLongs, names, values, module);
    case 0x0480: return ExpandSettings<uint16_t>(value, kAdjustments, names, values, module);
    case 0x0D00: return ExpandSettings<uint16_t>(value, kExtra, names, values, module);
  }
  if (auto text = FormatNoteValue(kTags, value, module))
    AddNoteLine(names, values, *GetNoteName(kTags, entry.tag, module), *text);
}
