/*
 * Tests what a CImageFilter keeps for its own use: the HSL plane, the distance table, the angled
 * lines and the results of other filters. CLook carries a function of the test into Process,
 * because several of these need the source of a running filter. Equal pointers or handles show
 * that something was kept. A Listener goes along as the Progress, counts the reports and can break
 * off the work, which has to give null.
 */
#include <cmath>

#include "filters/edges/ConvolutionKernels.h"
#include "filters/framework/AngledLines.h"
#include "filters/framework/ImageFilter.h"
#include "filters/framework/params/ArtisticParams.h"
#include "filters/framework/params/BlurParams.h"
#include "filters/framework/params/GeometryParams.h"
#include "foundation/FeatureTable.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// Has a look at what it can ask for while it runs, and gives its source back.
class CLook : public CImageFilter {
 public:
  explicit CLook(std::function<void(CLook&, const CDIB&)> look) : look(std::move(look)) {
    m_vecFormats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64};
  }
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams*) override {
    look(*this, *source);
    return source;
  }
  bool SupportsAlpha(const CFilterParams*) const override { return false; }
  std::function<void(CLook&, const CDIB&)> look;
};

class FilterCaches : public ImagingTest {
 protected:
  // The destructor runs after a failed assertion too, so the feature that one test turns on is off
  // again for the next.
  ~FilterCaches() override { SetFeatureEnabled(94, 0); }
  CSobelParams params;
};

// Notes the reports, and stops the work after so many.
struct Listener {
  int stopAfter = INT_MAX;
  std::vector<std::pair<int, int>> reports = {};
  // Returning 0 ends the work. The report at hand is counted first, so a stopAfter of 1 stops at
  // the very first report, and 5 lets four pass.
  static int32_t Hear(void* context, int32_t done, int32_t total) {
    auto* self = static_cast<Listener*>(context);
    self->reports.emplace_back(done, total);
    return static_cast<int>(self->reports.size()) < self->stopAfter;
  }
  // The Progress points back to this object, so the Listener has to live as long as the work that
  // reports to it.
  operator Progress() { return {Hear, this}; }
};

TEST_F(FilterCaches, TheHSLPlaneFollowsTheSourcesSizeAndFormat) {
  CLook filter([](CLook& self, const CDIB& source) {
    SCOPED_TRACE(source.GetPixelFormat());
    Listener stop{.stopAfter = 1};
    // With a plane still kept there would be nothing to compute and nobody to ask the listener.
    // The call after the stopped one must then deliver a complete plane.
    self.ClearCaches();
    EXPECT_FALSE(self.GetHSLPlane(stop));
    const float* plane = self.GetHSLPlane();
    // A source in none of these three pixel types leaves known false, and then there must be no
    // plane either.
    bool known = WithPixels<Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
      for (int y = 0; y < source.GetHeight(); ++y) {
        for (int x = 0; x < source.GetWidth(); ++x) {
          Pixel p = PixelRow<Pixel>(source, y)[x];
          float hsl[3];
          RGBToHSL<kFull<Pixel>>(p.red, p.green, p.blue, hsl[0], hsl[1], hsl[2]);
          // The plane has three floats per pixel and no padding between rows: at width 5, pixel
          // (2, 1) starts at (1 * 5 + 2) * 3 = 21. The comparison is bit by bit, so the plane must
          // come from the same arithmetic as RGBToHSL.
          if (std::memcmp(hsl, plane + (y * source.GetWidth() + x) * 3, sizeof(hsl)) != 0) return false;
        }
      }
      return true;
    });
    EXPECT_EQ(plane != nullptr, known);
    EXPECT_EQ(plane, self.GetHSLPlane()) << "kept";
  });
  // One filter sees all twelve sources. The widths go up and down again, so a plane kept from a
  // larger or smaller picture would show.
  for (int width : {5, 31, 7})
    for (int bits : {8, 24, 32, 64})
      EXPECT_TRUE(filter.Run(MakePattern({.width = width, .height = 9, .bits = bits}), &params));
  EXPECT_FALSE(filter.GetHSLPlane()) << "between runs there is no source";
}

TEST_F(FilterCaches, AnotherSourceOfTheSameKindShares) {
  const float* first = nullptr;
  CLook filter([&](CLook& self, const CDIB&) {
    const float* plane = self.GetHSLPlane();
    // In the first run any plane will do; in the second it has to lie at the same address.
    EXPECT_TRUE(plane && (!first || plane == first));
    first = plane;
  });
  filter.Run(MakePattern({.width = 5, .height = 9}), &params);
  filter.Run(NewDIB({.width = 5, .height = 9}), &params);
}

