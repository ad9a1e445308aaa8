// What holds for every filter, on pictures of every format.
#include <malloc.h>

#include "filters/FilterTable.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"
#include "tests/filters/FilterCases.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// RGBQUAD starts with blue, then green and red. Five colours are given and the other eleven are
// zero, so black. kFormatPalette1 takes the third and fourth, two colours that are not greys.
constexpr RGBQUAD kColors[16] = {{0, 0, 0}, {255, 255, 255}, {200, 40, 30}, {30, 40, 200}, {10, 220, 90}};
struct {
  DIBPixelFormat format;
  DIBShape shape;
} const kFormats[] = {
    {kFormatGrey1, {.bits = 1}},
    {kFormatGrey4, {.bits = 4}},
    {kFormatGrey8, {.bits = 8}},
    {kFormatGrey16, {.bits = 16, .grey16 = true}},
    {kFormatPalette1, {.bits = 1, .colors = 2, .palette = kColors + 2}},
    {kFormatPalette4, {.bits = 4, .colors = 16, .palette = kColors}},
    {kFormatPalette8, {.bits = 8, .colors = 16, .palette = kColors}},
    {kFormat555, {.bits = 16}},
    {kFormat24, {.bits = 24}},
    {kFormat32, {.bits = 32}},
    {kFormat64, {.bits = 64}},
};

// The shape comes by value, so the size goes into a copy and the row in kFormats serves the next
// size unchanged.
CDIBHandle MakePicture(DIBShape shape, SIZE size) {
  shape.width = size.cx, shape.height = size.cy;
  return MakePattern(shape);
}

class Catalogue : public ImagingTest {
 protected:
  // The setting belongs to the whole process, so it is put back for the tests that run later.
  ~Catalogue() override { mallopt(M_PERTURB, 0); }

  // With new memory full of that byte, so that what a filter leaves unwritten shows.
  CDIBHandle Run(const FilterCase& filter, const CDIBHandle& source, int memory = 0, int threads = 1) {
    // Has to come before the copy and the filter allocate. 0x5A and 0xA5 are complements, so each
    // bit of the filling differs between two such runs, and a byte left unwritten shows when they
    // are compared. 0 turns the filling off.
    mallopt(M_PERTURB, memory);
    // A filter that works in place writes into the picture it gets, so it gets a copy. The others
    // get the caller's own, which lets the caller see afterwards whether it was written to.
    CDIBHandle own = filter.worksInPlace ? factory->CopyDIB(source) : source;
    return filter.make(threads)->Run(own, filter.params(*own).get());
  }
};

TEST_F(Catalogue, EveryFilterTakesEveryPictureAndGivesItBackInItsFormat) {
  for (const FilterCase& filter : GetFilterCases()) {
    for (auto& [format, shape] : kFormats) {
      // A single pixel, a single row, and widths that end inside a byte: at one bit, a row of 37
      // pixels ends after five bits of its fifth byte.
      for (SIZE size : {SIZE{1, 1}, SIZE{7, 1}, SIZE{3, 22}, SIZE{37, 23}}) {
        if (std::min(size.cx, size.cy) < filter.smallest) continue;
        SCOPED_TRACE(filter.name + ", format " + std::to_string(format) + ", " + std::to_string(size.cx) +
                     " x " + std::to_string(size.cy));
        CDIBHandle source = MakePicture(shape, size), before = factory->CopyDIB(source);
        ASSERT_EQ(source->GetPixelFormat(), format);
        CDIBHandle result = Run(filter, source, 0x5A), again = Run(filter, source, 0xA5);
        ASSERT_TRUE(result);
        EXPECT_EQ(result->GetPixelFormat() == kFormatGrey16, format == kFormatGrey16);
        auto params = filter.params(*source);
        DIBShape expected = filter.make(1)->GetOutputShape(source, params.get());
        // The depth that GetOutputShape names holds only for formats the filter supports. For
        // others the result has to come back in the depth of the source.
        bool isKnown = filter.make(1)->IsFormatSupported(format, params.get());
        // A palette may have lost its colours.
        EXPECT_EQ(result->GetBitCount(), isKnown ? expected.bits : source->GetBitCount());
        EXPECT_EQ(result->GetSize(), (SIZE{expected.width, expected.height}));
        EXPECT_TRUE(SamePixels(result, again)) << "some of it is left to chance";
        // The run on three threads is left out for filters that don't claim the same picture in
        // strips.
        EXPECT_TRUE(!filter.isSameInStrips || SamePixels(result, Run(filter, source, 0xA5, 3)))
            << "in strips it is another picture";
        EXPECT_TRUE(SamePixels(source, before)) << "the source has changed";
      }
    }
  }
}

