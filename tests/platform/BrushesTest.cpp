// Brushes, transforms and blend modes against cairo.
#include <cairo.h>

#include <cmath>

#include "tests/platform/GraphicsTest.h"

namespace {

// The angle is in radians, about 28.6 degrees, which gives a cosine near 0.878 and a sine near
// 0.479. Off the axes, pixel centres fall between those of the source, so the turned rows have to
// mix neighbours.
constexpr double kTurn = 0.5;

// Pixels from a formula, no two neighbours alike; premultiplied.
std::vector<uint32_t> MakePixels(D2D1_SIZE_U size, bool isOpaque, uint32_t seed) {
  // Unsigned arithmetic wraps and the formula holds no state, so a seed gives the same picture on
  // each run and a failure can be repeated.
  std::vector<uint32_t> pixels(size.width * size.height);
  for (uint32_t i = 0; i < pixels.size(); ++i) {
    uint32_t bits = (i + seed) * 2654435761u ^ seed * 40503u;
    // The low bits of a product depend only on the low bits of i + seed, so without this fold the
    // blue byte would repeat every 256 pixels.
    bits ^= bits >> 15;
    const uint32_t alpha = isOpaque ? 255 : bits >> 24;
    pixels[i] = alpha << 24;
    // Premultiplying rounds down, so no colour exceeds its alpha: 200 at alpha 128 becomes 200 *
    // 128 / 255 = 100. The shifts 0, 8 and 16 are blue, green and red.
    for (int shift : {0, 8, 16}) pixels[i] |= ((bits >> shift & 0xFF) * alpha / 255) << shift;
  }
  return pixels;
}

// Gives the greatest distance between two channels of the same pixel, not a sum, so one bad pixel
// is enough to fail. Vectors of different length start at 999, which is above the largest real
// distance of 255 and above the tolerances used here.
int Difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
  int worst = a.size() == b.size() ? 0 : 999;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
    for (int shift : {0, 8, 16, 24})
      worst = std::max(
          worst, std::abs(static_cast<int>(a[i] >> shift & 0xFF) - static_cast<int>(b[i] >> shift & 0xFF)));
  return worst;
}

// Cairo draws straight into the vector's memory, so there is nothing to copy back, but the vector
// must not grow or be replaced while the surface lives. Rows are width * 4 bytes apart, without
// padding, which matches the layout that MakePixels and Difference use.
class CairoPicture {
 public:
  CairoPicture(D2D1_SIZE_U size, std::vector<uint32_t> start)
      : pixels(std::move(start)),
        surface(cairo_image_surface_create_for_data(
            reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_ARGB32,
            static_cast<int>(size.width), static_cast<int>(size.height), static_cast<int>(size.width) * 4)) {}
  // The body runs before the members go, so the surface is given up while its pixels still exist.
  ~CairoPicture() { cairo_surface_destroy(surface); }

  // This has to stay declared ahead of the surface: members are initialised in the order of their
  // declaration, and the surface takes the address of these pixels.
  std::vector<uint32_t> pixels;
  cairo_surface_t* surface;
};

