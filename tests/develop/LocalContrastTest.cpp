/*
 * Exercises local contrast enhancement from end to end: the filter derives a min and a max image
 * of the surroundings from a picture, then changes the pixels with two curves of 256 gains, one
 * that brightens and one that darkens. The pictures are patterns, plains small enough to work out
 * by hand, or a dark half beside a bright one. Results are compared with traced numbers, with a
 * fresh filter, with a cut-out of the whole picture and with CLCEProcessor, which handles single
 * pixels. Progress callbacks serve as probes: nonzero lets the work go on, zero stops it, and
 * silence shows that kept images were used. Several tests reuse one filter, so the order of their
 * calls matters.
 */
#include "develop/light/LocalContrastEnhancement.h"

#include <numeric>

#include "develop/light/LCELightCurve.h"
#include "develop/light/LCEProcessor.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "platform/threads/ThreadPool.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using Curve = std::vector<Real<double>>;

// A gain of one at all 256 levels. The curves need exactly 256 entries: a run with 255 is refused
// further down.
const Curve kFlat(256, 1.0);

// More light in the dark.
Curve Falling(double most) {
  // The gains fall in a straight line from most at level 0 to exactly 1 at level 255. Falling(3)
  // has 1 + 2 * 204 / 255 = 2.6 at level 51.
  Curve curve;
  for (int i = 0; i < 256; ++i) curve.push_back(1 + (most - 1) * (255 - i) / 255);
  return curve;
}

// Holds what the tests share: a picture whose size shows row errors, a probe for recomputed
// images, and the formats with 8 and 16 bits per channel.
class LocalContrast : public ImagingTest {
 protected:
  // The odd default width is useful because DIB rows are padded to a multiple of four bytes: 37
  // grey pixels take 40 bytes and 37 pixels of 24 bits take 112, not 111. Code that mixes up width
  // and stride fails on it.
  static CDIBHandle MakePicture(DIBPixelFormat format, SIZE size = {37, 23}) {
    return MakePattern(MakeShape(format, size));
  }
  // Whether new images had to be made.
  static bool Works(CLocalContrastEnhancement& filter, const CDIBHandle& source,
                    const LocalMinMaxSettings& settings, const SIZE* key) {
    // Stays false when the filter answers from the images that it kept, because then no progress
    // is reported.
    bool called = false;
    // The assignment is also the return value, so the callback returns 1 and the work goes on to
    // its end.
    auto note = [](void* context, int32_t, int32_t) -> int32_t {
      return *static_cast<bool*>(context) = true;
    };
    EXPECT_TRUE(filter.PrepareMinMaxDIBs(source, settings, false, {note, &called}, key));
    // Both images must exist and match the source whether they were made just now or kept, so this
    // is checked before the answer is returned.
    EXPECT_TRUE(filter.GetMinDIB()->IsSameSize(source) && filter.GetMaxDIB()->IsSameSize(source));
    return called;
  }

  static constexpr DIBPixelFormat kFormats[] = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64};
};

