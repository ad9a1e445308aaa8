/*
 * Runs Nikon maker notes through the decoder in three forms: with a TIFF header inside, with a
 * short header only, and with no header. The same two entries read differently in the last two
 * forms, as named settings or as bare values, so the header decides how a tag is understood.
 */
#include "metadata/makernotes/Nikon.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

TEST(NikonNote, ReadsEachKindOfValue) {
  // Flash compensation is the first byte, signed, times the second over the third: FF 3 6 gives -1
  // * 3 / 6 = -0.50, and a third byte of 0 gives 0.00. A lens needs four fractions, and equal ends
  // of a range are written once.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteShorts(2, {0, 200}), "ISO 设置: ISO 200"},
      {NoteShorts(2, {0, 0}), ""},
      {NoteBytes(2, "AUTO\0"s, ExifType::Ascii), "ISO 设置: Auto"},
      {NoteBytes(5, "SUNNY\0"s, ExifType::Ascii), "白平衡: Sunny"},
      {NoteBytes(18, "\xFF\3\6\0"s), "闪光补偿: -0.50 eV"},
      {NoteBytes(24, "\4\1\0\0"s), "包围闪光补偿: 0.00 eV"},
      {NoteShorts(30, {2}), "色彩空间: Adobe RGB"},
      {NoteShorts(30, {7}), "色彩空间: 7"},
      {NoteNumbers(132, ExifType::Rational, {180, 10, 550, 10, 35, 10, 56, 10}), "镜头: 18-55 mm f/3.5-5.6"},
      {NoteNumbers(132, ExifType::Rational, {50, 1, 50, 1, 18, 10, 18, 10}), "镜头: 50 mm f/1.8"},
      {NoteNumbers(132, ExifType::Rational, {50, 0, 50, 1, 18, 0, 18, 10}), "镜头: 0-50 mm f/0.0-1.8"},
      {NoteNumbers(132, ExifType::Rational, {50, 1, 50, 1}), ""},
      {NoteBytes(132, "12345"), ""},
      {NoteBytes(136, "\0\3\0\0"s), "自动对焦位置: 左"},
      {NoteBytes(141, "MODE3a 1\0"s, ExifType::Ascii), "色彩模式: sRGB（人像）"},
      {NoteBytes(141, "MODE", ExifType::Ascii), ""},
  };
  for (auto& row : rows) {
    for (bool littleEndian : {true, false}) {
      const std::string tiff = littleEndian ? "II*\0\10\0\0\0"s : "MM\0*\0\0\0\10"s;
      // The last argument is the length of the Nikon header, since offsets in this form count from
      // the TIFF header behind it.
      const std::string note = MakeNote("Nikon\0\2\0\0\0"s + tiff, {row.entry}, littleEndian, 10);
      const DecodedNote decoded = DecodeNote(u"NIKON CORPORATION", note, u"", 12345);
      const std::string line = decoded.names.empty() ? "" : decoded.names[0] + ": " + decoded.values.at(0);
      EXPECT_EQ(line, row.line) << row.entry.tag << " " << littleEndian;
      EXPECT_EQ(decoded.blob, decoded.names.empty() ? "" : note) << row.entry.tag;
    }
  }
}

TEST(NikonNote, KnowsItsForms) {
  const NoteEntry quality = NoteShorts(3, {4}), far = NoteBytes(4, "NORMAL", ExifType::Ascii);
  const NoteMaker first{u"NIKON", "Nikon\0\1\0"s, u""};
  EXPECT_EQ(first.Show(quality, true), "画质: SXGA 基本");
  EXPECT_EQ(first.Show(far, true), "色彩模式: NORMAL");
  EXPECT_EQ(first.Show(NoteBytes(9, "NORMAL", ExifType::Ascii), true), "");

  // Without a header, a value outside the note ends the reading.
  const std::string bare = MakeNote("", {quality, far});
  EXPECT_EQ(DecodeNote(u"NIKON", bare).values, (std::vector<std::string>{"4", "NORMAL"}));
  // The six letters of the far entry do not fit an entry's four-byte value field. Without the last
  // byte they reach past the end, and the quality entry before them is given up too.
  const DecodedNote cut = DecodeNote(u"NIKON", bare.substr(0, bare.size() - 1));
  EXPECT_EQ(cut.result, 0);
  EXPECT_TRUE(cut.values.empty());
}

}  // namespace
