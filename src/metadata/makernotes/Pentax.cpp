#include "metadata/makernotes/Pentax.h"

#include <algorithm>

#include "foundation/text/PrintText.h"

namespace {

constexpr uint16_t kFocalLength = 0x001D;

constexpr NoteTexts kQualities = {{0, 38114}, {1, 38115}, {2, 38116}, {3, 38117}, {4, 35529}, {5, 38118}};
constexpr NoteTexts kFocusModes = {{0, 35434},  {1, 35420},   {2, 35407},        {3, 35422},  {4, 37856},
                                   {5, 35443},  {16, 37888},  {17, 37889},       {18, 37937}, {32, 38143},
                                   {33, 38144}, {288, 38017}, {kAnyOther, 35485}};
constexpr NoteTexts kAfPoints = {
    {0, 37851},     {1, 38155},     {2, 35482},     {3, 38156},     {4, 35418},    {5, 38157},
    {6, 35359},     {7, 38158},     {8, 35456},     {9, 38159},     {10, 35353},   {11, 38160},
    {65531, 38161}, {65532, 38162}, {65533, 38163}, {65534, 38164}, {65535, 35343}};
constexpr NoteTexts kSensitivities = {
    {3, u"50"},      {4, u"64"},     {5, u"80"},      {6, u"100"},     {7, u"125"},     {8, u"160"},
    {9, u"200"},     {10, u"250"},   {11, u"320"},    {12, u"400"},    {13, u"500"},    {14, u"640"},
    {15, u"800"},    {16, u"1000"},  {17, u"1250"},   {18, u"1600"},   {19, u"2000"},   {20, u"2500"},
    {21, u"3200"},   {22, u"4000"},  {23, u"5000"},   {24, u"6400"},   {25, u"8000"},   {26, u"10000"},
    {27, u"12800"},  {28, u"16000"}, {29, u"20000"},  {30, u"25600"},  {31, u"32000"},  {32, u"40000"},
    {33, u"51200"},  {50, u"50"},    {100, u"100"},   {200, u"200"},   {258, u"50"},    {259, u"70"},
    {260, u"100"},   {261, u"140"},  {262, u"200"},   {263, u"280"},   {264, u"400"},   {265, u"560"},
    {266, u"800"},   {267, u"1100"}, {268, u"1600"},  {269, u"2200"},  {270, u"3200"},  {271, u"4500"},
    {272, u"6400"},  {273, u"9000"}, {274, u"12800"}, {275, u"18000"}, {276, u"25600"}, {277, u"36000"},
    {278, u"51200"}, {400, u"400"},  {800, u"800"},   {1600, u"1600"}, {3200, u"3200"}};
constexpr NoteTexts kWhiteBalances = {{0, 35343},  {1, 35370},  {2, 35225},  {3, 35393},     {4, 35483},
                                      {5, 35422},  {6, 37819},  {7, 37901},  {8, 37899},     {9, 35385},
                                      {10, 35361}, {15, 38153}, {17, 38154}, {65534, 35485}, {65535, 38152}};
constexpr NoteTexts kWhiteBalanceModes = {{1, 35370},     {2, 35225},    {3, 35385}, {4, 35483},
                                          {6, 37819},     {7, 37901},    {8, 37899}, {10, 35361},
                                          {65534, 35485}, {65535, 38152}};
constexpr NoteTexts kSaturations = {{0, 35419}, {1, 35434}, {2, 35400}, {3, 38149}, {4, 38150},
                                    {5, 38151}, {6, 38001}, {7, u"-4"}, {8, u"+4"}, {65535, 37851}};
constexpr NoteTexts kContrasts = {{0, 35419}, {1, 35434}, {2, 35400}, {3, 38149}, {4, 38150},
                                  {5, 38151}, {6, 38001}, {7, u"-4"}, {8, u"+4"}};
constexpr NoteTexts kSharpness = {{0, 35469}, {1, 35434}, {2, 35399}, {3, 38145}, {4, 38146},
                                  {5, 38147}, {6, 38148}, {7, u"-4"}, {8, u"+4"}};
constexpr NoteTexts kFlashModes = {{0, 38119},   {1, 38120},   {2, 38121},   {3, 38122},   {5, 38123},
                                   {256, 38124}, {258, 38125}, {259, 38126}, {260, 38127}, {261, 38128},
                                   {262, 38129}, {264, 38130}, {265, 38131}, {266, 38132}, {267, 38133}};
constexpr NoteTexts kFlashes = {{63, 38134},  {256, 38135}, {575, 38136}, {768, 38137}, {772, 38138},
                                {773, 38139}, {774, 38140}, {780, 38141}, {781, 38142}};

// Only entries of two numbers or more have a meaning.
OptionalText FromPair(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return value.GetCount() >= 2 ? FromU16(value, row, module) : std::nullopt;
}

OptionalText Date(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetType() != ExifType::Undefined || value.GetCount() < 4) return {};
  const int year = *value.Get<uint8_t>(0) << 8 | *value.Get<uint8_t>(1);
  return Print(u"%.4d/%.2d/%.2d", year, *value.Get<uint8_t>(2), *value.Get<uint8_t>(3));
}

