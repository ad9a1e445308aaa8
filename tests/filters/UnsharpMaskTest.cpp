/*
 * Checks the sharpening filter against a slow, plain model of its rule. The model takes the
 * brightness of each pixel, blurs it, moves each sample away from its blurred surroundings and
 * puts the colours back together. Other tests compare runs of the filter with each other: in place
 * against a copy, a part against the whole, a kept state against a fresh one, local masks against
 * an even amount. The masks hang on a development that the fixture owns and the fields only point
 * to, so tests reset it between cases.
 */
#include "filters/edges/UnsharpMask.h"

#include <cmath>

#include "develop/settings/DevelopParams.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/edges/UnsharpPasses.h"
#include "filters/geometry/Crop.h"
#include "imaging/conversion/YCbCr.h"
#include "platform/text/Numbers.h"
#include "tests/imaging/ImagingTest.h"

namespace {

constexpr SIZE kSize = {61, 47};

CDIBHandle MakePicture(int format, SIZE size = kSize) { return MakePattern(MakeShape(format, size)); }

// Each call makes a new filter, so nothing kept from an earlier picture can enter the result.
// Params given as fields lose whatever is not part of the fields.
CDIBHandle RunWith(const UnsharpMaskFields& fields, const CDIBHandle& source) {
  CUnsharpMaskParams params(fields);
  return CUnsharpMask().Run(source, &params);
}

// The right and bottom of the rectangle are not part of the crop: {10, 5, 50, 30} gives 40 x 25
// pixels.
CDIBHandle CropTo(const CDIBHandle& image, const RECT& rect) {
  CCropParams params({.m_rcCrop = rect});
  return CCrop().Run(image, &params);
}

// The rule as it is stated, in whole numbers.
int Sharpen(int own, int blurred, const UnsharpMaskFields& fields, int full) {
  // Detail sets how wide the band of differences above the threshold is. In bytes, 100 gives 40
  // and 255 * 0.65^2 = 107 levels, 0 gives 255 * 0.25^2 = 15.
  int detail = MulDiv(fields.m_nDetail, 40, 100);
  int band = static_cast<int>(full * std::pow(1 - (75 - detail) * 0.01, 2));
  // The threshold is given in levels of bytes, so 16-bit samples need it 256 times as large.
  int threshold = fields.m_nThreshold * (full == 255 ? 1 : 256), end = threshold + band;
  int difference = blurred - own, size = std::abs(difference), correction = 0;
  // Up to the threshold the correction grows with the square of the difference. With amount 100
  // and threshold 20, a byte of 100 over a blurred 90 has -MulDiv(-5120, 10, 10240) = 5 and
  // becomes 105; at a difference of 20 it gets the full 20. Equal samples are left out first, so a
  // threshold of 0 never becomes the divisor. The amount is a divisor too and must not be 0.
  if (difference != 0 && size <= threshold) {
    // The 51200 below holds a factor of 512. For wide samples 2 is left of it, because their
    // threshold is 256 times the one in the fields.
    int unit = full == 255 ? 512 : 2;
    correction = -MulDiv(difference * unit, size, MulDiv(fields.m_nThreshold, 51200, fields.m_nAmount));
  } else if (difference != 0 && size < end) {
    // Beyond the threshold the correction fades to nothing at the end of the band, so strong edges
    // get no halos. With amount 100, threshold 0 and band 107, a byte of 100 over 60 gets
    // MulDiv(20480, 67, 54784) = 25 rather than 40.
    correction = -MulDiv(difference * 512, end - size, MulDiv(band, 51200, fields.m_nAmount));
  }
  return std::clamp(own + correction, 0, full);
}

class UnsharpMaskTest : public ImagingTest {
 protected:
  // Under a mask that is white in the columns from `white` on, but for every so many rows.
  void Paint(LocalAdjustmentGroup& group, int sharpness, SIZE size, int white, int stripes = 1000) {
    CDIBHandle mask = factory->GetGreyDIB(size.cx, size.cy);
    // With 5 stripes the rows 4, 9, 14 and so on stay black. The default of 1000 leaves no black
    // row in masks lower than that.
    for (int y = 0; y < size.cy; ++y)
      for (int x = 0; x < size.cx; ++x) mask->GetRow(y)[x] = x >= white && (y + 1) % stripes != 0 ? 255 : 0;
    group.Active = 1;
    // The entry has the index 2, which tests use again to reach it. Painting the same group once
    // more sets that entry anew.
    group.SetEntry(2, mask, {.Sharpness = sharpness}, 1, 1);
  }

