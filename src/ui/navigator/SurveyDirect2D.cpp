/*
 * Paints a preview of the picture into a window with Direct2D, marks the visible area and adds a
 * close box if asked to. Paint has Prepare set up the device context and swap chain for the
 * window's size, uploads the flattened picture, draws from back to front and presents the result.
 * The drawing objects stay in m_canvas until the size changes or drawing fails. StartAnew drops
 * them and may ask for another paint, with m_isSecondTry keeping that from going on without end.
 */
#include "ui/navigator/SurveyDirect2D.h"

#include <algorithm>
#include <utility>

#include "d2d/D2DValues.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "d2d/PatternBrush.h"
#include "d2d/WindowPresentation.h"
#include "imaging/conversion/ConvertDIB.h"
#include "layers/EMLayerRenderer.h"
#include "platform/system/Debug.h"
#include "platform/window/Windows.h"
#include "ui/navigator/SurveyPaint.h"
#include "ui/navigator/SurveyState.h"

namespace {

constexpr D2DPlace kHere = {"SurveyWindow", "SurveyWndProc"};

// If the brush can't be made, the drawing methods do nothing. The context is held by reference and
// has to outlive the pen.
class Pen {
 public:
  Pen(ID2D1DeviceContext& context, const D2D1_COLOR_F& color) : m_context(context) {
    context.CreateSolidColorBrush(color, m_brush.Put());
  }
  // Empty and inverted rectangles are skipped, which DrawVisibleArea needs when the area reaches
  // an edge of the window.
  void Fill(const RECT& r) const {
    if (m_brush && r.left < r.right && r.top < r.bottom)
      m_context.FillRectangle(ToD2DRectF(r), m_brush.Get());
  }
  // Along the rectangle's outermost pixels.
  void Outline(const RECT& r) const {
    // A line one pixel wide is centred on its path: for 0 to 10 the path runs from 0.5 to 9.5 and
    // fills pixels 0 and 9.
    const D2D1_RECT_F edge = ToD2DRectF(r);
    if (m_brush)
      m_context.DrawRectangle({edge.left + 0.5f, edge.top + 0.5f, edge.right - 0.5f, edge.bottom - 0.5f},
                              m_brush.Get());
  }
  void Cross(const RECT& r) const {
    const D2D1_RECT_F box = ToD2DRectF(r);
    if (!m_brush) return;
    m_context.DrawLine({box.left, box.top}, {box.right, box.bottom}, m_brush.Get());
    m_context.DrawLine({box.left, box.bottom}, {box.right, box.top}, m_brush.Get());
  }

 private:
  ID2D1DeviceContext& m_context;
  ComPtr<ID2D1SolidColorBrush> m_brush;
};

// The picture's first row is its lowest one.
void DrawPicture(ID2D1DeviceContext& context, const ComPtr<ID2D1Bitmap1>& bitmap, SIZE size) {
  // The larger ratio covers the whole window and lets the rest run over its edge: 100 by 50 in a
  // window of 200 by 110 is scaled by 2.2 and becomes 220 wide.
  const D2D1_SIZE_F own = bitmap->GetSize();
  const float scale =
      std::max(static_cast<float>(size.cx) / own.width, static_cast<float>(size.cy) / own.height);
  ComPtr<ID2D1Effect> turned, scaled;
  ComPtr<ID2D1Image> output;
  if (!kHere.Succeeded(context.CreateEffect(CLSID_D2D12DAffineTransform, turned.Put())) ||
      !kHere.Succeeded(context.CreateEffect(CLSID_D2D1Scale, scaled.Put())))
    return;
  // Maps y to the height minus y, which turns the rows over within the same area.
  turned->SetValue(D2D1_2DAFFINETRANSFORM_PROP_TRANSFORM_MATRIX,
                   D2D1_MATRIX_3X2_F{1, 0, 0, -1, 0, own.height});
  turned->SetInput(0, bitmap.Get());
  turned->GetOutput(output.Put());
  scaled->SetValue(D2D1_SCALE_PROP_SCALE, D2D1_VECTOR_2F{scale, scale});
  scaled->SetInput(0, output.Get());
  scaled->GetOutput(output.Put());
  context.DrawImage(output.Get());
}

void DrawVisibleArea(ID2D1DeviceContext& context, SIZE size, const SurveyArea& visible) {
  const RECT r = PlaceVisibleArea(size, visible);
  const Pen shade(context, {0, 0, 0, 0.4f}), black(context, {0, 0, 0, 1}), white(context, {1, 1, 1, 1});
  // The four parts don't overlap, as the shade would be darker where two of them met.
  shade.Fill({0, 0, size.cx, r.top});
  shade.Fill({0, r.bottom, size.cx, size.cy});
  shade.Fill({0, r.top, r.left, r.bottom});
  shade.Fill({r.right, r.top, size.cx, r.bottom});
  // For an area from 10 to 50, black falls on pixels 10 and 49, and white around it on 9 and 50.
  black.Outline(r);
  white.Outline({r.left - 1, r.top - 1, r.right + 1, r.bottom + 1});
}

void DrawCloseBox(ID2D1DeviceContext& context, LONG right) {
  const RECT box = {right - g_nScaled10, 0, right, g_nScaled10};
  Pen(context, {0.5f, 0.5f, 0.5f, 1}).Fill({right - g_nScaled12, 0, right, g_nScaled12});
  Pen(context, {0.6f, 0, 0, 1}).Fill(box);
  Pen(context, {0.8f, 0.8f, 0.8f, 1}).Cross(box);
}

}  // namespace