TEST_F(LocalContrast, ImagesAreKeptForTheSamePictureOnly) {
  const CDIBHandle source = MakePicture(kFormat24), other = MakePicture(kFormat24, {38, 23});
  const LocalMinMaxSettings settings = {.minRadius = 2, .maxRadius = 10};
  LocalMinMaxSettings larger = settings;
  larger.maxRadius = 11;
  const SIZE first = {1, 2}, second = {2, 1};
  CLocalContrastEnhancement filter;
  // The rows run in order on one filter, and each expects what the row before it left behind, so
  // they can't be moved or removed singly. Images are reused when size, radii and key all match
  // the last request. Having no key counts as a key of its own: it doesn't match a request that
  // had one, but it matches another without.
  struct {
    const char* name;
    const CDIBHandle& source;
    const LocalMinMaxSettings& settings;
    const SIZE* key;
    bool works;
  } rows[] = {{"first", source, settings, &first, true},
              {"the same", source, settings, &first, false},
              {"another key", source, settings, &second, true},
              {"the first again", source, settings, &first, true},
              {"another size under the same key", other, settings, &first, true},
              {"other radii", other, larger, &first, true},
              {"no key", other, larger, nullptr, true},
              {"no key again", other, larger, nullptr, false},
              {"no key, another size", source, larger, nullptr, true},
              {"a key after none", source, larger, &first, true}};
  for (auto& row : rows) EXPECT_EQ(Works(filter, row.source, row.settings, row.key), row.works) << row.name;

  // A stopped request leaves nothing behind.
  auto stop = [](void*, int32_t, int32_t) -> int32_t { return 0; };
  // This request differs from the kept one in radii and key, so there is work to do and the
  // callback gets its chance to return 0. A request answered from the kept images would never ask
  // it.
  EXPECT_FALSE(filter.PrepareMinMaxDIBs(source, settings, false, {stop}, &second));
  EXPECT_FALSE(filter.GetMinDIB() || filter.GetMaxDIB());
  // These are the radii and the key that were kept before the stop. That they need work again
  // shows that the stop dropped the earlier images too and did not leave them under their old key.
  EXPECT_TRUE(Works(filter, source, larger, &first));

  // Switching the cache off drops the images at once. Afterwards two equal requests in a row both
  // work, though the images of the latest one can still be read and taken.
  filter.EnableCache(false);
  EXPECT_FALSE(filter.GetMinDIB());
  EXPECT_TRUE(Works(filter, source, settings, &first));
  EXPECT_TRUE(Works(filter, source, settings, &first));
  CDIBHandle min, max;
  // Taking hands both images over and leaves the filter empty, which is why the second attempt
  // fails.
  EXPECT_TRUE(filter.TakeMinMaxDIBs(min, max));
  EXPECT_TRUE(min && max && !filter.GetMinDIB());
  EXPECT_FALSE(filter.TakeMinMaxDIBs(min, max));
}

TEST_F(LocalContrast, ARunMakesItsOwnImagesUnlessTheyAreKept) {
  const CLCEParams params(
      {.m_vecCurve1 = Falling(3), .m_vecCurve2 = kFlat, .m_nMinMax1 = 10, .m_nMinMax2 = 2});
  // The second picture has the size of the first but a quarter of its levels. Size alone can't
  // tell them apart, so images left over from the first would give the second the wrong gains.
  const CDIBHandle first = MakePicture(kFormatGrey8), second = factory->CopyDIB(first);
  for (int y = 0; y < 23; ++y)
    for (int x = 0; x < 37; ++x) second->GetRow(y)[x] /= 4;
  // The reference comes from a filter that has seen no other picture.
  const CDIBHandle expected = CLocalContrastEnhancement().Run(second, &params);
  CLocalContrastEnhancement filter;
  filter.Run(first, &params);
  EXPECT_TRUE(SamePixels(filter.Run(second, &params), expected));
  // With the cache switched on, a second run of the same picture must succeed and leave the same
  // max image in place, compared by its handle.
  filter.EnableCache(true);
  filter.Run(first, &params);
  const CDIBHandle levels = filter.GetMaxDIB();
  EXPECT_EQ(filter.Run(first, &params).IsNull(), false);
  EXPECT_EQ(filter.GetMaxDIB(), levels);
}

TEST_F(LocalContrast, GainsOfOneChangeNothing) {
  for (DIBPixelFormat format : kFormats) {
    const CDIBHandle source = MakePicture(format);
    // With gains of one the result must equal the source both with the curve table and without.
    // Words are tried without it only, since the table takes a level of 255 to 0, as the row "dark
    // words" below shows.
    for (int usesTable : {0, 1}) {
      if (format == kFormatGrey16 || format == kFormat64)
        if (usesTable) continue;  // levels below 256 become 0
      const CLCEParams params({.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat, .m_nApply4 = usesTable});
      EXPECT_TRUE(SamePixels(CLocalContrastEnhancement().Run(source, &params), source))
          << format << usesTable;
    }
  }
}

