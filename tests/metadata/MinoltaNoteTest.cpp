/*
 * Checks the text made from Minolta settings from two sides. One test calls FormatMinoltaSetting
 * directly with a position and a value. The other packs numbers into a whole note through
 * BigEndian and Decode, which returns the values without their names, so its checks rest on order
 * and count.
 */
#include "metadata/makernotes/Minolta.h"

#include <gtest/gtest.h>

#include <climits>

#include "MakerNotes.h"

namespace {

std::string BigEndian(const std::vector<uint32_t>& numbers) {
  std::string bytes;
  for (uint32_t number : numbers)
    for (int shift : {24, 16, 8, 0}) bytes += static_cast<char>(number >> shift);
  return bytes;
}

std::vector<std::string> Decode(const std::vector<uint32_t>& settings, uint16_t tag = 3) {
  return DecodeNote(u"Minolta Co., Ltd.", MakeNote("", {NoteBytes(tag, BigEndian(settings))})).values;
}

TEST(MinoltaNote, ReadsEachSetting) {
  // The extreme values guard the arithmetic: position 16 adds 1 to INT_MAX and position 31 takes 3
  // from INT_MIN, and neither result fits an int. Dates are packed by byte: 0x07D3 is 2003, 06 the
  // month, 0F day 15.
  const struct {
    int position, value;
    const char* text;
  } rows[] = {
      {1, 0, "P 模式"},
      {1, 7, "模式"},
      {6, 2, "自拍定时"},
      {6, 6, "UHS 连续"},
      {8, 48, "100"},
      {8, 0, "1"},
      {8, INT_MAX, nullptr},
      {9, 48, "1.000"},
      {9, 136, "0.000488281"},
      {9, INT_MIN, nullptr},
      {10, 56, "8.0"},
      {10, INT_MAX, nullptr},
      {12, 2, "数码变焦 2x"},
      {13, 6, "0.00 eV"},
      {16, INT_MAX, "2147483648"},
      {19, 0, "∞"},
      {19, 1500, "1.5 m"},
      {21, 0x07D3060F, "2003/06/15"},
      {22, 0x00091E05, "9:30:05"},
      {31, INT_MIN, "-2147483651"},
      {36, 4, "自动"},
      {47, 1, "中央（横向）"},
      {48, 2, nullptr},
      {4, 0, nullptr},
      {51, 0, nullptr},
      {-1, 0, nullptr},
  };
  for (auto& row : rows) {
    auto text = FormatMinoltaSetting(row.position, row.value, nullptr);
    EXPECT_EQ(text ? platform::Utf8(*text) : "none", row.text ? row.text : "none") << row.position;
  }
}

TEST(MinoltaNote, TellsThePictureSizeAtTheEnd) {
  std::vector<uint32_t> settings(38, 255);
  // The size hangs on two numbers: code 0 at position 4 gives 2048 x 1536 with 1 at position 37,
  // but 2560 x 1920 with 4 there. So it can be told only after the later number.
  settings[4] = 0, settings[37] = 1;
  std::vector<std::string> values = Decode(settings);
  EXPECT_EQ(values.back(), "2048 x 1536");
  EXPECT_EQ(values.end()[-2], "DiMAGE 5");
  settings[37] = 4;
  EXPECT_EQ(Decode(settings, 0x0F00).back(), "2560 x 1920");
  settings[4] = 2;
  EXPECT_EQ(Decode(settings).back(), "1280 x 960");
  EXPECT_EQ(Decode(settings, 2).size(), 0u);
  // Position 4 is the fifth number.
  EXPECT_EQ(Decode({0, 1, 1, 1}).size(), 3u);
  EXPECT_EQ(Decode({0, 1, 1, 1, 1}).size(), 4u);
  EXPECT_EQ(Decode({0}).size(), 0u);
}

}  // namespace
