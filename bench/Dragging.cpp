// One step of dragging in a navigator of 800 x 600 whose view shows a third of the photo each way: the
// miniature is copied, darkened outside the visible part, outlined, and copied to the window.
#include <cairo.h>

#include <algorithm>

#include "bench/Compare.h"
#include "imaging/core/DIBFactory.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/window/Repaint.h"
#include "platform/window/Windows.h"
#include "ui/navigator/SurveyWindow.h"

namespace {

constexpr int kWidth = 800, kHeight = 600;
constexpr int kLeft = 200, kTop = 150, kRight = 450, kBottom = 375;

CDIBHandle MakePhoto() {
  CDIBHandle photo = NewDIB({.width = kWidth, .height = kHeight});
  uint32_t state = 1;
  for (int y = 0; y < kHeight; ++y)
    for (int i = 0; i < kWidth * 3; ++i)
      photo->GetRow(y)[i] = static_cast<BYTE>((state = state * 1664525 + 1013904223) >> 24);
  return photo;
}

HWND MakeNavigator(const CDIBHandle& photo) {
  HWND page = CreateWindowExW(0, u"Static", u"", WS_POPUP | WS_VISIBLE, 0, 0, 1200, 800, nullptr, nullptr,
                              nullptr, nullptr);
  HWND view = CreateWindowExW(0, u"Static", u"", WS_CHILD, 0, 0, kRight - kLeft, kBottom - kTop, page,
                              nullptr, nullptr, nullptr);
  HWND navigator = CreateSurveyWindow(nullptr, page, TRUE);
  auto send = [&](UINT request, const void* argument) {
    SendMessageW(navigator, request, 0, reinterpret_cast<LPARAM>(argument));
  };
  const POINT scroll = {kLeft, kTop};
  const SIZE range = {kWidth - (kRight - kLeft), kHeight - (kBottom - kTop)};
  MoveWindow(navigator, 0, 0, kWidth, kHeight, FALSE);
  send(kSurveySetView, view);
  send(kSurveySetScroll, &scroll);
  send(kSurveySetRange, &range);
  send(kSurveySetDisplay, &photo);
  ShowWindow(navigator, SW_SHOW);
  return navigator;
}

cairo_t* MakeSheet() {
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
  cairo_t* sheet = cairo_create(surface);
  cairo_surface_destroy(surface);
  return sheet;
}

void Copy(cairo_t* to, cairo_t* from) {
  cairo_set_operator(to, CAIRO_OPERATOR_SOURCE);
  cairo_set_source_surface(to, cairo_get_target(from), 0, 0);
  cairo_paint(to);
  cairo_set_operator(to, CAIRO_OPERATOR_OVER);
}

void Compose(cairo_t* sheet) {
  cairo_set_antialias(sheet, CAIRO_ANTIALIAS_NONE);
  cairo_set_source_rgba(sheet, 0, 0, 0, 100 / 255.0);
  cairo_rectangle(sheet, 0, 0, kLeft, kHeight);
  cairo_rectangle(sheet, kLeft, 0, kWidth - kLeft, kTop);
  cairo_rectangle(sheet, kRight, kTop, kWidth - kRight, kHeight - kTop);
  cairo_rectangle(sheet, kLeft, kBottom, kRight - kLeft, kHeight - kBottom);
  cairo_fill(sheet);
  cairo_set_operator(sheet, CAIRO_OPERATOR_DIFFERENCE);
  cairo_set_source_rgb(sheet, 1, 1, 1);
  cairo_set_line_width(sheet, 2);
  cairo_rectangle(sheet, kLeft, kTop, kRight - kLeft, kBottom - kTop);
  cairo_stroke(sheet);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  platform::MemoryDesktop desktop;
  const CDIBHandle photo = MakePhoto();
  HWND navigator = MakeNavigator(photo);
  desktop.RunUntilIdle();

  cairo_t *miniature = MakeSheet(), *composed = MakeSheet(), *window = MakeSheet();
  cairo_surface_t* picture = cairo_get_target(miniature);
  cairo_surface_flush(picture);
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
      std::copy_n(
          photo->GetRow(kHeight - 1 - y) + 3 * x, 3,
          cairo_image_surface_get_data(picture) + cairo_image_surface_get_stride(picture) * y + 4 * x);
  cairo_surface_mark_dirty(picture);
  auto ours = [&] {
    InvalidateRect(navigator, nullptr, FALSE);
    UpdateWindow(navigator);
  };
  auto theirs = [&] {
    Copy(composed, miniature);
    Compose(composed);
    Copy(window, composed);
  };
  ours();
  theirs();
  cairo_surface_t* shown = cairo_get_target(window);
  cairo_surface_flush(shown);
  int most = 0;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      uint32_t color = desktop.GetPixel(navigator, x, y);
      const BYTE* other =
          cairo_image_surface_get_data(shown) + cairo_image_surface_get_stride(shown) * y + 4 * x;
      for (int i = 0; i < 3; ++i)
        most = std::max(most, std::abs(static_cast<BYTE>(color >> 8 * i) - other[i]));
    }
  bench::Compare({.name = "one drag step in a navigator",
                  .amount = kWidth * kHeight / 1e6,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = "cairo",
                  .theirs = theirs,
                  .difference = "at most " + std::to_string(most) + " levels"});
  for (cairo_t* sheet : {miniature, composed, window}) cairo_destroy(sheet);
  DestroyWindow(GetParent(navigator));
  CDIBFactory::Shutdown();
}
