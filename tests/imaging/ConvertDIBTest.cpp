/*
 * Checks conversion between numbered pixel formats, from single pixels with known bytes up to
 * whole patterns. MakePixel lays down the source bytes, ConvertDIBToFormat converts them, and the
 * result is compared with the expected bytes. Other tests follow the progress callback, where
 * returning 0 stops the work, and the operations that change an image in place.
 */
#include "imaging/conversion/ConvertDIB.h"

#include "ImagingTest.h"
#include "imaging/conversion/ConvertBits.h"

namespace {

using Convert = ImagingTest;

CDIBHandle MakePixel(int format, const std::vector<BYTE>& bytes) {
  CDIBHandle dib = NewDIB(MakeShape(format, {1, 1}));
  std::copy(bytes.begin(), bytes.end(), dib->GetRow(0));
  return dib;
}

// From 40 to 48 the channel order is reversed and a byte goes to the high half: 1, 2, 3 become 0,
// 3, 0, 2, 0, 1. Format 80 weighs the colours, full red giving 0.3 * 65535 = 19660, while 296 to
// 72 takes the first byte alone. The five bits of 37 reach 31 * 8 = 248, not 255.
TEST_F(Convert, PixelsKeepTheirMeaning) {
  struct {
    int from;
    std::vector<BYTE> pixel;
    int to;
    std::vector<BYTE> result;
  } rows[] = {
      {40, {1, 2, 3}, 296, {1, 2, 3, 255}},
      {40, {1, 2, 3}, 48, {0, 3, 0, 2, 0, 1, 255, 255}},
      {296, {1, 2, 3, 255}, 48, {0, 3, 0, 2, 0, 1, 0, 255}},
      {296, {10, 200, 30, 4}, 72, {10}},
      {48, {9, 3, 9, 2, 9, 1, 9, 4}, 296, {1, 2, 3, 4}},
      {48, {9, 3, 9, 2, 9, 1, 9, 4}, 40, {1, 2, 3}},
      {40, {255, 255, 255}, 80, {255, 255}},
      {40, {0, 0, 255}, 80, {19660 & 255, 19660 >> 8}},
      {40, {0, 255, 0}, 80, {38665 & 255, 38665 >> 8}},
      {40, {255, 0, 0}, 80, {7208 & 255, 7208 >> 8}},
      {48, {0, 128, 0, 128, 0, 128, 0, 0}, 80, {255, 127}},
      {80, {5, 6}, 48, {5, 6, 5, 6, 5, 6, 255, 255}},
      {72, {7}, 80, {7, 7}},
      {37, {0xFF, 0x7F}, 72, {248}},
  };
  for (auto& r : rows) {
    CDIBHandle result = ConvertDIBToFormat(MakePixel(r.from, r.pixel), r.to);
    ASSERT_TRUE(result) << r.from << " to " << r.to;
    EXPECT_EQ(result->GetPixelFormat(), r.to);
    EXPECT_EQ(std::vector<BYTE>(result->GetRow(0), result->GetRow(0) + r.result.size()), r.result)
        << r.from << " to " << r.to;
  }
}

TEST_F(Convert, EveryFormatReachesEveryOther) {
  const int formats[] = {37, 40, 48, 65, 68, 72, 80, 129, 132, 136, 296};
  CDIBHandle picture = MakePattern({.width = 37, .height = 23});
  for (int from : formats) {
    CDIBHandle source = ConvertDIBToFormat(picture, from);
    ASSERT_TRUE(source) << from;
    for (int to : formats) {
      CDIBHandle result = ConvertDIBToFormat(source, to);
      ASSERT_TRUE(result) << from << " to " << to;
      EXPECT_TRUE(result->IsSameSize(picture));
    }
  }
  EXPECT_FALSE(ConvertDIBToFormat(picture, 0));
  EXPECT_FALSE(ConvertDIBToFormat({}, 40));
}

TEST_F(Convert, TheSameFormatIsTheSameImageUnlessAPaletteIsGiven) {
  RGBQUAD blackAndRed[] = {{0, 0, 0, 0}, {0, 0, 255, 0}};
  CDIBHandle indexed = ConvertDIBToFormat(MakePattern({.width = 9, .height = 9}), 136);
  // Handles are compared: the same object has to come back, not an equal copy. A palette must be
  // applied even though the format stays.
  EXPECT_EQ(ConvertDIBToFormat(indexed, 136), indexed);
  CDIBHandle mapped = ConvertDIBToFormat(indexed, 136, nullptr, nullptr, blackAndRed, 2);
  ASSERT_TRUE(mapped);
  EXPECT_EQ(mapped->GetNumColors(), 2);
}

TEST_F(Convert, StopsWhenItIsTold) {
  // Goes on after the first call and stops at the second. A count of exactly 2 shows that nothing
  // is reported after the 0.
  auto stop = [](void* calls, int, int) { return ++*static_cast<int*>(calls) < 2 ? 1 : 0; };
  CDIBHandle picture = MakePattern({.width = 30, .height = 30});
  for (int format : {296, 48, 80, 37, 65, 68, 72, 132, 136}) {
    int calls = 0;
    EXPECT_FALSE(ConvertDIBToFormat(picture, format, stop, &calls)) << format;
    EXPECT_EQ(calls, 2) << format;
  }
}

TEST_F(Convert, ToPalettesCountsBothPasses) {
  std::vector<int> seen;
  auto note = [](void* list, int done, int total) {
    static_cast<std::vector<int>*>(list)->push_back(done);
    // Two passes over 4 rows make 8. Any other total would stop the conversion and leave the list
    // too short, so this checks the total as well.
    return total == 8 ? 1 : 0;
  };
  ConvertDIBToFormat(MakePattern({.width = 5, .height = 4}), 136, note, &seen);
  EXPECT_EQ(seen, (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 7}));
}

TEST_F(Convert, AlphaIsFoundWhereItCostsLeast) {
  CDIBHandle picture = MakePattern({.width = 4, .height = 4});
  EXPECT_EQ(ConvertDIBToAlphaFormat(picture)->GetPixelFormat(), 296);
  EXPECT_EQ(ConvertDIBToAlphaFormat(ConvertDIBToFormat(picture, 80))->GetPixelFormat(), 48);
}

TEST_F(Convert, InPlaceOperationsKeepFlagsAndAlpha) {
  CDIBHandle deep = ConvertDIBToFormat(MakePattern({.width = 4, .height = 4}), 48);
  deep->AddFlags(4);
  EXPECT_TRUE(ConvertDIBTo8BitPerChannel(deep));
  EXPECT_EQ(deep->GetBitCount(), 24);
  EXPECT_EQ(deep->GetFlags(), 4u);

  CDIBHandle red = MakePixel(296, {0, 0, 255, 9});
  EXPECT_TRUE(DesaturateDIB(red));
  EXPECT_EQ(std::vector<int>(red->GetRow(0), red->GetRow(0) + 4), (std::vector<int>{76, 76, 76, 9}));
  EXPECT_FALSE(DesaturateDIB(deep));
  // 100 * 128 + 255 * 127 = 45185, and dividing by 256 gives 176, where 255 would give 177.
  EXPECT_EQ(FlattenAlphaOntoWhite(MakePixel(296, {100, 0, 255, 128}), nullptr, nullptr)->GetRow(0)[0], 176);
}

}  // namespace