OptionalText Time(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetType() != ExifType::Undefined || value.GetCount() < 3) return {};
  return Print(u"%d:%.2d:%.2d", *value.Get<uint8_t>(0), *value.Get<uint8_t>(1), *value.Get<uint8_t>(2));
}

OptionalText Flash(const NoteValue& value, const NoteRow&, HMODULE module) {
  const auto mode = value.Get<uint16_t>(0), flash = value.Get<uint16_t>(1);
  if (value.GetCount() < 2 || !flash) return {};
  const auto modeText = FormatNoteNumber(kFlashModes, *mode, module),
             flashText = FormatNoteNumber(kFlashes, *flash, module);
  return modeText && flashText ? *modeText + u"; " + *flashText : modeText ? modeText : flashText;
}

OptionalText ExposureTime(const NoteValue& value, const NoteRow&, HMODULE) {
  const double seconds = *value.Get<uint32_t>() / 1e5;
  return Print(seconds < 0.001 ? u"%g s" : u"%.3f s", seconds);
}

OptionalText Aperture(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetCount() < 2) return {};
  return Print(u"f/%.1f", *value.Get<int16_t>() / 10.0);
}

OptionalText ExposureBias(const NoteValue& value, const NoteRow&, HMODULE) {
  const auto first = value.Get<uint16_t>(0), second = value.Get<uint16_t>(1);
  if (value.GetCount() < 2 || !second) return {};
  return Print(u"%.2f eV", ((*first ? *first : *second) - 50) / 10.0);
}

OptionalText Lens(const NoteValue& value, const NoteRow&, HMODULE) {
  if (value.GetCount() < 2) return {};
  auto key = [&](size_t at) { return *value.Get<uint8_t>(at) | *value.Get<uint8_t>(at + 1) << 8; };
  return LookupPentaxLensName(key(0) || value.GetCount() < 4 ? key(0) : key(2));
}

constexpr NoteRow kTags[] = {
    {0x0006, 35506, Date},
    {0x0007, 35507, Time},
    {0x0008, 35453, FromPair, kQualities},
    {0x000C, 35388, Flash},
    {0x000D, 35395, FromPair, kFocusModes},
    {0x000E, 35339, FromPair, kAfPoints},
    {0x0012, 35021, ExposureTime},
    {0x0013, 35022, Aperture},
    {0x0014, 35408, FromPair, kSensitivities},
    {0x0016, 35035, ExposureBias},
    {0x0017, 35427, FromPair, {{0, 35534}, {1, 35360}, {2, 35177}}},
    {0x0019, 35116, FromPair, kWhiteBalances},
    {0x001A, 35565, FromPair, kWhiteBalanceModes},
    {kFocalLength, 35041, FromU32},  // depends on the camera, see FormatFocalLength
    {0x001F, 35457, FromPair, kSaturations},
    {0x0020, 35366, FromPair, kContrasts},
    {0x0021, 35461, FromPair, kSharpness},
    {0x0037, 35710, FromI16, {{0, 35202}, {1, 37812}}},
    {0x003F, 37846, Lens},
};

std::u16string FormatFocalLength(uint32_t value, std::u16string_view model) {
  constexpr std::u16string_view kInTenths[] = {
      u"PENTAX Optio 30",  u"PENTAX Optio 33WR", u"PENTAX Optio 43WR", u"PENTAX Optio 750Z",
      u"PENTAX Optio 550", u"PENTAX Optio 450",  u"PENTAX Optio 555"};
  const bool isInTenths = std::find(std::begin(kInTenths), std::end(kInTenths), model) != std::end(kInTenths);
  return Print(u"%0.1f mm", value / (isInTenths ? 10.0 : 100.0));
}

}  // namespace

OptionalText GetPentaxTagName(const ExifMetadataItem& entry, HMODULE module) {
  return GetNoteName(kTags, entry.tag, module);
}

OptionalText FormatPentaxTagValue(const ExifMetadataItem& entry, std::u16string_view model, HMODULE module,
                                  uint32_t littleEndian) {
  if (!entry.count) return {};
  const NoteValue value(entry, littleEndian);
  if (entry.tag == kFocalLength) return FormatFocalLength(*value.Get<uint32_t>(), model);
  return FormatNoteValue(kTags, value, module);
}
