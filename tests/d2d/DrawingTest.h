// For tests that draw: an image allocator, the factory, and a driver. Where there is none they are skipped.
#pragma once

#include <cstdlib>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "platform/Setup.h"
#include "tests/imaging/ImagingTest.h"

class DrawingTest : public ImagingTest {
 protected:
  DrawingTest() {
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);  // or the driver writes into the user's folder
    CreateD2DFactory();
  }
  ~DrawingTest() override {
    ReleaseD2DFactory();
    platform::SetGraphics({});
  }
  void SetUp() override {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "the driver has races of its own";
#endif
    if (!MakeContext()) GTEST_SKIP() << "no driver";
  }

  std::shared_ptr<CDirect2DContextWrapper> MakeContext(bool useWarp = false) {
    return CreateDirect2DDeviceContext(device, dxgiDevice, useWarp);
  }

  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
};
