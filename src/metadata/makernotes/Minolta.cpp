/*
 * Turns one packed block of Minolta camera settings into lines of name and value. The block is a
 * run of 32-bit numbers, and a number's place in it selects the row of kSettings that gives its
 * name and either a list of texts or a format function. ExpandMinoltaCameraSettings walks the
 * places in rising order and passes each number to FormatMinoltaSetting; a place without a row, or
 * a number without a text, gives no line. The picture size waits until the end, because its text
 * can depend on the camera model, which is stored further on.
 */
#include "metadata/makernotes/Minolta.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "foundation/text/PrintText.h"
#include "platform/ByteReader.h"

namespace {

constexpr int kImageSize = 4, kCameraModel = 37, kLastSetting = 50;

// FormatMinoltaSetting takes the function when there is one and the texts otherwise. A row with
// neither still supplies its name.
struct Setting {
  int position, name;
  NoteTexts texts = {};
  OptionalText (*format)(int32_t value, HMODULE module) = nullptr;  // of a setting without texts
};

// A number outside 0 to 3 still gives the common text, only without a letter: 1 gives "A " and the
// text, 7 the text alone.
OptionalText Program(int32_t value, HMODULE module) {
  constexpr const char16_t* kLetters[] = {u"P ", u"A ", u"S ", u"M "};
  const bool isKnown = value >= 0 && value < std::ssize(kLetters);
  return (isKnown ? kLetters[value] : u"") + LoadTagName(module, 35560);
}

OptionalText Drive(int32_t value, HMODULE module) {
  static constexpr NoteTexts kDrives = {{0, 35463}, {1, 35364}, {2, 35458}, {3, 35458},
                                        {4, 35354}, {5, 35533}, {6, 35364}, {7, 35364}};
  auto text = FormatNoteNumber(kDrives, value, module);
  // 1, 6 and 7 share one resource text, so the prefix is what tells 6 and 7 apart. An unknown
  // number has no text and gets no prefix either.
  if (text && value >= 6) text->insert(0, value == 6 ? u"UHS " : u"HS ");
  return text;
}

OptionalText DigitalZoom(int32_t value, HMODULE module) {
  auto text = FormatNoteNumber({{0, 35436}, {1, 35535}, {2, 35372}, {3, 35485}}, value, module);
  if (text && value == 2) *text += u" 2x";
  return text;
}

OptionalText Sensitivity(int32_t value, HMODULE) {
  // 48 gives 3.125 * 2^5, which is 100. A result above INT32_MAX gives no line.
  const double iso = std::trunc(3.125 * std::exp2(value / 8 - 1));
  return iso <= INT32_MAX ? OptionalText(Print(u"%.0f", iso)) : std::nullopt;
}

OptionalText ExposureTime(int32_t value, HMODULE) {
  // Eight steps halve the time: 48 is 1 second, 56 is half a second. The 48.0 makes the division a
  // floating-point one, which keeps the steps in between.
  const double seconds = std::exp2((48.0 - value) / 8);
  if (seconds > INT32_MAX) return {};
  // Three decimals would leave only 0.001 or 0.000 of such a short time, so %g takes over there.
  return Print(seconds < 0.001 ? u"%g" : u"%.3f", seconds);
}

OptionalText Aperture(int32_t value, HMODULE) {
  // Sixteen steps double the f-number: 8 gives 1.0, 24 gives 2.0 and 40 gives 4.0. From 100 on
  // nothing is shown.
  const double number = std::exp2(value / 16.0 - 0.5);
  return number < 100 ? OptionalText(Print(u"%.1f", number)) : std::nullopt;
}

OptionalText Distance(int32_t value, HMODULE module) {
  // Thousandths of a metre: 1500 gives "1.5 m". Zero has a text of its own instead.
  return value ? Print(u"%g m", value / 1000.0) : LoadTagName(module, 35407);
}

OptionalText Date(int32_t value, HMODULE) {
  // The year is in the upper 16 bits, then come a byte for the month and one for the day:
  // 0x07D20A05 gives 2002/10/05. Being unsigned, the number shifts down without copies of a sign
  // bit.
  const auto packed = static_cast<uint32_t>(value);
  return Print(u"%.4d/%.2d/%.2d", packed >> 16, packed >> 8 & 255, packed & 255);
}

OptionalText Time(int32_t value, HMODULE) {
  // Packed like Date, with the hours on top: 0x000E051E gives 14:05:30.
  const auto packed = static_cast<uint32_t>(value);
  return Print(u"%d:%.2d:%.2d", packed >> 16, packed >> 8 & 255, packed & 255);
}

// Thirds of a step, with zero at 6: 7 gives 0.33 eV and 3 gives -1.00 eV.
OptionalText Exposure(int32_t value, HMODULE) { return Print(u"%.2f eV", value / 3.0 - 2); }
OptionalText Brightness(int32_t value, HMODULE) { return Print(u"%.2f", value / 8.0 - 6); }
// The low 8 bits are the fraction: 1843 gives 7.199.
OptionalText FocalLength(int32_t value, HMODULE) { return Print(u"%.3f", value / 256.0); }
OptionalText Balance(int32_t value, HMODULE) { return Print(u"%.2f", value / 256.0); }
// Widened first, since taking 3 from the lowest int32_t would overflow. 3 gives 0 and 1 gives -2.
OptionalText Level(int32_t value, HMODULE) { return Print(u"%lld", int64_t{value} - 3); }
OptionalText Next(int32_t value, HMODULE) { return Print(u"%lld", int64_t{value} + 1); }

constexpr NoteTexts kNumber = {{kAnyOther, u"%d"}}, kSwitch = {{0, 35436}, {1, 35437}};

// The largest size, by the number of the camera's model.
constexpr NoteTexts kFullSizes = {
    {1, u"2048 x 1536"}, {2, u"2048 x 1536"}, {3, u"2272 x 1704"}, {kAnyOther, u"2560 x 1920"}};
// For size numbers other than 0; one that isn't listed gives no line.
constexpr NoteTexts kSmallerSizes = {{1, u"1600 x 1200"}, {2, u"1280 x 960"}, {3, u"640 x 480"}};

// Places 15, 24 and 25 have no row and are passed over. The row of kImageSize has neither texts
// nor a function, so the loop adds no line for it, while its name can still be found for the line
// added last.
constexpr Setting kSettings[] = {
    {1, 35378, {}, Program},
    {2, 35388, {{0, 35525}, {1, 35455}, {2, 35527}, {3, 35528}}},
    {3,
     35490,
     {{0, 35343},
      {1, 35370},
      {2, 35361},
      {3, 35483},
      {5, 35369},
      {7, 35393},
      {8, 35567},
      {11, 35569},
      {12, 35570}}},
    {kImageSize, 35404},
    {5, 35453, {{0, 35529}, {1, 35530}, {2, 35382}, {3, 35474}, {4, 35376}, {5, 35531}}},
    {6, 35524, {}, Drive},
    {7, 35427, {{0, 35534}, {1, 35360}, {2, 35177}}},
    {8, 35501, {}, Sensitivity},
    {9, 35032, {}, ExposureTime},
    {10, 35033, {}, Aperture},
    {11, 35421, kSwitch},
    {12, 35372, {}, DigitalZoom},
    {13, 35035, {}, Exposure},
    {14, 35354, {{0, u"1/3 eV"}, {1, u"2/3 eV"}, {2, u"1 eV"}}},
    {16, 35502, {}, Next},
    {17, 35503, kNumber},
    {18, 35041, {}, FocalLength},
    {19, 35504, {}, Distance},
    {20, 35505, {{0, 35536}, {1, 35537}}},
    {21, 35506, {}, Date},
    {22, 35507, {}, Time},
    {23, 35036, {}, Aperture},
    {26, 35508, kSwitch},
    {27, 35509, kNumber},
    {28, 35510, {}, Balance},
    {29, 35511, {}, Balance},
    {30, 35512, {}, Balance},
    {31, 35457, {}, Level},
    {32, 35366, {}, Level},
    {33, 35461, {{0, 35399}, {1, 35434}, {2, 35469}}},
    {34, 35513, {{0, 35299}, {1, 35448}, {2, 35538}, {3, 35539}, {4, 35540}, {5, 35541}}},
    {35, 35386, {}, Exposure},
    {36, 35408, {{0, u"100"}, {1, u"200"}, {2, u"400"}, {3, u"800"}, {4, 35343}}},
    {kCameraModel,
     35007,
     {{0, u"DiMAGE 7"},
      {1, u"DiMAGE 5"},
      {2, u"DiMAGE S304"},
      {3, u"DiMAGE S404"},
      {4, u"DiMAGE 7i"},
      {5, u"DiMAGE 7Hi"}}},
    {38, 35514, {{0, 35542}, {1, 35543}}},
    {39, 35515, {{0, 35544}, {1, 35545}}},
    {40, 35363, {{0, 35546}, {1, 35547}, {2, 35548}, {3, 35549}, {4, 35550}}},
    {41, 35516, {}, Level},
    {42, 35517, kNumber},
    {43, 35518, {{0, 35536}, {1, 35551}}},
    {44, 35034, {}, Brightness},
    {45, 35519, kNumber},
    {46, 35520, kNumber},
    {47, 35521, {{0, 35552}, {1, 38250}, {2, 35553}, {3, 35554}, {4, 35555}}},
    {48, 35395, {{0, u"AF"}, {1, u"MF"}}},
    {49, 35522, {{0, 35556}, {1, 35557}}},
    {kLastSetting, 35523, {{0, 35558}, {1, 35366}, {2, 35457}, {3, 35559}}},
};

const Setting* FindSetting(int position) {
  auto setting = std::find_if(std::begin(kSettings), std::end(kSettings),
                              [&](const Setting& setting) { return setting.position == position; });
  return setting == std::end(kSettings) ? nullptr : setting;
}

}  // namespace

