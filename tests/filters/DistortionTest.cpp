/*
 * Tries lens correction from its formula up to whole pictures. The radius solver and the mapping
 * of single points are called directly, and the rest goes through Correct, which runs the filter
 * with the given fields and, if wanted, a lens profile. ShiftingProfile stands in for a real lens
 * with shifts of whole pixels, so the expected pixels can be read straight from the source.
 * Further tests cover colours shifted apart, places outside the picture, tiles of a larger frame
 * and purple fringes.
 */
#include "filters/geometry/DistortionModel.h"

#include "filters/geometry/DistortionCorrection.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class DistortionTest : public ImagingTest {};

CDIBHandle Correct(const CDIBHandle& source, const DistortionCorrectionFields& fields,
                   std::unique_ptr<CLensFunModWrapper> profile = {}) {
  CDistortionCorrectionParams params(fields);
  // The parameters take over the profile and take it with them when Correct returns, so a test
  // that wants something from a profile must keep it elsewhere.
  params.m_pLensProfile.reset(profile.release());
  return CDistortionCorrection().Run(source, &params);
}

// Moves red by one pixel, green by two and blue by three, or all by two. Writes as it likes, whatever the
// caller expects.
struct ShiftingProfile : CLensFunModWrapper {
  explicit ShiftingProfile(bool apart, int ready = 1) : apart(apart), ready(ready) {}
  int Initialize(int, int) override { return ready; }
  // Fills one row, whatever number of rows is asked for. Apart, a column takes six floats, x and y
  // for red, green and blue in turn; otherwise it takes two, with the shift of green.
  void MapPositions(float x, float y, int columns, int, float* to) override {
    for (int i = 0; i < columns; ++i) {
      for (int shift : {1, 2, 3})
        if (apart || shift == 2) *to++ = x + static_cast<float>(i + shift), *to++ = y;
    }
  }
  int FitsRequest(const AutoLensCorrectionParams*, int, int) override { return 1; }
  int MapsChannelsApart() override { return apart; }
  void SetMapChannelsApart(int value) override { apart = value; }
  int apart, ready;
};

TEST_F(DistortionTest, TheSolverUndoesTheModel) {
  struct {
    // The model is radius + factor * radius cubed. For -0.5 it rises no higher than 0.544 at
    // positive radii, so 0.7 can only be reached from the other side, at -1.683.
    double factor, corrected, radius;
  } rows[] = {{0.1, 0.5, 0.48835}, {-0.1, 0.3, 0.30278}, {-0.5, 0.7, -1.683}, {0.3, 0, 0}, {0, 0.4, 0.4}};
  for (auto& row : rows) {
    double radius = SolveDistortionRadius(row.factor, row.corrected);
    // The radii in the table are rounded, hence the wide tolerance. Putting the radius back into
    // the model is the strict test.
    EXPECT_NEAR(radius, row.radius, 5e-4) << row.factor;
    EXPECT_NEAR(DistortRadius(row.factor, radius), row.corrected, 1e-9) << row.factor;
  }
}

TEST_F(DistortionTest, PointsGoThereAndBack) {
  for (int mode : {0, 1, 2}) {
    for (int amount : {-30, 15, 30}) {
      for (POINT start : {POINT{500, 300}, {20, 30}, {900, 400}}) {
        POINT point = start;
        DistortionCorrectionMapPoints({1000, 600}, amount, mode, 100, &point, 1);
        DistortionCorrectionUnmapPoints({1000, 600}, amount, mode, 100, &point, 1);
        // Points are whole numbers, so going there and back may cost a pixel to rounding.
        EXPECT_NEAR(point.x, start.x, 1) << mode << ", " << amount;
        EXPECT_NEAR(point.y, start.y, 1) << mode << ", " << amount;
      }
    }
  }
  // Without a lens, or a frame, they stay; a scale of nothing counts as one per cent.
  POINT still[] = {{20, 30}}, far[] = {{20, 30}};
  DistortionCorrectionMapPoints({1000, 600}, 0, 0, 50, still, 1);
  DistortionCorrectionUnmapPoints({0, 0}, 30, 0, 100, still, 1);
  EXPECT_EQ(still[0], (POINT{20, 30}));
  // Taken as one per cent, the scale throws a point left of the centre far beyond the left edge.
  DistortionCorrectionUnmapPoints({1000, 600}, 30, 2, 0, far, 1);
  EXPECT_LT(far[0].x, 0);
}