// One colour, or grey, on a small plain: its levels are those of its surroundings.
CDIBHandle MakePlain(DIBPixelFormat format, int red, int green, int blue) {
  // With one colour throughout, means over any radius return the same levels, so the expected
  // results don't depend on the radii.
  CDIBHandle image = NewDIB(MakeShape(format, {3, 3}));
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      // Both calls are made for any format, and the list of pixel types picks the one that writes.
      // Grey formats take their level from red and ignore green and blue.
      WithPixels<Grey8, Grey16>(*image, [&]<class Pixel>() {
        PixelRow<Pixel>(*image, y)[x].grey = static_cast<typename Pixel::Channel>(red);
        return true;
      });
      WithPixels<Bgr24, Bgra32, Rgba64>(*image, [&]<class Pixel>() {
        using Channel = typename Pixel::Channel;
        // Clearing the whole pixel first gives the fourth channel of the wider formats a known
        // value, so that whole pictures can be compared.
        Pixel& pixel = PixelRow<Pixel>(*image, y)[x] = {};
        pixel.red = static_cast<Channel>(red);
        pixel.green = static_cast<Channel>(green);
        pixel.blue = static_cast<Channel>(blue);
        return true;
      });
    }
  }
  return image;
}

TEST_F(LocalContrast, GainsWorkLevelByLevel) {
  const Curve twice(256, 2.0);
  // Settings that a row leaves out keep the defaults of LCEFields. Grey rows give one number, and
  // the two that are left out become zero and are not used.
  struct Row {
    const char* name;
    DIBPixelFormat format;
    int from[3];
    LCEFields settings;
    int to[3];
  };
  // Brightening multiplies the level: 50 * 2 = 100. Darkening multiplies the distance from white:
  // 255 - (255 - 200) * 2 = 145, while 100 would give -55 and ends at 0. With m_nApply1 at 100
  // each channel is doubled by itself; at 0 all three rise by the same 47, so 20, 50, 100 become
  // 67, 97, 147 and keep their distances. With m_nApply8 set, clipped pixels are marked: 9 falls
  // below zero in all channels and shows green, and 40000 * 2 is beyond 65535 and shows red.
  const Row rows[] = {
      {"darker", kFormatGrey8, {200}, {.m_vecCurve1 = kFlat, .m_vecCurve2 = twice, .m_nApply4 = 0}, {145}},
      {"black", kFormatGrey8, {100}, {.m_vecCurve1 = kFlat, .m_vecCurve2 = twice, .m_nApply4 = 0}, {0}},
      {"brighter",
       kFormatGrey8,
       {50},
       {.m_vecCurve1 = twice, .m_vecCurve2 = kFlat, .m_nApply2 = 0, .m_nApply3 = 0, .m_nApply4 = 0},
       {100}},
      {"16 bits",
       kFormatGrey16,
       {20000},
       {.m_vecCurve1 = twice, .m_vecCurve2 = kFlat, .m_nApply2 = 0, .m_nApply3 = 0, .m_nApply4 = 0},
       {40000}},
      {"dark words", kFormatGrey16, {255}, {.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat}, {0}},
      {"each channel by itself",
       kFormat24,
       {20, 50, 100},
       {.m_vecCurve1 = twice,
        .m_vecCurve2 = kFlat,
        .m_nApply1 = 100,
        .m_nApply2 = 0,
        .m_nApply3 = 0,
        .m_nApply4 = 0},
       {40, 100, 200}},
      {"by their luminance",  // which is 46
       kFormat24,
       {20, 50, 100},
       {.m_vecCurve1 = twice,
        .m_vecCurve2 = kFlat,
        .m_nApply1 = 0,
        .m_nApply2 = 0,
        .m_nApply3 = 0,
        .m_nApply4 = 0},
       {67, 97, 147}},
      {"black words stay black",
       kFormat64,
       {0, 0, 0},
       {.m_vecCurve1 = kFlat, .m_vecCurve2 = twice, .m_nApply4 = 0},
       {0, 0, 0}},
      {"all too dark shows green",
       kFormat24,
       {9, 9, 9},
       {.m_vecCurve1 = kFlat, .m_vecCurve2 = twice, .m_nApply8 = 1},
       {0, 255, 0}},
      {"one too bright shows red",
       kFormat64,
       {9000, 40000, 9000},
       {.m_vecCurve1 = twice, .m_vecCurve2 = kFlat, .m_nApply1 = 100, .m_nApply4 = 0, .m_nApply8 = 1},
       {65535, 0, 0}},
      {"gains of nothing",
       kFormatGrey8,
       {200},
       {.m_vecCurve1 = Curve(256), .m_vecCurve2 = kFlat, .m_nApply4 = 0},
       {0}},
      {"strength keeps the ends",
       kFormatGrey8,
       {255},
       {.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat, .m_nApply6 = 70},
       {255}},
      {"S-curve", kFormatGrey8, {64}, {.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat, .m_nApply7 = 100}, {38}},
  };
  for (const Row& row : rows) {
    const CDIBHandle source = MakePlain(row.format, row.from[0], row.from[1], row.from[2]);
    const CLCEParams params(row.settings);
    const CDIBHandle result = CLocalContrastEnhancement().Run(source, &params);
    // On failure the message gives the first byte of the result, or -1 if the run returned no
    // picture. For words that byte is just half of a level.
    EXPECT_TRUE(SamePixels(result, MakePlain(row.format, row.to[0], row.to[1], row.to[2])))
        << row.name << ": " << (result ? int{result->GetRow(0)[0]} : -1);
  }
}

