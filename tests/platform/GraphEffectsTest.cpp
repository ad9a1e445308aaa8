// The effects that others put into their graphs.
#include <cmath>
#include <functional>

#include "tests/platform/GraphicsTest.h"

namespace {

using Row = std::vector<int>;
using Row32 = std::vector<uint32_t>;
// Greys are 0 to 255, so this can't be mistaken for one.
constexpr int kNothing = -1;

class GraphEffectsTest : public GraphicsTest {
 protected:
  // Makes an effect whose property 0 is `value`: the factors of a scale, the coefficients of a
  // composite or the mode of a border. Each row of greys becomes an opaque picture one pixel high;
  // with no rows the caller sets the inputs.
  template <class Value>
  ComPtr<ID2D1Effect> Make(const GUID& id, const Value& value, const std::vector<Row>& inputs) {
    ComPtr<ID2D1Effect> effect;
    EXPECT_EQ(context->CreateEffect(id, effect.Put()), S_OK);
    EXPECT_EQ(effect->SetValue(0, value), S_OK);
    for (uint32_t i = 0; i < inputs.size(); ++i) {
      std::vector<uint32_t> pixels;
      for (int grey : inputs[i]) pixels.push_back(0xFF000000 | static_cast<uint32_t>(grey) * 0x10101);
      effect->SetInput(i, Upload({static_cast<uint32_t>(pixels.size()), 1}, pixels).Get());
    }
    return effect;
  }
  // The first greys of what comes out, and `kNothing` behind its end.
  Row Greys(ID2D1Effect& effect, uint32_t count) {
    ComPtr<ID2D1Image> output;
    effect.GetOutput(output.Put());
    Row greys;
    // A pixel with no alpha was not drawn on. Callers ask for one pixel more than they expect, to
    // see where the picture ends.
    for (uint32_t pixel : Draw({count, 1}, output.Get()))
      greys.push_back(pixel >> 24 ? static_cast<int>(pixel & 0xFF) : kNothing);
    return greys;
  }
};

// A smaller pixel is the mean of what it covers. At 2/3 that is 1.5 pixels: (0 + 0.5 * 30) / 1.5 =
// 10. At 0.3, four pixels make 1.2, so there are two, and the second covers only the rest of the
// 40. However small the factor, one pixel is left, here the mean 25. Doubled, the centers lie at
// 0.25 and 0.75 of a pixel, which gives 0, 10, 30 and 40. A huge factor must not overflow the
// size.
TEST_F(GraphEffectsTest, SmallerPicturesAreMeansAndLargerOnesGoLinearly) {
  struct {
    const char* name;
    Row input;
    float scale;
    Row expected;
  } rows[] = {
      {"half", {10, 20, 30, 40}, 0.5f, {15, 35, kNothing}},
      {"parts of pixels", {0, 30, 60}, 2 / 3.0f, {10, 50, kNothing}},
      {"a smaller last pixel", {10, 10, 10, 40}, 0.3f, {13, 40, kNothing}},
      {"nearly nothing", {10, 20, 30, 40}, 1e-9f, {25, kNothing}},
      {"double", {0, 40}, 2, {0, 10, 30, 40, kNothing}},
      {"as it is", {10, 20, 30}, 1, {10, 20, 30, kNothing}},
      {"wild", {10, 20}, 1e30f, {10, 10}},
  };
  for (auto& row : rows) {
    auto effect = Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{row.scale, 1}, {row.input});
    EXPECT_EQ(Greys(*effect.Get(), static_cast<uint32_t>(row.expected.size())), row.expected) << row.name;
  }
  // In single precision a little more than 251 pixels.
  auto effect = Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{251 / 501.0f, 1}, {Row(501, 7)});
  // Index 250 is the last pixel. The tiny excess must not add another, though 1.2 pixels above
  // became two.
  EXPECT_EQ(Greys(*effect.Get(), 252)[250], 7);
  EXPECT_EQ(Greys(*effect.Get(), 252)[251], kNothing);
}

