/*
 * Exercises the helpers that turn images into Direct2D or WIC bitmaps, the probe that fills a
 * device with textures, and the conversions of colours and blend modes. Uploads are judged by
 * reading them back through the context wrapper and comparing them with the wrapper's own upload
 * of the same image. The probe speaks through the debug sink, so its test catches that text and
 * limits the memory of the simulated graphics.
 */
#include "d2d/LooseBitmaps.h"

#include "d2d/D2DValues.h"
#include "platform/ComObject.h"
#include "platform/text/Unicode.h"
#include "tests/d2d/DrawingTest.h"

namespace {

class LooseBitmapsTest : public DrawingTest {};

TEST_F(LooseBitmapsTest, ImagesGoUpWithoutAPool) {
  auto wrapper = MakeContext();
  const struct {
    int format;
    DXGI_FORMAT expected;
  } rows[] = {{kFormat24, DXGI_FORMAT_B8G8R8A8_UNORM},
              {kFormat32, DXGI_FORMAT_B8G8R8A8_UNORM},
              {kFormat64, DXGI_FORMAT_R16G16B16A16_UNORM},
              {kFormatGrey8, DXGI_FORMAT_A8_UNORM},
              {kFormatGrey16, DXGI_FORMAT_A8_UNORM}};
  for (auto& row : rows) {
    const CDIBHandle image = MakePattern(MakeShape(row.format, {7, 3}));
    const auto bitmap = GetD2DBitmapFromDIBUncached(wrapper->GetDeviceContext(), image);
    ASSERT_TRUE(bitmap) << row.format;
    EXPECT_EQ(bitmap->GetPixelFormat().format, row.expected) << row.format;
    ComPtr<ID2D1Bitmap1> whole;
    ASSERT_EQ(bitmap->QueryInterface(ID2D1Bitmap1::kIid, whole.PutVoid()), S_OK);
    // Both uploads are read back by the same route, so a difference in pixels can come only from
    // the way up.
    const CDIBHandle back = wrapper->GetDIBFromD2DBitmap(whole);
    const CDIBHandle other =
        wrapper->GetDIBFromD2DBitmap(wrapper->GetD2DBitmapFromDIB(image, false, true, true));
    EXPECT_TRUE(SamePixels(back, other)) << row.format;
  }
  // Without an image or without a device context the result is an empty pointer.
  EXPECT_FALSE(GetD2DBitmapFromDIBUncached(wrapper->GetDeviceContext(), {}));
  EXPECT_FALSE(GetD2DBitmapFromDIBUncached({}, MakePattern(MakeShape(kFormat32, {1, 1}))));
}

TEST_F(LooseBitmapsTest, OnlyImagesOf32BitsAreHandedToHosts) {
  CDIBHandle image = MakePattern(MakeShape(kFormat32, {5, 4}));
  // Row 1 is kept aside as 5 pixels * 4 bytes = 20 bytes, because the image itself is let go
  // before the bitmap is read.
  const std::vector<BYTE> pixels(image->GetRow(1), image->GetRow(1) + 20);
  ComPtr<IWICBitmap> bitmap(CreateWICBitmapFromDIB(image));
  ASSERT_TRUE(bitmap);
  image = {};
  std::vector<BYTE> row(20);
  // The second rectangle starts at x = 1 and is 5 wide, so it ends at 6 in a bitmap 5 wide and
  // must be refused.
  const WICRect second = {0, 1, 5, 1}, outside = {1, 0, 5, 1};
  EXPECT_EQ(bitmap->CopyPixels(&second, 20, 20, row.data()), S_OK);
  EXPECT_EQ(row, pixels) << "after the image is gone";
  EXPECT_NE(bitmap->CopyPixels(&outside, 20, 20, row.data()), S_OK);
  for (int format : {kFormat24, kFormatGrey8, kFormat64})
    EXPECT_FALSE(CreateWICBitmapFromDIB(MakePattern(MakeShape(format, {5, 4})))) << format;
  EXPECT_FALSE(CreateWICBitmapFromDIB({}));
}

struct RecordedDeviceContext : platform::ComObject<ID3D11DeviceContext> {
  void ClearState() override { calls += "clear "; }
  void Flush() override { calls += "flush "; }
  std::string calls;
};

TEST_F(LooseBitmapsTest, AFullDeviceTellsHowManyFit) {
  std::string trace;
  platform::SetDebugSink([&](const std::u16string& text) { trace += platform::Utf8(text); });
  auto wrapper = MakeContext();
  // The test keeps the concrete type to read the calls, while the probe gets the plain interface
  // to the same object.
  ComPtr<RecordedDeviceContext> recorded(new RecordedDeviceContext);
  const auto context = ComPtr<ID3D11DeviceContext>::Share(recorded.Get());
  auto probe = [&](DXGI_FORMAT format) {
    trace.clear();
    ProbeTextureMemory({1000, 1000}, format, wrapper, context);
    return trace;
  };
  platform::SetGraphics({.memory = size_t{100} << 20});
  // A pixel of this format takes 8 bytes, a texture 8,000,000. 100 MiB are 104,857,600 bytes,
  // which hold 13 of them with a little left over.
  EXPECT_EQ(probe(DXGI_FORMAT_R16G16B16A16_UNORM),
            "Allocated 13 Textures of size  1000x1000  with BPS = 16 before running out of memory\n");
  EXPECT_EQ(probe(DXGI_FORMAT_UNKNOWN),
            "Encountered an error when allocating textures unrelated to memory\n");
  platform::SetGraphics({});
  EXPECT_EQ(probe(DXGI_FORMAT_A8_UNORM), "") << "room for all 400";
  // One clear and one flush for each of the three probes, whether it ran out of memory, met
  // another error or made everything.
  EXPECT_EQ(recorded->calls, "clear flush clear flush clear flush ");
  // With no wrapper or no context the probe has to return quietly; the test checks no more than
  // that.
  ProbeTextureMemory({1, 1}, DXGI_FORMAT_A8_UNORM, {}, context);
  ProbeTextureMemory({1, 1}, DXGI_FORMAT_A8_UNORM, wrapper, {});
  // The sink holds a reference to the local trace, so it has to go before the trace does.
  platform::SetDebugSink({});
}

TEST(D2DValues, ColoursAndBlendModes) {
  // The opacity is in percent, so 50 becomes 0.5, while the channels are divided by 255.
  const D2D1_COLOR_F color = ColorRefToD2DColorF(RGB(255, 0, 128), 50);
  EXPECT_FLOAT_EQ(color.r, 1);
  EXPECT_FLOAT_EQ(color.g, 0);
  EXPECT_FLOAT_EQ(color.b, 128 / 255.0f);
  EXPECT_FLOAT_EQ(color.a, 0.5f);
  // Values far out of range also end at a valid mode, here DARKEN.
  for (uint32_t mode : {0u, 7u, 16u, 18u, 0xFFFFFFFFu})
    EXPECT_EQ(GetD2DBlendMode(mode), D2D1_BLEND_MODE_DARKEN);
  for (uint32_t mode : {1u, 17u}) EXPECT_EQ(GetD2DBlendMode(mode), D2D1_BLEND_MODE_SCREEN);
}

}  // namespace
