// The effects that change each colour by itself, with a shader and without.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "tests/platform/GraphicsTest.h"

namespace {

using Table = std::vector<float>;

class ColorEffectsTest : public GraphicsTest {
 protected:
  ComPtr<ID2D1Effect> Make(const GUID& id) {
    ComPtr<ID2D1Effect> effect;
    EXPECT_EQ(context->CreateEffect(id, effect.Put()), S_OK);
    return effect;
  }
  ComPtr<ID2D1Effect> MakeTransfer(const GUID& id, const Table& table) {
    auto effect = Make(id);
    // These are the tables for red, green and blue. Alpha keeps its default, so the results can be
    // compared with the alpha of the input.
    for (uint32_t property : {0, 2, 4}) Set(*effect.Get(), property, table);
    return effect;
  }
  static HRESULT Set(ID2D1Effect& effect, uint32_t property, const Table& table) {
    // The length of a table varies, so it goes in as raw bytes with a size, not through the
    // overload that takes the size from a type.
    return effect.SetValue(property, D2D1_PROPERTY_TYPE_UNKNOWN, reinterpret_cast<const BYTE*>(table.data()),
                           static_cast<uint32_t>(table.size() * sizeof(float)));
  }
  // The pixels by row loops, or by a shader behind a picture of 16 bits.
  std::vector<uint32_t> Change(const ComPtr<ID2D1Effect>& effect, const std::vector<uint32_t>& pixels,
                               bool withShader) {
    const D2D1_SIZE_U size = {static_cast<uint32_t>(pixels.size()), 1};
    ComPtr<ID2D1Image> image = ComPtr<ID2D1Image>::Share(Upload(size, pixels).Get()), output;
    auto blur = Make(CLSID_D2D1GaussianBlur);
    if (withShader) {
      // A deviation of 0 leaves the colours alone; the blur is there only to make the effect read
      // an intermediate picture instead of the bitmap. Its output takes the place of the image, so
      // its input has to be set first.
      blur->SetValue(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, 0.0f);
      blur->SetInput(0, image.Get());
      blur->GetOutput(image.Put());
    }
    effect->SetInput(0, image.Get());
    effect->GetOutput(output.Put());
    return Draw(size, output.Get());
  }
};

TEST_F(ColorEffectsTest, TablesAreLookedUpInStepsOrLinearly) {
  std::vector<uint32_t> greys;
  // Multiplying by 0x10101 copies the grey into three channels: 0x80 becomes 0x808080.
  for (uint32_t grey = 0; grey < 256; ++grey) greys.push_back(0xFF000000 | grey * 0x10101);
  const struct {
    const char* name;
    GUID id;
    Table table;
    // Works on 0 to 1. A linear table spreads its entries evenly: with {0, 1, 1}, 0.25 lies
    // halfway along the first stretch and gives 0.5. With five steps the index is floor(c * 5),
    // and the tiny addend keeps a product just short of a whole number, as may happen at 0.6 * 5,
    // from falling a step back.
    std::function<double(double)> expected;
  } rows[] = {
      {"nothing changes", CLSID_D2D1TableTransfer, {0, 1}, [](double c) { return c; }},
      {"turned", CLSID_D2D1TableTransfer, {1, 0}, [](double c) { return 1 - c; }},
      {"a corner", CLSID_D2D1TableTransfer, {0, 1, 1}, [](double c) { return std::min(2 * c, 1.0); }},
      {"one entry", CLSID_D2D1TableTransfer, {0.2f}, [](double) { return 0.2; }},
      {"beyond all bounds",
       CLSID_D2D1TableTransfer,
       {-3, 5},
       [](double c) { return std::clamp(8 * c - 3, 0.0, 1.0); }},
      {"five steps",
       CLSID_D2D1DiscreteTransfer,
       {0, 0.2f, 0.4f, 0.6f, 1},
       [](double c) { return c * 5 < 4 ? std::floor(c * 5 + 1e-9) / 5 : 1; }},
      {"one step", CLSID_D2D1DiscreteTransfer, {0.6f}, [](double) { return 0.6; }},
  };
  for (auto& row : rows)
    for (bool withShader : {false, true}) {
      const auto result = Change(MakeTransfer(row.id, row.table), greys, withShader);
      for (uint32_t grey = 0; grey < 256; ++grey) {
        const auto expected = static_cast<uint32_t>(row.expected(grey / 255.0) * 255 + 0.5);
        ASSERT_EQ(result[grey], 0xFF000000 | expected * 0x10101)
            << row.name << ", " << grey << ", " << withShader;
      }
    }
}

// Lookup happens on colours divided by alpha. Red 0x60 at alpha 0x80 is 0.75, turned 0.25, and
// multiplied again 0x20. Turning the stored value would give 0x9F, more than the alpha. A pixel
// with alpha 0 must stay 0.
TEST_F(ColorEffectsTest, TranslucentColoursAreLookedUpStraight) {
  const auto turn = MakeTransfer(CLSID_D2D1TableTransfer, {1, 0});
  Set(*turn.Get(), D2D1_TABLETRANSFER_PROP_BLUE_TABLE, {0, 1});
  for (bool withShader : {false, true})
    EXPECT_EQ(Change(turn, {0x80602040, 0x00000000, 0xFF102030}, withShader),
              (std::vector<uint32_t>{0x80206040, 0, 0xFFEFDF30}));
}

TEST_F(ColorEffectsTest, TablesHaveAnyLengthButNone) {
  auto effect = Make(CLSID_D2D1TableTransfer);
  const Table table = {1, 0.5f, 0};
  EXPECT_EQ(Set(*effect.Get(), 2, table), S_OK);
  std::array<float, 3> read;
  EXPECT_EQ(effect->GetValue(2, &read), S_OK);
  EXPECT_TRUE(std::equal(read.begin(), read.end(), table.begin()));
  // An empty table has no entry to look up, and a single byte, below, is no whole float; both are
  // refused.
  EXPECT_EQ(Set(*effect.Get(), 2, {}), E_INVALIDARG);
  EXPECT_EQ(effect->SetValue(2, BYTE{1}), E_INVALIDARG);
}

// The amount scales the distance from a pixel's grey. 0xFF4080C0 has the grey 0x77, or 119, so
// doubling gives 2 * 64 - 119 = 9, 2 * 128 - 119 = 137 and 265, cut to 255. Translucent pixels are
// cut at their alpha, hence 0x80 for red in the last row.
TEST_F(ColorEffectsTest, SaturationGoesFromGreyToMoreColour) {
  const std::vector<uint32_t> pixels = {0xFFFF0000, 0xFF4080C0, 0x80402010};
  const struct {
    float amount;
    std::vector<uint32_t> expected;
  } rows[] = {
      {1, pixels},
      {0, {0xFF363636, 0xFF777777, 0x80262626}},
      {2, {0xFFFF0000, 0xFF0989FF, 0x805A1A00}},
      {1e9f, {0xFFFF0000, 0xFF00FFFF, 0x80800000}},
  };
  for (auto& row : rows)
    for (bool withShader : {false, true}) {
      auto effect = Make(CLSID_D2D1Saturation);
      effect->SetValue(D2D1_SATURATION_PROP_SATURATION, row.amount);
      EXPECT_EQ(Change(effect, pixels, withShader), row.expected) << row.amount << ", " << withShader;
    }
}

}  // namespace
