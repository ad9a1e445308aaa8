#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <vector>

#include "platform/graphics/CustomEffects.h"

using platform::ComPtr;

namespace {

constexpr D2D1_BITMAP_PROPERTIES1 Kind(DXGI_FORMAT format, D2D1_BITMAP_OPTIONS options) {
  return {{format, D2D1_ALPHA_MODE_PREMULTIPLIED}, 0, 0, options, nullptr};
}

// Draws without a graphics card, a display or a user.
class GraphicsTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(
        D2D1CreateFactory(D2D1_FACTORY_TYPE_MULTI_THREADED, ID2D1Factory1::kIid, nullptr, factory.PutVoid()),
        S_OK);
    ComPtr<ID3D11Device> device;
    if (D3D11CreateDevice(nullptr, D3D_DRIVER_TYPE_WARP, nullptr, D3D11_CREATE_DEVICE_BGRA_SUPPORT, nullptr,
                          0, D3D11_SDK_VERSION, device.Put(), nullptr, nullptr) != S_OK)
      GTEST_SKIP() << "no driver";
    ComPtr<IDXGIDevice> dxgi;
    ASSERT_EQ(device->QueryInterface(IDXGIDevice::kIid, dxgi.PutVoid()), S_OK);
    ComPtr<ID2D1Device> drawing;
    ASSERT_EQ(factory->CreateDevice(dxgi.Get(), drawing.Put()), S_OK);
    ASSERT_EQ(drawing->CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS_NONE, context.Put()), S_OK);
  }

  ComPtr<ID2D1Bitmap1> Upload(D2D1_SIZE_U size, const std::vector<uint32_t>& pixels) {
    ComPtr<ID2D1Bitmap1> bitmap;
    auto kind = Kind(DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_NONE);
    EXPECT_EQ(context->CreateBitmap(size, pixels.data(), size.width * 4, &kind, bitmap.Put()), S_OK);
    return bitmap;
  }

  // The image on transparent ground.
  std::vector<uint32_t> Draw(D2D1_SIZE_U size, ID2D1Image* image) {
    ComPtr<ID2D1Bitmap1> target, copy;
    auto kind = Kind(DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET);
    EXPECT_EQ(context->CreateBitmap(size, nullptr, 0, &kind, target.Put()), S_OK);
    context->BeginDraw();
    context->SetTarget(target.Get());
    context->Clear();
    context->DrawImage(image);
    EXPECT_EQ(context->EndDraw(), S_OK);
    kind.bitmapOptions = D2D1_BITMAP_OPTIONS_CANNOT_DRAW | D2D1_BITMAP_OPTIONS_CPU_READ;
    EXPECT_EQ(context->CreateBitmap(size, nullptr, 0, &kind, copy.Put()), S_OK);
    EXPECT_EQ(copy->CopyFromBitmap(nullptr, target.Get(), nullptr), S_OK);
    D2D1_MAPPED_RECT mapped = {};
    EXPECT_EQ(copy->Map(D2D1_MAP_OPTIONS_READ, &mapped), S_OK);
    std::vector<uint32_t> pixels;
    for (uint32_t y = 0; y < size.height; ++y) {
      auto* row = reinterpret_cast<const uint32_t*>(mapped.bits + y * size_t{mapped.pitch});
      pixels.insert(pixels.end(), row, row + size.width);
    }
    return pixels;
  }

  ComPtr<ID2D1Factory1> factory;
  ComPtr<ID2D1DeviceContext> context;
};

TEST_F(GraphicsTest, PixelsComeBackAsTheyLie) {
  D2D1_SIZE_U size = {7, 3};
  std::vector<uint32_t> pixels(21);
  for (uint32_t i = 0; i < 21; ++i) pixels[i] = 0xFF000000 | i * 0x0B1703;
  pixels[5] = 0x80402010;  // premultiplied
  EXPECT_EQ(Draw(size, Upload(size, pixels).Get()), pixels);
}

// Against the plain sum, with mirrored edges; strips that are thinner than the deviation, too.
TEST_F(GraphicsTest, TheBlurIsAGaussian) {
  struct {
    D2D1_SIZE_U size;
    float deviation;
  } rows[] = {{{61, 47}, 0}, {{61, 47}, 0.8f}, {{61, 47}, 2.5f},
              {{61, 47}, 9}, {{300, 5}, 40},   {{1, 200}, 25}};
  for (auto& [size, deviation] : rows) {
    std::vector<uint32_t> pixels(size.width * size.height);
    for (uint32_t i = 0; i < pixels.size(); ++i)
      pixels[i] = 0xFF000000 | (i * i * 2654435761u >> 9 & 0xFF) * 0x10101;
    ComPtr<ID2D1Effect> blur;
    ASSERT_EQ(context->CreateEffect(CLSID_D2D1GaussianBlur, blur.Put()), S_OK);
    EXPECT_EQ(blur->SetValue(D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION, deviation), S_OK);
    EXPECT_EQ(blur->SetValue(D2D1_GAUSSIANBLUR_PROP_BORDER_MODE, D2D1_BORDER_MODE_HARD), S_OK);
    auto source = Upload(size, pixels);
    blur->SetInput(0, source.Get());
    ComPtr<ID2D1Image> output;
    blur->GetOutput(output.Put());
    auto blurred = Draw(size, output.Get());

    auto weights = [&](int length) {
      std::vector<std::vector<double>> all(length, std::vector<double>(length));
      int reach = static_cast<int>(deviation * 5);
      for (int to = 0; to < length; ++to) {
        double sum = 0;
        for (int d = -reach; d <= reach; ++d) {
          double weight = d ? std::exp(-d * d / (2.0 * deviation * deviation)) : 1;
          int from = ((to + d) % (2 * length) + 2 * length) % (2 * length);
          all[to][from < length ? from : 2 * length - 1 - from] += weight;
          sum += weight;
        }
        for (double& weight : all[to]) weight /= sum;
      }
      return all;
    };
    int width = static_cast<int>(size.width), height = static_cast<int>(size.height);
    auto across = weights(width), upright = weights(height);
    std::vector<double> half(pixels.size());
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (int i = 0; i < width; ++i) half[y * width + x] += across[x][i] * (pixels[y * width + i] & 0xFF);
    double worst = 0;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        double sum = 0;
        for (int i = 0; i < height; ++i) sum += upright[y][i] * half[i * width + x];
        worst = std::max(worst, std::abs(sum - (blurred[y * width + x] & 0xFF)));
      }
    }
    EXPECT_LT(worst, 1.2) << size.width << " x " << size.height << ", " << deviation;
  }
}

}  // namespace
