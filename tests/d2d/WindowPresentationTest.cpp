/*
 * Draws into a window's swap chain on an in-memory desktop and reads the pixels that arrive there.
 * The fixture makes the window, lets its messages run out, and then makes the context, target and
 * swap chain that the tests share. A test draws a frame, hands over a region of it, and looks at
 * single pixels to learn whether the region or the whole picture was shown.
 */
#include "d2d/WindowPresentation.h"

#include <atomic>
#include <thread>

#include "d2d/D2DValues.h"
#include "d2d/PatternBrush.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/modules/Modules.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/Windows.h"
#include "tests/d2d/DrawingTest.h"

namespace {

constexpr D2D1_COLOR_F kRed = {1, 0, 0, 1}, kGreen = {0, 1, 0, 1};

class WindowPresentationTest : public DrawingTest {
 protected:
  // A test may have destroyed the window already. The desktop is a member and so still exists
  // here.
  ~WindowPresentationTest() override {
    if (IsWindow(window)) DestroyWindow(window);
  }
  void SetUp() override {
    DrawingTest::SetUp();
    // A skip in the base class only returns from its own SetUp, so this one has to stop by itself.
    if (IsSkipped()) return;
    const WNDCLASSEXW description = {
        .cbSize = sizeof(description), .lpfnWndProc = DefWindowProcW, .lpszClassName = u"Presentation"};
    RegisterClassExW(&description);
    window = CreateWindowExW(0, u"Presentation", u"", WS_POPUP | WS_VISIBLE, 10, 10, 100, 60, nullptr,
                             nullptr, nullptr, nullptr);
    desktop.RunUntilIdle();
    wrapper = CreateDirect2DDeviceContextForWindow(window, target, swapChain, DXGI_SWAP_EFFECT_SEQUENTIAL);
    ASSERT_TRUE(wrapper);
  }

  // The whole target gets the colour but just the region is handed over, so a pixel outside it
  // tells whether more was shown.
  HRESULT Show(const D2D1_COLOR_F& color, const RECT& region) {
    wrapper->BeginDraw();
    wrapper->GetDeviceContext()->Clear(&color);
    EXPECT_EQ(wrapper->EndDraw(), S_OK);
    return UpdateRegionOnScreen(swapChain, region, {0, 0, 100, 60}, isFull);
  }
  uint32_t PixelAt(int x, int y) {
    desktop.RunUntilIdle();
    return desktop.GetPixel(window, x, y);
  }

