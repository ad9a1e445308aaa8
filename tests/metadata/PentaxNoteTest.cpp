/*
 * Tests the notes of Pentax and Samsung cameras together because they overlap: some Samsung
 * cameras write notes with a Pentax header. The Pentax rows therefore run under three pairs of
 * make and header, and the Samsung test ends by checking which reader a note is given to. Rows go
 * through NoteMaker in both byte orders and compare the finished lines.
 */
#include "metadata/makernotes/Pentax.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

TEST(PentaxNote, ReadsEachKindOfValue) {
  // Dates are single bytes, so byte order does not touch them: 07 D9 is 2009, 0C is 12 and 19 is
  // 25. Exposure compensation is counted in tenths from 50, so 62 gives (62 - 50) / 10 = 1.20.
  // Flash mode joins two numbers, and an unknown one is left out without losing the other. Quality
  // needs both its numbers to be present.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteBytes(0x0006, "\x07\xD9\x0C\x19"), "日期: 2009/12/25"},
      {NoteBytes(0x0007, "\x09\x05\x3B"), "时间: 9:05:59"},
      {NoteShorts(0x0008, {2}), ""},
      {NoteShorts(0x0008, {2, 0}), "画质: 最好"},
      {NoteShorts(0x000C, {1, 63}), "闪光模式: 关，未闪光; 内置"},
      {NoteShorts(0x000C, {4, 63}), "闪光模式: 内置"},
      {NoteShorts(0x000C, {1, 64}), "闪光模式: 关，未闪光"},
      {NoteShorts(0x000C, {4, 64}), ""},
      {NoteShorts(0x000D, {77, 0}), "对焦模式: 未知"},
      {NoteLongs(0x0012, {1000}), "曝光时间: 0.010 s"},
      {NoteLongs(0x0012, {25}), "曝光时间: 0.00025 s"},
      {NoteShorts(0x0013, {28, 0}), "F 值: f/2.8"},
      {NoteShorts(0x0016, {0, 62}), "曝光补偿: 1.20 eV"},
      {NoteLongs(0x001D, {6300}), "焦距: 63.0 mm"},
      {NoteBytes(0x003F, "\4\xFE"), "镜头类型: Smc PENTAX-DA 16-45mm F4 ED AL"},
      {NoteBytes(0x003F, "\3\xFE", ExifType::Byte), "镜头类型: Smc PENTAX-DA 16-45mm F4 ED AL"},
      {NoteBytes(0x003F, "\0\0\0\0"s), "镜头类型: M-42 or No Lens"},
      {NoteBytes(0x003F, "\xFE\xFE"), ""},
  };
  for (auto& [make, header] : {std::pair{u"PENTAX Corporation", "AOC\0MM"s},
                               {u"PENTAX", "PENTAX \0II"s},
                               {u"Samsung Techwin", "AOC\0MM"s}}) {
    // The K10D gives its focal length in hundredths of a millimetre, so 6300 is 63.0. The Optio
    // 555 below counts in tenths and reaches 630.0 from the same number.
    const NoteMaker camera{make, header, u"PENTAX K10D"};
    for (auto& row : rows)
      for (bool littleEndian : {true, false})
        EXPECT_EQ(camera.Show(row.entry, littleEndian), row.line) << row.entry.tag << " " << littleEndian;
  }
  // Cameras fill their names up.
  EXPECT_EQ((NoteMaker{u"PENTAX", "AOC\0MM"s, u"PENTAX Optio 555   "}.Show(NoteLongs(0x001D, {6300}), true)),
            "焦距: 630.0 mm");
}

TEST(SamsungNote, ReadsEachKindOfValue) {
  // The last three wizard numbers are centred on 4: 6, 2 and 4 become 2, -2 and 0, while the
  // colour stays as it is. Five bytes hold only two whole shorts, hence two lines. A temperature
  // over 0 is shown as 0. The sensor area needs all eight numbers.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteShorts(0x0021, {255, 3, 6, 2, 4}),
       "照片向导: 不适用\n照片向导色彩: 3\n照片向导饱和度: 2\n照片向导锐度: -2\n照片向导对比度: 0"},
      {NoteShorts(0x0021, {0}), "照片向导: 标准"},
      {NoteBytes(0x0021, "\0\0\0\0\0"s, ExifType::Byte), "照片向导: 标准\n照片向导色彩: 0"},
      {NoteNumbers(0x0043, ExifType::SRational, {-5, 2}), "相机温度: -2.5 c"},
      {NoteNumbers(0x0043, ExifType::SRational, {-5, 0}), "相机温度: 0 c"},
      {NoteBytes(0xA001, "NX10_1.0", ExifType::Ascii), "固件名称: NX10_1.0"},
      {NoteBytes(0xA001, "NX10_1.0"), ""},
      {NoteShorts(0xA003, {2}), "镜头: Samsung NX 18-55mm F3.5-5.6 OIS"},
      {NoteShorts(0xA003, {10}), ""},
      {NoteLongs(0xA010, {0, 0, 4592, 3062, 0, 0, 1, 2}), "传感器区域: (0, 0, 4592, 3062, 0, 0, 1, 2)"},
      {NoteLongs(0xA010, {0, 0, 4592, 3062, 0, 0, 1}), ""},
      {NoteNumbers(0xA018, ExifType::Rational, {1, 250}), "曝光时间: 1/250"},
      {NoteNumbers(0xA018, ExifType::Rational, {1, 1}), "曝光时间: 1"},
      {NoteNumbers(0xA018, ExifType::Rational, {10, 4}), "曝光时间: 2.5"},
      {NoteLongs(0xA01A, {495}), "35 毫米等效焦距: 49.5 mm"},
  };
  const NoteMaker camera{u"SAMSUNG", "", u"NX10"};
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(camera.Show(row.entry, littleEndian), row.line) << row.entry.tag << " " << littleEndian;
  // A note that starts with STMN is not decoded. With an AOC header the note goes to the Pentax
  // reader, although the make says Samsung.
  EXPECT_EQ(DecodeNote(u"SAMSUNG", MakeNote("STMN", {NoteShorts(0xA003, {2})})).result, 0);
  EXPECT_EQ(DecodeNote(u"Samsung", MakeNote("AOC\0II"s, {NoteLongs(0x0012, {9})})).make,
            MakerNoteMake::Pentax);
}

}  // namespace
