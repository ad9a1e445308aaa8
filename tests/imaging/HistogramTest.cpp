/*
 * Checks the counting of pixels by level and what is read from the counts. CountColors is the slow
 * reference: it asks an image for each shown colour and fills LevelCounts, which the fast
 * functions must match at every depth they take. The cache and set tests then look at which counts
 * are held, for which image they are valid, and what remains after a failure. The last test covers
 * the size of thumbnails.
 */
#include "ImagingTest.h"
#include "imaging/analysis/HistogramCache.h"
#include "imaging/analysis/HistogramSet.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace {

struct Histogram : ImagingTest {};

// The plain way, through the colours that an image shows.
LevelCounts CountColors(const CDIB& image) {
  bool isWide = image.GetBitCount() == 64;
  LevelCounts counts(isWide ? 65536 : 256);
  for (int y = 0; y < image.GetHeight(); ++y) {
    for (int x = 0; x < image.GetWidth(); ++x) {
      BYTE bgr[3];
      uint64_t raw;
      image.GetPixelColor(bgr, x, y, &raw);
      // The raw 64-bit value has red in its lowest 16 bits, then green, then blue, while the 8-bit
      // triple starts with blue.
      unsigned red = isWide ? raw & 65535 : bgr[2], green = isWide ? raw >> 16 & 65535 : bgr[1],
               blue = isWide ? raw >> 32 & 65535 : bgr[0];
      ++counts.red[red];
      ++counts.green[green];
      ++counts.blue[blue];
      // Each set of weights adds up to its divisor, 1000 or 1024, so white stays at the top level
      // and never runs past the bins. Both cut the fraction off, and the exact comparison depends
      // on using the same weights as the code under test.
      ++counts.luminance[isWide ? (299 * red + 587 * green + 114 * blue) / 1000
                                : (306 * red + 601 * green + 117 * blue) >> 10];
    }
  }
  return counts;
}

TEST_F(Histogram, CountsTheColoursThatAnImageShows) {
  for (int bits : {1, 4, 8, 24, 32, 64}) {
    SCOPED_TRACE(bits);
    // Wide enough for several threads, with a rest behind every group.
    CDIBHandle image = MakePattern({.width = 403, .height = 301, .bits = bits});
    for (int i = 0; i < image->GetNumColors(); ++i)
      image->GetPalette()[i] = {static_cast<BYTE>(i * 7), static_cast<BYTE>(255 - i), static_cast<BYTE>(i),
                                0};
    const LevelCounts expected = CountColors(*image);
    auto all = ComputeHistograms(image);
    ASSERT_TRUE(all);
    EXPECT_TRUE(*all == expected);
    auto colors = ComputeHistograms(image, CountWhat::kColors);
    auto luminance = ComputeHistograms(image, CountWhat::kLuminance);
    // What was not asked for must be there as bins full of zeros, not be missing.
    EXPECT_TRUE(colors->red == expected.red && colors->luminance == LevelBins(expected.GetLevels()));
    EXPECT_TRUE(luminance->luminance == expected.luminance && luminance->red == colors->luminance);
  }
  for (bool grey16 : {false, true})
    EXPECT_FALSE(ComputeHistograms(NewDIB({.width = 2, .height = 2, .bits = 16, .grey16 = grey16})));
  EXPECT_FALSE(ComputeHistograms({}));
}

// The table may stand in any order, and only the greys that it names are levels.
TEST_F(Histogram, GreysCountByTheirBrightness) {
  CDIBHandle image = MakePattern({.width = 16, .height = 16, .bits = 8});
  const LevelBins direct = *ComputeLuminanceHistogram(image);
  for (int i = 0; i < 256; ++i) {
    auto grey = static_cast<BYTE>(255 - i);
    image->GetPalette()[i] = {grey, grey, grey, 0};
  }
  // Entry i now shows 255 - i, so the same pixels must give the same histogram read backwards.
  EXPECT_TRUE(std::equal(direct.begin(), direct.end(), ComputeLuminanceHistogram(image)->rbegin()));
  // A single coloured entry is enough to refuse the image.
  image->GetPalette()[3] = {1, 2, 3, 0};
  EXPECT_FALSE(ComputeLuminanceHistogram(image)) << "colours";
  EXPECT_FALSE(ComputeLuminanceHistogram(MakePattern({.width = 2, .height = 2, .bits = 32})));
}

