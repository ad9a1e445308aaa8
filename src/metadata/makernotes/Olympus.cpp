#include "metadata/makernotes/Olympus.h"

#include "foundation/text/PrintText.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifNames.h"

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

template <uint32_t count, auto Read>
OptionalText OfAtLeast(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return value.GetCount() >= count ? Read(value, row, module) : std::nullopt;
}

OptionalText LongerText(const NoteValue& value, const NoteRow&, HMODULE module) {
  return value.GetExifText(module, 256);
}

OptionalText Quotient(const NoteValue& value, const NoteRow&, HMODULE module) {
  const auto above = value.Get<uint32_t>(0), below = value.Get<uint32_t>(1);
  if (value.GetCount() < 2 || !below) return {};
  return *above && *below ? Print(u"%2.1f", double(*above) / *below) : LoadTagName(module, kTextUnknown);
}

// Three groups of three; some cameras leave the last one out.
OptionalText Matrix(const NoteValue& value, const NoteRow&, HMODULE) {
  const size_t count = value.Get<uint16_t>(8) ? 9 : value.Get<uint16_t>(5) ? 6 : 0;
  std::u16string text = u"[";
  for (size_t i = 0; i < count; i += 3)
    text += Print(u"(0x%x 0x%x 0x%x)", *value.Get<uint16_t>(i), *value.Get<uint16_t>(i + 1),
                  *value.Get<uint16_t>(i + 2));
  return count ? OptionalText(text + u"]") : std::nullopt;
}

constexpr NoteRow kSecondTags[] = {
    {0x0200, 35800, OfAtLeast<3, FromU32>, {{2, 35701}, {3, 35702}, {kAnyOther, 35700}}},
    {0x0202, 35803, OfAtLeast<2, FromU16>, {{0, 35700}, {1, 35707}}},
    {0x0203, 35804, OfAtLeast<2, FromU16>, {{0, 35708}, {1, 35709}}},
    {0x0204, 35805, Quotient},
    {0x0205, 35806, Quotient},
    {0x0207, 35807, LongerText},
    {0x0208, 35808, LongerText},
    {0x1011, 35809, Matrix},
    {0x102E, 35810, FromU32, {{kAnyOther, u"%d"}}},
    {0x102F, 35811, FromU32, {{kAnyOther, u"%d"}}},
};

}  // namespace

OptionalText GetOlympusTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatOlympusTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return FormatNoteValue(kTags, NoteValue(entry, littleEndian), module);
}

int ExpandOlympusEntries(HMODULE module, const ExifMetadata& entries, Table<char16_t>& names,
                         Table<char16_t>& values, uint32_t littleEndian) {
  for (int i = 0; i < entries.m_nCount; ++i) {
    const ExifMetadataItem& entry = *entries.m_pItems[i];
    if (auto text = FormatNoteValue(kSecondTags, NoteValue(entry, littleEndian), module))
      AddNoteLine(names, values, *GetNoteName(kSecondTags, entry.tag, module), *text);
  }
  return entries.m_nCount;
}
