#include "metadata/makernotes/Sony.h"

#include "foundation/text/PrintText.h"

namespace {

OptionalText ExposureBias(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetType() != ExifType::SRational || value.GetCount() != 1) return {};
  const int32_t numerator = *value.Get<int32_t>(0), denominator = *value.Get<int32_t>(1);
  if (numerator == -1) return u"0.0 EV";
  return Print(u"%.2f EV", denominator ? double(numerator) / denominator : 0);
}

OptionalText HdrLevel(const NoteValue& value, const NoteRow&, HMODULE module) {
  const auto level = value.Get<int32_t>();
  return level ? FormatSonyHdrLevel(*level, module) : std::nullopt;
}

OptionalText ModelName(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto key = value.Get<uint16_t>();
  return key ? LookupSonyModelName(*key) : std::nullopt;
}

OptionalText LensName(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto key = value.Get<uint32_t>();
  return key ? LookupSonyLensName(*key) : std::nullopt;
}

constexpr NoteTexts kSigned = {{kAboveZero, u"+%d"}, {kAnyOther, u"%d"}}, kOffOn = {{0, 35436}, {1, 35437}},
                    kOffAuto = {{0, 35436}, {2, 35343}};

constexpr NoteTexts kQuality = {{0, 35529}, {1, 35530}, {2, 35382}, {3, 35474}, {4, 35376},
                                {5, 35531}, {6, 37847}, {7, 37848}, {8, 37849}};
constexpr NoteTexts kTeleconverter = {{0, 37851},
                                      {72, u"Minolta AF 2x APO (D)"},
                                      {80, u"Minolta AF 2x APO II"},
                                      {96, u"Minolta AF 2x APO"},
                                      {136, u"Minolta AF 1.4x APO (D) "},
                                      {144, u"Minolta AF 1.4x APO II"},
                                      {160, u"Minolta AF 1.4x APO"}};
constexpr NoteTexts kWhiteBalanceSet = {{0, 35343},  {1, 35516},  {16, 35370}, {32, 35361}, {48, 35460},
                                        {64, 35483}, {80, 35385}, {96, 35393}, {112, 35369}};
constexpr NoteTexts kLongNoiseReduction = {{0, 35436},          {0xFFFF0000, 35436}, {1, 35437},
                                           {0x00010001, 35437}, {0xFFFF0001, 35437}, {0xFFFFFFFF, 37864}};
constexpr NoteTexts kSceneMode = {
    {0, 35474},  {1, 35448},  {2, 35538},  {3, 35431},  {4, 35540},  {5, 35473},  {6, 35416},  {7, 35539},
    {8, 35420},  {9, 37856},  {16, 35343}, {17, 37857}, {18, 37858}, {19, 37859}, {20, 37860}, {21, 37861},
    {22, 37862}, {23, 37863}, {24, 38215}, {25, 38035}, {26, 37880}, {27, 38030}, {28, 37886}};
constexpr NoteTexts kDynamicRange = {{0, 35436},  {1, 35474},  {2, 37912},  {3, 35343},  {8, 37913},
                                     {9, 37914},  {10, 37915}, {11, 37916}, {12, 37917}, {16, 37918},
                                     {17, 37919}, {18, 37920}, {19, 37921}, {20, 37922}};
constexpr NoteTexts kColorMode = {{0, 35474},   {1, 37865},   {2, 35448},   {3, 35416},   {4, 35540},
                                  {5, 37857},   {6, 35351},   {7, 37866},   {12, 37867},  {100, 37867},
                                  {101, 37868}, {102, 37869}, {103, 37870}, {104, 37871}, {105, 37872}};
constexpr NoteTexts kExposureMode = {
    {0, 35343},  {1, 35448},  {2, 37874},  {4, 37875},  {5, 35416},  {6, 35451},  {7, 37876},  {8, 35462},
    {9, 35431},  {10, 37877}, {11, 37878}, {12, 37879}, {13, 37880}, {14, 37881}, {15, 35422}, {18, 37882},
    {20, 37883}, {29, 37820}, {33, 37884}, {34, 35444}, {35, 37885}, {36, 37860}, {37, 37886}, {38, 37887}};
