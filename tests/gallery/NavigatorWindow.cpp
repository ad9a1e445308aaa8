/*
 * Shows an enlarged photo in a scrolling view with four navigators: two get the photo, one gets
 * layers and one is left without a picture or a connection to the view. ShowNavigator prepares the
 * libraries first, then makes the windows and sends each navigator its content while the page is
 * still hidden. In the end it either lets the desktop in memory run until idle and saves a
 * picture, or handles messages until the page is destroyed and posts the quit message.
 */
#include "tests/gallery/NavigatorWindow.h"

#include <chrono>
#include <thread>

#include "d2d/Direct2DUtils.h"
#include "filters/geometry/Resample.h"
#include "foundation/text/ResourceStrings.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"
#include "layers/AdjustmentKinds.h"
#include "layers/EMLayerRenderer.h"
#include "platform/controls/SoftShapes.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/modules/Modules.h"
#include "tests/PhotoView.h"
#include "tests/gallery/Sheet.h"

using platform::Scaled;

namespace {

class Page : public CWnd {
 public:
  Page() {
    constexpr DWORD kStyle = WS_CAPTION | WS_SYSMENU | WS_CLIPCHILDREN;
    CRect frame(0, 0, Scaled(760), Scaled(480));
    // Grows the wanted client area of 760 x 480 by the caption and borders. The left and top edges
    // can become negative, so only the width and height are used for the window.
    AdjustWindowRectEx(&frame, kStyle, FALSE, 0);
    CreateEx(0, nullptr, u"Navigator", kStyle, {0, 0, frame.Width(), frame.Height()}, nullptr, 0);
  }

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_DESTROY) PostQuitMessage(0);
    if (message != WM_ERASEBKGND) return CWnd::WindowProc(message, wParam, lParam);
    FillSolidRect(reinterpret_cast<HDC>(wParam), GetClientRect(), RGB(45, 45, 45));
    return TRUE;
  }
};

HWND AddNavigator(HWND parent, int x, int y, int side, bool isChild) {
  HWND navigator = CreateSurveyWindow(nullptr, parent, isChild);
  SetWindowPos(navigator, nullptr, Scaled(x), Scaled(y), Scaled(side), Scaled(side), SWP_NOZORDER);
  SendMessageW(navigator, kSurveySetCloseBox, 0, 1);
  ShowWindow(navigator, SW_SHOWNOACTIVATE);
  return navigator;
}

// The photo with a hole, half of it without colours, and a small turned copy on it.
std::shared_ptr<CEMLayerRenderer>* NewLayers(const CDIBHandle& photo) {
  auto stack = std::make_shared<CEMMultiLayerManager>();
  stack->InsertLayer(CreateAlphaPatternImage(photo), 0);
  // The later indexes depend on this order: the blank layer comes to lie on the photo as 1 and
  // gets its mask there, then the copy goes in as 2.
  stack->SetLayerAdjustmentSettings(stack->AddBlankLayer(0), [] {
    auto settings = std::make_shared<CAdjustmentLayerSaturationSettings>();
    settings->Saturation = 0;
    return settings;
  }());
  const SIZE size = photo->GetSize();
  stack->SetLayerMask(1, CreateGradientMaskDIB(size, {0, 0}, {size.cx, 0}), false);
  stack->InsertLayer(photo, 2);
  stack->SetLayerOpacity(2, 80);
  // Scales by about 0.32, the root of 0.3 * 0.3 + 0.1 * 0.1, and turns by about 18 degrees. The
  // shift is 60% of the width and 100 pixels.
  stack->SetLayerTransform(2, {0.3f, 0.1f, -0.1f, 0.3f, 0.6f * static_cast<float>(size.cx), 100});
  stack->SelectTopLayer();
  auto renderer = std::make_shared<CEMLayerRenderer>();
  renderer->SetLayerManager(stack);
  // On the heap, as kSurveySetLayers carries just a plain pointer in its lParam.
  return new std::shared_ptr<CEMLayerRenderer>(renderer);
}

}  // namespace

int ShowNavigator(platform::MemoryDesktop* memory, const std::string& file) {
  CDIBFactory::Startup();
  CreateD2DFactory();
  g_hResourceModule = GetModuleHandleW(nullptr);
  const CDIBHandle small = ReadPhoto(PHOTO);
  if (!small) return 1;
  // A photo of 300 x 200 becomes 1200 x 800, which gives the view something to scroll.
  CResampleParams size({.width = 4 * small->GetWidth(), .height = 4 * small->GetHeight()});
  const CDIBHandle photo = CResample().Run(small, &size);

  Page page;
  tests::PhotoView view(&page, {Scaled(220), Scaled(10), Scaled(750), Scaled(470)}, photo);
  HWND beside = AddNavigator(page, 10, 10, 150, true);
  HWND layered = AddNavigator(page, 10, 170, 150, true);
  HWND empty = AddNavigator(page, 10, 330, 140, true);
  SendMessageW(empty, kSurveySetGround, RGB(90, 90, 90), RGB(60, 60, 60));
  HWND floating = AddNavigator(page, 800, 60, 160, false);
  view.Connect(floating);
  view.Connect(beside);
  view.Connect(layered);
  for (HWND navigator : {beside, floating})
    SendMessageW(navigator, kSurveyShrinkNow, 0, reinterpret_cast<LPARAM>(&photo));
  SendMessageW(layered, kSurveySetLayers, 0, reinterpret_cast<LPARAM>(NewLayers(photo)));
  // The same place as at its creation. The zeros for the size are ignored because of SWP_NOSIZE.
  SetWindowPos(layered, nullptr, Scaled(10), Scaled(170), 0, 0, SWP_NOSIZE | SWP_NOZORDER);
  view.ScrollTo({Scaled(500), Scaled(400)});
  page.ShowWindow(SW_SHOW);
  if (memory) {
    memory->RunUntilIdle();
    return memory->SavePicture(page, file) ? 0 : 1;
  }
  MSG message;
  while (GetMessageW(&message, nullptr, 0, 0) > 0) platform::HandleMessage(message);
  return 0;
}