class BrushesTest : public GraphicsTest {
 protected:
  // What draw(context) leaves on a transparent ground.
  template <class Work>
  std::vector<uint32_t> Paint(D2D1_SIZE_U size, const Work& work,
                              DXGI_FORMAT format = DXGI_FORMAT_B8G8R8A8_UNORM) {
    // The work draws into a bitmap of the chosen format, and the base class then draws that bitmap
    // to get 32-bit pixels. A target of 16 bits a channel can therefore be compared with the same
    // expected values as one of bytes.
    ComPtr<ID2D1Bitmap1> target;
    auto kind = Kind(format, D2D1_BITMAP_OPTIONS_TARGET);
    EXPECT_EQ(context->CreateBitmap(size, nullptr, 0, &kind, target.Put()), S_OK);
    context->SetTarget(target.Get());
    context->Clear();
    work(*context.Get());
    // Drawing calls such as FillRectangle return nothing; Direct2D reports their failure here.
    EXPECT_EQ(context->EndDraw(), S_OK);
    return Draw(size, target.Get());
  }
  // The effect's own pointer ends with this method while callers go on to draw the output, so the
  // returned image must keep alive what it is made from. Inputs are bound in the order of the
  // list: for the blends, the lower picture first and the upper one second.
  ComPtr<ID2D1Image> Apply(const GUID& id, uint32_t property, auto value, std::vector<ID2D1Image*> inputs) {
    ComPtr<ID2D1Effect> effect;
    ComPtr<ID2D1Image> output;
    EXPECT_EQ(context->CreateEffect(id, effect.Put()), S_OK);
    for (uint32_t i = 0; i < inputs.size(); ++i) effect->SetInput(i, inputs[i]);
    // The size of the value comes from its type, so callers must pass exactly the type of the
    // property. A blur takes 2.0f; a plain 2.0 would be eight bytes instead of four.
    EXPECT_EQ(effect->SetValue(property, value), S_OK);
    effect->GetOutput(output.Put());
    return output;
  }
};

// Each matrix is tried in three ways: cairo fills the picture's rectangle, an image brush does the
// same, and the affine effect moves the bitmap without a brush.
TEST_F(BrushesTest, PicturesLieWhereTheyArePut) {
  const D2D1_SIZE_U picture = {40, 30}, ground = {90, 80};
  const float c = std::cos(kTurn), s = std::sin(kTurn);
  // cairo weighs neighbours with 7 bits, and has edges of its own.
  const struct {
    const char* name;
    D2D1_MATRIX_3X2_F matrix;
    // The largest channel difference allowed. It is 0 where pixel centres land on pixel centres:
    // the quarter turn takes (0.5, 0.5) to (39.5, 2.5). Rows that mix neighbours need more.
    int tolerance;
  } rows[] = {{"in place", {1, 0, 0, 1, 0, 0}, 0},
              {"moved", {1, 0, 0, 1, 7, -5}, 0},
              {"by half a pixel", {1, 0, 0, 1, 10.5f, 4.5f}, 1},
              {"by a part", {1, 0, 0, 1, -3.25f, 20.8f}, 3},
              {"mirrored", {-1, 0, 0, 1, 45, 0}, 0},
              {"turned over", {1, 0, 0, -1, 0, 30}, 0},
              {"enlarged", {2, 0, 0, 2, 3, 5}, 1},
              {"stretched", {1.5f, 0, 0, 2.25f, 1, 0.5f}, 3},
              {"a quarter turn", {0, 1, -1, 0, 40, 2}, 0},
              {"turned", {c, s, -s, c, 25, 5}, 20},
              {"turned and enlarged", {2 * c, 2 * s, -2 * s, 2 * c, 25, 5}, 20}};
  for (bool isOpaque : {true, false}) {
    const auto pixels = MakePixels(picture, isOpaque, 3);
    const CairoPicture source(picture, pixels);
    const auto bitmap = Upload(picture, pixels);
    for (auto& row : rows) {
      const D2D1_MATRIX_3X2_F& m = row.matrix;
      CairoPicture expected(ground, std::vector<uint32_t>(ground.width * ground.height));
      cairo_t* cairo = cairo_create(expected.surface);
      // Both libraries list the two factors of x first, then those of y, then the offset, so the
      // six numbers pass over in the same order: x' = x * m11 + y * m21 + dx in either.
      const cairo_matrix_t matrix = {m.m11, m.m12, m.m21, m.m22, m.dx, m.dy};
      cairo_set_matrix(cairo, &matrix);
      // The matrix has to be set before the source, because cairo ties a source to the coordinates
      // in force when it is set. The other way round, the rectangle would move and the picture
      // would not.
      cairo_set_source_surface(cairo, source.surface, 0, 0);
      // Samples beyond the border repeat the edge pixels. Otherwise a picture moved by half a
      // pixel would fade into transparency along its edges.
      cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
      cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_BILINEAR);
      cairo_rectangle(cairo, 0, 0, picture.width, picture.height);
      cairo_fill(cairo);
      cairo_destroy(cairo);

      const auto filled = Paint(ground, [&](ID2D1DeviceContext& on) {
        const D2D1_RECT_F all = {0, 0, 40, 30};
        const D2D1_IMAGE_BRUSH_PROPERTIES properties = {all};
        ComPtr<ID2D1ImageBrush> brush;
        EXPECT_EQ(on.CreateImageBrush(bitmap.Get(), &properties, brush.Put()), S_OK);
        on.SetTransform(m);
        on.FillRectangle(all, brush.Get());
      });
      EXPECT_LE(Difference(filled, expected.pixels), row.tolerance) << row.name;
      // This is measured against the brush and not against cairo, so a difference of 1 is enough
      // even for the turned rows, where cairo may be 20 away.
      const auto moved = Draw(ground, Apply(CLSID_D2D12DAffineTransform, 2, m, {bitmap.Get()}).Get());
      EXPECT_LE(Difference(moved, filled), 1) << row.name << ", by the effect";
    }
  }
}