bool SurveyLayers::Prepare(HWND window, SIZE size) {
  // A set-up that failed leaves no wrapper, so the next paint tries again even at the same size.
  if (m_canvas.wrapper && m_canvas.size == size) return true;
  m_canvas = {.size = size};
  m_canvas.wrapper = CreateDirect2DDeviceContextForWindow(window, m_canvas.target, m_canvas.swapChain,
                                                          DXGI_SWAP_EFFECT_SEQUENTIAL);
  CreateD2DPatternBrush(m_canvas.wrapper, m_canvas.pattern, 0);
  return m_canvas.wrapper != nullptr;
}

bool SurveyLayers::Paint(HWND window, const std::optional<SurveyArea>& visible, bool hasCloseBox) {
  RECT client;
  GetClientRect(window, &client);
  const SIZE size = {client.right, client.bottom};
  if (!Prepare(window, size)) return false;
  // Greys would go up as a mask.
  const CDIBHandle image = ConvertDIBToFormat(m_renderer->RenderFlattenedPreviewSizeImage(true), kFormat32);
  ComPtr<ID2D1Bitmap1> bitmap = m_canvas.wrapper->GetD2DBitmapFromDIB(image, true, false, true);
  if (!bitmap) {
    if (image) StartAnew(window);  // the device is full or lost
    return false;
  }

  const ComPtr<ID2D1DeviceContext> context = m_canvas.wrapper->GetDeviceContext();
  m_canvas.wrapper->BeginDraw();
  context->SetTarget(m_canvas.target.Get());
  context->Clear();
  if (m_canvas.pattern) context->FillRectangle(ToD2DRectF(client), m_canvas.pattern.Get());
  DrawPicture(*context.Get(), bitmap, size);
  m_canvas.wrapper->DeleteD2DBitmap(bitmap);
  if (visible) DrawVisibleArea(*context.Get(), size, *visible);
  if (hasCloseBox) DrawCloseBox(*context.Get(), size.cx);

  // The draw calls return no result of their own; their errors come out here.
  HRESULT result = m_canvas.wrapper->EndDraw();
  if (kHere.Succeeded(result, 728)) {
    const DXGI_PRESENT_PARAMETERS all = {};
    result = m_canvas.swapChain->Present1(1, 0, &all);
    if (kHere.Succeeded(result, 748)) {
      m_isSecondTry = false;
      return true;
    }
  } else {
    OutputDebugStringW(u"DIRECT2D DRAWING FAILED!!!\n");
    m_canvas = {};
  }
  if (result == D2DERR_RECREATE_TARGET) StartAnew(window);
  return false;
}

void SurveyLayers::StartAnew(HWND window) {
  m_canvas = {};
  // The first failure asks for a new paint, a second one in a row doesn't, until a paint that
  // succeeds clears the flag. Otherwise a device that keeps failing would make the window repaint
  // forever.
  if (!std::exchange(m_isSecondTry, true)) InvalidateRect(window, nullptr, FALSE);
}