// Loops over rows draw on a cleared picture, and shaders over another one. Both keep to the formula.
TEST_F(GraphEffectsTest, RowsAndShadersMakeTheSamePicture) {
  constexpr D2D1_SIZE_U kSize = {310, 40};
  Row32 pixels(kSize.width * kSize.height);
  // The product wraps and scatters the bits, so neighbours differ strongly. Shifting by 8 leaves
  // the 24 bits of color under a full alpha.
  for (uint32_t i = 0; i < pixels.size(); ++i) pixels[i] = 0xFF000000 | (i * 2654435761u >> 8);
  const auto photo = Upload(kSize, pixels);
  auto channel = [&](const Row32& picture, D2D1_SIZE_U size, int x, int y, int shift) {
    x = std::clamp(x, 0, static_cast<int>(size.width) - 1),
    y = std::clamp(y, 0, static_cast<int>(size.height) - 1);
    return static_cast<double>(
        picture[static_cast<size_t>(y) * size.width + static_cast<size_t>(x)] >> shift & 255);
  };
  auto compare = [&](ID2D1Effect& effect, D2D1_SIZE_U size, const std::string& name,
                     const std::function<double(int x, int y, int shift)>& expected) {
    ComPtr<ID2D1Image> output;
    effect.GetOutput(output.Put());
    // The grey ground makes this the drawing over another picture, while Draw() of the output
    // starts from a cleared one. The second Draw() just reads the ground back.
    const auto ground = Upload(size, Row32(size.width * size.height, 0xFF808080));
    context->SetTarget(ground.Get());
    context->DrawImage(output.Get());
    EXPECT_EQ(context->EndDraw(), S_OK);
    const Row32 byRows = Draw(size, output.Get()), byShader = Draw(size, ground.Get());
    double worst[2] = {};
    for (int y = 0; y < static_cast<int>(size.height); ++y)
      for (int x = 0; x < static_cast<int>(size.width); ++x)
        for (int shift : {0, 8, 16})
          for (auto* drawn : {&byRows, &byShader})
            worst[drawn == &byShader] =
                std::max(worst[drawn == &byShader],
                         std::abs(channel(*drawn, size, x, y, shift) - expected(x, y, shift)));
    // Less than one step of 255 allows for different rounding and nothing more.
    EXPECT_LT(worst[0], 1) << name << ", rows";
    EXPECT_LT(worst[1], 1) << name << ", shader";
  };

  for (float scale : {0.5f, 0.37f, 0.05f, 1.7f, 2.0f, 155 / 310.5f}) {
    auto effect = Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{scale, scale}, {});
    effect->SetInput(0, photo.Get());
    // `step` is how many source pixels one drawn pixel spans, and `reach` is half the width of the
    // window it averages. The window is never narrower than one pixel, which makes enlarging
    // linear: at 2, pixel 1 has its center at 0.75 and covers 0.25 to 1.25, so three quarters of
    // pixel 0 and one quarter of pixel 1.
    const double step = 1 / scale, reach = std::max(step, 1.0) / 2;
    // The cast drops a last pixel that is covered only in part.
    const D2D1_SIZE_U size = {static_cast<uint32_t>(310 * scale), static_cast<uint32_t>(40 * scale)};
    compare(*effect.Get(), size, std::to_string(scale), [&](int x, int y, int shift) {
      double sum = 0, all = 0;
      // The window is cut at the edges of the picture, so the sum is divided by the area that is
      // left.
      const double left = std::max((x + 0.5) * step - reach, 0.0),
                   right = std::min((x + 0.5) * step + reach, 310.0),
                   top = std::max((y + 0.5) * step - reach, 0.0),
                   bottom = std::min((y + 0.5) * step + reach, 40.0);
      for (int j = static_cast<int>(top); j < bottom; ++j)
        for (int i = static_cast<int>(left); i < right; ++i) {
          // The area of source pixel (i, j) that lies in the window.
          const double share = (std::min(right, i + 1.0) - std::max<double>(left, i)) *
                               (std::min(bottom, j + 1.0) - std::max<double>(top, j));
          sum += share * channel(pixels, kSize, i, j, shift);
          all += share;
        }
      return sum / all;
    });
  }

  // The pixels in reverse order are the picture turned by 180 degrees, hence 309 - x and 39 - y
  // below.
  const auto other = Upload(kSize, Row32(pixels.rbegin(), pixels.rend()));
  for (D2D1_VECTOR_4F c : {D2D1_VECTOR_4F{1, 0, 0, 0}, {0.5f, 1, 1, -0.3f}, {0, 1, 2, -1}}) {
    auto effect = Make(CLSID_D2D1ArithmeticComposite, c, {});
    effect->SetInput(0, photo.Get());
    effect->SetInput(1, other.Get());
    compare(*effect.Get(), kSize, std::to_string(c.x), [&](int x, int y, int shift) {
      const double a = channel(pixels, kSize, x, y, shift),
                   b = channel(pixels, kSize, 309 - x, 39 - y, shift);
      // The formula is meant for channels from 0 to 1. With 0 to 255 the product is divided by 255
      // once and the constant multiplied by it.
      return std::clamp(c.x * a * b / 255 + c.y * a + c.z * b + c.w * 255, 0.0, 255.0);
    });
  }
}

// What was made smaller and large again ends a little beyond what the device can hold.
TEST_F(GraphEffectsTest, PicturesMayBeAsLargeAsTheDeviceAllows) {
  const uint32_t width = context->GetMaximumBitmapSize();
  std::vector<ComPtr<ID2D1Effect>> effects;
  ComPtr<ID2D1Image> output;
  for (float scale : {0.1726f, 1 / 0.1726f, 0.1f}) {
    effects.push_back(Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{scale, 1}, {}));
    // The first effect gets the uploaded row, each further one the output of the one before it.
    // The last factor brings the result back to a size that can be drawn and read.
    effects.back()->SetInput(0, output ? output.Get() : Upload({width, 1}, Row32(width, 0xFF070707)).Get());
    effects.back()->GetOutput(output.Put());
  }
  EXPECT_EQ(Draw({width / 10, 1}, output.Get()), Row32(width / 10, 0xFF070707));
}