// A blur makes all of its picture, wherever that lies.
TEST_F(BrushesTest, BlursStayWhereTheirPictureLies) {
  const D2D1_SIZE_U size = {60, 40};
  const auto bitmap = Upload(size, MakePixels(size, true, 3));
  auto blur = [&](ID2D1Image* image) { return Apply(CLSID_D2D1GaussianBlur, 0, 2.0f, {image}); };
  const auto blurred = Draw(size, blur(bitmap.Get()).Get());
  const struct {
    const char* name;
    int x, y;
    D2D1_RECT_F part;
  } rows[] = {{"to the right", 30, 0, {0, 0, 60, 40}},
              {"up and to the left", -20, -10, {0, 0, 60, 40}},
              {"a part", 0, 0, {10, 5, 30, 20}},
              {"a part of what was moved", 10, 10, {5, 5, 30, 20}}};
  for (auto& row : rows) {
    const D2D1_MATRIX_3X2_F matrix = {1, 0, 0, 1, static_cast<float>(row.x), static_cast<float>(row.y)};
    const auto moved = Apply(CLSID_D2D12DAffineTransform, 2, matrix, {bitmap.Get()});
    std::vector<uint32_t> expected(60 * 40);
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 60; ++x) {
        const bool isShown = x >= row.part.left && x < row.part.right && y >= row.part.top &&
                             y < row.part.bottom && x >= row.x && x < row.x + 60 && y >= row.y &&
                             y < row.y + 40;
        // Goes back by the offset to find the source pixel. Moved by (-20, -10), the target's
        // first pixel comes from 10 * 60 + 20 = 620.
        if (isShown) expected[y * 60 + x] = blurred[(y - row.y) * 60 + x - row.x];
      }
    // The transparent ground has to come first, since the second round overwrites the empty pixels
    // of the shared expectation. The picture is opaque, so 0 can only mean that nothing was drawn
    // there.
    for (uint32_t ground : {0u, 0xFF123456u}) {
      if (ground)
        for (uint32_t& pixel : expected) pixel = pixel ? pixel : ground;
      const auto drawn = Paint(size, [&](ID2D1DeviceContext& on) {
        const D2D1_COLOR_F color = {0x12 / 255.0f, 0x34 / 255.0f, 0x56 / 255.0f, 1};
        on.Clear(ground ? &color : nullptr);
        on.DrawImage(blur(moved.Get()).Get(), nullptr, &row.part);
      });
      EXPECT_LE(Difference(drawn, expected), 1) << row.name << ", ground " << ground;
    }
  }
}

