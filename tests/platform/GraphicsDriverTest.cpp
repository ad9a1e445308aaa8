// Devices that aren't there, and threads and processes that come to an end. Each in a process of its own,
// since a driver is opened once.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <thread>

#include "platform/Setup.h"
#include "tests/platform/GraphicsTest.h"

namespace {

ComPtr<ID2D1DeviceContext> MakeContext(D3D_DRIVER_TYPE type = D3D_DRIVER_TYPE_WARP) {
  ComPtr<ID2D1Factory1> factory;
  ComPtr<ID3D11Device> device;
  ComPtr<IDXGIDevice> dxgi;
  ComPtr<ID2D1Device> drawing;
  ComPtr<ID2D1DeviceContext> context;
  D2D1CreateFactory(D2D1_FACTORY_TYPE_MULTI_THREADED, ID2D1Factory1::kIid, nullptr, factory.PutVoid());
  if (D3D11CreateDevice(nullptr, type, nullptr, D3D11_CREATE_DEVICE_BGRA_SUPPORT, nullptr, 0,
                        D3D11_SDK_VERSION, device.Put(), nullptr, nullptr) != S_OK)
    return context;
  device->QueryInterface(IDXGIDevice::kIid, dxgi.PutVoid());
  factory->CreateDevice(dxgi.Get(), drawing.Put());
  drawing->CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS_NONE, context.Put());
  return context;
}

// Draws a picture over a part of itself, so that the rasteriser has work.
HRESULT Draw(ID2D1DeviceContext& context) {
  ComPtr<ID2D1Bitmap1> source, target;
  D2D1_BITMAP_PROPERTIES1 kind = {
      {DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_ALPHA_MODE_PREMULTIPLIED}, 0, 0, D2D1_BITMAP_OPTIONS_TARGET, nullptr};
  for (auto* bitmap : {&source, &target})
    if (HRESULT made = context.CreateBitmap({1000, 1000}, nullptr, 0, &kind, bitmap->Put()); FAILED(made))
      return made;
  context.BeginDraw();
  context.SetTarget(target.Get());
  context.DrawImage(source.Get());
  return context.EndDraw();
}

class GraphicsDriverTest : public testing::Test {
 protected:
  void SetUp() override {
    if (kIsRaceChecked) GTEST_SKIP() << "the driver has races of its own";
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
  }
  // A fresh process does the work; 0 stands for success.
  static void RunAlone(int (*work)()) { EXPECT_EXIT(std::exit(work()), testing::ExitedWithCode(0), ""); }
};

TEST_F(GraphicsDriverTest, NoLibrary) {
  RunAlone([] {
    platform::SetGraphics({.library = "libNowhere.so.1"});
    return MakeContext() ? 1 : 0;
  });
}

TEST_F(GraphicsDriverTest, NoDevice) {
  RunAlone([] {
    platform::SetGraphics({.library = DRIVER_WITHOUT_DEVICES});
    return MakeContext() ? 1 : 0;
  });
}

TEST_F(GraphicsDriverTest, ADeviceThatDoesNotOpen) {
  RunAlone([] {
    platform::SetGraphics({.library = DRIVER_WITH_CLOSED_DEVICE});
    return MakeContext() ? 1 : 0;
  });
}

TEST_F(GraphicsDriverTest, NoThreads) {
  RunAlone([] {
    rlimit none = {0, 0};
    setrlimit(RLIMIT_NPROC, &none);
    if (getuid() == 0 && setuid(65534) != 0) return 2;  // who may do everything has no limits
    _exit(MakeContext() ? 1 : 0);                       // a leak check would want a thread
  });
}

TEST_F(GraphicsDriverTest, AForkedChildHasNone) {
  RunAlone([] {
    auto context = MakeContext();
    if (!context) return 0;
    pid_t child = fork();
    if (child == 0) {
      bool isRefused = FAILED(Draw(*context.Get())) && !MakeContext();
      context.Reset();
      _exit(isRefused ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return status || FAILED(Draw(*context.Get())) ? 1 : 0;
  });
}

// Who draws hears of it, and from then on there is the rasteriser alone.
TEST_F(GraphicsDriverTest, ACardThatIsReset) {
  RunAlone([] {
    platform::SetGraphics({.library = DRIVER_WITH_RESETTABLE_CARD});
    auto card = MakeContext(D3D_DRIVER_TYPE_HARDWARE);
    if (!card) return MakeContext() ? 1 : 0;
    if (FAILED(Draw(*card.Get()))) return 2;
    setenv("RESET_CARD", "1", 1);
    if (Draw(*card.Get()) != D2DERR_RECREATE_TARGET) return 3;
    if (MakeContext(D3D_DRIVER_TYPE_HARDWARE)) return 4;
    auto rasteriser = MakeContext();
    return rasteriser && SUCCEEDED(Draw(*rasteriser.Get())) ? 0 : 5;
  });
}

// The driver gets ready at the first device, at the first picture and later, and the process may end at each
// of these moments. So this thread doesn't open the device before.
template <int kPictures>
int EndWhileThreadsDraw() {
  static std::atomic<int> started = 0, drawn = 0;
  for (int i = 0; i < 3; ++i)
    std::thread([] {
      ++started;
      auto context = MakeContext();
      for (; context; ++drawn) Draw(*context.Get());
      drawn = kPictures;  // no device here
    }).detach();
  while (started < 3 || drawn < kPictures) std::this_thread::yield();
  return 0;
}

TEST_F(GraphicsDriverTest, TheProcessEndsWhileThreadsDraw) {
  for (auto end : {EndWhileThreadsDraw<0>, EndWhileThreadsDraw<1>, EndWhileThreadsDraw<5>}) RunAlone(end);
}

}  // namespace
