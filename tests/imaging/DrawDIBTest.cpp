/*
 * Checks drawing images and sections into a device context, at their own size, enlarged, shrunk or
 * cut to a part. Each test draws on a Canvas, a 32-bit section filled with 1, and reads it back
 * from the top, so a pixel that wasn't touched is still 1. Most images are greys, for which the
 * blue channel tells enough. The later tests follow the corrections made on the way, clipping
 * colours, gamma and colour transform, and the palette that sections take from the context.
 */
#include "imaging/drawing/DrawDIB.h"

#include <array>

#include "ImagingTest.h"
#include "imaging/conversion/ColorTransform.h"
#include "imaging/conversion/GammaTable.h"
#include "imaging/drawing/DIBSections.h"
#include "imaging/drawing/DrawDIBScaled.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

using Rows = std::vector<std::vector<int>>;

struct DrawDIB : ImagingTest {
  // Greys, the uppermost row first.
  static CDIBHandle Make(const Rows& rows, int bits = 24) {
    CDIBHandle dib = NewDIB(
        {.width = static_cast<int>(rows[0].size()), .height = static_cast<int>(rows.size()), .bits = bits});
    // Turns the order round, as the first of the given rows belongs in the last memory row. Each
    // byte of a pixel gets the same value, which is why this works only for depths of whole bytes.
    for (int y = 0; y < dib->GetHeight(); ++y)
      for (int x = 0; x < dib->GetWidth(); ++x)
        std::memset(dib->GetRow(dib->GetHeight() - 1 - y) + x * bits / 8, rows[y][x], bits / 8);
    return dib;
  }

  // Points at the pixels of the image, which therefore has to outlive the drawing call.
  static DrawSource SourceOf(const CDIBHandle& dib) {
    return {dib->GetInfoHeader(), dib->GetBits(), dib->GetPalette()};
  }
};

// A context over a section that is all 1, and what is on it afterwards.
struct Canvas {
  // The negative height puts the uppermost row first in memory, so that Pixel and Blue can count y
  // from the top. The context and the bits pointer are set by their initializers before this body
  // uses them.
  Canvas(int width, int height) : info{{.biSize = 40, .biWidth = width, .biHeight = -height, .biPlanes = 1}} {
    info.header.biBitCount = 32;
    bitmap = CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, &bits, nullptr, 0);
    old = SelectObject(dc, bitmap);
    std::memset(bits, 1, static_cast<size_t>(4 * width) * height);
  }
  ~Canvas() {
    // Has to come first: GDI doesn't delete a bitmap that is still selected into a context.
    SelectObject(dc, old);
    DeleteObject(bitmap);
    DeleteDC(dc);
  }
  std::array<int, 3> Pixel(int x, int y) const {
    // Four bytes per pixel leave no padding, so the width alone gives the start of a row. The
    // fourth byte is not reported.
    auto* p = static_cast<BYTE*>(bits) + 4 * (y * info.header.biWidth + x);
    return {p[0], p[1], p[2]};
  }
  Rows Blue() const {
    // The height was stored negative and is turned back here.
    Rows rows(-info.header.biHeight);
    for (size_t y = 0; y < rows.size(); ++y)
      for (int x = 0; x < info.header.biWidth; ++x) rows[y].push_back(Pixel(x, static_cast<int>(y))[0]);
    return rows;
  }

  SectionInfo info;
  HDC dc = CreateCompatibleDC(nullptr);
  void* bits = nullptr;
  HBITMAP bitmap;
  HGDIOBJ old;
};

TEST_F(DrawDIB, ScalesIntoTheRectangle) {
  // Shrinking averages: 10, 20, 50 and 60 make 35. Enlarging blends in half steps, so 0 and 80
  // give 0, 40, 80, 80, and downwards the rows 0, 0, 20, 40 in the first column. An image that
  // would grow on one side and shrink on the other is refused and leaves the canvas alone.
  struct {
    const char* name;
    Rows image;
    RECT rect;
    bool drawn;
    Rows canvas;
  } rows[] = {
      {"as it is", {{10, 20}, {30, 40}}, {1, 0, 3, 2}, true, {{1, 10, 20, 1}, {1, 30, 40, 1}}},
      // Towards the next pixel, and flat behind the last; rows are built from the lowest one up.
      {"larger",
       {{0, 80}, {40, 120}},
       {0, 0, 4, 4},
       true,
       {{0, 40, 80, 80}, {0, 40, 80, 80}, {20, 60, 100, 100}, {40, 80, 120, 120}}},
      {"smaller", {{10, 20, 30, 40}, {50, 60, 70, 80}}, {1, 1, 3, 2}, true, {{1, 1, 1, 1}, {1, 35, 55, 1}}},
      {"wider and lower", {{10, 20}, {30, 40}}, {0, 0, 3, 1}, false, {{1, 1, 1, 1}}},
      {"nothing", {{10}}, {2, 1, 2, 1}, false, {{1, 1, 1, 1}}},
  };
  for (auto& row : rows) {
    Canvas canvas(4, static_cast<int>(row.canvas.size()));
    EXPECT_EQ(DrawDIBToRect(Make(row.image), canvas.dc, row.rect), row.drawn) << row.name;
    EXPECT_EQ(canvas.Blue(), row.canvas) << row.name;
  }
}

