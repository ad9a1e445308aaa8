#include "imaging/processing/AlphaChannel.h"

#include <array>
#include <cmath>

#include "imaging/processing/AlphaRows.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using Pixel8 = std::array<BYTE, 4>;
using Pixel16 = std::array<WORD, 4>;

class AlphaChannel : public ImagingTest {
 protected:
  // An image of one pixel.
  template <class T>
  static CDIBHandle Make(const std::array<T, 4>& pixel) {
    CDIBHandle dib = NewDIB({.width = 1, .height = 1, .bits = 32 * sizeof(T)});
    std::memcpy(dib->GetRow(0), pixel.data(), sizeof(pixel));
    return dib;
  }
  template <class T>
  static std::array<T, 4> Read(const CDIBHandle& dib, int x = 0, int y = 0) {
    std::array<T, 4> pixel{};
    if (dib) std::memcpy(pixel.data(), dib->GetRow(y) + x * sizeof(pixel), sizeof(pixel));
    return pixel;
  }

  CDIBHandle image32 = MakePattern({.width = 13, .height = 5, .bits = 32});
  CDIBHandle image64 = MakePattern({.width = 13, .height = 5, .bits = 64});
  CDIBHandle image24 = MakePattern({.width = 13, .height = 5, .bits = 24});
};

TEST_F(AlphaChannel, ComesBackAfterSplittingAndMerging) {
  for (auto& image : {image32, image64}) {
    CDIBHandle plane = SplitAlphaChannel(image), copy = factory->CopyDIB(image);
    ASSERT_TRUE(plane);
    EXPECT_EQ(plane->GetPixelFormat(), image == image32 ? kFormatGrey8 : kFormatGrey16);
    ASSERT_TRUE(SetAlphaConstant(copy, 0.5f));
    EXPECT_FALSE(SamePixels(copy, image));
    EXPECT_TRUE(MergeAlphaChannel(plane, copy));
    EXPECT_TRUE(SamePixels(copy, image));
    SetAlphaConstant(copy, 0);
    EXPECT_TRUE(CopyAlphaChannel(image, copy));
    EXPECT_TRUE(SamePixels(copy, image));
  }
}

TEST_F(AlphaChannel, MergesPlanesOfTheOtherDepth) {
  CDIBHandle plane8 = NewDIB({.width = 1, .height = 1, .bits = 8});
  CDIBHandle plane16 = NewDIB({.width = 1, .height = 1, .bits = 16, .grey16 = true});
  struct {
    BYTE from;
    WORD to;
  } to16[] = {{0, 0}, {32, 8224}, {33, 8480}, {244, 62707}, {255, 65535}};
  for (auto& row : to16) {
    auto target = Make<WORD>({1, 2, 3, 4});
    *plane8->GetRow(0) = row.from;
    EXPECT_TRUE(MergeAlphaChannel(plane8, target));
    EXPECT_EQ(Read<WORD>(target), (Pixel16{1, 2, 3, row.to})) << int{row.from};
  }
  struct {
    WORD from;
    BYTE to;
  } to8[] = {{0, 0}, {256, 0}, {32768, 127}, {65534, 254}, {65535, 255}};
  for (auto& row : to8) {
    auto target = Make<BYTE>({1, 2, 3, 4});
    std::memcpy(plane16->GetRow(0), &row.from, 2);
    EXPECT_TRUE(MergeAlphaChannel(plane16, target));
    EXPECT_EQ(Read<BYTE>(target), (Pixel8{1, 2, 3, row.to})) << row.from;
  }
}

TEST_F(AlphaChannel, IsSetWithinItsRange) {
  struct {
    float alpha;
    BYTE in8;
    WORD in16;
  } rows[] = {{-1, 0, 0}, {0.5, 127, 32767}, {1, 255, 65535}, {1.5, 255, 65535}, {NAN, 0, 0}};
  for (auto& row : rows) {
    EXPECT_TRUE(SetAlphaConstant(image32, row.alpha));
    EXPECT_EQ(Read<BYTE>(image32, 12, 4)[3], row.in8) << row.alpha;
    EXPECT_TRUE(SetAlphaConstant(image64, row.alpha));
    EXPECT_EQ(Read<WORD>(image64, 12, 4)[3], row.in16) << row.alpha;
  }
}