// Dark on the left, bright on the right, both with lines.
CDIBHandle MakeShadeAndSun(DIBPixelFormat format) {
  // The left half has levels 40 and 50, the right half 200 and 210, with the edge at x = 150.
  // Stripes of four rows alternate, so the fine contrast is 10 everywhere and the step between the
  // halves is 160.
  CDIBHandle picture = NewDIB(MakeShape(kFormat24, {300, 200}));
  for (int y = 0; y < 200; ++y) {
    for (int x = 0; x < 300; ++x) {
      const auto level = static_cast<uint8_t>((x < 150 ? 40 : 200) + (y % 8 < 4 ? 10 : 0));
      PixelRow<Bgr24>(*picture, y)[x] = {level, level, level};
    }
  }
  return ConvertDIBToFormat(picture, format);
}

TEST_F(LocalContrast, ShadeOpensUpWithoutHalos) {
  const CDIBHandle picture = MakeShadeAndSun(kFormat24);
  const LocalMinMaxSettings levels = {.minRadius = 20, .maxRadius = 100};
  CLocalContrastEnhancement counter;
  // The order matters: the histograms count pixels against the min and max images, so these have
  // to be made first. The automatic curves below need both histograms.
  ASSERT_TRUE(counter.PrepareMinMaxDIBs(picture, levels) && counter.CreateMinMaxHistograms(picture));
  CLCELightCurve amounts, bands, automatic;
  amounts.CreateCurvesFromAmounts(0.5, 0.2, 0);
  double bright[] = {0.8, 0.5, 0.2, 0, 0}, dark[5] = {};
  bands.CreateCurvesFromBands(5, bright, dark, 0, 30, 3.5, 1.5);
  automatic.SetClippingModel(1);
  automatic.SetHistograms(counter.GetWhiteLevelHistogram()->data(), counter.GetBlackLevelHistogram()->data());
  ASSERT_TRUE(automatic.CreateMOGBrighteningCurve(1, 0.001, 1));

  // The same demands are made on curves from three sources, so the limits below are loose bounds
  // and not exact levels.
  for (const CLCELightCurve* curves : {&amounts, &bands, &automatic}) {
    CLCELightCurve::Curve brightening, darkening;
    curves->GetBrighteningCurve(brightening), curves->GetDarkeningCurve(darkening);
    // m_nMinMax1 takes the larger radius and m_nMinMax2 the smaller one, the reverse of the order
    // in LocalMinMaxSettings.
    const CLCEParams params({.m_vecCurve1 = {brightening.begin(), brightening.end()},
                             .m_vecCurve2 = {darkening.begin(), darkening.end()},
                             .m_nMinMax1 = levels.maxRadius,
                             .m_nMinMax2 = levels.minRadius});
    for (DIBPixelFormat format : kFormats) {
      SCOPED_TRACE(testing::Message() << "format " << format << ", curves "
                                      << (curves == &amounts ? "from amounts"
                                          : curves == &bands ? "from bands"
                                                             : "automatic"));
      CDIBHandle result = CLocalContrastEnhancement().Run(MakeShadeAndSun(format), &params);
      ASSERT_TRUE(result);
      // Going back to 24 bits lets one set of limits serve all formats; a grey level can then be
      // read from any channel, here green.
      result = ConvertDIBToFormat(result, kFormat24);
      auto level = [&](int x, int y) -> int { return PixelRow<Bgr24>(*result, y)[x].green; };
      // 104 % 8 = 0 lies in a brighter stripe and 100 % 8 = 4 in a darker one, so the two rows
      // differ by 10 in the source.
      constexpr int kLine = 104, kBetween = 100;
      EXPECT_GT(level(20, kBetween), 60);                         // of 40
      EXPECT_GT(level(20, kLine) - level(20, kBetween), 10);      // of 10
      // Column 145 is five pixels from the edge and column 20 is far from it, yet both had the
      // same level. A halo would pull them apart, and 8 levels is the most that is allowed. The
      // next line asks the same of the bright side.
      EXPECT_NEAR(level(145, kBetween), level(20, kBetween), 8);  // up to the edge
      EXPECT_NEAR(level(155, kBetween), level(280, kBetween), 8);
    }
  }
}