TEST_F(DrawDIB, LetsThePlatformScale) {
  CDIBHandle dib = Make({{10, 20}, {30, 40}}, 8);
  Canvas canvas(4, 2);
  // Inside a test the plain name means the fixture, so the function needs the leading colons.
  EXPECT_TRUE(::DrawDIB(dib, canvas.dc, {0, 0, 4, 2}, COLORONCOLOR));
  EXPECT_EQ(canvas.Blue(), (Rows{{10, 10, 20, 20}, {30, 30, 40, 40}}));
  EXPECT_TRUE(::DrawDIB(dib, canvas.dc, {2, 0, 4, 2}));
  // The second call draws at the image's own size into the right half; the left half still shows
  // the first.
  EXPECT_EQ(canvas.Blue(), (Rows{{10, 10, 10, 20}, {30, 30, 30, 40}}));
  EXPECT_FALSE(::DrawDIB(dib, nullptr, {0, 0, 4, 2}));
  EXPECT_FALSE(::DrawDIB({}, canvas.dc, {0, 0, 4, 2}));
}

TEST_F(DrawDIB, DrawsPartsFromEitherEnd) {
  CDIBHandle dib = Make({{10, 20, 30}, {40, 50, 60}, {70, 80, 90}});
  // The same place 0, 0 means the uppermost row when counted from the top and the lowest when
  // counted as stored: 20 lies in the first, 70 in the second. A part that begins outside the
  // image draws nothing and answers 0.
  struct {
    const char* name;
    int x, y;
    bool fromTop;
    int answer;
    Rows canvas;
  } rows[] = {
      {"upper right", 1, 0, true, 4, {{20, 20}, {20, 20}}},
      {"counted as stored", 0, 0, false, 4, {{70, 70}, {70, 70}}},
      {"past the right edge", 3, 0, true, 0, {{1, 1}, {1, 1}}},
      {"past the lower edge", 0, 3, true, 0, {{1, 1}, {1, 1}}},
      {"before the left edge", -1, 0, true, 0, {{1, 1}, {1, 1}}},
  };
  for (auto& row : rows) {
    Canvas canvas(2, 2);
    DrawSource source = SourceOf(dib);
    // The target is 4 rows high on a canvas of 2. The answer counts all 4, although only half of
    // them are visible.
    int drawn = DrawDIBReplicated({canvas.dc, 0, 0, 2, 4}, source, {row.x, row.y, 1, 1, row.fromTop});
    EXPECT_EQ(drawn, row.answer) << row.name;
    EXPECT_EQ(canvas.Blue(), row.canvas) << row.name;
  }
}

TEST_F(DrawDIB, RefusesDepthsThatItCannotRead) {
  Canvas canvas(4, 4);
  DIBShape shapes[] = {{.width = 4, .height = 4, .bits = 32},
                       {.width = 4, .height = 4, .bits = 64},
                       {.width = 4, .height = 4, .bits = 16, .grey16 = true}};
  for (auto& shape : shapes)
    for (int side : {2, 4, 8}) EXPECT_FALSE(DrawDIBToRect(MakePattern(shape), canvas.dc, {0, 0, side, side}));
  EXPECT_FALSE(DrawDIBToRect({}, canvas.dc, {0, 0, 1, 1}));
  EXPECT_EQ(canvas.Blue()[0][0], 1);
}