TEST_F(Histogram, ReportsEachPerCentOnceAndStops) {
  std::vector<int> heard;
  // Captures nothing, so that it converts to a plain function pointer; the list travels in
  // `context` instead. The answer turns to 0 at 57 per cent or more.
  auto listen = [](void* context, int32_t done, int32_t total) {
    EXPECT_EQ(total, 100);
    static_cast<std::vector<int>*>(context)->push_back(done);
    return int32_t{done < 57};
  };
  EXPECT_FALSE(ComputeHistograms(MakePattern({.width = 5, .height = 3}), CountWhat::kAll, {listen, &heard}));
  // Three rows end at 33, 66 and 100 per cent, and 66 is the first report that is answered with 0.
  EXPECT_EQ(heard, (std::vector{33, 66}));
  heard.clear();
  // In 100 rows each is one per cent, also where a fraction comes out a little lower: 29 / 100 * 100.
  EXPECT_FALSE(
      ComputeHistograms(MakePattern({.width = 5, .height = 100}), CountWhat::kAll, {listen, &heard}));
  ASSERT_EQ(heard.size(), 57u);
  for (int i = 0; i < 57; ++i) EXPECT_EQ(heard[i], i + 1);
}

TEST_F(Histogram, TheCacheKnowsWhatItCounted) {
  CHistogramCache cache;
  EXPECT_FALSE(cache.IsValidFor(0, 0, true));
  CDIBHandle wide = MakePattern({.width = 6, .height = 4, .bits = 64});
  CDIBHandle grey16 = MakePattern({.width = 4, .height = 6, .bits = 16, .grey16 = true});
  CDIBHandle grey8 = MakePattern({.width = 4, .height = 6, .bits = 8});
  ASSERT_TRUE(cache.Compute(wide));
  EXPECT_TRUE(cache.IsValidFor(6, 4));
  EXPECT_FALSE(cache.IsValidFor(4, 6));
  // With the third argument set, the size also fits when its sides are exchanged, as after a
  // quarter turn.
  EXPECT_TRUE(cache.IsValidFor(4, 6, true));
  // Having the levels of an image depends on their number alone: the 64-bit one and the 16-bit
  // grey both have 65536, the 8-bit grey 256.
  EXPECT_TRUE(cache.HasLevelsOf(wide) && cache.HasLevelsOf(grey16) && !cache.HasLevelsOf(grey8));
  // The same cache takes images of the other depth.
  ASSERT_TRUE(cache.Compute(grey8));
  EXPECT_TRUE(cache.HasLevelsOf(grey8));
  EXPECT_EQ(cache.GetCounts().red, LevelBins(256));
  ASSERT_TRUE(cache.Compute(grey16));
  // The image changes behind the cache's back, so a second Compute has to count again and not rely
  // on the size being the same.
  PixelRow<Grey16>(*grey16, 0)[0].grey = 0x1234;
  ASSERT_TRUE(cache.Compute(grey16));
  EXPECT_GT(cache.GetCounts().luminance[0x1234], 0u);
  EXPECT_EQ(*ComputeGrey16Histogram(grey16), GroupByHighByte(cache.GetCounts().luminance));
  EXPECT_FALSE(cache.Compute(MakePattern({.width = 4, .height = 6, .bits = 4})));
  // The failed call must also drop the earlier counts, which had this very size.
  EXPECT_FALSE(cache.IsValidFor(4, 6));
}

TEST_F(Histogram, SetsReduceEveryDepthTo256Levels) {
  for (int bits : {1, 4, 8, 16, 24, 32, 64}) {
    SCOPED_TRACE(bits);
    // 16 bits are taken here only as greys.
    CDIBHandle white = NewDIB({.width = 30, .height = 20, .bits = bits, .grey16 = bits == 16});
    for (int y = 0; y < 20; ++y) std::memset(white->GetRow(y), 255, white->GetStride());
    CHistogramSet set;
    ASSERT_TRUE(set.Compute(white, 1));
    set.SetActive(1);
    bool isGrey = bits == 8 || bits == 16;
    // All 30 * 20 = 600 pixels are white. For 8 and 16 bits only luminance is counted, and the
    // last argument leaves that out, so the peak is 0.
    EXPECT_EQ(set.GetPeak(true, true, true, false), isGrey ? 0 : 600);
    EXPECT_EQ(set.GetLuminanceBins()[255], 600u);
    // Both start at the opposite of what is expected, so a call that wrote nothing would fail.
    double top = 0, bottom = 1;
    set.GetClippedFractions(&top, &bottom);
    EXPECT_EQ(top, 1);
    EXPECT_EQ(bottom, 0);
  }
}

