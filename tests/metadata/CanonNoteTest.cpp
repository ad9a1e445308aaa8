#include "metadata/makernotes/Canon.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

const NoteMaker kCamera{u"Canon", "", u""};

// The word at one position; those before it are 0, which is shown for some of them.
std::string ShowWord(uint16_t tag, size_t position, int word) {
  std::vector<int64_t> words(position + 1);
  words[0] = static_cast<int64_t>(2 * words.size());
  words[position] = word;
  const std::string lines = "\n" + kCamera.Show(NoteShorts(tag, words), true);
  return lines.substr(lines.rfind('\n') + 1);
}

TEST(CanonNote, ReadsSettings) {
  const struct {
    uint16_t tag;
    size_t position;
    int word;
    const char* line;
  } rows[] = {
      {1, 2, 15, "自拍定时: 2 s"},   {1, 2, 100, "自拍定时: 10 s"},      {1, 13, 0x7FFF, "对比度: -1"},
      {1, 13, 0xFFFE, "对比度: -2"}, {1, 19, 12291, "自动对焦点: 中央"}, {4, 15, 65516, "闪光补偿: -0.67 EV"},
      {4, 15, 3, "闪光补偿: 未知"},
  };
  for (auto& row : rows) EXPECT_EQ(ShowWord(row.tag, row.position, row.word), row.line);
}

TEST(CanonNote, ReadsOtherEntries) {
  EXPECT_EQ(kCamera.Show(NoteLongs(8, {1000073}), true), "图像编号: 100-0073");
  EXPECT_EQ(kCamera.Show(NoteShorts(180, {1}), false), "色彩空间: sRGB");
  EXPECT_EQ(kCamera.Show(NoteShorts(180, {3}), false), "");
  EXPECT_EQ(kCamera.Show(NoteBytes(9, "Ann", ExifType::Ascii), true), "所有者: Ann");
}

TEST(CanonNote, FindsTheLengthAndOrderOfItsArrays) {
  std::vector<int64_t> words(46);
  words[0] = 92;
  words[10] = 2;
  const std::string lines = kCamera.Show(NoteShorts(1, words), true);
  EXPECT_NE(lines.find("图像尺寸: 小"), lines.npos);
  for (int64_t& word : words) word = (word & 0xFF) << 8 | word >> 8;
  EXPECT_EQ(kCamera.Show(NoteShorts(1, words), true), lines);

  EXPECT_EQ(kCamera.Show(NoteShorts(1, {2, 1, 1}), true), "");
  EXPECT_EQ(kCamera.Show(NoteShorts(1, {0x0808, 1, 1}), true), "");
  EXPECT_EQ(kCamera.Show(NoteBytes(1, "\xA\0\1\0\1"s, ExifType::Byte), true), "微距模式: 微距");
}

TEST(CanonNote, TakesTheIsoSpeedFromThePhoto) {
  std::vector<int64_t> words(18);
  words[0] = 36;
  words[17] = 3;
  const std::string note = MakeNote("", {NoteShorts(1, words)});
  ExifMetadata photo;
  DecodedNote decoded = DecodeNote(u"Canon", note, u"", 0, &photo);
  EXPECT_EQ(decoded.names.size(), decoded.values.size());
  EXPECT_EQ(decoded.values.at(decoded.values.size() - 2), "0");
  const uint16_t speed = 200;
  photo.Add(new ExifMetadataItem(34855, ExifType::Short, &speed, 2));
  decoded = DecodeNote(u"Canon", note, u"", 0, &photo);
  EXPECT_EQ(decoded.values.at(decoded.values.size() - 2), "200");
}

}  // namespace