TEST_F(DistortionTest, NothingToCorrectIsACopy) {
  CDIBHandle source = MakePattern({.width = 31, .height = 20});
  // A centre, a mode and a scale correct nothing by themselves, so even a scale of 150 must not
  // resize the picture. The result is still a picture of its own, not the handle that came in.
  CDIBHandle result = Correct(source, {.m_nCenterX = 100, .m_nMode = 2, .m_nScale = 150});
  EXPECT_TRUE(SamePixels(result, source));
  EXPECT_NE(result, source);
}

TEST_F(DistortionTest, RedAndBlueMoveAlone) {
  for (int bits : {24, 64}) {
    CDIBHandle source = MakePattern({.width = 600, .height = 20, .bits = bits});
    // Red comes from a whole pixel, 249 from the centre instead of 250, so all the ways to
    // interpolate must give the same value.
    for (int interpolation : {0, 1, 2}) {
      CDIBHandle result = Correct(source, {.m_nInterpolation = interpolation, .m_nRedCyan = 50});
      WithPixels<Bgr24, Rgba64>(*source, [&]<class Pixel>() {
        // Row 10 lies at the middle of the 20 rows, where the shift is almost purely sideways.
        const Pixel *from = PixelRow<Pixel>(*source, 10), *to = PixelRow<Pixel>(*result, 10);
        // 0.996 of the 250 pixels to the centre.
        EXPECT_EQ(to[50].red, from[51].red) << bits << ", " << interpolation;
        EXPECT_EQ(to[50].green, from[50].green);
        EXPECT_EQ(to[50].blue, from[50].blue);
        return true;
      });
    }
  }
}

TEST_F(DistortionTest, ProfilesMayGiveOnePlaceOrThree) {
  CDIBHandle source = MakePattern({.width = 700, .height = 9});
  const Bgr24* from = PixelRow<Bgr24>(*source, 4);
  for (bool apart : {false, true}) {
    for (bool wanted : {false, true}) {
      CDIBHandle result =
          Correct(source, {.m_nInterpolation = 0, .m_bUseLensProfile = true, .m_bUseLensProfileTCA = wanted},
                  std::make_unique<ShiftingProfile>(apart));
      // Red and blue get places of their own only if the profile gives them and the caller wants
      // them. In the other three cases both follow green, two pixels on.
      int red = apart && wanted ? 1 : 2, blue = apart && wanted ? 3 : 2;
      // 600 and the longest shift still lie inside the 700 columns, so no background gets in.
      for (int x : {0, 300, 600}) {
        EXPECT_EQ(PixelRow<Bgr24>(*result, 4)[x],
                  (Bgr24{from[x + blue].blue, from[x + 2].green, from[x + red].red}))
            << apart << wanted << " at " << x;
      }
    }
  }
  CDIBHandle grey = MakePattern({.width = 70, .height = 9, .bits = 8});
  CDIBHandle moved =
      Correct(grey, {.m_nInterpolation = 0, .m_bUseLensProfile = true, .m_bUseLensProfileTCA = true},
              std::make_unique<ShiftingProfile>(true));
  // A grey picture has one channel and takes the place meant for green, though the profile gives
  // three.
  EXPECT_EQ(moved->GetRow(4)[30], grey->GetRow(4)[32]);
  // Initialize returns 0 here, and the filter then has to go on without the profile.
  EXPECT_TRUE(SamePixels(
      Correct(source, {.m_bUseLensProfile = true}, std::make_unique<ShiftingProfile>(true, 0)), source))
      << "a profile that isn't ready";
}

