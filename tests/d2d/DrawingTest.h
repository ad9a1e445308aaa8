// For tests that draw: an image allocator, the factory, and a driver. Where there is none they are skipped.
#pragma once

#include <cstdlib>
#include <fstream>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "platform/Setup.h"
#include "tests/imaging/ImagingTest.h"

// Whether freed memory goes back to the system, so that it tells something when the process grows.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool kIsMemoryFreed = false;
#else
inline constexpr bool kIsMemoryFreed = true;
#endif

// How many megabytes the process has grown by from the hundredth call of work(i) to the last of 1,100.
template <class Work>
int GrowthOver1000(const Work& work) {
  auto run = [&](int count) {
    for (int i = 0; i < count; ++i) work(i);
    size_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return static_cast<int>(resident * 4 / 1024);
  };
  const int before = run(100);
  return run(1000) - before;
}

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
