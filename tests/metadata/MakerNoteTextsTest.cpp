/*
 * Tries the name and value functions of nine makers with a wide range of tags and numbers, to find
 * a result that exists but is empty. No result at all is fine, as it means that the entry isn't
 * shown. The Minolta settings follow in a loop of their own, because they go by position and
 * number and not by an entry.
 */
#include <gtest/gtest.h>

#include "metadata/makernotes/Casio.h"
#include "metadata/makernotes/Fujifilm.h"
#include "metadata/makernotes/Minolta.h"
#include "metadata/makernotes/Nikon.h"
#include "metadata/makernotes/Olympus.h"
#include "metadata/makernotes/Panasonic.h"
#include "metadata/makernotes/Pentax.h"
#include "metadata/makernotes/Samsung.h"
#include "metadata/makernotes/Sony.h"

namespace {

// A number without a text in the resources would be shown as nothing.
TEST(MakerNoteTexts, AreThereForAllThatIsShown) {
  // Pentax takes one more text than the others. Without captures the lambda converts to the plain
  // function pointer that the table needs.
  constexpr auto formatPentax = [](const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
    return FormatPentaxTagValue(entry, u"", module, littleEndian);
  };
  const struct {
    const char* make;
    OptionalText (*getName)(const ExifMetadataItem&, HMODULE);
    OptionalText (*formatValue)(const ExifMetadataItem&, HMODULE, uint32_t);
  } makes[] = {
      {"Casio", GetCasioTagName, FormatCasioTagValue},
      {"Fujifilm", GetFujifilmTagName, FormatFujifilmTagValue},
      {"Nikon 1", GetNikonTagNameV1, FormatNikonTagValueV1},
      {"Nikon", GetNikonTagName, FormatNikonTagValue},
      {"Olympus", GetOlympusTagName, FormatOlympusTagValue},
      {"Panasonic", GetPanasonicTagName, FormatPanasonicTagValue},
      {"Pentax", GetPentaxTagName, formatPentax},
      {"Samsung", GetSamsungTagName, FormatSamsungTagValue},
      {"Sony", GetSonyTagName, FormatSonyTagValue},
  };
  for (auto& make : makes) {
    // The counter is wider than a tag, since a 16-bit one could never pass 0xFFFF and end the
    // loop.
    for (uint32_t tag = 0; tag <= 0xFFFF; ++tag) {
      if (tag == 0xB020) continue;  // Sony's name of a style, as the camera wrote it
      ExifMetadataItem entry(static_cast<uint16_t>(tag), ExifType::Short);
      const OptionalText name = make.getName(entry, nullptr);
      if (!name) continue;
      EXPECT_FALSE(name->empty()) << make.make << " " << tag;
      for (int number = -40; number < 5000; ++number) {
        // Negative numbers wrap, so -40 is tried as 65496. The 0 behind it keeps the number the
        // same if all four bytes are read as one little-endian value.
        const uint16_t values[] = {static_cast<uint16_t>(number), 0};
        entry.SetValues(ExifType::Short, 2, values);
        const OptionalText value = make.formatValue(entry, nullptr, 1);
        // Stops at the first gap, as one tag alone could otherwise report up to 5040 numbers.
        ASSERT_FALSE(value && value->empty()) << make.make << " " << tag << " " << number;
      }
    }
  }
  for (int position = 0; position <= 50; ++position) {
    const OptionalText name = GetMinoltaSettingName(position, nullptr);
    EXPECT_FALSE(name && name->empty()) << position;
    for (int number = 0; number < 20; ++number) {
      const OptionalText value = FormatMinoltaSetting(position, number, nullptr);
      EXPECT_FALSE(value && value->empty()) << position << " " << number;
    }
  }
}

}  // namespace
