// A real window that shows what the graphics device draws.
#include <atomic>
#include <thread>

#include "d2d/WindowPresentation.h"
#include "platform/gdi/Painting.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/Windows.h"
#include "tests/d2d/DrawingTest.h"
#include "tests/desktop/TestScreen.h"

using namespace tests;

namespace {

constexpr RECT kClient = {0, 0, 200, 100};
constexpr uint32_t kGreen = 0x00FF00;

// Ties one window to its drawing context, target bitmap and swap chain. Creation fills all three
// together, and each later frame goes through the same set.
struct Shown {
  std::shared_ptr<CDirect2DContextWrapper> wrapper;
  ComPtr<ID2D1Bitmap1> target;
  ComPtr<IDXGISwapChain1> swapChain;

  // Clears the target to opaque green, then presents the whole client area. The HRESULT comes from
  // presenting, and the drawing thread below relies on it to learn when to stop.
  HRESULT Show() {
    constexpr D2D1_COLOR_F kColor = {0, 1, 0, 1};
    int32_t isFull = 0;
    wrapper->BeginDraw();
    wrapper->GetDeviceContext()->Clear(&kColor);
    wrapper->EndDraw();
    return UpdateRegionOnScreen(swapChain, {}, kClient, isFull);
  }
};
// Set before the window opens, because the window procedure follows this pointer on its first
// WM_PAINT.
Shown* g_shown;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message != WM_PAINT) return DefWindowProcW(window, message, wParam, lParam);
  PAINTSTRUCT paint;
  BeginPaint(window, &paint);
  // The first paint creates the swap chain and later paints reuse it. If creation gives nothing,
  // the next paint tries again.
  if (!g_shown->wrapper)
    g_shown->wrapper = CreateDirect2DDeviceContextForWindow(window, g_shown->target, g_shown->swapChain,
                                                            DXGI_SWAP_EFFECT_SEQUENTIAL);
  if (g_shown->wrapper) g_shown->Show();
  EndPaint(window, &paint);
  return 0;
}

class PresentingTest : public DrawingTest {};

TEST_F(PresentingTest, CoveredHiddenAndClosedOnScreen) {
  Shown shown;
  g_shown = &shown;
  const WNDCLASSEXW description = {
      .cbSize = sizeof(description), .lpfnWndProc = Procedure, .lpszClassName = u"Presenting"};
  RegisterClassExW(&description);
  auto open = [](const char16_t* name) {
    return CreateWindowExW(0, name, u"", WS_POPUP | WS_VISIBLE, 300, 300, 200, 100, nullptr, nullptr, nullptr,
                           nullptr);
  };
  // Samples points 10 pixels inside opposite corners: the window spans 300 to 500 across and 300
  // to 400 down, so a partly shown frame doesn't count as green.
  auto isGreen = [] { return ScreenPixel({310, 310}) == kGreen && ScreenPixel({490, 390}) == kGreen; };
  HWND window = open(u"Presenting");
  EXPECT_TRUE(WaitUntil(isGreen));

  HWND cover = open(u"Static");
  EXPECT_TRUE(WaitUntil([&] { return !isGreen(); }));
  DestroyWindow(cover);
  EXPECT_TRUE(WaitUntil(isGreen)) << "covered before";
  ShowWindow(window, SW_HIDE);
  EXPECT_TRUE(WaitUntil([&] { return !isGreen(); }));
  ShowWindow(window, SW_SHOW);
  EXPECT_TRUE(WaitUntil(isGreen)) << "hidden before";

  std::atomic<int> count = 0;
  // Presents from a second thread without pause until a frame fails. Destroying the window has to
  // cause that failure, or the join below would never return.
  std::thread drawing([&] {
    while (SUCCEEDED(shown.Show())) ++count;
  });
  // More than ten frames prove that the thread is presenting before the window is destroyed under
  // it.
  EXPECT_TRUE(WaitUntil([&] { return count > 10; }));
  DestroyWindow(window);
  drawing.join();
}

}  // namespace