constexpr NoteTexts kFocusArea = {{0, 37891}, {1, 37892}, {2, 37893},  {3, 37894},
                                  {4, 37895}, {6, 37896}, {14, 35424}, {15, 37898}};
constexpr NoteTexts kFlashLevel = {{0, 35434},    {1, u"+%d/3"},  {2, u"+%d/3"},
                                   {3, u"+%d/3"}, {-3, u"%d/3"},  {-2, u"%d/3"},
                                   {-1, u"%d/3"}, {32767, 35400}, {-32768, 35419}};
constexpr NoteTexts kWhiteBalance = {{0, 35343},  {4, 35422},  {5, 35370}, {6, 35361},
                                     {7, 37899},  {8, 37900},  {9, 37901}, {14, 38113},
                                     {15, 35385}, {17, 37902}, {18, 37903}};

constexpr NoteRow kTags[] = {
    {0x0102, 35453, FromU32, kQuality},
    {0x0104, 35386, ExposureBias},
    {0x0105, 37850, FromU32, kTeleconverter},
    {0x0112, 37972, FromI32, kSigned},
    {0x0115, 35490, FromU32, kWhiteBalanceSet},
    {0x2004, 35366, FromI32, kSigned},
    {0x2005, 35457, FromI32, kSigned},
    {0x2006, 35461, FromI32, kSigned},
    {0x2007, 37852, FromI32, kSigned},
    {0x2008, 37923, FromU32, kLongNoiseReduction},
    {0x2009, 37924, FromU16, {{0, 35436}, {1, 35419}, {2, 35434}, {3, 35400}, {256, 35343}}},
    {0x200A, 37932, HdrLevel},
    {0x200B, 37933, FromU32, kOffOn},
    {0x2011, 37934, FromU32, kOffAuto},
    {0x2012, 37935, FromU32, kOffAuto},
    {0x2013, 37936, FromU32, kOffAuto},
    {0xB001, 37854, ModelName},
    {0xB020, 37998, FromText},
    {0xB021, 37999, FromU32, {{0, 35343}, {kAnyOther, u"%d"}}},
    {0xB022, 38000, FromU32, {{kAnyOther, u"%d"}}},
    {0xB023, 37904, FromU32, kSceneMode},
    {0xB024, 37906, FromU32, {{0, 37907}, {1, 37908}, {2, 37909}}},
    {0xB025, 37910, FromU32, kDynamicRange},
    {0xB026, 37905, FromU32, kOffOn},
    {0xB027, 37846, LensName},
    {0xB029, 35363, FromU32, kColorMode},
    {0xB040, 35420, FromU16, {{0, 35436}, {1, 35437}, {2, 37873}}},
    {0xB041, 35378, FromI16, kExposureMode},
    {0xB042, 35395, FromU16, {{1, 37888}, {2, 37889}, {4, 37890}}},
    {0xB043, 37853, FromU16, kFocusArea},
    {0xB044, 37984, FromU16, {{0, 35436}, {1, 35343}}},
    {0xB047, 35453, FromU16, {{0, 35434}, {1, 35382}}},
    {0xB048, 37855, FromI16, kFlashLevel},
    {0xB049, 37925, FromU16, {{0, 35434}, {2, 37929}, {5, 37930}, {6, 37931}}},
    {0xB04B, 37926, FromU16, {{0, 35436}, {1, 35437}, {2, 35437}}},
    {0xB04E, 37923, FromU16, kOffOn},
    {0xB04F, 37910, FromU16, {{0, 35436}, {1, 35474}, {2, 37911}}},
    {0xB052, 37927, FromU16, {{0, 35436}, {1, 35437}, {2, 37928}}},
    {0xB054, 35490, FromU16, kWhiteBalance},
};

}  // namespace

OptionalText GetSonyTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatSonyTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
  return FormatNoteValue(kTags, NoteValue(entry, littleEndian), module);
}

OptionalText FormatSonyHdrLevel(int32_t value, HMODULE module) {
  const int mode = value >> 16, level = value & 0xFFFF;
  if (value == 0) return LoadTagName(module, 35436);
  if (mode < 1 || mode > 3) return {};
  if (level == 1) return LoadTagName(module, 35343);
  if (level < 0x10 || level > 0x1A) return {};
  return Print(u"%.1f EV ", 1 + (level - 0x10) * 0.5);
}