// The first matrix has the determinant 1 * 1 - 1 * 1 = 0, two hold a value that is not finite, and
// the determinant of the fourth, 1e-60, is too small for a float. The last can be inverted but
// puts the picture far outside. White pixels make a stray result show.
TEST_F(BrushesTest, MatricesWithoutAWayBackDrawNothing) {
  const auto bitmap = Upload({2, 2}, std::vector<uint32_t>(4, 0xFFFFFFFF));
  for (D2D1_MATRIX_3X2_F matrix : {D2D1_MATRIX_3X2_F{1, 1, 1, 1, 0, 0},
                                   {NAN, 0, 0, 1, 0, 0},
                                   {1, 0, 0, 1, INFINITY, 0},
                                   {1e-30f, 0, 0, 1e-30f, 0, 0},
                                   {1, 0, 0, 1, 1e30f, 0}}) {
    const auto drawn = Draw({3, 3}, Apply(CLSID_D2D12DAffineTransform, 2, matrix, {bitmap.Get()}).Get());
    EXPECT_EQ(drawn, std::vector<uint32_t>(9)) << matrix.m11 << " " << matrix.dx;
  }
}

TEST_F(BrushesTest, TilesRepeatAndMasksAreStretched) {
  // The blue byte numbers the tile's pixels, so the result tells which one was sampled.
  const auto tile = Upload({2, 1}, {0xFF000001, 0xFF000002});
  const auto mask = Upload({2, 1}, {0, 0xFF000000});
  const auto drawn = Paint({8, 2}, [&](ID2D1DeviceContext& on) {
    ComPtr<ID2D1BitmapBrush> brush;
    EXPECT_EQ(on.CreateBitmapBrush(tile.Get(), brush.Put()), S_OK);
    // Without wrapping, the edge pixel would go on and the row would read 1, 2, 2, 2 instead of 1,
    // 2, 1, 2.
    brush->SetExtendModeX(D2D1_EXTEND_MODE_WRAP);
    brush->SetExtendModeY(D2D1_EXTEND_MODE_WRAP);
    on.FillRectangle({0, 0, 8, 1}, brush.Get());
    const D2D1_RECT_F lower = {0, 1, 8, 2};
    // The whole mask, two pixels wide, is stretched over eight. Pixel 2 has its centre at 2.5 / 4
    // = 0.625 in the mask, 0.125 past the centre of the first mask pixel, so its alpha is 0.125 *
    // 255, rounded to 32. The first and last two lie beyond the outer centres and get 0 and 255.
    on.FillOpacityMask(mask.Get(), brush.Get(), &lower, nullptr);
  });
  std::vector<uint32_t> blues, alphas;
  for (size_t i = 0; i < 8; ++i) {
    blues.push_back(drawn[i] & 0xFF);
    alphas.push_back(drawn[i + 8] >> 24);
  }
  EXPECT_EQ(blues, (std::vector<uint32_t>{1, 2, 1, 2, 1, 2, 1, 2}));
  EXPECT_EQ(alphas, (std::vector<uint32_t>{0, 0, 32, 96, 159, 223, 255, 255}));
}

