/*
 * Names and formats the entries of Nikon's notes from two tables, one for the first form of the
 * note and one for the later ones. Name and value are asked for separately, but both searches go
 * by tag through the same table. The readers defined here serve values that pack several parts or
 * need their text changed; each gets its row as well, so that it can use the row's texts in its
 * own way. An empty answer means that there is nothing to show.
 */
#include "metadata/makernotes/Nikon.h"

#include "foundation/text/PrintText.h"

namespace {

constexpr NoteTexts kWhiteBalance = {{0, 35343}, {1, 35450}, {2, 35370}, {3, 35406},
                                     {4, 35392}, {5, 35361}, {6, 35472}};

constexpr NoteRow kTagsV1[] = {
    {3, 35453, FromI16, {{1, 35486}, {2, 35488}, {3, 35487}, {4, 35478}, {5, 35480}, {6, 35479}}},
    {4, 35363, FromU16, {{1, 35362}, {2, 35429}}},
    {5, 35401, FromI16, {{0, 35434}, {1, 35356}, {2, 35355}, {3, 35368}, {4, 35367}}},
    {6, 35358, FromI16, {{0, 35414}, {2, 35412}, {4, 35413}, {5, 35411}}},
    {7, 35490, FromI16, kWhiteBalance},
    {8, 35394, FromExif},
    {10, 35372, FromExif},
    {11, 35384, FromU16, {{0, 35492}, {1, 35493}}},
};

// Cameras write "SUNNY" and "AUTO".
OptionalText Lowered(const NoteValue& value, const NoteRow&, HMODULE module) {
  std::u16string text = value.GetExifText(module);
  // Starts at 1 to keep the first letter: "SUNNY" becomes "Sunny". Only A to Z change, and an
  // empty text skips the loop.
  for (size_t i = 1; i < text.size(); ++i)
    if (text[i] >= 'A' && text[i] <= 'Z') text[i] += 'a' - 'A';
  return text;
}

OptionalText Iso(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // A single number or a text is shown as it is. Otherwise the second number is the speed: 0 and
  // 200 give "ISO 200", and a speed of 0 gives nothing.
  if (value.GetCount() < 2 || value.GetType() == ExifType::Ascii) return Lowered(value, row, module);
  const auto speed = value.Get<int16_t>(1);
  return speed.value_or(0) ? OptionalText(Print(u"ISO %d", *speed)) : std::nullopt;
}

// A product of two bytes, divided by a third.
OptionalText FlashCompensation(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetCount() < 4) return {};
  // The bytes carry a sign: -3, 1 and 6 give -0.50 eV. A divisor of 0 gives 0.00 eV instead of a
  // division by zero.
  const auto a = value.Get<int8_t>(0), b = value.Get<int8_t>(1), below = value.Get<int8_t>(2);
  if (!a || !b || !below) return {};
  return Print(u"%.2f eV", *below ? double(*a) * *b / *below : 0);
}

OptionalText ColorSpace(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // The row's texts cover 1 and 2. Any other number falls back on the general Exif text, so it
  // isn't lost.
  auto text = FromI16(value, row, module);
  return text ? text : FromExif(value, row, module);
}

// The shortest and the longest focal length, and the f-number at each.
OptionalText LensRange(const NoteValue& value, const NoteRow&, HMODULE) {
  // Four fractions, each a numerator followed by its denominator. If one of the eight numbers is
  // missing, the whole range is dropped.
  uint32_t parts[8];
  for (size_t i = 0; i < std::size(parts); ++i) {
    const auto part = value.Get<uint32_t>(i);
    if (!part) return {};
    parts[i] = *part;
  }
  // Focal lengths lose their decimals here, so lengths that differ only behind the point count as
  // one. A zero denominator counts as 0 in both helpers.
  auto whole = [&](int i) { return parts[i + 1] ? parts[i] / parts[i + 1] : 0; };
  auto real = [&](int i) { return parts[i + 1] ? double(parts[i]) / parts[i + 1] : 0; };
  const std::u16string lengths =
      whole(0) == whole(2) ? Print(u"%d mm", whole(0)) : Print(u"%d-%d mm", whole(0), whole(2));
  // 240/10, 850/10, 28/10 and 45/10 give "24-85 mm f/2.8-4.5"; equal ends are written once, as in
  // "50 mm f/1.8".
  return lengths +
         (real(4) == real(6) ? Print(u" f/%.1f", real(4)) : Print(u" f/%.1f-%.1f", real(4), real(6)));
}

OptionalText FocusPoint(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // The point is the second byte, and a value of fewer than 3 elements is not taken for one.
  const auto point = value.GetCount() < 3 ? std::nullopt : value.Get<uint8_t>(1);
  return point ? FormatNoteNumber(row.texts, *point, module) : std::nullopt;
}

// "MODE1", "MODE2" and so on.
OptionalText ColorMode(const NoteValue& value, const NoteRow& row, HMODULE module) {
  const std::u16string mode = value.GetText();
  // Here a text's number is a character code to look for anywhere in the mode, not a value to
  // compare. The first row text that occurs decides, so "MODE1a" is found by its '1'.
  for (const NoteText& text : row.texts)
    if (mode.find(static_cast<char16_t>(text.number)) != mode.npos) return LoadTagName(module, text.id);
  return {};
}

// FindRow takes the first row with a tag, so a second row for the same tag would never be reached.
constexpr NoteRow kTags[] = {
    {2, 35410, Iso},
    {3, 35363, FromExif},
    {4, 35453, FromExif},
    {5, 35490, Lowered},
    {6, 35403, FromExif},
    {7, 35395, FromExif},
    {8, 35390, FromExif},
    {9, 35561, FromExif},
    {15, 35409, FromExif},
    {18, 35386, FlashCompensation},
    {24, 35562, FlashCompensation},
    {30, 35710, ColorSpace, {{1, 35202}, {2, 37812}}},
    {128, 35401, FromExif},
    {129, 35366, FromExif},
    {130, 35336, FromExif},
    {132, 35711, LensRange},
    {133, 35425, FromExif},
    {134, 35372, FromExif},
    {136, 35338, FocusPoint, {{0, 35359}, {1, 35482}, {2, 35353}, {3, 35418}, {4, 35456}}},
    {141, 37821, ColorMode, {{u'1', 37813}, {u'2', 37812}, {u'3', 37814}}},
    {149, 35563, FromExif},
    {169, 35564, FromExif},
    {170, 35457, FromExif},
};

}  // namespace

OptionalText GetNikonTagNameV1(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTagsV1, entry.tag, module);
}

// Some cameras write words instead of numbers.
OptionalText FormatNikonTagValueV1(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  const NoteValue value(entry, littleEndian);
  // Comes before the table, as the number readers there would take the letters for numbers. A tag
  // without a row therefore gets a value here too, though GetNikonTagNameV1 has no name for it.
  if (entry.type == ExifType::Ascii && entry.count) return value.GetText();
  return FormatNoteValue(kTagsV1, value, module);
}

OptionalText GetNikonTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatNikonTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return FormatNoteValue(kTags, NoteValue(entry, littleEndian), module);
}