OptionalText GetMinoltaSettingName(int position, HMODULE module) {
  const Setting* setting = FindSetting(position);
  return setting ? OptionalText(LoadTagName(module, setting->name)) : std::nullopt;
}

OptionalText FormatMinoltaSetting(int position, int32_t value, HMODULE module) {
  const Setting* setting = FindSetting(position);
  if (!setting) return {};
  return setting->format ? setting->format(value, module) : FormatNoteNumber(setting->texts, value, module);
}

void ExpandMinoltaCameraSettings(const ExifMetadataItem& entry, HMODULE module, Table<char16_t>& names,
                                 Table<char16_t>& values) {
  // Big-endian, whatever order the note has.
  const platform::ByteReader settings({entry.GetValuePointer(), entry.count});
  // -1 marks a size that wasn't read. It has no text among the smaller sizes, so a block that ends
  // before place 4 gets no size line.
  int32_t imageSize = -1, camera = 0;
  auto add = [&](int position, const OptionalText& value) {
    // A value exists only where FindSetting found a row, and the name comes from that same row, so
    // the optional name is filled whenever it is read here.
    if (value) AddNoteLine(names, values, *GetMinoltaSettingName(position, module), *value);
  };
  for (int i = 1; i <= kLastSetting; ++i) {
    const auto stored = settings.U32(size_t{4} * i);
    // The entry may end early. The lines made so far stay, and the size is still tried after the
    // loop.
    if (!stored) break;
    const auto value = static_cast<int32_t>(__builtin_bswap32(*stored));
    if (i == kImageSize) imageSize = value;
    if (i == kCameraModel) camera = value;
    add(i, FormatMinoltaSetting(i, value, module));
  }
  // Size 0 depends on the model: with model 3 it gives 2272 x 1704, while size 2 gives 1280 x 960
  // for any model. If the block ended before the model, camera is still 0 and the text is 2560 x
  // 1920.
  const NoteTexts& sizes = imageSize == 0 ? kFullSizes : kSmallerSizes;
  add(kImageSize, FormatNoteNumber(sizes, imageSize == 0 ? camera : imageSize, module));
}
