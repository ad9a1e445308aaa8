/*
 * Covers the notes of Olympus and Epson cameras, whose settings come out as lines of name and
 * value. Most tests send one entry through NoteMaker in both byte orders. The Olympus notes also
 * have a second route, tested on its own: ReadMakerNoteIfd fills a list of entries, and
 * ExpandOlympusEntries then turns that list into separate tables of names and values.
 */
#include "metadata/makernotes/Olympus.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"
#include "metadata/makernotes/NoteReader.h"

namespace {

using namespace std::string_literals;

TEST(OlympusNote, ReadsEachKindOfValue) {
  const NoteMaker camera{u"OLYMPUS", "OLYMP\0\1\0"s, u""};
  // A number without a known meaning, such as quality 5, gives no line at all. The camera type
  // stops after 7 characters, so SX553-longer becomes SX553-l.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteLongs(0x0200, {3, 0, 0}), "特殊模式: 全景"},
      {NoteShorts(0x0201, {2}), "JPEG 画质: 高"},
      {NoteShorts(0x0201, {5}), ""},
      {NoteBytes(0x0207, "SX553-longer", ExifType::Ascii), "相机类型: SX553-l"},
  };
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(camera.Show(row.entry, littleEndian), row.line) << row.entry.tag << " " << littleEndian;
}

TEST(OlympusNote, HasASecondReading) {
  for (uint32_t littleEndian : {0, 1}) {
    // Tag 0x1011 appears three times on purpose: six and nine numbers are shown in groups of
    // three, while three numbers give nothing. Bytes under 0x0204, where fractions belong, are
    // dropped as well.
    const std::string note =
        MakeNote("",
                 {NoteLongs(0x0200, {3, 0, 0}), NoteShorts(0x0202, {1, 0}),
                  NoteNumbers(0x0204, ExifType::Rational, {5, 2, 1, 1}), NoteLongs(0x0205, {0, 2}),
                  NoteShorts(0x1011, {1, 2, 3, 4, 5, 255}), NoteShorts(0x1011, {1, 2, 3, 4, 5, 6, 7, 8, 9}),
                  NoteShorts(0x1011, {1, 2, 3}), NoteBytes(0x0204, "12345", ExifType::Byte),
                  NoteShorts(0x102E, {640})},
                 littleEndian);
    ExifMetadata entries;
    uint32_t order = littleEndian;
    ReadMakerNoteIfd(reinterpret_cast<const uint8_t*>(note.data()), 0, 0, static_cast<uint32_t>(note.size()),
                     entries, order, 1);
    Table<char16_t> names, values;
    names.m_bOwnsItems = values.m_bOwnsItems = TRUE;
    // The result counts the 9 entries of the note, not the 7 texts that come out of them.
    EXPECT_EQ(ExpandOlympusEntries(nullptr, entries, names, values, littleEndian), 9);
    std::string all;
    for (int i = 0; i < values.m_nCount; ++i) all += platform::Utf8(values.GetAt(i)) + "\n";
    EXPECT_EQ(all,
              "全景\n微距\n2.5\n未知\n[(0x1 0x2 0x3)(0x4 0x5 0xff)]\n[(0x1 0x2 0x3)(0x4 0x5 0x6)(0x7 0x8 "
              "0x9)]\n640\n");
  }
}

TEST(EpsonNote, ReadsItsSettings) {
  const NoteMaker camera{u"SEIKO EPSON CORP.", "EPSON\0\1\0"s, u""};
  // Six numbers make six film settings, where 131 is the middle for hue and contrast: 133 gives +2
  // and 129 gives -2. A leading 0 drops only the film line, but too few numbers or the wrong type
  // drop the whole entry. For 0x0D00 the first number is passed over. 40000 shows that shorts are
  // not taken as signed here.
  const struct {
    NoteEntry entry;
    const char* lines;
  } rows[] = {
      {NoteShorts(0x0480, {1, 131, 128, 133, 129, 131}),
       "胶片设置: 标准\n边缘增强: 标准\n饱和度: 默认\n色调: +2\n对比度: -2\n降噪: N.R. Level 3"},
      {NoteShorts(0x0480, {0, 131, 128, 133, 129, 128}),
       "边缘增强: 标准\n饱和度: 默认\n色调: +2\n对比度: -2\n降噪: 默认"},
      {NoteShorts(0x0480, {0, 131, 128}), ""},
      {NoteBytes(0x0480, "123456", ExifType::Byte), ""},
      {NoteShorts(0x0D00, {9, 10, 11, 12, 13}),
       "附加参数 1: 10\n附加参数 2: 11\n附加参数 3: 12\n附加参数 4: 13"},
      {NoteShorts(0x0201, {16, 0, 0}), ""},
      {NoteShorts(0x020B, {40000}), "图像宽度: 40000"},
      {NoteBytes(0x0209, "E-1", ExifType::Byte), "相机标识: E-1"},
  };
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(camera.Show(row.entry, littleEndian), row.lines) << row.entry.tag << " " << littleEndian;
}

}  // namespace