  CDevelopParams develop;
};

// A blur that darkened them by a level would make the picture brighter, the more the stronger it is
// sharpened.
TEST_F(UnsharpMaskTest, EvenAreasStay) {
  for (int format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat64}) {
    CDIBHandle source = NewDIB(MakeShape(format, {300, 200}));
    // The same byte everywhere makes an even picture in each format: 128 in bytes, 0x8080 in
    // words.
    for (int y = 0; y < source->GetHeight(); ++y) std::memset(source->GetRow(y), 128, source->GetStride());
    for (float radius : {0.7f, 4.f, 10.f, 60.f})
      EXPECT_TRUE(SamePixels(RunWith({.m_nAmount = 450, .m_fRadius = radius}, source), source))
          << format << ", radius " << radius;
  }
}

TEST_F(UnsharpMaskTest, SamplesMoveAwayFromTheirSurroundings) {
  for (int format : {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}) {
    CDIBHandle source = MakePicture(format);
    for (UnsharpMaskFields fields :
         {UnsharpMaskFields{}, UnsharpMaskFields{.m_nAmount = 37, .m_nThreshold = 20},
          UnsharpMaskFields{.m_nAmount = 450, .m_nThreshold = 3, .m_nDetail = 100},
          UnsharpMaskFields{.m_fRadius = 0.5, .m_nDetail = 0}}) {
      SCOPED_TRACE(std::to_string(format) + ", amount " + std::to_string(fields.m_nAmount));
      CDIBHandle result = RunWith(fields, source);
      ASSERT_TRUE(result);
      bool isGrey = source->IsGrey(), isWide = source->Is16BitPerChannel();
      // Grey pictures are their own brightness and need no planes of colour. For the others the
      // copy supplies what the conversion back doesn't write.
      CDIBHandle expected = factory->CopyDIB(source), luma = source, cb, cr;
      DIBShape plane = MakeShape(isWide ? kFormatGrey16 : kFormatGrey8, kSize);
      if (!isGrey) luma = NewDIB(plane), cb = NewDIB(plane), cr = NewDIB(plane);
      auto words = [](const CDIBHandle& image, int y) { return reinterpret_cast<WORD*>(image->GetRow(y)); };
      for (int y = 0; y < kSize.cy && !isGrey; ++y) {
        if (isWide) {
          CRGBToYCbCr::ConvertRow16(words(source, y), words(luma, y), words(cb, y), words(cr, y), kSize.cx,
                                    4);
        } else {
          CRGBToYCbCr::ConvertRow8(source->GetRow(y), luma->GetRow(y), cb->GetRow(y), cr->GetRow(y), kSize.cx,
                                   source->GetBytesPerPixel());
        }
      }
      // The model blurs with the filter of its own, on the brightness alone, at the radius under
      // test.
      CGaussianBlurParams blur({.m_fRadius = fields.m_fRadius, .m_bRoundGreys = true});
      CDIBHandle blurred = CGaussianBlur().Run(luma, &blur), sharp = NewDIB(plane);
      for (int y = 0; y < kSize.cy; ++y) {
        for (int x = 0; x < kSize.cx; ++x) {
          if (isWide) {
            words(sharp, y)[x] =
                static_cast<WORD>(Sharpen(words(luma, y)[x], words(blurred, y)[x], fields, 65535));
          } else {
            sharp->GetRow(y)[x] =
                static_cast<BYTE>(Sharpen(luma->GetRow(y)[x], blurred->GetRow(y)[x], fields, 255));
          }
        }
        if (isGrey) continue;
        if (isWide) {
          CYCbCrToRGB::ConvertRow16(words(sharp, y), words(cb, y), words(cr, y), words(expected, y), kSize.cx,
                                    4);
          // The fourth word of each pixel isn't part of the colour and has to come through
          // unchanged.
          for (int x = 3; x < 4 * kSize.cx; x += 4) words(expected, y)[x] = words(source, y)[x];
        } else {
          CYCbCrToRGB::ConvertRow8(sharp->GetRow(y), cb->GetRow(y), cr->GetRow(y), expected->GetRow(y),
                                   kSize.cx, source->GetBytesPerPixel());
        }
      }
      EXPECT_TRUE(SamePixels(result, isGrey ? sharp : expected));
      // In place the filter writes over its source, so both the picture it returns and the one it
      // was given must hold the result.
      fields.m_nMaskAmount = 0;
      CUnsharpMaskParams inPlace(fields);
      inPlace.m_bInPlace = true;
      CDIBHandle own = factory->CopyDIB(source);
      EXPECT_TRUE(SamePixels(CUnsharpMask().Run(own, &inPlace), result));
      EXPECT_TRUE(SamePixels(own, result)) << "in place";
    }
  }
}