// Where one colour lies outside the whole pixel does, whatever the format and the processor.
// Documents name the frame, and a part of it may lie anywhere.
TEST_F(DistortionTest, ProfilesGetTheRowsOfTheHighestFrame) {
  // Notes the lowest y that the filter asks for. The number lives in the test, because the profile
  // is gone by the time Correct returns.
  struct RowsOnly : ShiftingProfile {
    explicit RowsOnly(float& least) : ShiftingProfile(false), least(least) {}
    void MapPositions(float x, float y, int columns, int rows, float* to) override {
      least = std::min(least, y);
      ShiftingProfile::MapPositions(x, y, columns, rows, to);
    }
    float& least;
  };
  // Above INT32_MAX, so that the first y replaces it.
  float least = 3e9f;
  EXPECT_TRUE(Correct(MakePattern({.width = 9, .height = 5}),
                      {.m_bUseSourceGeometry = true, .m_sizeFull = {9, INT32_MAX}, .m_bUseLensProfile = true},
                      std::make_unique<RowsOnly>(least)));
  EXPECT_GE(least, 2e9f);
}

TEST_F(DistortionTest, ColoursThatLeaveThePictureLeaveItTogether) {
  CDIBHandle opaque = MakePattern({.width = 600, .height = 20}),
             translucent = ConvertDIBToFormat(opaque, kFormat32);
  // Negative amounts fetch red and blue from further out, so near the edges they fall outside the
  // picture while green is still inside.
  const DistortionCorrectionFields fields = {.m_nRedCyan = -80, .m_nBlueYellow = -80};
  CDIBHandle expected = Correct(opaque, fields), result = Correct(translucent, fields);
  for (int x = 0; x < 600; ++x) {
    const Bgra32 pixel = PixelRow<Bgra32>(*result, 10)[x];
    // Only where the pixels are black is compared, not their colours, since the two formats may
    // round differently.
    EXPECT_EQ((Bgr24{pixel.blue, pixel.green, pixel.red} == Bgr24{}),
              PixelRow<Bgr24>(*expected, 10)[x] == Bgr24{})
        << x;
  }
  // Makes sure that the loop has met at least one pixel that left the picture.
  EXPECT_EQ(PixelRow<Bgr24>(*expected, 10)[0], Bgr24{});
}

TEST_F(DistortionTest, WhatLiesOutsideIsFilledOrKeepsItsPlace) {
  CDIBHandle source = MakePattern({.width = 60, .height = 40, .bits = 64});
  // At half the scale the corner has nothing to show.
  DistortionCorrectionFields fields = {
      .m_nAmount = 20, .m_clrBackground = 0xFFFFFF, .m_nInterpolation = 0, .m_nScale = 50};
  // The background's 255 becomes 255 * 256 = 65280 in 16 bits, while alpha is full at 65535.
  EXPECT_EQ(*PixelRow<Rgba64>(*Correct(source, fields), 0), (Rgba64{65280, 65280, 65280, 65535}));
  fields.m_bKeepEdges = true;
  EXPECT_EQ(*PixelRow<Rgba64>(*Correct(source, fields), 0), *PixelRow<Rgba64>(*source, 0));
}

TEST_F(DistortionTest, TilesOfAFrameFitTheWhole) {
  CDIBHandle source = MakePattern({.width = 90, .height = 60});
  DistortionCorrectionFields fields = {.m_nAmount = 15, .m_nInterpolation = 0};
  CDIBHandle whole = Correct(source, fields);
  // The upper rows, and the lower ones, as pictures of their own.
  for (int lowest : {20, 0}) {
    CDIBHandle tile = NewDIB({.width = 90, .height = 40});
    for (int y = 0; y < 40; ++y)
      std::memcpy(tile->GetRow(y), source->GetRow(y + lowest), source->GetStride());
    fields.m_bUseSourceGeometry = true, fields.m_sizeFull = {90, 60};
    // The rectangle counts from the top and rows from the bottom. The tile that starts at row 20
    // is the upper one, so its top is 0 and its bottom 40; the one from row 0 reaches from 20 to
    // 60.
    fields.m_rcSource = {0, 20 - lowest, 90, 60 - lowest};
    CDIBHandle part = Correct(tile, fields);
    // The outer five rows are left out, because there the lens may ask for rows that the tile
    // doesn't have.
    for (int y = 5; y < 35; ++y)
      for (int x = 0; x < 90; ++x)
        ASSERT_EQ(PixelRow<Bgr24>(*part, y)[x], PixelRow<Bgr24>(*whole, y + lowest)[x]) << x << ", " << y;
  }
}