// Levels 10, 20 and 30 of 1, 2 and 7 pixels.
TEST_F(Histogram, AnswersAboutARangeOfLevels) {
  LevelCounts counts(256);
  counts.blue[10] = 1, counts.blue[20] = 2, counts.blue[30] = 7;
  CHistogramSet set;
  ASSERT_TRUE(set.SetFromArrays(counts, 10));
  auto some = set.GetStatistics(kHistogramBlue, 15, 20);
  EXPECT_EQ(some.below.count, 1);
  EXPECT_EQ(some.inside.count, 2);
  EXPECT_EQ(some.above.count, 7);
  EXPECT_DOUBLE_EQ(some.inside.percent, 20);
  // The mean covers all ten pixels and not just the range: (10 + 40 + 210) / 10 = 26. The median
  // may be a level without pixels, as 29 is.
  EXPECT_EQ(some.mean, 26);
  EXPECT_EQ(some.median, 29);
  EXPECT_EQ(set.GetStatistics(kHistogramBlue, 0, 255).inside.percent, 100);
  // Limits that are out of range and the wrong way round are accepted, and everything then counts
  // as below.
  EXPECT_EQ(set.GetStatistics(kHistogramBlue, 999, -5).below.count, 10);
  EXPECT_EQ(set.GetStatistics(kHistogramGreen, 0, 255).inside.percent, 0);

  // The level found is the first where the share counted so far exceeds the fraction. From below
  // the shares are 0.1, 0.3 and 1, so 0.1 isn't exceeded until level 20; from above they are 0.7,
  // 0.9 and 1, so 0.7 leads to 20. Nothing exceeds 1, which gives 0.
  struct {
    double fraction;
    int fromLow, fromHigh;
  } rows[] = {{0, 10, 30}, {0.1, 20, 30}, {0.35, 30, 30}, {0.7, 30, 20}, {1, 0, 0}};
  for (auto& r : rows) {
    EXPECT_EQ(set.FindLevelAtFraction(kHistogramBlue, r.fraction, true), r.fromLow) << r.fraction;
    EXPECT_EQ(set.FindLevelAtFraction(kHistogramBlue, r.fraction, false), r.fromHigh) << r.fraction;
  }
}

TEST_F(Histogram, WhatFailsIsInvalidAndEmpty) {
  CHistogramSet set;
  ASSERT_TRUE(set.Compute(MakePattern({.width = 5, .height = 5})));
  CHistogramSet copy;
  copy.Assign(set);
  EXPECT_TRUE(copy.IsEqual(set));
  // 1000 levels are refused, and the valid counts from before are lost with them.
  EXPECT_FALSE(set.SetFromArrays(LevelCounts(1000), 10));
  EXPECT_FALSE(set.IsValid());
  EXPECT_EQ(set.GetRedBins(), LevelBins(256));
  EXPECT_FALSE(copy.IsEqual(set));
  double top = 5, bottom = 6;
  set.GetClippedFractions(&top, &bottom);
  // An invalid set leaves the outputs alone, so 5 + 6 remains.
  EXPECT_EQ(top + bottom, 11);
  EXPECT_FALSE(copy.ComputeFromImage({}));
  copy.SetActive(2);
  EXPECT_FALSE(copy.IsValid());
  // An index like 7 must still give bins of full length, so that callers can read them without
  // asking first.
  copy.SetActive(7);
  EXPECT_FALSE(copy.IsValid());
  EXPECT_EQ(copy.GetRedBins().size(), 256u);

  CHistogramSet empty;
  ASSERT_TRUE(empty.SetFromArrays(LevelCounts(256), 0));
  empty.GetClippedFractions(&top, &bottom);
  // No pixels at all is still valid, and the fractions are then 0 instead of 0 / 0.
  EXPECT_EQ(top + bottom, 0);
}

TEST_F(Histogram, ThumbnailsKeepTheShapeAndAtLeastARow) {
  // The longer side is brought down to 250 and the other follows: 300 x 1000 becomes 75 x 250. For
  // 1000 x 1 the height would be 0.25 and is held at 1.
  struct {
    SIZE image, thumbnail;
  } rows[] = {
      {{250, 250}, {250, 250}}, {{500, 300}, {250, 150}}, {{300, 1000}, {75, 250}}, {{1000, 1}, {250, 1}}};
  for (auto& r : rows) {
    CHistogram histogram;
    ASSERT_TRUE(histogram.MakeThumbnail(MakePattern({.width = r.image.cx, .height = r.image.cy})));
    EXPECT_EQ(histogram.GetThumbnail()->GetWidth(), r.thumbnail.cx) << r.image.cx;
    EXPECT_EQ(histogram.GetThumbnail()->GetHeight(), r.thumbnail.cy) << r.image.cy;
  }
}

}  // namespace