  platform::MemoryDesktop desktop;
  HWND window = nullptr;
  std::shared_ptr<CDirect2DContextWrapper> wrapper;
  ComPtr<ID2D1Bitmap1> target;
  ComPtr<IDXGISwapChain1> swapChain;
  // Starts as neither 0 nor 1, so a call that doesn't set it is noticed.
  int32_t isFull = -1;
};

TEST_F(WindowPresentationTest, OnlyWhatChangedIsShown) {
  EXPECT_EQ(Show(kRed, {10, 10, 20, 20}), S_OK);
  EXPECT_EQ(isFull, 1) << "the first time";
  // The corner lies far from the region of 10 to 20, and is red because the first picture goes out
  // whole.
  EXPECT_EQ(PixelAt(99, 59), 0xFF0000u);

  // The region reaches past the picture of 100 by 60; what counts of it is 90 to 100 across and 50
  // to 60 down.
  EXPECT_EQ(Show(kGreen, {90, 50, 200, 200}), S_OK);
  EXPECT_EQ(isFull, 0);
  const struct {
    int x, y;
    // The first two points lie just left of and just above the clipped region and keep the old
    // red; the last two are its first and last pixels.
    uint32_t color;
  } rows[] = {{89, 55, 0xFF0000}, {95, 49, 0xFF0000}, {90, 50, 0x00FF00}, {99, 59, 0x00FF00}};
  for (auto& row : rows) EXPECT_EQ(PixelAt(row.x, row.y), row.color) << row.x << ", " << row.y;

  EXPECT_EQ(Show(kGreen, {200, 0, 300, 10}), S_OK);
  EXPECT_EQ(isFull, 1) << "nothing is left of the region";
  EXPECT_EQ(PixelAt(0, 0), 0x00FF00u);

  // The window becomes 50 by 120 while the picture stays 100 by 60. The far corner turns red
  // although the region is a single pixel.
  SetWindowPos(window, nullptr, 0, 0, 50, 120, SWP_NOMOVE | SWP_NOZORDER);
  EXPECT_EQ(Show(kRed, {0, 0, 1, 1}), S_OK);
  EXPECT_EQ(PixelAt(49, 119), 0xFF0000u) << "stretched over the window's new size";
}

TEST_F(WindowPresentationTest, ATransparentPictureLiesOnItsPattern) {
  // Set before the brushes are made, and reset at the end because it is global and would outlive
  // this test.
  g_hResourceModule = GetModuleHandleW(nullptr);
  CDIBHandle half = NewDIB({.width = 100, .height = 60, .bits = 32});
  for (int y = 0; y < 60; ++y) std::memset(half->GetRow(y), 0x80, 400);  // half opaque grey
  const auto picture = wrapper->GetD2DBitmapFromDIB(half, false, false, true);
  uint32_t seen[2][2];
  for (int kind : {0, 1}) {
    ComPtr<ID2D1BitmapBrush> brush, same;
    CreateD2DPatternBrush(wrapper, brush, kind);
    ASSERT_TRUE(brush);
    same = brush;
    // Asks for the other kind with a brush already in hand, which must be left as it is.
    CreateD2DPatternBrushForDeviceContext(wrapper->GetDeviceContext(), same, 1 - kind);
    EXPECT_EQ(same.Get(), brush.Get()) << "the one that is there stays";
    const auto& context = wrapper->GetDeviceContext();
    context->Clear();
    context->FillRectangle(ToD2DRectF({0, 0, 100, 60}), brush.Get());
    context->DrawImage(picture.Get());
    EXPECT_EQ(wrapper->EndDraw(), S_OK);
    // An empty region shows the whole picture.
    EXPECT_EQ(UpdateRegionOnScreen(swapChain, {}, {0, 0, 100, 60}, isFull), S_OK);
    seen[kind][0] = PixelAt(33, 33);
    seen[kind][1] = PixelAt(50, 33);
  }
  // The grey adds 128 * 128 / 255 = 64 and lets 127/255 of the pattern through. So 0x72 = 114
  // means a pattern of about 100 here, and 0xA4 = 164 one of about 200 at the other point.
  EXPECT_EQ(seen[0][0], 0x727272u);
  EXPECT_EQ(seen[0][1], 0xA4A4A4u);
  EXPECT_NE(seen[1][0], 0u);
  EXPECT_NE(seen[1][0], seen[0][0]);

  ComPtr<ID2D1BitmapBrush> none;
  // An unknown kind, a missing wrapper and a missing context each leave the brush empty.
  CreateD2DPatternBrush(wrapper, none, 2);
  CreateD2DPatternBrush({}, none, 0);
  CreateD2DPatternBrushForDeviceContext({}, none, 0);
  EXPECT_FALSE(none);
  g_hResourceModule = nullptr;
}

TEST_F(WindowPresentationTest, WindowsThatGoAreNoHarm) {
  ShowWindow(window, SW_HIDE);
  EXPECT_EQ(Show(kRed, {}), S_OK) << "hidden";
  std::atomic<int> count = 0;
  // Draws on a second thread until showing fails, which the loss of the window must bring about;
  // if it didn't, the join below would wait for ever.
  std::thread drawing([&] {
    while (SUCCEEDED(Show(kGreen, {0, 0, 9, 9}))) ++count;
  });
  while (count < 10) std::this_thread::yield();
  DestroyWindow(window);
  // The thread uses the fixture's members, so they are touched again only after it has ended.
  drawing.join();
  EXPECT_EQ(UpdateRegionOnScreen({}, {}, {}, isFull), -1);
  EXPECT_FALSE(CreateDirect2DDeviceContextForWindow(window, target, swapChain, DXGI_SWAP_EFFECT_DISCARD));
  EXPECT_FALSE(CreateSwapChainBitmap({}, wrapper, target));
  EXPECT_FALSE(CreateSwapChainBitmap(swapChain, {}, target));
}

}  // namespace