TEST_F(UnsharpMaskTest, ValuesFromDocumentsCantTurnAPictureToNoise) {
  CDIBHandle source = MakePicture(kFormatGrey8), wide = MakePicture(kFormatGrey16);
  // An amount of 0 or less means no sharpening at all, not a blur.
  for (int amount : {0, -5, INT32_MIN}) {
    EXPECT_TRUE(SamePixels(RunWith({.m_nAmount = amount}, source), source)) << amount;
    EXPECT_TRUE(SamePixels(RunWith({.m_nAmount = amount, .m_nThreshold = 9}, wide), wide)) << amount;
  }
  // Each wild value has to act just as the nearest one allowed, in bytes as well as in words:
  // thresholds end at 0 and 255, details at 0 and 100.
  auto same = [&](const UnsharpMaskFields& wild, const UnsharpMaskFields& tame) {
    return SamePixels(RunWith(wild, source), RunWith(tame, source)) &&
           SamePixels(RunWith(wild, wide), RunWith(tame, wide));
  };
  EXPECT_TRUE(same({.m_nThreshold = INT32_MAX}, {.m_nThreshold = 255}));
  EXPECT_TRUE(same({.m_nThreshold = -3}, {.m_nThreshold = 0}));
  EXPECT_TRUE(same({.m_nDetail = INT32_MAX}, {.m_nDetail = 100}));
  EXPECT_TRUE(same({.m_nDetail = INT32_MIN}, {.m_nDetail = 0}));
  EXPECT_TRUE(
      same({.m_nAmount = INT32_MAX, .m_nThreshold = 1}, {.m_nAmount = INT32_MAX - 1, .m_nThreshold = 1}));
  // A radius that is no number can't be brought into a range, so the run fails instead.
  EXPECT_FALSE(RunWith({.m_fRadius = NAN}, source));
  // Masks that no photo needs, and no memory holds.
  EXPECT_FALSE(
      RunWith({.m_nMaskAmount = 50, .m_sizeMaskRef = {9, 9}, .m_sizeMaskTarget = {60'000, 60'000}}, source));
}

