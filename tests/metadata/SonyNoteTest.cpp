/*
 * Tests Sony notes, where a tag is either a plain value or a block holding many settings. The
 * first test covers plain values in both byte orders. The second fills blocks through Settings and
 * shows that the model and the length of the block together choose the layout. A block that does
 * not suit its model gives no lines.
 */
#include "metadata/makernotes/Sony.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;

NoteMaker Camera(const std::u16string& model = u"DSLR-A100") { return {u"SONY", "SONY DSC \0\0\0"s, model}; }

TEST(SonyNote, ReadsEachKindOfValue) {
  // The type matters as much as the number: flash compensation is read from signed fractions only,
  // and a denominator of 0 gives 0.00. Flash level counts in thirds, so 2 is +2/3 and -1 is -1/3.
  // The lens numbers 26041 and 2604 name the same lens. Text ends at its first zero byte.
  const struct {
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {NoteNumbers(0x0104, ExifType::SRational, {2, 3}), "闪光补偿: 0.67 EV"},
      {NoteNumbers(0x0104, ExifType::SRational, {-1, 3}), "闪光补偿: 0.0 EV"},
      {NoteNumbers(0x0104, ExifType::SRational, {2, 0}), "闪光补偿: 0.00 EV"},
      {NoteNumbers(0x0104, ExifType::Rational, {2, 3}), ""},
      {NoteLongs(0x0105, {136}), "增距镜: Minolta AF 1.4x APO (D) "},
      {NoteLongs(0x2004, {3}), "对比度: +3"},
      {NoteNumbers(0x2004, ExifType::SLong, {-3}), "对比度: -3"},
      {NoteLongs(0x2008, {0xFFFF0001}), "长时间曝光降噪: 开"},
      {NoteLongs(0x200A, {0x20012}), "HDR: 2.0 EV "},
      {NoteLongs(0x200A, {0x30001}), "HDR: 自动"},
      {NoteLongs(0x200A, {0x40001}), ""},
      {NoteShorts(0xB001, {285}), "相机型号: SLT-A35"},
      {NoteBytes(0xB020, "Vivid\0rest"s, ExifType::Ascii), "色彩再现: Vivid"},
      {NoteLongs(0xB021, {5500}), "色温: 5500"},
      {NoteLongs(0xB027, {26041}), "镜头类型: Minolta AF 80-200mm F4.5-5.6"},
      {NoteLongs(0xB027, {2604}), "镜头类型: Minolta AF 80-200mm F4.5-5.6"},
      {NoteLongs(0xB027, {65535}), "镜头类型: E-Mount, T-Mount, Other Lens or no lens"},
      {NoteLongs(0xB027, {4}), ""},
      {NoteShorts(0xB048, {2}), "闪光级别: +2/3"},
      {NoteNumbers(0xB048, ExifType::SShort, {-1}), "闪光级别: -1/3"},
      {NoteShorts(0xB048, {4}), ""},
  };
  for (auto& row : rows)
    for (bool littleEndian : {true, false})
      EXPECT_EQ(Camera().Show(row.entry, littleEndian), row.line) << row.entry.tag << " " << littleEndian;
}

// Settings of as many words or bytes, all 0 but one.
NoteEntry Settings(size_t size, size_t at, int value, uint16_t tag = 0x0114) {
  std::string bytes(size, 0);
  bytes[at] = static_cast<char>(value);
  return NoteBytes(tag, bytes);
}

TEST(SonyNote, FindsTheSettingsOfEachCamera) {
  // One nonzero byte is enough to tell where a layout looks. The A900 finds its drive mode in byte
  // 9 of 18, yet finds nothing in 9 bytes. For the A35, 29 and 30 bytes are different layouts, and
  // the longer one adds the focus mode.
  const struct {
    const char16_t* model;
    NoteEntry entry;
    const char* line;
  } rows[] = {
      {u"DSLR-A900", Settings(18, 9, 1), "驱动模式: 单张"},
      {u"DSLR-A900", Settings(9, 8, 1), ""},
      {u"DSLR-A100", Settings(18, 9, 1), ""},
      {u"DSLR-A230", Settings(18, 9, 1), ""},
      {u"NEX-5", Settings(3, 2, 64), "ISO 设置: 400"},
      {u"DSLR-A35", Settings(29, 28, 4, 0x0010), "自动对焦点: 右"},
      {u"DSLR-A35", Settings(30, 29, 2, 0x0010), "自动对焦点: 自动\n对焦模式: AF-C"},
      {u"SLT-A35", Settings(30, 29, 2, 0x0010), ""},
  };
  for (auto& row : rows)
    EXPECT_EQ(Camera(row.model).Show(row.entry, true), row.line) << platform::Utf8(row.model);

  // A large block yields many lines, as its zeros have meanings too. The line breaks around both
  // texts make sure that a whole line matches, so \"+2\" cannot be found inside \"+20\".
  auto has = [](const char16_t* model, const NoteEntry& entry, const char* line) {
    return ("\n" + Camera(model).Show(entry, false) + "\n").find("\n"s + line + "\n") != std::string::npos;
  };
  EXPECT_TRUE(has(u"DSLR-A700", Settings(120, 13, 2), "白平衡微调: 2"));
  EXPECT_FALSE(has(u"DSLR-A900", Settings(120, 13, 2), "白平衡微调: 2"));
  // Sharpness on the A900 is centred on 10: 8 gives -2, 13 gives +3 and 10 gives 0.
  EXPECT_TRUE(has(u"DSLR-A900", Settings(120, 57, 8), "锐度: -2"));
  EXPECT_TRUE(has(u"DSLR-A900", Settings(120, 57, 13), "锐度: +3"));
  EXPECT_TRUE(has(u"DSLR-A900", Settings(120, 57, 10), "锐度: 0"));
  EXPECT_TRUE(has(u"DSLR-A230", Settings(120, 0, 0), "锐度: +0"));
  EXPECT_TRUE(has(u"NEX-5", Settings(120, 16, 130), "对比度: -2"));
}

}  // namespace
