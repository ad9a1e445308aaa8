// A navigator's picture of a stack of layers, which the graphics device draws.
#pragma once

#include <memory>
#include <optional>

#include "platform/graphics/SwapChain.h"

class CDirect2DContextWrapper;
class CEMLayerRenderer;
struct SurveyArea;

class SurveyLayers {
 public:
  explicit SurveyLayers(std::shared_ptr<CEMLayerRenderer> renderer) : m_renderer(std::move(renderer)) {}

  // In answer to WM_PAINT. False when there is no device or no picture, and nothing was drawn.
  bool Paint(HWND window, const std::optional<SurveyArea>& visible, bool hasCloseBox);

 private:
  // What is drawn with, for a window of this size.
  struct Canvas {
    SIZE size = {};
    std::shared_ptr<CDirect2DContextWrapper> wrapper;
    platform::ComPtr<ID2D1Bitmap1> target;
    platform::ComPtr<IDXGISwapChain1> swapChain;
    platform::ComPtr<ID2D1BitmapBrush> pattern;
  };

  bool Prepare(HWND window, SIZE size);
  // Has the window painted once more, on a new device; not again when that fails, too.
  void StartAnew(HWND window);

  std::shared_ptr<CEMLayerRenderer> m_renderer;
  Canvas m_canvas;
  bool m_isSecondTry = false;
};
