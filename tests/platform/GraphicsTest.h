// Draws without a graphics card, a display or a user; skipped where there is no driver.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "platform/graphics/CustomEffects.h"

using platform::ComPtr;

#ifdef __SANITIZE_THREAD__
inline constexpr bool kIsRaceChecked = true;
#else
inline constexpr bool kIsRaceChecked = false;
#endif

constexpr D2D1_BITMAP_PROPERTIES1 Kind(DXGI_FORMAT format, D2D1_BITMAP_OPTIONS options) {
  return {{format, D2D1_ALPHA_MODE_PREMULTIPLIED}, 0, 0, options, nullptr};
}

// Opens the software rasteriser anew for each test and leaves a context that Upload and Draw
// share. Each object in SetUp is made from the one before, so their order is fixed.
class GraphicsTest : public testing::Test {
 protected:
  void SetUp() override {
    if (kIsRaceChecked) GTEST_SKIP() << "the driver has races of its own";
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);  // or the driver writes into the user's folder
    ASSERT_EQ(
        D2D1CreateFactory(D2D1_FACTORY_TYPE_MULTI_THREADED, ID2D1Factory1::kIid, nullptr, factory.PutVoid()),
        S_OK);
    ComPtr<ID3D11Device> device;
    // Without a device the test is skipped and its body doesn't run. Once there is a device, a
    // failure in the later steps counts as an error.
    if (D3D11CreateDevice(nullptr, D3D_DRIVER_TYPE_WARP, nullptr, D3D11_CREATE_DEVICE_BGRA_SUPPORT, nullptr,
                          0, D3D11_SDK_VERSION, device.Put(), nullptr, nullptr) != S_OK)
      GTEST_SKIP() << "no driver";
    ComPtr<IDXGIDevice> dxgi;
    ASSERT_EQ(device->QueryInterface(IDXGIDevice::kIid, dxgi.PutVoid()), S_OK);
    ComPtr<ID2D1Device> drawing;
    ASSERT_EQ(factory->CreateDevice(dxgi.Get(), drawing.Put()), S_OK);
    ASSERT_EQ(drawing->CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS_NONE, context.Put()), S_OK);
  }

  // The pixels lie row by row without gaps, four bytes each, so there must be at least width times
  // height of them. As numbers they read 0xAARRGGBB.
  ComPtr<ID2D1Bitmap1> Upload(D2D1_SIZE_U size, const std::vector<uint32_t>& pixels) {
    ComPtr<ID2D1Bitmap1> bitmap;
    auto kind = Kind(DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_NONE);
    EXPECT_EQ(context->CreateBitmap(size, pixels.data(), size.width * 4, &kind, bitmap.Put()), S_OK);
    return bitmap;
  }

  // The image on transparent ground.
  std::vector<uint32_t> Draw(D2D1_SIZE_U size, ID2D1Image* image) {
    // A target can't be mapped for reading, so the result goes through a second bitmap that the
    // processor may read.
    ComPtr<ID2D1Bitmap1> target, copy;
    auto kind = Kind(DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET);
    EXPECT_EQ(context->CreateBitmap(size, nullptr, 0, &kind, target.Put()), S_OK);
    context->BeginDraw();
    context->SetTarget(target.Get());
    // Clear without a colour gives transparent black, so nothing of the ground mixes into the
    // image.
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
      // The pitch may be larger than four times the width, so rows are found by the pitch and only
      // their visible part is taken.
      auto* row = reinterpret_cast<const uint32_t*>(mapped.bits + y * size_t{mapped.pitch});
      pixels.insert(pixels.end(), row, row + size.width);
    }
    return pixels;
  }

  ComPtr<ID2D1Factory1> factory;
  ComPtr<ID2D1DeviceContext> context;
};