TEST_F(LocalContrast, AnyStopEndsTheRunAndAnyNumberOfThreadsMakesTheSame) {
  const CDIBHandle source = MakePicture(kFormat64, {400, 300});
  CLCEParams params(
      {.m_vecCurve1 = Falling(3), .m_vecCurve2 = Falling(1.2), .m_nMinMax1 = 30, .m_nMinMax2 = 5});
  // Made before the limit is set, so it serves as the reference for the run with a single worker.
  const CDIBHandle all = CLocalContrastEnhancement().Run(source, &params);
  // One worker keeps the callbacks in sequence, so a plain int can count them and a stop falls at
  // the same place each time.
  platform::SetMaxWorkers(1);
  int calls = 0;
  params.m_pProgressContext = &calls;
  // Counts the calls of a full run. The count is at least 1 when it is returned, so it never stops
  // the work.
  params.m_pfnProgress = [](void* context, int32_t, int32_t) -> int32_t {
    return ++*static_cast<int*>(context);
  };
  EXPECT_TRUE(SamePixels(CLocalContrastEnhancement().Run(source, &params), all));
  // Lets as many calls pass as the counter holds and stops at the next. Starting from 2 it returns
  // true, true, false and leaves -1.
  params.m_pfnProgress = [](void* context, int32_t, int32_t) -> int32_t {
    return (*static_cast<int*>(context))-- > 0;
  };
  // The number of calls is copied to end because calls itself becomes the countdown. The step
  // limits the loop to 40 stops at most: 100 calls give a step of 3 and 34 stops.
  for (int stop = 0, step = 1 + calls / 40, end = calls; stop < end; stop += step) {
    calls = stop;
    EXPECT_FALSE(CLocalContrastEnhancement().Run(source, &params)) << stop << " of " << end;
    // The refusal itself takes the counter from 0 to -1. A lower value would mean that the
    // callback was asked again after it had said stop.
    EXPECT_EQ(calls, -1) << "works on";
  }
  // The limit isn't tied to this test; without this line later tests would go on with one worker.
  platform::SetMaxWorkers(0);
}

TEST_F(LocalContrast, ARegionIsAPartOfTheWhole) {
  for (DIBPixelFormat format : kFormats) {
    const CDIBHandle source = MakePicture(format);
    LCEFields fields = {
        .m_vecCurve1 = Falling(3), .m_vecCurve2 = Falling(1.2), .m_nMinMax1 = 10, .m_nMinMax2 = 2};
    const CLCEParams all(fields);
    // Left 5, top 3, right 30 and bottom 14, with the last two excluded, make 25 x 11 pixels. The
    // parameters for the whole picture were built before the region was set.
    fields.m_rcParam = {5, 3, 30, 14};
    const CLCEParams some(fields);
    const CDIBHandle whole = CLocalContrastEnhancement().Run(source, &all);
    const CDIBHandle part = CLocalContrastEnhancement().Run(source, &some);
    ASSERT_TRUE(whole && part);
    ASSERT_EQ(part->GetSize(), (SIZE{25, 11}));
    const int bytes = source->GetBytesPerPixel();
    for (int y = 0; y < 11; ++y)
      EXPECT_EQ(std::memcmp(part->GetRow(y), whole->GetRow(23 - 14 + y) + 5 * bytes, 25 * bytes), 0)
          << format;
  }
  // Each rectangle leaves the 37 x 23 picture by one pixel on one side: left, right, bottom. Such
  // a region is refused, not cut to fit.
  for (const RECT& beyond : {RECT{-1, 0, 5, 5}, RECT{0, 0, 38, 5}, RECT{0, 5, 5, 24}}) {
    const CLCEParams params({.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat, .m_rcParam = beyond});
    EXPECT_FALSE(CLocalContrastEnhancement().Run(MakePicture(kFormat24), &params));
  }
  const CLCEParams shortCurve({.m_vecCurve1 = kFlat, .m_vecCurve2 = Curve(255, 1.0)});
  EXPECT_FALSE(CLocalContrastEnhancement().Run(MakePicture(kFormat24), &shortCurve));
}