TEST_F(AlphaChannel, FlattensOntoAColour) {
  struct {
    Pixel8 pixel;
    std::array<BYTE, 3> result;
  } rows[] = {
      {{10, 20, 30, 0}, {1, 2, 3}}, {{10, 20, 30, 255}, {10, 20, 30}}, {{100, 0, 255, 128}, {50, 0, 129}}};
  for (auto& row : rows) {
    CDIBHandle flat = FlattenAlphaOntoColor(Make<BYTE>(row.pixel), 0x010203);
    ASSERT_TRUE(flat);
    EXPECT_EQ(flat->GetPixelFormat(), kFormat24);
    EXPECT_EQ(std::memcmp(flat->GetRow(0), row.result.data(), 3), 0) << int{row.pixel[3]};
  }
}

TEST_F(AlphaChannel, PremultipliesAndBack) {
  EXPECT_EQ(Read<BYTE>(PremultiplyAlpha(Make<BYTE>({200, 100, 255, 128}))), (Pixel8{100, 50, 128, 128}));
  EXPECT_EQ(Read<WORD>(PremultiplyAlpha(Make<WORD>({65535, 2, 1, 32768}))), (Pixel16{32768, 1, 0, 32768}));
  EXPECT_EQ(Read<BYTE>(UnpremultiplyAlpha(Make<BYTE>({100, 50, 200, 128}))), (Pixel8{199, 99, 255, 128}));
  EXPECT_EQ(Read<WORD>(UnpremultiplyAlpha(Make<WORD>({900, 300, 0, 600}))), (Pixel16{65535, 32767, 0, 600}));
  EXPECT_EQ(Read<BYTE>(UnpremultiplyAlpha(Make<BYTE>({1, 2, 3, 0}))), Pixel8{});
}

// Wide registers take many pixels at once, and the last ones of a row alone.
TEST_F(AlphaChannel, RowsGiveWhatPixelsGive) {
  CDIBHandle source = NewDIB({.width = 256, .height = 256, .bits = 32});
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      const int pixel[] = {x, 255 - x, x ^ y, y};
      std::copy_n(pixel, 4, source->GetRow(y) + 4 * x);
    }
  }
  const float background[] = {250, 100, 3};
  for (int y = 0; y < 256; ++y) {
    BYTE* row = source->GetRow(y);
    std::array<BYTE, 1024> whole, single;
    auto expectSame = [&](const char* name) { EXPECT_EQ(whole, single) << name << ", alpha " << y; };
    PremultiplyRow(row, whole.data(), 256);
    for (int x = 0; x < 256; ++x) PremultiplyRow(row + 4 * x, single.data() + 4 * x, 1);
    expectSame("premultiplied");
    UnpremultiplyRow(row, whole.data(), 256);
    for (int x = 0; x < 256; ++x) UnpremultiplyRow(row + 4 * x, single.data() + 4 * x, 1);
    expectSame("back");
    FlattenRow(row, whole.data(), 256, background);
    for (int x = 0; x < 256; ++x) FlattenRow(row + 4 * x, single.data() + 3 * x, 1, background);
    expectSame("flat");
  }
}