TEST_F(GraphEffectsTest, AFactorThatIsNoneFailsTheDrawing) {
  auto target = Upload({1, 1}, {0});
  // Setting such a factor still succeeds in Make(). The failure has to come from the drawing.
  for (float scale : {0.0f, -1.0f, NAN, INFINITY}) {
    auto effect = Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{1, scale}, {{10, 20}});
    ComPtr<ID2D1Image> output;
    effect->GetOutput(output.Put());
    context->BeginDraw();
    context->SetTarget(target.Get());
    context->DrawImage(output.Get());
    EXPECT_TRUE(FAILED(context->EndDraw())) << scale;
  }
}

TEST_F(GraphEffectsTest, WhatAPictureLosesIsKeptAndGivenBack) {
  const Row coarse = {100, 100, 100}, photo = {90, 100, 255};
  // Keeps half the difference around the middle: for 90 and 100 that is -5 + 127.5 = 122.5.
  // `rebuilt` gives 100 + 2 * 122.5 - 255 = 90. Rounded to whole steps in between, it would be 89
  // or 91, so the picture between the effects has to be finer than 8 bits.
  auto detail = Make(CLSID_D2D1ArithmeticComposite, D2D1_VECTOR_4F{0, -0.5f, 0.5f, 0.5f}, {coarse, photo});
  auto rebuilt = Make(CLSID_D2D1ArithmeticComposite, D2D1_VECTOR_4F{0, 1, 2, -1}, {coarse});
  ComPtr<ID2D1Image> kept;
  detail->GetOutput(kept.Put());
  rebuilt->SetInput(1, kept.Get());
  EXPECT_EQ(Greys(*rebuilt.Get(), 4), Row({90, 100, 255, kNothing}));
  // 51 * 100 / 255 = 20. The inputs are one and two pixels wide, and the result ends with the
  // narrower one.
  auto product = Make(CLSID_D2D1ArithmeticComposite, D2D1_VECTOR_4F{1, 0, 0, 0}, {{51}, {100, 100}});
  EXPECT_EQ(Greys(*product.Get(), 2), Row({20, kNothing}));
}

// Nothing is drawn for a border, also in the middle of a graph and at its end.
TEST_F(GraphEffectsTest, BordersHandTheirInputOn) {
  auto border = Make(CLSID_D2D1Border, D2D1_BORDER_EDGE_MODE_CLAMP, {{10, 20}});
  EXPECT_EQ(Greys(*border.Get(), 3), Row({10, 20, kNothing}));
  auto larger = Make(CLSID_D2D1Scale, D2D1_VECTOR_2F{2, 1}, {});
  ComPtr<ID2D1Image> output;
  border->GetOutput(output.Put());
  larger->SetInput(0, output.Get());
  ComPtr<ID2D1Image> end;
  larger->GetOutput(end.Put());
  border = Make(CLSID_D2D1Border, D2D1_BORDER_EDGE_MODE_CLAMP, {});
  border->SetInput(0, end.Get());
  // Doubling {10, 20} gives 10, 12.5, 17.5 and 20, rounded up at the halves.
  EXPECT_EQ(Greys(*border.Get(), 5), Row({10, 13, 18, 20, kNothing}));
  border->SetInput(0, nullptr);
  EXPECT_EQ(Greys(*border.Get(), 1), Row({kNothing}));
}

TEST_F(GraphEffectsTest, TablesOfFloatsAreReadAsOpaqueColors) {
  // The alphas 0 and 7 are ignored and come out as FF. 0.2 * 255 = 51 is 0x33, and 0.4 gives 0x66.
  const float texels[] = {0.2f, 0.2f, 0.2f, 0, 0.4f, 0.4f, 0.4f, 7};
  D2D1_BITMAP_PROPERTIES1 kind = {
      {DXGI_FORMAT_R32G32B32A32_FLOAT, D2D1_ALPHA_MODE_IGNORE}, 0, 0, D2D1_BITMAP_OPTIONS_NONE, nullptr};
  ComPtr<ID2D1Bitmap1> table;
  // 32 is the length of a row in bytes: two texels of four floats.
  ASSERT_EQ(context->CreateBitmap({2, 1}, texels, 32, &kind, table.Put()), S_OK);
  EXPECT_EQ(Draw({2, 1}, table.Get()), (std::vector<uint32_t>{0xFF333333, 0xFF666666}));
  // Such a bitmap can be read but not drawn on.
  kind.bitmapOptions = D2D1_BITMAP_OPTIONS_TARGET;
  EXPECT_EQ(context->CreateBitmap({2, 1}, texels, 32, &kind, table.Put()), E_INVALIDARG);
}

}  // namespace
