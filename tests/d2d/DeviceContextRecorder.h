// A device context that draws nothing and makes effects that only keep what they are told.
#pragma once

#include "tests/d2d/EffectRecorder.h"

// Lets code that builds effects run without a driver. CreateEffect hands out recorders and one
// CreateBitmap keeps its pixels; the other calls do nothing, give a fixed answer or report
// E_NOTIMPL.
struct RecordedDeviceContext : ComObject<ID2D1DeviceContext> {
  HRESULT CreateEffect(const GUID& id, ID2D1Effect** effect) override {
    *effect = nullptr;
    // The effect is already null here, so a caller that overlooks the failure finds no stale
    // pointer.
    if (FAILED(failure)) return failure;
    auto* made = new RecordedEffect(id);
    // Copied when the effect is made: a later change of refused doesn't reach effects that exist.
    made->refused = refused;
    *effect = made;
    return S_OK;
  }
  HRESULT CreateBitmap(D2D1_SIZE_U size, const void* pixels, uint32_t pitch, const D2D1_BITMAP_PROPERTIES1*,
                       ID2D1Bitmap1**) override {
    // Keeps pitch times height bytes, so a pitch of 256 and 16 rows give 4096. Widening the pitch
    // first keeps the product from overflowing 32 bits.
    bitmap = Floats(pixels, size_t{pitch} * size.height);
    // The data is recorded before the call fails, and the caller's pointer is left as it was.
    return E_OUTOFMEMORY;
  }

  // Of the next effects.
  HRESULT failure = S_OK;
  uint32_t refused = UINT32_MAX;

  std::vector<float> bitmap;  // that was last asked for

  void SetUnitMode(D2D1_UNIT_MODE) override {}
  uint32_t GetMaximumBitmapSize() const override { return 16384; }
  BOOL IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION) const override { return TRUE; }
  // Unlike the overload above, this one records nothing.
  HRESULT CreateBitmap(D2D1_SIZE_U, const void*, uint32_t, const D2D1_BITMAP_PROPERTIES*,
                       ID2D1Bitmap**) override {
    return E_NOTIMPL;
  }
  HRESULT CreateBitmapFromDxgiSurface(IDXGISurface*, const D2D1_BITMAP_PROPERTIES1*,
                                      ID2D1Bitmap1**) override {
    return E_NOTIMPL;
  }
  HRESULT CreateImageBrush(ID2D1Image*, const D2D1_IMAGE_BRUSH_PROPERTIES*, ID2D1ImageBrush**) override {
    return E_NOTIMPL;
  }
  HRESULT CreateBitmapBrush(ID2D1Bitmap*, ID2D1BitmapBrush**) override { return E_NOTIMPL; }
  HRESULT CreateSolidColorBrush(const D2D1_COLOR_F&, ID2D1SolidColorBrush**) override { return E_NOTIMPL; }
  void BeginDraw() override {}
  HRESULT EndDraw(D2D1_TAG*, D2D1_TAG*) override { return S_OK; }
  HRESULT Flush(D2D1_TAG*, D2D1_TAG*) override { return S_OK; }
  void SetTarget(ID2D1Image*) override {}
  // Null is a defined answer for code that saves the target and restores it later.
  void GetTarget(ID2D1Image** image) const override { *image = nullptr; }
  void Clear(const D2D1_COLOR_F*) override {}
  void SetTransform(const D2D1_MATRIX_3X2_F&) override {}
  // The identity, for the same use.
  void GetTransform(D2D1_MATRIX_3X2_F* matrix) const override { *matrix = {1, 0, 0, 1, 0, 0}; }
  void SetAntialiasMode(D2D1_ANTIALIAS_MODE) override {}
  void FillRectangle(const D2D1_RECT_F&, ID2D1Brush*) override {}
  void DrawLine(D2D1_POINT_2F, D2D1_POINT_2F, ID2D1Brush*, float) override {}
  void DrawRectangle(const D2D1_RECT_F&, ID2D1Brush*, float) override {}
  void FillOpacityMask(ID2D1Bitmap*, ID2D1Brush*, const D2D1_RECT_F*, const D2D1_RECT_F*) override {}
  void DrawImage(ID2D1Image*, const D2D1_POINT_2F*, const D2D1_RECT_F*, D2D1_INTERPOLATION_MODE,
                 D2D1_COMPOSITE_MODE) override {}
};