TEST_F(UnsharpMaskTest, WhatIsKeptServesOnlyPicturesOfItsKind) {
  CUnsharpMask filter;
  CUnsharpMaskParams params;
  // Neighbours differ in format, size or both, and the first and last differ in height alone, so
  // whatever the filter keeps has to be made anew at each step.
  CDIBHandle pictures[] = {MakePicture(kFormat24),    MakePicture(kFormatGrey8, {90, 70}),
                           MakePicture(kFormatGrey8), MakePicture(kFormat24),
                           MakePicture(kFormat64),    MakePicture(kFormat24, {61, 90})};
  // The second round changes only the amount, which must take effect although the filter has
  // already seen these pictures.
  for (int amount : {200, 50}) {
    for (const CDIBHandle& picture : pictures) {
      params.m_nAmount = amount;
      EXPECT_TRUE(SamePixels(filter.Run(picture, &params), RunWith(params, picture)))
          << picture->GetPixelFormat() << ", " << picture->GetWidth();
    }
  }
  // Another one of the same kind gets the old colours until the cache is released.
  CDIBHandle other = CropTo(MakePicture(kFormat24, {80, 80}), {5, 5, 5 + kSize.cx, 5 + kSize.cy});
  // This fills the cache from the first picture. The next run gets another picture of the same
  // size and format and still returns the first one sharpened, so whoever changes the pixels has
  // to call ReleaseCache.
  filter.Run(pictures[0], &params);
  EXPECT_TRUE(SamePixels(filter.Run(other, &params), RunWith(params, pictures[0])));
  filter.ReleaseCache();
  EXPECT_TRUE(SamePixels(filter.Run(other, &params), RunWith(params, other)));
}

TEST_F(UnsharpMaskTest, MasksOfADevelopmentSharpenTheirPart) {
  for (int format : {kFormat24, kFormat64, kFormatGrey8}) {
    CDIBHandle source = MakePicture(format);
    UnsharpMaskFields fields = {.m_nAmount = 100, .m_sizeMaskTarget = kSize, .m_pDevelopParams = &develop};
    auto half = [](const CDIBHandle& image, bool right) {
      // The columns from 28 to 31 are left out: the mask begins at column 15 of 31, about 30 in
      // the picture, and blends there when it is enlarged.
      return CropTo(image, right ? RECT{32, 0, kSize.cx, kSize.cy} : RECT{0, 0, 28, kSize.cy});
    };
    // At half the picture's size, in two groups: 3 x (40 - 10) more on the right.
    develop = CDevelopParams();
    Paint(develop.DetailBrushes, 40, {31, 24}, 15);
    Paint(develop.DetailGradients, -10, {31, 24}, 15);
    CDIBHandle local = RunWith(fields, source);
    EXPECT_TRUE(SamePixels(half(local, false), half(RunWith({.m_nAmount = 100}, source), false))) << format;
    // The masks add to the amount of the fields: 100 + 3 * (40 - 10) = 190. Left of them the plain
    // 100 stays.
    EXPECT_TRUE(SamePixels(half(local, true), half(RunWith({.m_nAmount = 190}, source), true))) << format;
    // No less than nothing, no more than 900.
    Paint(develop.DetailBrushes, -1000, {31, 24}, 15);
    local = RunWith(fields, source);
    EXPECT_TRUE(SamePixels(half(local, true), half(RunWith({.m_nAmount = 1}, source), true))) << format;
    Paint(develop.DetailBrushes, INT32_MAX, {31, 24}, 15);
    local = RunWith(fields, source);
    // The sum with INT32_MAX must not wrap round into a negative amount, which would switch the
    // sharpening off.
    EXPECT_TRUE(SamePixels(half(local, true), half(RunWith({.m_nAmount = 900}, source), true))) << format;
  }
}

TEST_F(UnsharpMaskTest, TheSelectedMaskIsPaintedOverTheResult) {
  Paint(develop.DetailBrushes, 0, kSize, 30);
  // The same entry that Paint fills. Its sharpness and the amount are 0, so any change of colour
  // comes from showing the mask.
  develop.DetailBrushes.Entries[2].ShowMask = 1;
  for (int format : {kFormat24, kFormat32, kFormat64}) {
    CDIBHandle source = MakePicture(format), grey = NewDIB(source->GetShape());
    for (int y = 0; y < kSize.cy; ++y) std::memset(grey->GetRow(y), 100, grey->GetStride());
    // Only the shape of the picture is used, the pixels are an even 100, which makes the tint easy
    // to work out.
    CDIBHandle shown = RunWith(
        {.m_nAmount = 0, .m_sizeMaskTarget = kSize, .m_pDevelopParams = &develop, .m_bShowDetailMask = true},
        grey);
    BYTE left[3], right[3];
    shown->GetPixelColor(left, 10, 20);
    shown->GetPixelColor(right, 40, 20);
    EXPECT_EQ(left[2], 100) << format;
    // Red is laid over with a strength of 150 / 255: red rises from 100 to 191, blue falls from
    // 100 to 42. Column 10 lies left of the mask and keeps its 100.
    EXPECT_NEAR(right[2], 100 + 155 * 150 / 255, 1) << format;
    EXPECT_NEAR(right[0], 100 - 100 * 150 / 255, 1) << format;
  }
}