TEST_F(DrawDIB, ShowsClippedColours) {
  // Bytes are blue, green, red. White turns red and black turns green. With one channel at its
  // limit the colour goes a third of the way: 90, 255, 120 becomes 60, 170, 80 + 85.
  struct {
    std::array<BYTE, 3> pixel;
    std::array<int, 3> shown;
  } rows[] = {{{255, 255, 255}, {0, 0, 255}},
              {{0, 0, 0}, {0, 255, 0}},
              {{90, 255, 120}, {60, 170, 165}},
              {{90, 0, 120}, {60, 85, 80}},
              {{90, 100, 110}, {90, 100, 110}}};
  for (auto& row : rows) {
    CDIBHandle dib = NewDIB({.width = 2, .height = 2});
    // All four pixels are equal, so shrinking them to one doesn't change the colour before it is
    // marked.
    for (int i = 0; i < 4; ++i) dib->SetPixel24(i / 2, i % 2, row.pixel.data());
    Canvas canvas(1, 1);
    DrawCorrections corrections{.clipping = {.shadows = true}};
    EXPECT_EQ(DrawDIBShrunk({canvas.dc, 0, 0, 1, 1}, SourceOf(dib), {0, 0, 2, 2, true}, corrections), 1);
    EXPECT_EQ(canvas.Pixel(0, 0), row.shown) << int{row.pixel[1]};
  }
}

TEST_F(DrawDIB, CorrectsWhatItBuilt) {
  // Stands in for a colour transform only to record what it is shown; by answering false it keeps
  // the transform from being applied.
  struct Negative : CColorTransform {
    bool IsEnabled(const BYTE* bits, int height, int width) override {
      // Sees what the gamma table left.
      seen = bits[0] + 1000 * height + 10000 * width;
      return false;
    }
    std::u16string GetDestinationProfilePath() override { return {}; }
    std::u16string GetProofProfilePath() override { return {}; }
    DWORD GetIntent() override { return 0; }
    bool IsProofing() override { return false; }
    bool IsGamutCheck() override { return false; }
    int seen = 0;
  };
  CGammaTable gamma;
  gamma.SetGamma(2.2);
  auto transform = std::make_shared<Negative>();
  Canvas canvas(2, 1);
  PixelBlock kept;
  CDIBHandle dib = Make({{128, 128, 128, 128}, {128, 128, 128, 128}});
  EXPECT_EQ(DrawDIBShrunk({canvas.dc, 0, 0, 2, 1}, SourceOf(dib), {0, 0, 4, 2, true},
                          {.gamma = &gamma, .transform = transform}, &kept),
            1);
  // Gamma 2.2 turns 128 into 255 * (128 / 255) ^ (1 / 2.2), cut to 186.
  EXPECT_EQ(canvas.Blue(), (Rows{{186, 186}}));
  // 186 + 1000 * 1 + 10000 * 2: the transform sees the shrunken block of 2 by 1, after gamma.
  EXPECT_EQ(transform->seen, 21186);
  ASSERT_TRUE(kept);
  // The last byte of the second pixel, in a block that holds the corrected pixels and not the
  // source's.
  EXPECT_EQ(kept[5], 186);
}

TEST_F(DrawDIB, SectionsTakeTheContextsColours) {
  HBITMAP bitmap = Make({{1, 2}, {1, 2}}, 8)->CreateDIBSection();
  // LOGPALETTE has room for one entry, and the second has to follow it directly in memory. Its
  // fields run red, green, blue, so index 1 shows a blue of 90.
  struct {
    LOGPALETTE head = {0x300, 2, {{0, 0, 0, 0}}};
    PALETTEENTRY more = {70, 80, 90, 0};
  } colors;
  HPALETTE palette = CreatePalette(&colors.head);
  Canvas canvas(4, 2);
  // The drawing functions for sections look colours up in the context's palette, not in the
  // section's own grey ramp, so it must be selected first.
  SelectPalette(canvas.dc, palette, FALSE);
  // Index 2 isn't in the palette.
  EXPECT_EQ(DrawDIBSectionReplicated({canvas.dc, 0, 0, 4, 2}, bitmap, {0, 0, 2, 2, true}), 2);
  // An index beyond the palette is drawn as black.
  EXPECT_EQ(canvas.Blue(), (Rows{{90, 90, 0, 0}, {90, 90, 0, 0}}));
  EXPECT_EQ(DrawDIBSectionEnlarged({canvas.dc, 0, 0, 4, 2}, bitmap, {0, 0, 2, 2, true}), 2);
  EXPECT_EQ(canvas.Blue()[1], (std::vector<int>{90, 45, 0, 0}));
  EXPECT_EQ(DrawDIBSectionShrunk({canvas.dc, 0, 0, 1, 1}, bitmap, {0, 0, 2, 2, true}), 1);
  // The average of the colours 90, 80, 70 and black, not of the indices 1 and 2.
  EXPECT_EQ(canvas.Pixel(0, 0), (std::array{45, 40, 35}));
  DeleteObject(bitmap);
  // A deleted bitmap is answered with 0 rows.
  EXPECT_EQ(DrawDIBSectionShrunk({canvas.dc, 0, 0, 1, 1}, bitmap, {0, 0, 2, 2, true}), 0);
  DeleteObject(palette);
}

}  // namespace