// A dark half, a white one, and purple between them.
template <class Pixel>
CDIBHandle MakeFringe(int width) {
  // Brings values written for 8 bits to the range of the format.
  constexpr int kUnit = kFull<Pixel> / 255;
  CDIBHandle picture = NewDIB({.width = width, .height = 30, .bits = sizeof(Pixel) * 8});
  for (int y = 0; y < 30; ++y) {
    for (int x = 0; x < width; ++x) {
      Pixel& pixel = PixelRow<Pixel>(*picture, y)[x];
      if constexpr (sizeof(Pixel) != 3) pixel.alpha = kFull<Pixel>;
      int light = (x < 20 ? 10 : 250) * kUnit;
      pixel.red = pixel.green = pixel.blue = static_cast<typename Pixel::Channel>(light);
      // The two columns on either side of the step.
      if (x == 19 || x == 20) pixel.red = 150 * kUnit, pixel.green = 60 * kUnit, pixel.blue = 210 * kUnit;
    }
  }
  return picture;
}

template <class Pixel>
int GetColor(const CDIBHandle& picture) {
  // How far blue stands above green in the fringe, in units of 8 bits: 210 - 60 = 150 before any
  // correction.
  const Pixel& pixel = PixelRow<Pixel>(*picture, 15)[19];
  return (pixel.blue - pixel.green) / (kFull<Pixel> / 255);
}

template <class Pixel>
void ExpectLessColor() {
  CDIBHandle source = MakeFringe<Pixel>(40);
  CDIBHandle result = Correct(source, {.m_nDefringeStrength = 20});
  // Less than half of the 150 may be left, while the even dark part at column 5 must not change at
  // all.
  EXPECT_LT(GetColor<Pixel>(result), GetColor<Pixel>(source) / 2) << sizeof(Pixel);
  EXPECT_EQ(PixelRow<Pixel>(*result, 15)[5], PixelRow<Pixel>(*source, 15)[5]);
  result = Correct(source, {.m_nDefringeStrength = 20, .m_nDefringeColor = 0});
  EXPECT_EQ(GetColor<Pixel>(result), GetColor<Pixel>(source)) << "fringes of another colour";
}

TEST_F(DistortionTest, PurpleFringesLoseTheirColour) {
  ExpectLessColor<Bgr24>();
  ExpectLessColor<Bgra32>();
  ExpectLessColor<Rgba64>();

  // On multiplied channels green stays as it is.
  CDIBHandle source = MakeFringe<Rgba64>(40);
  CDIBHandle result =
      Correct(source, {.m_nDefringeStrength = 5, .m_bParam21 = true, .m_vecParam22 = {1.9, 1, 1.4, 1}});
  const Rgba64 &before = PixelRow<Rgba64>(*source, 15)[19], &after = PixelRow<Rgba64>(*result, 15)[19];
  EXPECT_EQ(after.green, before.green);
  EXPECT_LT(after.blue, before.blue);
}

TEST_F(DistortionTest, EdgesServePicturesOfTheirSizeOnly) {
  CDistortionCorrection filter;
  CDistortionCorrectionParams params({.m_nDefringeStrength = 20});
  // One filter object gets a larger picture and then a smaller one. Edges kept from the run before
  // would not fit, so each result must equal that of a new filter.
  for (int width : {40, 90, 23}) {
    CDIBHandle source = MakeFringe<Bgr24>(width), result = filter.Run(source, &params);
    ASSERT_TRUE(result);
    EXPECT_TRUE(SamePixels(result, CDistortionCorrection().Run(source, &params))) << width;
  }
}

}  // namespace