TEST_F(UnsharpMaskTest, APartOfThePictureIsThatPartOfTheWhole) {
  // The source shows a region of the whole picture, and a part of that is wanted.
  RECT region = {100, 200, 100 + kSize.cx, 200 + kSize.cy}, update = {110, 205, 150, 230};
  // The update is given in the whole picture, so the region's corner is taken off: 110 - 100 = 10
  // and 205 - 200 = 5.
  RECT inSource = {10, 5, 50, 30};
  for (int format : {kFormat24, kFormat32, kFormat64, kFormatGrey16}) {
    CDIBHandle source = MakePicture(format);
    UnsharpMaskFields fields = {.m_nMaskAmount = 10,
                                .m_sizeMaskTarget = {300, 400},
                                .m_rcMaskCrop = region,
                                .m_pDevelopParams = &develop};
    for (bool hasMask : {false, true}) {
      develop = CDevelopParams();
      develop.DetailBrushes.Active = 1;
      // The mask begins at column 127, inside the update from 110 to 150, and its black rows show
      // a shift of even one row.
      if (hasMask) Paint(develop.DetailBrushes, 60, {300, 400}, 127, 5);
      CDIBHandle whole = RunWith(fields, source);
      // From here on the result has only the size of the update, 40 x 25. The pixels at its edges
      // still have to be sharpened with the surroundings outside it, or they would differ from the
      // whole.
      develop.DetailBrushes.UpdateRect = update;
      CDIBHandle part = RunWith(fields, source);
      EXPECT_TRUE(SamePixels(part, CropTo(whole, inSource))) << format << hasMask;
      // The same place in the masks, by name.
      develop.DetailBrushes.MaskRect = {update.left, update.top, update.right, update.bottom};
      EXPECT_TRUE(SamePixels(RunWith(fields, source), part)) << format << hasMask;
    }
  }
  // What the source doesn't have is black.
  develop.DetailBrushes.UpdateRect = {90, 240, 120, 260};
  CDIBHandle source = MakePicture(kFormat24);
  CDIBHandle part = RunWith({.m_rcMaskCrop = region, .m_pDevelopParams = &develop}, source);
  ASSERT_EQ(part->GetSize(), (SIZE{30, 20}));
  // Pixel 9 is column 99, the last one that the source lacks.
  EXPECT_EQ(part->GetRow(0)[3 * 9], 0);
}