TEST_F(FilterCaches, TheAlphaChannelGetsNothingOfTheColours) {
  SetFeatureEnabled(94, 1);
  struct CSeparate : CLook {
    explicit CSeparate(std::vector<float>& lightness)
        : CLook([&](CLook& self, const CDIB&) { lightness.push_back(self.GetHSLPlane()[2]); }) {
      // Taking 24 bits and keeping alpha separate, the filter has Process called twice for one
      // 32-bit source: for the colours and for the alpha channel.
      m_vecFormats = {kFormat24};
      m_nAlphaMode = kAlphaSeparate;
    }
  };
  std::vector<float> lightness;
  CDIBHandle source = NewDIB({.width = 3, .height = 3, .bits = 32});
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 3; ++x) PixelRow<Bgra32>(*source, y)[x] = {0, 0, 0, 255};
  CSeparate(lightness).Run(source, &params);
  // The black colours have lightness 0 and the alpha of 255 has lightness 1. A plane left over
  // from the colours would give 0 twice.
  EXPECT_EQ(lightness, (std::vector<float>{0, 1}));
}

TEST_F(FilterCaches, DistancesFillTheDiagonalsSquare) {
  CLook filter([](CLook&, const CDIB&) {});
  CDIBHandle square = NewDIB({.width = 100, .height = 100});
  Listener stop{.stopAfter = 5}, listener;
  // The fifth report belongs to row 4, when row 3 has already had its turn. Even so the answer is
  // null, as a stopped table is given up whole.
  EXPECT_FALSE(filter.GetDistanceRow(3, stop, square));
  // The diagonal of 100 by 100 is 141.4, so rows and columns run from 0 to 141. That makes 142
  // reports, and 142 is the first row refused.
  const float* row = filter.GetDistanceRow(141, listener, square);
  ASSERT_TRUE(row);
  EXPECT_EQ(row[141], static_cast<float>(std::sqrt(2 * 141.0 * 141)));
  EXPECT_EQ(listener.reports.size(), 142u);
  EXPECT_EQ(listener.reports.back(), std::pair(141, 100));
  EXPECT_FALSE(filter.GetDistanceRow(142, {}, square) || filter.GetDistanceRow(-1, {}, square));
  EXPECT_EQ(filter.GetDistanceRow(4, {}, NewDIB({.width = 3, .height = 4}))[3], 5) << "a smaller one";
}

TEST_F(FilterCaches, AngledLinesPassThroughEveryPixelOnce) {
  CDIBHandle source = MakePattern({.width = 23, .height = 17});
  for (int angle : {0, 30, 45, 46, 90, 91, 135, 136, 180, 200, 225, 226, 270, 300, 315, 316, 359}) {
    SCOPED_TRACE(angle);
    CAngledLines lines;
    ASSERT_TRUE(lines.Build(*source, angle));
    std::vector<int> seen(23 * 17);
    for (int i = 0; i < lines.GetCount(); ++i) {
      const AngledLine& line = *lines.GetLine(i);
      // Lines may miss the picture. They have no samples then, and a negative first.
      EXPECT_EQ(line.first < 0, line.samples.empty());
      int at = line.first;
      // Lines from 46 to 135 degrees, and from 226 to 315, advance by one row per sample, the
      // others by one column. The angles above lie on both sides of each change, such as 45 and
      // 46.
      bool steep = angle % 180 > 45 && angle % 180 < 136;
      for (const AngledLineSample& s : line.samples) {
        ASSERT_TRUE(source->IsInside(s.x, s.y));
        EXPECT_EQ(steep ? s.y : s.x, at++);
        ++seen[s.y * 23 + s.x];
        EXPECT_EQ((Bgr24{s.blue, s.green, s.red}), PixelRow<Bgr24>(*source, s.y)[s.x]);
      }
    }
    // What lies up to a pixel before the picture's edge is cut off onto it.
    int twice = 0;
    for (int count : seen) {
      EXPECT_TRUE(count == 1 || count == 2);
      twice += count == 2;
    }
    EXPECT_LE(twice, 23);
    EXPECT_FALSE(lines.GetLine(-1) || lines.GetLine(lines.GetCount()));
  }
  CAngledLines level;
  level.Build(*source, 0);
  // 23 / 0.70710678 is cut to 32, and 17 more make 49 lines.
  EXPECT_EQ(level.GetCount(), static_cast<int>(23 / 0.70710678) + 17);
  EXPECT_FALSE(level.Build(*MakePattern({.width = 4, .height = 4, .bits = 32}), 0));
  Listener stop{.stopAfter = 1};
  EXPECT_FALSE(level.Build(*source, 0, stop));
}

TEST_F(FilterCaches, AngledLinesAreKeptForTheirAngle) {
  CLook filter([](CLook& self, const CDIB& source) {
    const CAngledLines* lines = self.GetAngledLines(30);
    ASSERT_EQ(lines != nullptr, source.GetBitCount() == 24);
    if (!lines) return;
    EXPECT_EQ(lines, self.GetAngledLines(30));
    EXPECT_EQ(self.GetAngledLines(170)->GetDirection(), 1);
  });
  // The widths are 29, 37 and 29, so lines are wanted again after a source that has none.
  for (int bits : {24, 32, 24})
    EXPECT_TRUE(filter.Run(MakePattern({.width = 5 + bits, .height = 9, .bits = bits}), &params));
}