TEST_F(LocalContrast, LevelsAreCountedAgainstTheirSurroundings) {
  CLocalContrastEnhancement filter;
  // There are no min and max images yet to count against.
  EXPECT_FALSE(filter.CreateMinMaxHistograms(MakePicture(kFormat24)));
  filter.SetCreateHistograms(true);
  const CDIBHandle plain = MakePlain(kFormat24, 30, 60, 90);
  ASSERT_TRUE(filter.PrepareMinMaxDIBs(plain, {.minRadius = 1, .maxRadius = 1, .weightModel = kWeightSigma}));
  int min = 0, max = 0;
  ASSERT_TRUE(filter.GetLevelsAt(1, 1, &max, &min));
  // Both calls fail and must leave max and min as they were, since the next line still expects the
  // values of the successful call.
  EXPECT_FALSE(filter.GetLevelsAt(0, 1, &max, &min) || filter.GetLevelsAt(1, 3, &max, &min));
  EXPECT_EQ(std::pair(min, max), std::pair(30, 90));
  const LevelHistogram &black = *filter.GetBlackLevelHistogram(), &white = *filter.GetWhiteLevelHistogram();
  // The index is the level of the surroundings times 256 plus the level of the pixel. All nine
  // pixels have 30 as their min level.
  EXPECT_EQ(black[30 * 256 + 90], 9u);  // the brightest channel
  // Against the max level of 90 the nine counts are shared evenly among the three channel levels.
  // The sum below shows that there are no others.
  for (int level : {30, 60, 90}) EXPECT_EQ(white[90 * 256 + level], 3u) << level;
  EXPECT_EQ(std::accumulate(white.begin(), white.end(), 0u), 9u);
  // 0.299 * 30 + 0.587 * 60 + 0.114 * 90 = 54.45, counted at 54.
  EXPECT_EQ(filter.GetLuminanceHistogram()[54], 9u);

  tests::TempFolder folder;
  // With type 0 the black histogram counts the darkest channel, 30, in place of the brightest.
  // With type 9 the white histogram stays empty, though the call still succeeds.
  tests::WriteText(folder.path + "/tuning.ini", "[LocalLevels]\nBlackClippingType=0\nWhiteClippingType=9\n");
  ASSERT_TRUE(filter.CreateMinMaxHistograms(plain, (folder.Drive() + u"\\tuning.ini").c_str()));
  EXPECT_EQ((*filter.GetBlackLevelHistogram())[30 * 256 + 30], 9u);
  const LevelHistogram& none = *filter.GetWhiteLevelHistogram();
  EXPECT_EQ(std::accumulate(none.begin(), none.end(), 0u), 0u);

  // The radii differ from those above, but on a plain that changes nothing. It is the last
  // argument that turns the level of 90 into 128.
  ASSERT_TRUE(filter.PrepareMinMaxDIBs(plain, {}, true));
  EXPECT_EQ(filter.GetMaxDIB()->GetRow(1)[1], 128) << "all levels are the same";
}

