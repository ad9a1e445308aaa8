/*
 * Draws pictures straight onto the screen's device context, in cells that run from left to right,
 * with a caption under each. The screen and the font are fetched by the first picture and kept
 * until the view ends. Bitmaps of the graphics device are first read back into memory and then
 * take the same path as other pictures.
 */
#include "d2d/DebugImageView.h"

#include "d2d/Direct2DContextWrapper.h"
#include "foundation/StartOrder.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/drawing/DrawDIB.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/Text.h"
#include "platform/text/Format.h"

namespace {

constexpr int kUsualCell = 200;

}  // namespace

// The constructor only stores the cell's sides, so a program that draws no debug picture touches
// neither screen nor font here.
START_ORDER(kStartDebugImageView) CDebugImageView g_debugImageView(kUsualCell, kUsualCell);

void CDebugImageView::Open() {
  if (m_screen) return;
  m_screen = GetDC(nullptr);
  m_font = CreateFontW(8, 5, 0, 0, 200, 0, 0, 0, 0, 0, 15, 4, 0, nullptr);
  SelectObject(m_screen, m_font);
}

CDebugImageView::~CDebugImageView() {
  if (!m_screen) return;
  // A font must not be deleted while it is selected, so a stock font takes its place first.
  SelectObject(m_screen, GetStockObject(SYSTEM_FONT));
  DeleteObject(m_font);
  ReleaseDC(nullptr, m_screen);
}

namespace {

// As one that can be drawn; what shows through is red.
CDIBHandle MakeVisible(const CDIBHandle& image) {
  switch (image->GetPixelFormat()) {
    case kFormat64: return ConvertDIB64To24(image);
    case kFormatGrey8: return ConvertDIBToFormat(image, kFormat24);
    case kFormat32: return FlattenAlphaOntoColor(image, RGB(255, 0, 0));
    case kFormatGrey16: return ConvertDIBGrey16To24(image);
    default: return MakeDIBContiguous(image);
  }
}

}  // namespace

void CDebugImageView::DrawImage(const CDIBHandle& image, const std::u16string& caption, int top) {
  if (!image) return;
  Open();
  const int width = image->GetWidth(), height = image->GetHeight();
  RECT cell = {m_x, top, m_x + m_cellWidth, top + m_cellHeight};
  CDIBHandle shown = MakeVisible(image);
  // A converted picture, or one that fills the cell both ways, is drawn to the cell's rectangle.
  // An unconverted one of 100 x 500 in a cell of 200 keeps its size and is cut off at the bottom.
  if (shown != image || (width >= m_cellWidth && height >= m_cellHeight)) {
    DrawDIBToRect(shown, m_screen, cell);
  } else {
    // One that is only too long in one direction stays clear of its neighbours.
    int saved = SaveDC(m_screen);
    IntersectClipRect(m_screen, cell.left, cell.top, cell.right, cell.bottom);
    DrawDIB(shown, m_screen, {cell.left, cell.top, cell.left + width, cell.top + height});
    RestoreDC(m_screen, saved);
  }

  char16_t size[64];
  swprintf(size, u"\n%dx%d\n%d BPP", width, height, image->GetBitCount());
  // The caption has 3 * 30 = 90 pixels under the cell.
  RECT below = {cell.left, cell.bottom, cell.right, cell.bottom + 3 * kCaptionUnit};
  DrawTextW(m_screen, (caption + size).c_str(), -1, &below, DT_CENTER | DT_BOTTOM);
  // Cells of 200 start at 0, 210, 420 and so on; nothing wraps at the screen's edge.
  m_x += kSpacing + m_cellWidth;
}

void CDebugImageView::DrawD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                    const ComPtr<ID2D1Bitmap1>& bitmap, const std::u16string& caption) {
  if (!wrapper || !wrapper->GetDeviceContext() || !bitmap) return;
  // Drawing that is still queued has to reach the bitmap before it is read back.
  wrapper->GetDeviceContext()->Flush();
  DrawImage(wrapper->GetDIBFromD2DBitmap(bitmap), caption);
}

void DebugDrawImage(const CDIBHandle& image) {
  // The view is a temporary: it draws at the left edge and gives up screen and font at the end of
  // the statement.
  CDebugImageView(kUsualCell, kUsualCell).DrawImage(image, u"quick debug");
}

void DebugDrawD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                        const ComPtr<ID2D1Bitmap1>& bitmap) {
  CDebugImageView(kUsualCell, kUsualCell).DrawD2DBitmap(wrapper, bitmap, u"D2D bitmap");
}