TEST_F(BrushesTest, ColoursMixAsCairoMixesThem) {
  const D2D1_SIZE_U size = {64, 64};
  const struct {
    D2D1_BLEND_MODE mode;
    cairo_operator_t same;
  } rows[] = {{D2D1_BLEND_MODE_MULTIPLY, CAIRO_OPERATOR_MULTIPLY},
              {D2D1_BLEND_MODE_SCREEN, CAIRO_OPERATOR_SCREEN},
              {D2D1_BLEND_MODE_DARKEN, CAIRO_OPERATOR_DARKEN},
              {D2D1_BLEND_MODE_LIGHTEN, CAIRO_OPERATOR_LIGHTEN},
              {D2D1_BLEND_MODE_OVERLAY, CAIRO_OPERATOR_OVERLAY},
              {D2D1_BLEND_MODE_SOFT_LIGHT, CAIRO_OPERATOR_SOFT_LIGHT},
              {D2D1_BLEND_MODE_HARD_LIGHT, CAIRO_OPERATOR_HARD_LIGHT},
              {D2D1_BLEND_MODE_DIFFERENCE, CAIRO_OPERATOR_DIFFERENCE},
              {D2D1_BLEND_MODE_HUE, CAIRO_OPERATOR_HSL_HUE},
              {D2D1_BLEND_MODE_SATURATION, CAIRO_OPERATOR_HSL_SATURATION},
              {D2D1_BLEND_MODE_COLOR, CAIRO_OPERATOR_HSL_COLOR},
              {D2D1_BLEND_MODE_LUMINOSITY, CAIRO_OPERATOR_HSL_LUMINOSITY}};
  for (bool isOpaque : {true, false}) {
    const auto lower = MakePixels(size, isOpaque, 1), upper = MakePixels(size, isOpaque, 2);
    const auto below = Upload(size, lower), above = Upload(size, upper);
    auto mixed = [&](cairo_operator_t same) {
      // Cairo mixes with what the surface already holds, so the result begins as the lower picture
      // and the upper one is painted onto it.
      CairoPicture result(size, lower);
      const CairoPicture source(size, upper);
      cairo_t* cairo = cairo_create(result.surface);
      cairo_set_source_surface(cairo, source.surface, 0, 0);
      cairo_set_operator(cairo, same);
      cairo_paint(cairo);
      cairo_destroy(cairo);
      return result.pixels;
    };
    // Pictures of bytes may be blended in memory; on 16 bits a shader draws.
    auto drawFinely = [&](const ComPtr<ID2D1Image>& image) {
      return Paint(
          size, [&](ID2D1DeviceContext& on) { on.DrawImage(image.Get()); }, DXGI_FORMAT_R16G16B16A16_UNORM);
    };
    auto compare = [&](const ComPtr<ID2D1Image>& image, cairo_operator_t same) {
      const auto expected = mixed(same);
      EXPECT_LE(Difference(Draw(size, image.Get()), expected), 1)
          << "like " << same << ", opaque " << isOpaque;
      EXPECT_LE(Difference(drawFinely(image), expected), 1) << "by a shader";
    };
    // These two modes have no partner in the table, so the two ways of drawing are held against
    // each other. Fixed sums for them are in the test below.
    for (D2D1_BLEND_MODE mode : {D2D1_BLEND_MODE_LINEAR_DODGE, D2D1_BLEND_MODE_LINEAR_BURN}) {
      const auto image = Apply(CLSID_D2D1Blend, 0, mode, {below.Get(), above.Get()});
      EXPECT_LE(Difference(Draw(size, image.Get()), drawFinely(image)), 1) << "mode " << mode;
    }
    for (auto& row : rows) compare(Apply(CLSID_D2D1Blend, 0, row.mode, {below.Get(), above.Get()}), row.same);
    compare(Apply(CLSID_D2D1Composite, 0, D2D1_COMPOSITE_MODE_SOURCE_OVER, {below.Get(), above.Get()}),
            CAIRO_OPERATOR_OVER);
  }
}

// Where only one of them lies it shows as it is.
TEST_F(BrushesTest, SumsPatternsAndPicturesOfOtherSizes) {
  // The pictures overlap in the top left pixel alone. Top right has only the lower one, bottom
  // left only the upper one, and bottom right neither.
  const auto below = Upload({2, 1}, {0xFF406080, 0xFF406080});
  const auto above = Upload({1, 2}, {0xFFE02010, 0xFFE02010});
  auto mix = [&](D2D1_BLEND_MODE mode) {
    return Draw({2, 2}, Apply(CLSID_D2D1Blend, 0, mode, {below.Get(), above.Get()}).Get());
  };
  using Pixels = std::vector<uint32_t>;
  // Dodge adds the channels and stops at 255: 0x40 + 0xE0 gives 0xFF, 0x60 + 0x20 gives 0x80.
  EXPECT_EQ(mix(D2D1_BLEND_MODE_LINEAR_DODGE), (Pixels{0xFFFF8090, 0xFF406080, 0xFFE02010, 0}));
  // Burn adds and takes 255 away, stopping at 0: 0x40 + 0xE0 - 0xFF = 0x21, while green and blue
  // fall below zero.
  EXPECT_EQ(mix(D2D1_BLEND_MODE_LINEAR_BURN), (Pixels{0xFF210000, 0xFF406080, 0xFFE02010, 0}));

  const D2D1_SIZE_U size = {100, 100};
  const auto ground = Upload(size, Pixels(10000, 0xFF0000FF)), veil = Upload(size, Pixels(10000, 0x40400000));
  const auto dissolved =
      Draw(size, Apply(CLSID_D2D1Blend, 0, D2D1_BLEND_MODE_DISSOLVE, {ground.Get(), veil.Get()}).Get());
  const auto shown = std::count(dissolved.begin(), dissolved.end(), 0xFFFF0000);
  // The veil's alpha is 64 of 255, so about 2510 of 10000 pixels should show it. For independent
  // picks the standard deviation is about 43, and 130 allows three of them.
  EXPECT_NEAR(shown, 2510, 130);
  // Each pixel is wholly one colour or the other; a mixture would be missing from both counts.
  EXPECT_EQ(std::count(dissolved.begin(), dissolved.end(), 0xFF0000FF), 10000 - shown);
}