TEST_F(LocalContrast, OutputLevelsAreCountedOnAnyNumberOfThreads) {
  CLocalContrastEnhancement filter;
  filter.SetCollectOutputHistogram(true);
  const CLCEParams params({.m_vecCurve1 = kFlat, .m_vecCurve2 = kFlat, .m_nApply4 = 0});
  const CDIBHandle white = NewDIB(MakeShape(kFormatGrey16, {640, 480}));
  // Filling with bytes of 255 makes each word 65535. The picture is large so that several threads
  // can share it, and their counts must add up to all 307200 pixels.
  for (int y = 0; y < 480; ++y) std::memset(white->GetRow(y), 255, white->GetStride());
  ASSERT_TRUE(filter.Run(white, &params));
  EXPECT_EQ(filter.GetOutputHistogram()[255], 640u * 480);
  // Words are counted by their upper byte, 512 / 256 = 2. That entry 255 is back at 0 shows that a
  // run starts its count anew.
  ASSERT_TRUE(filter.Run(MakePlain(kFormat64, 512, 512, 512), &params));
  EXPECT_EQ(filter.GetOutputHistogram()[2], 9u);
  EXPECT_EQ(filter.GetOutputHistogram()[255], 0u);
}

// With the curve table it does what the filter does, pixel by pixel.
TEST_F(LocalContrast, TheProcessorAgreesWithTheFilter) {
  const Curve brighter = Falling(4), darker = Falling(1.1);
  const std::vector<double> first(brighter.begin(), brighter.end()), second(darker.begin(), darker.end());
  const CLCEParams params(
      {.m_vecCurve1 = brighter, .m_vecCurve2 = darker, .m_nMinMax1 = 10, .m_nMinMax2 = 2});
  for (DIBPixelFormat format : kFormats) {
    const CDIBHandle source = MakePicture(format);
    CLocalContrastEnhancement filter;
    const CDIBHandle result = filter.Run(source, &params);
    ASSERT_TRUE(result);
    CLCEProcessor processor;
    // Before Setup the processor answers even white with 0.
    EXPECT_EQ(processor.ApplyGrey8(255, 0, 0), 0) << "not set up";
    // The largest level has to fit the format, since the same processor serves bytes and words.
    ASSERT_TRUE(processor.Setup(first, second, 0.5, source->Is16BitPerChannel() ? 65535 : 255, true));
    int wrong = 0;
    for (int y = 0; y < 23; ++y) {
      for (int x = 0; x < 37; ++x) {
        // The min and max images have one byte per pixel whatever the source format, so x is the
        // offset.
        const int dark = filter.GetMinDIB()->GetRow(y)[x], bright = filter.GetMaxDIB()->GetRow(y)[x];
        WithPixels<Grey8, Grey16, Bgr24, Bgra32, Rgba64>(*source, [&]<class Pixel>() {
          const Pixel from = PixelRow<Pixel>(*source, y)[x], to = PixelRow<Pixel>(*result, y)[x];
          // Decided at compile time, because grey pixels have no red and colour pixels have no
          // grey.
          if constexpr (requires { from.grey; }) {
            wrong += to.grey != (sizeof(Pixel) == 1 ? processor.ApplyGrey8(from.grey, dark, bright)
                                                    : processor.ApplyGrey16(from.grey, dark, bright));
          } else {
            // The processor changes its arguments in place, so it works on copies as int.
            int red = from.red, green = from.green, blue = from.blue;
            if (sizeof(from.red) == 1)
              processor.ApplyRGB8(red, green, blue, dark, bright);
            else
              processor.ApplyRGB16(red, green, blue, dark, bright);
            wrong += to.red != red || to.green != green || to.blue != blue;
          }
          return true;
        });
      }
    }
    EXPECT_EQ(wrong, 0) << format;
  }

  // Without it the gain of 3 is one of 1.9, and nine tenths of the result go through the tones.
  CLCEProcessor processor;
  ASSERT_TRUE(processor.Setup(std::vector(256, 3.0), std::vector(256, 1.0), 1, 255, false));
  // Surrounding levels outside 0 to 255 are accepted.
  EXPECT_EQ(processor.ApplyGrey8(200, -5, 999), 255);
  EXPECT_EQ(processor.ApplyGrey8(0, 0, 0), 0);
  // 50 * 1.9 = 95 is what the gain gives by itself; the tones have to add to that.
  EXPECT_GT(processor.ApplyGrey8(50, 0, 0), 95);
  // A curve that is too short is refused even by a processor that was set up before.
  EXPECT_FALSE(processor.Setup(std::vector(255, 3.0), std::vector(256, 1.0), 1, 255, false));
}

}  // namespace
