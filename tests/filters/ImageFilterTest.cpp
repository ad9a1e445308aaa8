/*
 * Drives CImageFilter::Run and BenchmarkThreads with a filter that inverts bytes, so its work is
 * easy to tell in the result. CInvert notes the format of each picture it is given, and its
 * failure hook can throw while converting or while processing. The tests follow a picture through
 * conversion, Process and the way back to its own format, then look at alpha, exceptions and the
 * text of the benchmark.
 */
#include "filters/framework/ImageFilter.h"

#include <regex>

#include "foundation/FeatureTable.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class CTestParams : public CFilterParams {
 public:
  std::unique_ptr<CFilterParams> Clone() const override { return std::make_unique<CTestParams>(*this); }
};

// Inverts every byte, and notes what it was given.
class CInvert : public CImageFilter {
 public:
  explicit CInvert(std::vector<int> formats = {kFormat24}, FilterAlphaMode alpha = kAlphaCopy) {
    m_vecFormats = std::move(formats);
    m_nAlphaMode = alpha;
  }
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams*) override {
    // Noted before the hook runs, so a run that fails in here is counted too.
    given.push_back(source->GetPixelFormat());
    if (failure) failure();
    CDIBHandle result = factory->CopyDIB(source);
    for (DWORD i = 0; i < result->GetImageSize(); ++i) result->GetBits()[i] ^= 255;
    return result;
  }
  // Lets the hook throw during conversion as well, before Process is reached.
  CDIBHandle ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) override {
    if (failure) failure();
    return CImageFilter::ConvertToSupportedFormat(source, params);
  }
  bool SupportsThreads() const override { return threaded; }
  int GetThreadCount() const override { return 4; }

  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  std::vector<int> given;
  std::function<void()> failure;
  bool threaded = false;
};

class ImageFilter : public ImagingTest {
 protected:
  // The tests set this feature to values of their own, and it would otherwise stay that way for
  // the tests after them.
  ~ImageFilter() override { SetFeatureEnabled(94, 0); }
  CTestParams params;
};

TEST_F(ImageFilter, ConvertsOnlyWhatTheFilterDoesNotKnow) {
  CDIBHandle source = MakePattern({.width = 9, .height = 7, .bits = 32});
  source->AddFlags(6);
  CInvert filter;
  CDIBHandle result = filter.Run(source, &params);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetPixelFormat(), kFormat32);
  // Byte 4 * 4 + 1 is the green of pixel 4. It comes back inverted in the original 32 bits,
  // although the filter saw 24.
  EXPECT_EQ(result->GetRow(3)[4 * 4 + 1], source->GetRow(3)[4 * 4 + 1] ^ 255);
  EXPECT_EQ(result->GetFlags(), 6u);

  params.m_bConvertFormat = false;
  EXPECT_TRUE(filter.Run(source, &params));
  // The second run had conversion switched off, so the filter got the 32 bits as they were, even
  // though it doesn't list them.
  EXPECT_EQ(filter.given, (std::vector<int>{kFormat24, kFormat32}));

  EXPECT_FALSE(filter.Run({}, &params));
  params.m_bConvertFormat = true;
  EXPECT_FALSE(CInvert(std::vector<int>()).Run(source, &params)) << "a filter that knows no format";
}

TEST_F(ImageFilter, TwoColoursStayColours) {
  RGBQUAD redAndBlue[] = {{0, 0, 255, 0}, {255, 0, 0, 0}};
  CDIBHandle source = NewDIB({.width = 20, .height = 2, .bits = 1, .colors = 2, .palette = redAndBlue});
  // 0x0F gives four pixels of colour 0, red, and then four of colour 1, blue. Inverted they become
  // cyan and yellow, so a detour through grey would show. Twenty pixels take 3 bytes, padded to 4.
  for (int y = 0; y < 2; ++y) std::memset(source->GetRow(y), 0x0F, 4);
  CDIBHandle result = CInvert().Run(source, &params);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetPixelFormat(), kFormatPalette1);
  for (int x = 0; x < 20; ++x) {
    BYTE bgr[3];
    result->GetPixelColor(bgr, x, 1);
    bool wasBlue = x % 8 >= 4;
    // As near as palettes come.
    EXPECT_NEAR(bgr[0], wasBlue ? 0 : 255, 4) << x;
    EXPECT_NEAR(bgr[1], 255, 4) << x;
    EXPECT_NEAR(bgr[2], wasBlue ? 255 : 0, 4) << x;
  }
}

