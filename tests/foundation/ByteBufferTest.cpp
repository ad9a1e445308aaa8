/*
 * Writes numbers and texts into a buffer and reads them back in the same order, then checks that a
 * read past the end fails without moving on and that a failed write keeps what was there.
 */
#include "foundation/ByteBuffer.h"

#include <gtest/gtest.h>

#include <string>

namespace {

CByteBuffer Reader(std::string_view bytes) {
  return CByteBuffer(std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()));
}

TEST(ByteBuffer, ReadsBackWhatWasWritten) {
  CByteBuffer out(0);
  uint32_t number = 0x12345678;
  EXPECT_TRUE(out.Write(&number, 1));  // puts all that follows at odd places
  EXPECT_TRUE(out.Write(&number, 4));
  EXPECT_TRUE(out.WriteStringA("ab"));
  EXPECT_TRUE(out.WriteStringW(u"cd"));
  // The literal's own closing zero is the empty text that ends the list, so 6 bytes are written.
  EXPECT_TRUE(out.WriteMultiStringA("a\0bc\0"));
  EXPECT_TRUE(out.WriteMultiStringW(u"d\0ef\0"));
  EXPECT_TRUE(out.WriteStringA(nullptr));
  EXPECT_TRUE(out.WriteMultiStringA(nullptr));
  // A null pointer is written as a single zero byte, which gives the last two ones of the sum.
  EXPECT_EQ(out.Written().size(), 1u + 4 + 3 + 6 + 6 + 12 + 1 + 1);

  CByteBuffer in(out.Written());
  uint32_t read = 0;
  EXPECT_TRUE(in.Skip(1));
  EXPECT_TRUE(in.Read(&read, 4));
  EXPECT_EQ(read, number);
  EXPECT_STREQ(in.ReadStringA().get(), "ab");
  EXPECT_TRUE(in.ReadStringW().get() == std::u16string(u"cd"));
  EXPECT_EQ(std::string(in.ReadMultiStringA().get(), 6), std::string("a\0bc\0", 6));
  EXPECT_TRUE(std::u16string(in.ReadMultiStringW().get(), 6) == std::u16string(u"d\0ef\0", 6));
  EXPECT_STREQ(in.ReadStringA().get(), "");
  EXPECT_STREQ(in.ReadMultiStringA().get(), "");
  EXPECT_TRUE(in.Rest().empty());
}

TEST(ByteBuffer, RefusesToPassTheEndAndStaysInPlace) {
  CByteBuffer in = Reader("abc");
  char bytes[4];
  EXPECT_FALSE(in.Read(bytes, 4));
  EXPECT_FALSE(in.Skip(4));
  EXPECT_EQ(in.ReadStringA(), nullptr);
  EXPECT_EQ(in.ReadStringW(), nullptr);
  // The three bytes can still be read, since the failed calls above have not moved the position.
  EXPECT_TRUE(in.Read(bytes, 3));
  EXPECT_FALSE(in.Skip(1));
  EXPECT_EQ(in.ReadStringA(), nullptr);

  using namespace std::string_view_literals;
  EXPECT_EQ(Reader("a\0bc\0"sv).ReadMultiStringA(), nullptr);       // no empty text at the end
  EXPECT_EQ(Reader("a\0b\0\0\0\0"sv).ReadMultiStringW(), nullptr);  // half of the last zero is missing
  EXPECT_NE(Reader("a\0b\0\0\0\0\0"sv).ReadMultiStringW(), nullptr);
}

TEST(ByteBuffer, KeepsItsBytesWhenItCannotGrow) {
  CByteBuffer out(16);
  EXPECT_TRUE(out.WriteStringA("ab"));
  // The text holds a single byte, so the size must be refused before anything is copied.
  EXPECT_FALSE(out.Write("", PTRDIFF_MAX));
  EXPECT_EQ(out.Written().size(), 3u);
}

}  // namespace