TEST_F(UnsharpMaskTest, OnlyEdgesStaySharp) {
  for (int format : {kFormatGrey8, kFormat24, kFormat32, kFormat64}) {
    // Grey, with a step of brightness in the middle and a faint pattern.
    CDIBHandle source = NewDIB(MakeShape(format, kSize));
    for (int y = 0; y < kSize.cy; ++y) {
      for (int i = 0, length = source->GetBytesPerPixel() * kSize.cx; i < length; ++i) {
        int x = i / source->GetBytesPerPixel();
        // The pattern differs by 4 levels from pixel to pixel, the step by 120. Each byte of a
        // pixel gets the same value, so the picture is grey in each format.
        source->GetRow(y)[i] = static_cast<BYTE>((x < 30 ? 60 : 180) + (x + y) % 2 * 4);
      }
    }
    CDIBHandle plain = RunWith({.m_nDetail = 100}, source),
               masked = RunWith({.m_nDetail = 100, .m_nMaskAmount = 50}, source);
    // A difference of one level may come from rounding in the conversions and doesn't count.
    auto differs = [](const CDIBHandle& a, const CDIBHandle& b, int x) {
      BYTE one[3], other[3];
      a->GetPixelColor(one, x, 20);
      b->GetPixelColor(other, x, 20);
      return std::abs(one[1] - other[1]) > 1;
    };
    // In the flat part the plain run sharpens the pattern and the masked one leaves it alone.
    // Column 29 touches the step, so there both runs must agree.
    EXPECT_TRUE(differs(plain, source, 10) && !differs(masked, source, 10)) << format;
    EXPECT_TRUE(differs(plain, source, 29) && !differs(masked, plain, 29)) << format;

    BYTE shown[3];
    // Without a mask amount the whole picture is sharpened, so the mask shown is white.
    RunWith({.m_bShowMask = true}, source)->GetPixelColor(shown, 10, 20);
    EXPECT_EQ(shown[1], 255) << "all of it";
    RunWith({.m_bShowMask = true, .m_nMaskAmount = 50}, source)->GetPixelColor(shown, 10, 20);
    EXPECT_EQ(shown[1], 0) << format;

    // Edges of another picture: flat ones, those of another depth, and of a size that says nothing.
    CDIBHandle flat = factory->GetGreyDIB(kSize.cx, kSize.cy);
    for (int y = 0; y < kSize.cy; ++y) std::memset(flat->GetRow(y), 9, kSize.cx);
    // A mask without slopes keeps nothing sharp, not even the step in the source.
    EXPECT_FALSE(differs(RunWith({.m_nMaskAmount = 50, .m_dibMask = flat}, source), source, 29)) << format;
    // A mask of another size than the source is passed over, and the result is that of a run
    // without masking.
    CDIBHandle small = MakePicture(kFormatGrey8, {20, 20});
    EXPECT_TRUE(
        SamePixels(RunWith({.m_nDetail = 100, .m_nMaskAmount = 50, .m_dibMask = small}, source), plain));
  }
}

TEST_F(UnsharpMaskTest, SlopesTellHowMuchStaysSharp) {
  CDIBHandle source = factory->GetGreyDIB(3, 1), output = factory->GetGreyDIB(3, 1),
             map = factory->GetGreyDIB(3, 1);
  std::memset(source->GetRow(0), 0, 3);
  std::memset(output->GetRow(0), 200, 3);
  // The count is needed because the text begins with a zero byte, at which a string would end.
  std::copy_n("\x00\x64\xFF", 3, map->GetRow(0));
  // The map decides how much of the sharpened 200 stays over the source's 0. For 0 the rule gives
  // 1.3 - 1.5 = -0.2, held at 0; for 255 it gives 1.3 - 1.5 / e^2 = 1.1, held at 1.
  ASSERT_TRUE(
      KeepEdges(*source, *output, *map, LocalRegion(*source, *output, {}, 0, {}), {.m_nMaskAmount = 50}, {}));
  EXPECT_EQ(output->GetRow(0)[0], 0);
  EXPECT_EQ(output->GetRow(0)[1], 123);  // 1.3 - 1.5 / e^(2 * 100 / 255) of 200
  EXPECT_EQ(output->GetRow(0)[2], 200);
}

TEST_F(UnsharpMaskTest, EveryStepCanBeStopped) {
  for (bool isFused : {false, true}) {
    CUnsharpMaskParams params({.m_bFastPath16 = isFused, .m_nMaskAmount = 50});
    CDIBHandle source = MakePicture(kFormat64);
    // The params keep a pointer to this record, so later rounds assign to it instead of making a
    // new one. The first run counts the calls, with a limit meant to lie beyond them.
    struct Heard {
      int last = 0, count = 0, stopAt = 1000;
    } heard;
    params.m_pProgressContext = &heard;
    params.m_pfnProgress = [](void* context, int32_t done, int32_t) {
      auto& heard = *static_cast<Heard*>(context);
      // What is reported as done may stand still but never go back within a run.
      EXPECT_GE(done, heard.last);
      heard.last = done;
      // Returning 0 asks the filter to stop, 1 lets it go on.
      return ++heard.count < heard.stopAt ? 1 : 0;
    };
    ASSERT_TRUE(CUnsharpMask().Run(source, &params));
    // The number of calls is copied before the loop, as each round sets the count and the last
    // progress back to 0. A stopped run must return no picture rather than a half-finished one.
    for (int stopAt = 1, all = heard.count; stopAt <= all; stopAt += 2) {
      heard = {.stopAt = stopAt};
      EXPECT_FALSE(CUnsharpMask().Run(source, &params)) << stopAt << " of " << all;
    }
  }
}