TEST_F(Catalogue, WorkerThreadsGetTheSameFilter) {
  for (const FilterCase& filter : GetFilterCases()) {
    const auto own = filter.make(1);
    if (!own->SupportsThreads()) continue;
    // MakeFilter gets nothing but the number, so if two filters shared one, it would build the
    // wrong one without failing. The name tells them apart.
    const auto built = MakeFilter(own->GetFilterID());
    ASSERT_TRUE(built) << filter.name << " has .threads, but no row in FilterTable.cpp";
    EXPECT_EQ(built->GetNameID(), own->GetNameID())
        << filter.name << ": another filter in FilterTable.cpp has its number, " << own->GetFilterID();
  }
}

TEST_F(Catalogue, OpaquePicturesStayOpaque) {
  for (int bits : {32, 64}) {
    CDIBHandle source = MakePicture({.bits = bits}, {37, 23});
    SetAlphaConstant(source, 1);
    for (const FilterCase& filter : GetFilterCases()) {
      if (!filter.keepsOpaque) continue;
      auto knows = [&](int format) {
        return filter.make(1)->IsFormatSupported(format, filter.params(*source).get());
      };
      // Such a filter works on 32 bits, and going back multiplies by 256, so full alpha falls
      // short of 65535 through no fault of the filter.
      if (bits == 64 && knows(kFormat32) && !knows(kFormat64)) continue;  // 255 comes back as 65280
      CDIBHandle result = Run(filter, source, 0x5A);
      EXPECT_TRUE(IsAlphaOpaque(result)) << filter.name << ", " << bits;
    }
  }
}

TEST_F(Catalogue, GreysCountByTheirValuesWhateverTheirTable) {
  RGBQUAD fallingTable[256];
  for (int i = 0; i < 256; ++i) {
    auto grey = static_cast<BYTE>(255 - i);
    fallingTable[i] = {grey, grey, grey};
  }
  SIZE size = {37, 23};
  CDIBHandle rising = MakePicture({.bits = 8}, size);
  CDIBHandle falling = MakePicture({.bits = 8, .colors = 256, .palette = fallingTable}, size);
  // Flipping the bits of an index gives 255 minus it, and the table turns that round again: 200
  // becomes 55, whose entry is grey 200. Both pictures show the same greys from opposite bytes.
  for (int y = 0; y < size.cy; ++y)
    for (int x = 0; x < size.cx; ++x) falling->GetRow(y)[x] ^= 255;
  for (const FilterCase& filter : GetFilterCases()) {
    CDIBHandle a = Run(filter, rising), b = Run(filter, falling);
    ASSERT_TRUE(a && b) << filter.name;
    // The results may hold indexes into different tables, so they are compared as colours.
    a = ConvertDIBToFormat(a, kFormat24), b = ConvertDIBToFormat(b, kFormat24);
    EXPECT_TRUE(SamePixels(a, b)) << filter.name;
  }
}

TEST_F(Catalogue, EveryFilterStopsWhenAskedAndRefusesTheParametersOfOthers) {
  // Parameters of a type that belongs to no filter. Run has to answer them, and null, with an
  // empty handle.
  struct OtherParams : CFilterParams {
    std::unique_ptr<CFilterParams> Clone() const override { return std::make_unique<OtherParams>(*this); }
  } other;
  for (const FilterCase& filter : GetFilterCases()) {
    CDIBHandle source = MakePicture({.bits = 24}, {37, 23});
    EXPECT_FALSE(filter.make(1)->Run(source, &other)) << filter.name;
    EXPECT_FALSE(filter.make(1)->Run(source, nullptr)) << filter.name;
    auto params = filter.params(*source);
    // A progress function that returns 0 asks for a stop. Filters with canStop must then give no
    // picture, and the others must give one all the same.
    params->m_pfnProgress = [](void*, int32_t, int32_t) { return 0; };
    EXPECT_EQ(filter.make(1)->Run(source, params.get()).IsNull(), filter.canStop) << filter.name;
  }
}

}  // namespace