TEST_F(BrushesTest, LinesHaveTheirPlaceInTheMiddle) {
  constexpr D2D1_SIZE_U kSize = {12, 10};
  // At half opacity, a pixel painted twice, such as the corner of a rectangle, would come out
  // denser than cairo's.
  constexpr D2D1_COLOR_F kColor = {1, 0.5f, 0, 0.5f};
  const struct {
    const char* name;
    std::function<void(ID2D1DeviceContext&, ID2D1Brush*)> draw;
    std::function<void(cairo_t*)> expected;
  } rows[] = {
      {"across",
       [](auto& on, auto* brush) {
         on.DrawLine({2, 3.5f}, {9, 3.5f}, brush);
       },
       [](cairo_t* on) { cairo_move_to(on, 2, 3.5), cairo_line_to(on, 9, 3.5); }},
      {"down, between pixels",
       [](auto& on, auto* brush) {
         // Three wide around x = 4, the line covers 2.5 to 5.5: columns 3 and 4 in full, 2 and 5
         // by half. It also runs upwards, which must make no difference.
         on.DrawLine({4, 8}, {4, 1}, brush, 3);
       },
       [](cairo_t* on) { cairo_move_to(on, 4, 8), cairo_line_to(on, 4, 1), cairo_set_line_width(on, 3); }},
      {"slanted",
       [](auto& on, auto* brush) {
         on.DrawLine({1, 1}, {9, 8}, brush, 2);
       },
       [](cairo_t* on) { cairo_move_to(on, 1, 1), cairo_line_to(on, 9, 8), cairo_set_line_width(on, 2); }},
      {"no line",
       [](auto& on, auto* brush) {
         on.DrawLine({3, 3}, {3, 3}, brush);
       },
       [](cairo_t*) {}},
      {"a rectangle",
       [](auto& on, auto* brush) {
         // Direct2D takes right and bottom edges where cairo takes width and height: 8.5 - 1.5 = 7
         // and 7.5 - 2.5 = 5.
         on.DrawRectangle({1.5f, 2.5f, 8.5f, 7.5f}, brush);
       },
       [](cairo_t* on) { cairo_rectangle(on, 1.5, 2.5, 7, 5); }},
  };
  for (auto& row : rows) {
    const auto ours = Paint(kSize, [&](ID2D1DeviceContext& on) {
      ComPtr<ID2D1SolidColorBrush> brush;
      EXPECT_EQ(on.CreateSolidColorBrush(kColor, brush.Put()), S_OK);
      row.draw(on, brush.Get());
    });
    CairoPicture theirs(kSize, std::vector<uint32_t>(kSize.width * kSize.height));
    cairo_t* on = cairo_create(theirs.surface);
    cairo_set_source_rgba(on, kColor.r, kColor.g, kColor.b, kColor.a);
    // Cairo's own default is 2, Direct2D's is 1. It is set before the row's function so that a row
    // can replace it.
    cairo_set_line_width(on, 1);
    row.expected(on);
    cairo_stroke(on);
    cairo_destroy(on);
    cairo_surface_flush(theirs.surface);
    EXPECT_LE(Difference(ours, theirs.pixels), std::string(row.name) == "slanted" ? 20 : 1) << row.name;
  }
}

}  // namespace