TEST_F(AlphaChannel, IsCopiedAndCutByMasks) {
  CDIBHandle mask = NewDIB({.width = 13, .height = 5, .bits = 8});
  for (int y = 0; y < 5; ++y) std::memset(mask->GetRow(y), y == 2, 13);
  for (auto& image : {image32, image64}) {
    SetAlphaConstant(image, 1);
    CDIBHandle before = factory->CopyDIB(image);
    CDIBHandle copied = CopyMaskedAlpha(image, mask);
    EXPECT_TRUE(SamePixels(image, before));
    CDIBHandle cut = CutMaskedAlpha(image, mask);
    EXPECT_TRUE(SamePixels(cut, copied));
    for (int y = 0; y < 5; ++y) {
      bool wide = image == image64;
      EXPECT_EQ(wide ? Read<WORD>(cut, 7, y)[3] : Read<BYTE>(cut, 7, y)[3], y != 2 ? 0 : wide ? 65535 : 255);
      EXPECT_EQ(wide ? Read<WORD>(image, 7, y)[3] : Read<BYTE>(image, 7, y)[3], y == 2 ? 0
                                                                                : wide ? 65535
                                                                                       : 255);
    }
    SetAlphaConstant(image, 1);
    EXPECT_TRUE(SamePixels(image, before)) << "colours stay";
    SetAlphaConstant(cut, 1);
    EXPECT_TRUE(SamePixels(cut, before)) << "colours come along";
  }
}

TEST_F(AlphaChannel, RefusesWhatDoesNotSuit) {
  CDIBHandle empty, small32 = NewDIB({.width = 12, .height = 5, .bits = 32});
  CDIBHandle mask8 = NewDIB({.width = 13, .height = 5, .bits = 8}), before = factory->CopyDIB(image64);
  CDIBHandle color8 = NewDIB({.width = 13, .height = 5, .bits = 8});
  color8->GetPalette()[1] = {1, 2, 3, 0};
  EXPECT_FALSE(CopyAlphaChannel(image32, image64));
  EXPECT_FALSE(CopyAlphaChannel(small32, image32));
  EXPECT_FALSE(CopyAlphaChannel(image32, empty));
  EXPECT_FALSE(SetAlphaConstant(image24, 1));
  EXPECT_FALSE(SplitAlphaChannel(image24));
  EXPECT_FALSE(MergeAlphaChannel(mask8, image24));
  EXPECT_FALSE(MergeAlphaChannel(color8, image64));
  EXPECT_FALSE(FlattenAlphaOntoColor(image64, 0));
  EXPECT_FALSE(PremultiplyAlpha(image24));
  EXPECT_FALSE(UnpremultiplyAlpha(empty));
  EXPECT_FALSE(CutMaskedAlpha(image64, image24)) << "a mask has 8 bits";
  EXPECT_FALSE(CutMaskedAlpha(small32, mask8));
  EXPECT_FALSE(CopyMaskedAlpha(image24, mask8)) << "nothing to mask";
  EXPECT_FALSE(CreateAlphaPatternImage(image32));
  EXPECT_TRUE(SamePixels(image64, before));
}

TEST_F(AlphaChannel, ShowsInPatterns) {
  CDIBHandle board = CreateCheckerboardDIB(32, 100, 200);
  ASSERT_TRUE(board);
  EXPECT_EQ(Read<BYTE>(board, 15, 15), (Pixel8{100, 100, 100, 255}));
  EXPECT_EQ(Read<BYTE>(board, 16, 15), (Pixel8{200, 200, 200, 255}));
  EXPECT_EQ(Read<BYTE>(board, 15, 16), (Pixel8{200, 200, 200, 255}));
  EXPECT_EQ(Read<BYTE>(board, 16, 16), (Pixel8{100, 100, 100, 255}));

  CDIBHandle pattern = CreateAlphaPatternImage(MakePattern({.width = 100, .height = 100}));
  struct {
    int x, y;
    BYTE alpha;
  } rows[] = {{0, 0, 255}, {0, 50, 0},  {0, 60, 85},   {0, 80, 255},
              {25, 25, 0}, {34, 34, 0}, {35, 20, 255}, {16, 16, 0}};
  for (auto& row : rows) EXPECT_EQ(Read<BYTE>(pattern, row.x, row.y)[3], row.alpha) << row.x << ", " << row.y;
}

}  // namespace
