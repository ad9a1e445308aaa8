/*
 * Checks two kinds of maker notes: one that states where its directory begins, and one whose
 * directory starts at the first byte. Single entries are put into a complete note, decoded, and
 * compared as a line of name and value.
 */
#include "metadata/makernotes/Fujifilm.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

// The directory stands where the note says.
const NoteMaker kFujifilm{u"FUJIFILM", "FUJIFILM\14\0\0\0"s, u""};
const NoteMaker kCasio{u"CASIO COMPUTER CO.,LTD", "", u""};

// The header's octal \14 is 12, the place right behind its 8 letters and 4 offset bytes. A Long
// counts by its low 16 bits: 0x10000 + 256 reads as 256.
TEST(FujifilmNote, IsReadWhereItSaysItBegins) {
  EXPECT_EQ(kFujifilm.Show(NoteShorts(0x1002, {3840}), true), "白平衡: 自定义");
  EXPECT_EQ(kFujifilm.Show(NoteLongs(0x1002, {0x10000 + 256}), true), "白平衡: 日光");
  EXPECT_EQ(kFujifilm.Show(NoteShorts(0x1002, {3845}), true), "");
  EXPECT_EQ(kFujifilm.Show(NoteBytes(0x1000, "NORMAL ", ExifType::Ascii), true), "画质: NORMAL ");
  // A place beyond all notes stands for the first byte.
  const std::string entry = MakeNote("", {NoteShorts(0x1010, {2})});
  EXPECT_EQ(DecodeNote(u"FUJIFILM", entry).values, std::vector<std::string>{"关"});
  EXPECT_EQ(DecodeNote(u"FUJIFILM", "FUJIFILM").result, 0);
}

TEST(CasioNote, GivesTheSameTextInBothOrders) {
  for (bool littleEndian : {true, false}) {
    EXPECT_EQ(kCasio.Show(NoteShorts(0x0014, {64}), littleEndian), "CCD 感光度: 正常");
    EXPECT_EQ(kCasio.Show(NoteShorts(0x0014, {80}), littleEndian), "CCD 感光度: 正常");
    EXPECT_EQ(kCasio.Show(NoteLongs(0x0006, {1500}), littleEndian), "被摄体距离: 1500");
    EXPECT_EQ(kCasio.Show(NoteLongs(0x000A, {65536}), littleEndian), "");
  }
}

TEST(CasioNote, IsRefusedWithAValueOutsideIt) {
  const std::string note = MakeNote("", {NoteShorts(0x0014, {64}), NoteLongs(0x0006, {1, 2})});
  EXPECT_EQ(DecodeNote(u"CASIO", note).values.size(), 2u);
  // The two Longs take 8 bytes and lie behind the directory. One byte less refuses the whole note,
  // including the intact first entry.
  EXPECT_EQ(DecodeNote(u"CASIO", note.substr(0, note.size() - 1)).result, 0);
}

}  // namespace