template <class Params>
Params With(const typename Params::FieldsRecord& fields, const Progress& progress) {
  Params params(fields);
  // Getters that take a parameter object have no argument for the Progress, so it travels within
  // the object.
  params.ReportTo(progress);
  return params;
}

TEST_F(FilterCaches, OtherFiltersResultsAreKeptWhileTheSettingsStay) {
  CLook filter([](CLook& self, const CDIB& source) {
    SCOPED_TRACE(source.GetPixelFormat());
    ConvolutionKernel kernel;
    GetConvolutionKernel(&kernel, 3);
    const struct {
      const char* name;
      // getOther asks for the same kind of result with other settings; it stays empty for getters
      // that are asked without any.
      std::function<CDIBHandle(const Progress&)> get, getOther;
    } rows[] = {
        {"blurred", [&](auto& p) { return self.GetBlurred(2, true, p); },
         [&](auto& p) { return self.GetBlurred(3, true, p); }},
        {"in other colours", [&](auto& p) { return self.GetHSLAdjusted(10, 0, 0, p); },
         [&](auto& p) { return self.GetHSLAdjusted(0, 10, 0, p); }},
        {"convolved", [&](auto& p) { return self.GetConvolved(kernel, p); },
         [&](auto& p) {
           ConvolutionKernel another = kernel;
           // The weights stay the same: a different index is enough to count as another kernel.
           ++another.nIndex;
           return self.GetConvolved(another, p);
         }},
        {"slopes", [&](auto& p) { return self.GetSobel(p); }, {}},
        {"flat", [&](auto& p) { return self.GetCurves(p); }, {}},
        {"spun", [&](auto& p) { return self.GetRadialBlur(With<CRadialBlurParams>({.m_nAngle = 10}, p)); },
         [&](auto& p) { return self.GetRadialBlur(With<CRadialBlurParams>({.m_nAngle = 20}, p)); }},
        {"zoomed", [&](auto& p) { return self.GetZoomBlur(With<CZoomBlurParams>({.m_nAmount = 900}, p)); },
         [&](auto& p) { return self.GetZoomBlur(With<CZoomBlurParams>({.m_nAmount = 800}, p)); }},
        {"drawn", [&](auto& p) { return self.GetCrayonDrawing(p); }, {}},
        {"in rays", [&](auto& p) { return self.GetRadialWaves(With<CRadialWavesParams>({}, p)); },
         [&](auto& p) { return self.GetRadialWaves(With<CRadialWavesParams>({.m_nWaveCount = 7}, p)); }},
        {"in rings", [&](auto& p) { return self.GetRipple(With<CRippleParams>({}, p)); },
         [&](auto& p) { return self.GetRipple(With<CRippleParams>({.m_nAmplitude = 7}, p)); }},
        {"clouds", [&](auto& p) { return self.GetClouds(With<CCloudParams>({}, p)); },
         [&](auto& p) { return self.GetClouds(With<CCloudParams>({.m_nCover = 30}, p)); }},
        {"daubed", [&](auto& p) { return self.GetDauber(With<CDauberParams>({}, p)); },
         [&](auto& p) { return self.GetDauber(With<CDauberParams>({.m_nSeed = 2}, p)); }},
        {"in cells", [&](auto& p) { return self.GetPixelate(With<CPixelateParams>({}, p)); },
         [&](auto& p) { return self.GetPixelate(With<CPixelateParams>({.m_nCellWidth = 99}, p)); }},
        {"old", [&](auto& p) { return self.GetOld(With<COldParams>({}, p)); },
         [&](auto& p) { return self.GetOld(With<COldParams>({.m_nAmount = 20}, p)); }},
        {"glowing", [&](auto& p) { return self.GetGlowingEdges(With<CGlowingEdgesParams>({}, p)); },
         [&](auto& p) { return self.GetGlowingEdges(With<CGlowingEdgesParams>({.m_nIntensity = 2}, p)); }},
    };
    for (auto& row : rows) {
      // The stopped call comes first, since a result already kept could be returned without asking
      // the listener. It also shows that a broken-off result isn't kept for the next call.
      Listener stop{.stopAfter = 1};
      EXPECT_FALSE(row.get(stop)) << row.name;
      CDIBHandle first = row.get({});
      ASSERT_TRUE(first) << row.name;
      EXPECT_TRUE(row.get({}) == first) << row.name;
      // first still holds its image, so the other result can't turn up at the same address by
      // chance.
      EXPECT_TRUE(!row.getOther || row.getOther({}) != first) << row.name;
    }
  });
  for (int bits : {8, 24, 64}) filter.Run(MakePattern({.width = 21, .height = 15, .bits = bits}), &params);
}

}  // namespace
