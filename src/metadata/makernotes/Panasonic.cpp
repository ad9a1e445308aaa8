#include "metadata/makernotes/Panasonic.h"

#include "foundation/text/PrintText.h"

namespace {

constexpr NoteTexts kSceneModes = {
    {0, 35436},  {1, 35434},  {2, 35448},  {3, 38022},  {4, 35473},  {5, 35539},  {6, 35451},  {7, 37876},
    {8, 35462},  {9, 35420},  {10, 37939}, {11, 35422}, {12, 38023}, {13, 38024}, {14, 38025}, {15, 38026},
    {16, 38027}, {17, 35376}, {18, 37880}, {19, 38028}, {20, 37875}, {21, 38029}, {22, 38030}, {23, 38031},
    {24, 38032}, {25, 38033}, {26, 38034}, {27, 38035}, {28, 38036}, {29, 37820}, {30, 37874}, {31, 38037},
    {32, 35540}, {33, 37886}, {34, 38038}, {35, 38039}, {36, 38040}, {37, 37927}, {39, 38041}, {41, 38042},
    {42, 38043}, {43, 38044}, {44, 38045}, {45, 38046}, {46, 38047}, {51, 37932}};
constexpr NoteTexts kWhiteBalances = {{1, 35343}, {2, 35370},  {3, 35361},  {4, 35406}, {5, 35422},
                                      {8, 35385}, {10, 35547}, {11, 35422}, {12, 35460}};
constexpr NoteTexts kAdvancedSceneTypes = {{1, 35434},  {2, 38251},  {3, 38252},  {4, 38086},
                                           {5, 35343},  {7, 38087},  {8, 38088},  {9, 38089},
                                           {10, 38090}, {12, 35429}, {13, 38091}, {14, 38092}};
constexpr NoteTexts kFilmModes = {{1, 38076}, {2, 38077}, {3, 38078},  {4, 38079}, {5, 38080},
                                  {6, 38081}, {7, 38082}, {10, 38083}, {11, 38084}};
constexpr NoteTexts kStrengths = {{0, 35436}, {1, 35419}, {2, 35474}, {3, 35400}};
constexpr NoteTexts kNumber = {{kAnyOther, u"%d"}};
constexpr NoteTexts kLevel = {{0, 35434}, {kAnyOther, u"%d"}};

// "0120", or four numbers.
OptionalText Version(const NoteValue& value, const NoteRow& row, HMODULE module) {
  if (value.GetType() != ExifType::Undefined || value.GetCount() > 1023) return {};
  return *value.Get<uint8_t>() < '0' ? FromExif(value, row, module) : FromText(value, row, module);
}

OptionalText SceneMode(const NoteValue& value, const NoteRow&, HMODULE module) {
  return FormatPanasonicSceneMode(*value.Get<int16_t>(), module);
}

OptionalText AfPoint(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetType() != ExifType::Rational || value.GetCount() != 2) return {};
  double place[2];
  for (int i = 0; i < 2; ++i) {
    const uint32_t numerator = *value.Get<uint32_t>(2 * i), denominator = *value.Get<uint32_t>(2 * i + 1);
    if (numerator >= denominator) return {};
    place[i] = 1.0 * numerator / denominator;
  }
  return Print(u"%.2f,%.2f", place[0], place[1]);
}

OptionalText Transform(const NoteValue& value, const NoteRow&, HMODULE module) {
  if (value.GetType() != ExifType::Undefined || value.GetCount() != 4) return {};
  static constexpr NoteTexts kTransforms = {{0x00000, 35436}, {0x10001, 38062}, {0x30002, 38063}};
  return FormatNoteNumber(kTransforms, *value.Get<uint16_t>(0) << 16 | *value.Get<uint16_t>(1), module);
}

