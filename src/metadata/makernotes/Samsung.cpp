#include "metadata/makernotes/Samsung.h"

#include "foundation/text/PrintText.h"

namespace {

constexpr NoteTexts kLenses = {
    {0, 38236},
    {1, u"Samsung NX 30mm F2 Pancake"},
    {2, u"Samsung NX 18-55mm F3.5-5.6 OIS"},
    {3, u"Samsung NX 50-200mm F4-5.6 ED OIS"},
    {4, u"Samsung NX 20-50mm F3.5-5.6 ED "},
    {5, u"Samsung NX 20mm F2.8 Pancake"},
    {6, u"Samsung NX 18-200mm F3.5-6.3 ED OIS"},
    {7, u"Samsung NX 60mm F2.8 Macro ED OIS SSA "},
    {8, u"Samsung NX 16mm F2.4 Pancake"},
    {9, u"Samsung NX 85mm F1.4 ED SSA"},
    {12, u"Samsung NX 12-24mm F4-5.6 ED"},
};

// Nothing unless it is a single fraction with a sign.
std::optional<double> GetSignedQuotient(const NoteValue& value) {
  if (value.GetType() != ExifType::SRational || value.GetCount() != 1) return {};
  const int32_t denominator = *value.Get<int32_t>(1);
  return denominator ? 1.0 * *value.Get<int32_t>(0) / denominator : 0;
}

OptionalText Temperature(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto degrees = GetSignedQuotient(value);
  return degrees ? OptionalText(Print(u"%g c", *degrees)) : std::nullopt;
}

OptionalText Exposure(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto steps = GetSignedQuotient(value);
  return steps ? OptionalText(Print(u"%g", *steps)) : std::nullopt;
}

// Short times are shown as a fraction.
OptionalText Quotient(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetType() != ExifType::Rational || value.GetCount() != 1) return {};
  const uint32_t numerator = *value.Get<uint32_t>(0), denominator = *value.Get<uint32_t>(1);
  if (!denominator) return u"0";
  return numerator == 1 && denominator != 1 ? Print(u"1/%u", denominator)
                                            : Print(u"%g", 1.0 * numerator / denominator);
}

OptionalText FocalLength(const NoteValue& value, const NoteRow&, HMODULE) {
  return Print(u"%.1f mm", *value.Get<uint32_t>() / 10.0);
}

OptionalText SensorAreas(const NoteValue& value, const NoteRow&, HMODULE) {
  constexpr int kSides = 8;
  if (!value.Get<uint32_t>(kSides - 1)) return {};
  std::u16string text = u"(";
  for (int i = 0; i < kSides; ++i) text += Print(i < kSides - 1 ? u"%u, " : u"%u)", *value.Get<uint32_t>(i));
  return text;
}

constexpr NoteRow kTags[] = {
    {0x0030, 38237, FromAscii},
    {0x0031, 38238, FromAscii},
    {0x0043, 38231, Temperature},
    {0xA001, 38239, FromAscii},
    {0xA003, 35711, FromU16, kLenses},
    {0xA004, 38240, FromAscii},
    {0xA010, 38241, SensorAreas},
    {0xA011, 35710, FromU16, {{0, 35202}, {1, 37866}}},
    {0xA012, 38242, FromU16, {{0, 35436}, {1, 35437}}},
    {0xA013, 38243, Exposure},
    {0xA014, 35408, FromI32, {{kAnyOther, u"%d"}}},
    {0xA018, 38244, Quotient},
    {0xA019, 38245, Quotient},
    {0xA01A, 38246, FocalLength},
};

constexpr NoteTexts kNumber = {{kAnyOther, u"%d"}};
constexpr NoteSetting kPictureWizard[] = {
    {0,
     38229,
     {{0, 35474},
      {1, 37865},
      {2, 35448},
      {3, 35416},
      {4, 38232},
      {5, 38088},
      {6, 38049},
      {7, 38233},
      {8, 38234},
      {9, 38235},
      {10, 35569},
      {11, 35570},
      {255, 37864}}},
    {1, 38230, kNumber},
    {2, 38247, kNumber},
    {3, 38248, kNumber},
    {4, 38249, kNumber},
};

}  // namespace

OptionalText GetSamsungTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatSamsungTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return entry.count ? FormatNoteValue(kTags, NoteValue(entry, littleEndian), module) : std::nullopt;
}

void ExpandSamsungPictureWizard(const ExifMetadataItem& entry, Table<char16_t>& names,
                                Table<char16_t>& values, HMODULE module, uint32_t littleEndian) {
  const NoteValue value(entry, littleEndian);
  for (uint16_t i = 0; i < std::size(kPictureWizard) && i < entry.count; ++i) {
    const auto word = value.Get<int16_t>(i);
    if (!word) return;
    const int middle = i < 2 ? 0 : 4;
    AddNoteSetting(kPictureWizard, i, *word - middle, names, values, module);
  }
}
