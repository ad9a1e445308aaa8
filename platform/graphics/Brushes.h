// Brushes, and what they make of a rectangle.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

ComPtr<ID2D1ImageBrush> NewImageBrush(ID2D1Image* image, const D2D1_IMAGE_BRUSH_PROPERTIES& properties);
ComPtr<ID2D1BitmapBrush> NewBitmapBrush(ID2D1Bitmap* bitmap);
// The bitmap is one pixel in the colour.
ComPtr<ID2D1SolidColorBrush> NewSolidColorBrush(ID2D1Bitmap* pixel);

struct BrushStroke {
  ID2D1Brush* brush;
  D2D1_MATRIX_3X2_F transform;
  D2D1_RECT_F filled;
  ID2D1Bitmap* mask = nullptr;
  D2D1_RECT_F maskPart = {};
};
// The filled rectangle as an image that can be drawn.
ComPtr<ID2D1Image> Fill(const EffectHome& home, const BrushStroke& stroke);

}  // namespace platform