constexpr NoteRow kTags[] = {
    {0x0001, 35453, FromU32, {{2, 35400}, {3, 35434}, {6, 38001}, {7, 35529}, {9, 38002}}},
    {0x0002, 35383, Version},
    {0x0003, 35490, FromU16, kWhiteBalances},
    {0x0007, 35395, FromU16, {{1, 35343}, {2, 35422}, {4, 38005}, {5, 38006}}},
    {0x000F, 37947, FromU16},  // see ExpandPanasonicAfMode
    {0x001A, 37905, FromU16, {{2, 38018}, {3, 35436}, {4, 38019}}},
    {0x001C, 35421, FromU16, {{1, 35437}, {2, 35436}, {257, 38020}, {513, 38021}}},
    {0x001F, 38003, SceneMode},
    {0x0020, 35289, FromU16, {{1, 35537}, {2, 35536}}},
    {0x0024, 35386, FromI16, kNumber},
    {0x0028, 38004, FromU16, {{1, 35436}, {2, 38048}, {3, 38049}, {4, 37815}, {5, 35459}, {6, 38050}}},
    {0x002A, 38051, FromU16, {{0, 35436}, {1, 35437}, {2, 38053}, {4, 38054}}},
    {0x002C, 38052, FromU16},  // see ExpandPanasonicContrastMode
    {0x002D, 35563, FromU16, {{0, 35474}, {1, 35419}, {2, 35400}, {3, 38058}, {4, 38059}}},
    {0x002E, 35458, FromU16, {{1, 35436}, {2, u"10 s"}, {3, u"2 s"}}},
    {0x0030, 37964, FromU16, {{1, 37965}, {3, 38055}, {6, 38056}, {8, 38057}}},
    {0x0031, 38093, FromU16, {{1, 35551}, {2, 38094}, {3, 38095}, {4, 38096}}},
    {0x0032, 35363, FromU16, {{0, 35434}, {1, 38097}, {2, 37865}}},
    {0x0034, 38098, FromU16, {{1, 35474}, {2, 38070}}},
    {0x0035, 38100, FromU16, {{1, 35436}, {2, 37948}, {3, 38099}, {4, 35420}}},
    {0x003D, 38085, FromU16, kAdvancedSceneTypes},
    {0x0040, 35457, FromI32, kLevel},
    {0x0041, 35461, FromI32, kLevel},
    {0x0042, 38073, FromU16, kFilmModes},
    {0x0046, 38074, FromI32, kNumber},
    {0x0047, 38075, FromI32, kNumber},
    {0x004D, 38072, AfPoint},
    {0x0051, 37846, FromExif},
    {0x0052, 38101, FromExif},
    {0x0053, 38071, FromExif},
    {0x0059, 38042, Transform},
    {0x005D, 38067, FromU16, kStrengths},
    {0x0070, 38068, FromU8, {{0, 35436}, {1, 35419}, {2, 35474}, {3, 35400}, {4, 38070}}},
    {0x0079, 38069, FromU16, kStrengths},
    {0x8001, 37904, SceneMode},
    {0x8004, 38064, FromI32, kNumber},
    {0x8005, 38065, FromI32, kNumber},
    {0x8006, 38066, FromI32, kNumber},
    {0x8007, 35505, FromU16, {{1, 35536}, {2, 35537}}},
    {0x8012, 38042, Transform},
};

constexpr NoteTexts kAfModesOfFz10 = {{256, 38102}, {4096, 38103}};
constexpr NoteTexts kAfModes = {{1, 38009},   {16, 38011},   {32, 38013},  {64, 38017},
                                {256, 38007}, {257, 38010},  {288, 38014}, {544, 38015},
                                {800, 38016}, {4096, 38008}, {4112, 38012}};

constexpr NoteTexts kContrastModesOfGf1 = {{0, u"-2"},  {1, u"-1"},  {2, 35434},  {3, u"+1"},  {4, u"+2"},
                                           {7, 38078},  {12, 38105}, {17, 38081}, {22, 38082}, {27, 38077},
                                           {32, 38106}, {33, 38107}, {37, 38108}, {41, 38109}, {42, 38110}};
constexpr NoteTexts kContrastModesOfTz10 = {{0, 35434}, {1, u"-2"}, {2, u"+2"}, {5, u"-1"}, {6, u"+1"}};
constexpr NoteTexts kContrastModes = {{0, 35434}, {1, 35419},   {2, 35400},   {6, 38111},
                                      {7, 38112}, {256, 35419}, {272, 35434}, {288, 35400}};

void AddLine(const ExifMetadataItem& entry, NoteTexts texts, uint16_t number, Table<char16_t>& names,
             Table<char16_t>& values, HMODULE module) {
  if (auto value = FormatNoteNumber(texts, number, module))
    AddNoteLine(names, values, *GetPanasonicTagName(entry, module), *value);
}

}  // namespace

OptionalText GetPanasonicTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatPanasonicTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return entry.count ? FormatNoteValue(kTags, NoteValue(entry, littleEndian), module) : std::nullopt;
}

OptionalText FormatPanasonicSceneMode(int16_t value, HMODULE module) {
  return FormatNoteNumber(kSceneModes, value, module);
}

void ExpandPanasonicAfMode(const ExifMetadataItem& entry, std::u16string_view model, Table<char16_t>& names,
                           Table<char16_t>& values, HMODULE module, uint32_t littleEndian) {
  const NoteValue value(entry, littleEndian);
  const auto low = value.Get<uint8_t>(0), high = value.Get<uint8_t>(1);  // two settings of a byte each
  if (!high) return;
  const auto number = static_cast<uint16_t>(*low | *high << 8);
  AddLine(entry, model == u"DMC-FZ10" ? kAfModesOfFz10 : kAfModes, number, names, values, module);
}

void ExpandPanasonicContrastMode(const ExifMetadataItem& entry, std::u16string_view model,
                                 Table<char16_t>& names, Table<char16_t>& values, HMODULE module,
                                 uint32_t littleEndian) {
  const auto number = NoteValue(entry, littleEndian).Get<uint16_t>();
  if (!number) return;
  const NoteTexts texts = model == u"DMC-GF1"                           ? kContrastModesOfGf1
                          : model == u"DMC-TZ10" || model == u"DMC-ZS7" ? kContrastModesOfTz10
                                                                        : kContrastModes;
  AddLine(entry, texts, *number, names, values, module);
}