TEST_F(UnsharpMaskTest, TheFastPassIsTheSameInAnyNumberOfBandsAndInPlace) {
  CDIBHandle source = MakePicture(kFormat64);
  for (float radius : {1.0F, 3.7F, 15.9F}) {
    UnsharpMaskFields fields = {.m_fRadius = radius, .m_nThreshold = 5, .m_bFastPath16 = true};
    CDIBHandle expected = NewDIB(source->GetShape());
    int reach = static_cast<int>(radius);
    // Weights are squares: a radius of 3.7 gives reach 3 and the weights 1, 4, 9, 16, 9, 4, 1. At
    // the ends only those within the picture count, so the first pixel divides by 30 instead of
    // 44. At reach 15 the weights add up to 2736, and 2736 * 65535 still fits 32 bits.
    auto blur = [=](int at, int length, auto sampleAt) {
      uint32_t sum = 0, weights = 0;
      for (int i = std::max(0, at - reach); i <= std::min(length - 1, at + reach); ++i) {
        uint32_t weight = (reach + 1 - std::abs(i - at)) * (reach + 1 - std::abs(i - at));
        sum += weight * sampleAt(i), weights += weight;
      }
      // The division rounds down, and it does so after each direction. The expected values
      // therefore depend on blurring along the rows first and down the columns second.
      return static_cast<WORD>(sum / weights);
    };
    // The 61 is the width in kSize and has to change with it.
    std::vector<std::array<WORD, 61>> luma(kSize.cy), cb(kSize.cy), cr(kSize.cy), along(kSize.cy);
    for (int y = 0; y < kSize.cy; ++y) {
      auto* row = reinterpret_cast<WORD*>(source->GetRow(y));
      CRGBToYCbCr::ConvertRow16(row, luma[y].data(), cb[y].data(), cr[y].data(), kSize.cx, 4);
      for (int x = 0; x < kSize.cx; ++x) along[y][x] = blur(x, kSize.cx, [&](int i) { return luma[y][i]; });
    }
    for (int y = 0; y < kSize.cy; ++y) {
      std::array<WORD, 61> sharp;
      for (int x = 0; x < kSize.cx; ++x) {
        int blurred = blur(y, kSize.cy, [&](int i) { return along[i][x]; });
        sharp[x] = static_cast<WORD>(Sharpen(luma[y][x], blurred, fields, 65535));
      }
      auto* row = reinterpret_cast<WORD*>(expected->GetRow(y));
      CYCbCrToRGB::ConvertRow16(sharp.data(), cb[y].data(), cr[y].data(), row, kSize.cx, 4);
      for (int x = 3; x < 4 * kSize.cx; x += 4) row[x] = reinterpret_cast<WORD*>(source->GetRow(y))[x];
    }
    EXPECT_TRUE(SamePixels(RunWith(fields, source), expected)) << radius;
    // 47 is one band for each row, and 100 is more than there are rows. As source and output are
    // the same picture, a band must not read neighbouring rows that another has already sharpened.
    for (int threads : {1, 3, 47, 100}) {
      CDIBHandle own = factory->CopyDIB(source);
      ASSERT_TRUE(SharpenFused16(*own, *own, fields, threads, {}));
      EXPECT_TRUE(SamePixels(own, expected)) << radius << ", " << threads << " bands";
    }
  }
  // A radius below 1 gives a reach of 0, and the run fails. With a detail of 100 the same radius
  // must still give a picture.
  EXPECT_FALSE(RunWith({.m_fRadius = 0.5, .m_bFastPath16 = true}, source));
  EXPECT_TRUE(RunWith({.m_fRadius = 0.5, .m_nDetail = 100, .m_bFastPath16 = true}, source))
      << "takes the other way";
}

}  // namespace
