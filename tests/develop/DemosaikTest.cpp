/*
 * Checks demosaicing on the processor with generated mosaics, mostly by sending the same samples
 * along two paths and comparing the pixels. Passes over the whole image are the reference for
 * tiles, a single band for two bands, and an image in memory for one in strips. CDemosaik works in
 * place, so tests that need the original copy it first. Other tests cover refused settings,
 * balance factors, flat input and stopping at a progress report.
 */
#include <fstream>

#include "develop/detail/BayerPasses.h"
#include "platform/files/Paths.h"
#include "platform/threads/ThreadPool.h"
#include "tests/TempFolder.h"
#include "tests/develop/Mosaics.h"

namespace {

using Demosaik = ImagingTest;

constexpr std::array<double, 4> kLight = {2, 1, 1.5, 1};

// Every pixel's words as they are after a run, or nothing.
CDIBHandle Develop(const CDIBHandle& mosaic, const DemosaikFields& fields) {
  CDemosaikParams params = MakeDemosaikParams(mosaic, fields);
  return CDemosaik().Run(mosaic, &params);
}

TEST_F(Demosaik, TilesGiveWhatThePassesGiveOnAnyNumberOfThreads) {
  for (uint32_t code : {0x94949494u, 0x61616161u, 0x49494949u, 0x16161616u}) {
    for (int quality : {0, 1, 2}) {
      for (SIZE size :
           {SIZE{1, 1}, SIZE{2, 7}, SIZE{5, 5}, SIZE{9, 9}, SIZE{23, 12}, SIZE{530, 21}, SIZE{37, 281}}) {
        for (bool balance : {false, true}) {
          SCOPED_TRACE(testing::Message() << std::hex << code << std::dec << ", quality " << quality << ", "
                                          << size.cx << " x " << size.cy << (balance ? ", balanced" : ""));
          CDIBHandle plain = MakeMosaic(size.cx, size.cy), tiled = factory->CopyDIB(plain);
          auto params = MakeDemosaikParams(plain, {.m_nCFAPattern = static_cast<int>(code),
                                                   .m_nQuality = quality,
                                                   .m_dFactors = {kLight},
                                                   .m_nParam8 = balance});
          ASSERT_TRUE(RunBayerPasses(*plain, params, *PlanBayerPasses(params)));
          // Two to four workers, depending on the width: 530 gives 1 + 2 = 3. The result must not
          // depend on it.
          platform::SetMaxWorkers(1 + size.cx % 4);
          ASSERT_TRUE(CDemosaik().Run(tiled, &params));
          platform::SetMaxWorkers(0);
          ASSERT_TRUE(SamePixels(plain, tiled));
        }
      }
    }
  }
}

TEST_F(Demosaik, RefusesWhatItCannotServeAndLeavesTheSource) {
  CDIBHandle mosaic = MakeMosaic(20, 20), before = factory->CopyDIB(mosaic);
  constexpr int kCode = 0x49494949;
  struct {
    const char* name;
    DemosaikFields fields;
  } rows[] = {{"no pattern", {}},
              {"no pattern, rows stored twice", {.m_nDecimationX = 2}},
              {"pattern flag", {.m_nCFAPattern = kCode, .m_nParam2 = 1}},
              {"four colours", {.m_nCFAPattern = kCode, .m_nColors = 4}},
              {"quality 3", {.m_nCFAPattern = kCode, .m_nQuality = 3}}};
  for (auto& row : rows) {
    EXPECT_FALSE(Develop(mosaic, row.fields)) << row.name;
    EXPECT_TRUE(SamePixels(mosaic, before)) << row.name;
  }
  // Built without MakeDemosaikParams, so no rows are set. That counts as success with nothing to
  // do, not as a refusal.
  CDemosaikParams noRows({.m_nCFAPattern = kCode});
  EXPECT_TRUE(CDemosaik().Run(mosaic, &noRows));
  EXPECT_TRUE(SamePixels(mosaic, before)) << "a band without rows";
}

TEST_F(Demosaik, BringsSamplesToTheLightsWhite) {
  struct {
    const char* name;
    // Each factor is the light's value over the greatest one: {2, 1, 1.5, 1} is divided by 2. A
    // value that is no number, not above zero or too large for a float counts as 1 before that, so
    // the second row becomes {1, 1, 2, 1} / 2.
    std::array<double, 4> light, factors;
  } rows[] = {{"daylight", kLight, {1, 0.5, 0.75, 0.5}},
              {"no number and no light", {std::nan(""), 0, 2, -1}, {0.5, 0.5, 1, 0.5}},
              {"too large for a float", {1e300, 1, 1, 1}, {1, 1, 1, 1}}};
  for (auto& row : rows) {
    ColorBalance balance = ComputeBalanceFactors(CDemosaikParams({.m_dFactors = {row.light}}));
    for (int i = 0; i < 4; ++i) EXPECT_EQ(balance.factors[i], row.factors[i]) << row.name << ", " << i;
  }
  EXPECT_EQ(Balance(1001, 0.5f), 500);  // halves go to the even number
  // 80000 doesn't fit into 16 bits and is cut off at the top.
  EXPECT_EQ(Balance(40000, 2), 65535);
}

TEST_F(Demosaik, AnEvenSurfaceStaysEven) {
  for (int code : {0x49494949, 5, 9, 0x1234ABCD}) {
    for (int copies : {1, 2, 3}) {
      CDIBHandle mosaic = MakeMosaic(40, 400);
      // Four words for each of the 40 pixels. With balancing off, interpolation between equal
      // samples has to give exactly the same number, at the borders too.
      for (int y = 0; y < 400; ++y) std::fill_n(WordsAt(mosaic, 0, y), 160, uint16_t{12345});
      ASSERT_TRUE(Develop(mosaic, {.m_nCFAPattern = code, .m_nDecimationX = copies, .m_nParam8 = 0}));
      for (int y = 0; y < 400; ++y)
        for (int i = 0; i < 160; ++i)
          ASSERT_EQ(WordsAt(mosaic, 0, y)[i], 12345) << code << ": " << i << ", " << y;
    }
  }
}

TEST_F(Demosaik, StopsAtAnyReport) {
  // Says yes as many times as left tells, then no. Calls are counted apart: with left = 1 the
  // second call says no, and 2 calls against 1 mean that the run must have returned nothing.
  struct Stopper {
    int left, calls = 0;
    static int32_t Call(void* self, int32_t, int32_t) {
      auto* stopper = static_cast<Stopper*>(self);
      ++stopper->calls;
      return stopper->left-- > 0;
    }
  };
  for (DemosaikFields fields : {DemosaikFields{.m_nCFAPattern = 0x49494949},
                                DemosaikFields{.m_nCFAPattern = 5}, DemosaikFields{.m_nCFAPattern = 9},
                                DemosaikFields{.m_nCFAPattern = 0x49494949, .m_nDecimationY = 2}}) {
    for (int left : {0, 1, 500}) {
      CDIBHandle mosaic = MakeMosaic(600, 500);
      CDemosaikParams params = MakeDemosaikParams(mosaic, fields);
      Stopper stopper{left};
      params.m_pfnProgress = Stopper::Call, params.m_pProgressContext = &stopper;
      bool finished = !CDemosaik().Run(mosaic, &params).IsNull();
      EXPECT_EQ(finished, stopper.calls <= left) << fields.m_nCFAPattern << ", " << left;
      EXPECT_LE(stopper.calls, left + 1) << "asked again after it had said no";
    }
  }
}

// The strip between the two bands begins in the middle of a pattern that repeats after four rows only.
TEST_F(Demosaik, BandsMeetInEveryPattern) {
  constexpr int kHeight = 420, kCode = 0x61946194;
  CDIBHandle bands = MakeMosaic(50, kHeight);
  for (int y = 0; y < kHeight; ++y) {
    // The words of a pixel lie 10000 apart and rise gently, so a sample taken for the wrong colour
    // stands out.
    for (int x = 0; x < 50; ++x)
      for (int i = 0; i < 4; ++i) WordsAt(bands, x, y)[i] = 20000 + 10000 * i + 40 * y + 100 * x;
  }
  CDIBHandle whole = factory->CopyDIB(bands);
  auto params = MakeDemosaikParams(whole, {.m_nCFAPattern = kCode, .m_nQuality = 0});
  ASSERT_TRUE(CDemosaik().Run(whole, &params));
  // Everything but the number of bands stays the same, so a difference can only come from the
  // split.
  params.m_nDecimationY = 2;
  ASSERT_TRUE(CDemosaik().Run(bands, &params));
  EXPECT_TRUE(SamePixels(whole, bands));
}

TEST_F(Demosaik, ImagesInStripsBecomeTheSamePicture) {
  tests::TempFolder folder;
  for (int code : {0x49494949, 5, 9}) {
    CDIBHandle whole = MakeMosaic(60, 200);
    std::ofstream file(folder.path + "/swap", std::ios::binary);
    // The header is text in 16-bit characters, low byte first: width, height, bits per pixel and
    // bytes per row, each closed by a semicolon. A row has 60 * 4 words of 2 bytes, which makes
    // 480.
    for (char c : std::string("60;200;64;480;")) file << c << '\0';
    for (int y = 0; y < 200; ++y) file.write(reinterpret_cast<const char*>(whole->GetRow(y)), 480);
    // Must be written out before it's read, and the rows had to be saved before the whole image is
    // changed in place below.
    file.close();
    CDIBHandle strips = factory->ReadDIBFromDisk(platform::DrivePath(folder.path + "/swap"), true);
    ASSERT_TRUE(strips && strips->IsStriped());
    EXPECT_TRUE(SamePixels(Develop(strips, {.m_nCFAPattern = code}), Develop(whole, {.m_nCFAPattern = code})))
        << code;
  }
}

}  // namespace
