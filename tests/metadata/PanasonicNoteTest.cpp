/*
 * Sends single Panasonic entries through a note and compares the line that comes out. The first
 * test covers the kinds of values for one camera, the second the tags whose meaning depends on the
 * model name. Camera supplies make and header to both, so a row differs only in its entry and, in
 * the second test, its model.
 */
#include "metadata/makernotes/Panasonic.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

NoteMaker Camera(const std::u16string& model = u"DMC-FZ8") {
  return {u"Panasonic", "Panasonic\0\0\0"s, model};
}

TEST(PanasonicNote, ReadsEachKindOfValue) {
  // Wrong types and values out of range give no line. A focus point must lie within 0 to 1 on both
  // axes, so 3/2 is refused, as is 0/0. Signed settings may arrive as unsigned shorts: 0xFFFE is
  // shown as -2.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteShorts(0x0001, {2}), "画质: 高"},
      {NoteBytes(0x0002, "0120"), "固件版本: 0120"},
      {NoteBytes(0x0002, "\0\1\2\0"s), "固件版本: (00,01,02,00)"},
      {NoteBytes(0x0002, "0120", ExifType::Byte), ""},
      {NoteShorts(0x0024, {0xFFFF}), "闪光补偿: -1"},
      {NoteShorts(0x002E, {2}), "自拍定时: 10 s"},
      {NoteShorts(0x0030, {3}), "旋转: 旋转 180°"},
      {NoteShorts(0x003D, {2}), "高级场景模式: 户外/灯彩/花卉/HDR 艺术"},
      {NoteShorts(0x0040, {0xFFFE}), "饱和度: -2"},
      {NoteNumbers(0x0040, ExifType::SLong, {-2}), "饱和度: -2"},
      {NoteLongs(0x0040, {0}), "饱和度: 正常"},
      {NoteShorts(0x0070, {256}), "智能分辨率: 关"},
      {NoteNumbers(0x004D, ExifType::Rational, {1, 2, 3, 4}), "自动对焦点位置: 0.50,0.75"},
      {NoteNumbers(0x004D, ExifType::Rational, {3, 2, 3, 4}), ""},
      {NoteNumbers(0x004D, ExifType::Rational, {0, 0, 3, 4}), ""},
      {NoteShorts(0x8001, {17}), "场景模式: 经济"},
      {NoteShorts(0x8001, {99}), ""},
      {NoteShorts(0x8001, {}), ""},
  };
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(Camera().Show(row.entry, littleEndian), row.line) << row.entry.tag << " " << littleEndian;
  // Both notes hold the numbers 3 and 2, but as raw bytes, which must be laid out by hand for each
  // byte order. A row of the table could not pass in both orders.
  EXPECT_EQ(Camera().Show(NoteBytes(0x0059, "\3\0\2\0"s), true), "变形: 高度拉伸");
  EXPECT_EQ(Camera().Show(NoteBytes(0x0059, "\0\3\0\2"s), false), "变形: 高度拉伸");
}

TEST(PanasonicNote, KnowsItsCamerasApart) {
  // The same bytes 0 and 1 mean spot mode on the FZ10 but nine areas on the FZ8, and contrast 3
  // has no text on the TZ10. Spaces behind a model name must not hide the match.
  const struct {
    const char16_t* model;
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {u"DMC-FZ10", NoteBytes(0x000F, "\0\1"s), "自动对焦区域: 定点模式开"},
      {u"DMC-FZ10   ", NoteBytes(0x000F, "\0\1"s), "自动对焦区域: 定点模式开"},
      {u"DMC-FZ8", NoteBytes(0x000F, "\0\1"s), "自动对焦区域: 9 区"},
      {u"DMC-FZ8", NoteBytes(0x000F, "\1\0"s, ExifType::Byte), "自动对焦区域: 定点对焦"},
      {u"DMC-GF1", NoteShorts(0x002C, {3}), "对比度模式: +1"},
      {u"DMC-TZ10", NoteShorts(0x002C, {3}), ""},
      {u"DMC-ZS7", NoteShorts(0x002C, {2}), "对比度模式: +2"},
      {u"DMC-FZ8", NoteShorts(0x002C, {2}), "对比度模式: 高"},
  };
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(Camera(row.model).Show(row.entry, littleEndian), row.line) << platform::Utf8(row.model);
}

}  // namespace