TEST_F(ImageFilter, AlphaFollowsTheFiltersMode) {
  CDIBHandle source = MakePattern({.width = 9, .height = 7, .bits = 32});
  int alpha = source->GetRow(3)[4 * 4 + 3];
  // Separate alpha goes through the filter and comes back inverted, with or without a grey format
  // on the list. A filter that takes 32 bits inverts alpha itself, even with kAlphaCopy. With the
  // feature off, alpha is 255 instead of the copy.
  struct {
    const char* name;
    FilterAlphaMode mode;
    std::vector<int> formats;
    bool feature;
    int expected;
  } rows[] = {{"copied", kAlphaCopy, {kFormat24}, true, alpha},
              {"kept", kAlphaKeep, {kFormat24}, true, 255},
              {"by itself", kAlphaSeparate, {kFormat24, kFormatGrey8}, true, alpha ^ 255},
              {"by itself, as colours", kAlphaSeparate, {kFormat24}, true, alpha ^ 255},
              {"opaque", kAlphaOpaque, {kFormat24}, true, 255},
              {"the filter's own", kAlphaCopy, {kFormat32}, true, alpha ^ 255},
              {"feature off", kAlphaCopy, {kFormat24}, false, 255}};
  for (auto& r : rows) {
    SetFeatureEnabled(94, r.feature);
    CDIBHandle result = CInvert(r.formats, r.mode).Run(source, &params);
    ASSERT_TRUE(result) << r.name;
    EXPECT_EQ(result->GetRow(3)[4 * 4 + 3], r.expected) << r.name;
  }
}

TEST_F(ImageFilter, AnExceptionIsAFailedRun) {
  CInvert filter;
  filter.failure = [] { throw std::bad_alloc(); };
  EXPECT_FALSE(filter.Run(MakePattern({.width = 9, .height = 7}), &params));
  // At 8 bits the picture has to be converted first, so the exception comes from there.
  EXPECT_FALSE(filter.Run(MakePattern({.width = 9, .height = 7, .bits = 8}), &params)) << "on the way there";
}

TEST_F(ImageFilter, BenchmarkTellsTheTimes) {
  std::string text;
  platform::SetDebugSink([&](const std::u16string& line) {
    // A busy machine takes longer.
    text += std::regex_replace(platform::Utf8(line), std::regex("in \\d+ms"), "in 0ms");
  });
  CDIBHandle source = MakePattern({.width = 9, .height = 7});
  CInvert filter;
  EXPECT_TRUE(filter.BenchmarkThreads(source, &params));
  EXPECT_EQ(text, "Filter " + platform::Utf8(filter.GetName()) + " - 1 thread in 0ms\n");

  // The second run fails, and the last one works again: what wasn't measured is 0.
  text.clear();
  filter.threaded = true;
  filter.given.clear();
  filter.failure = [&] {
    // The second picture to reach Process throws. Three are noted for four thread counts, because
    // after 2 threads fail, 3 are skipped and 4 still run.
    if (filter.given.size() == 2) throw std::bad_alloc();
  };
  EXPECT_TRUE(filter.BenchmarkThreads(source, &params));
  EXPECT_EQ(filter.given.size(), 3u);
  EXPECT_NE(text.find("1 thread in 0ms, 2 threads 0ms 0.00X faster, 3 threads 0ms 0.00X faster, 4 threads"),
            std::string::npos)
      << text;
  // The sink holds a reference to text, so it has to go before the test returns.
  platform::SetDebugSink(nullptr);
}

}  // namespace
