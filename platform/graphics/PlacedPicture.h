// A picture that lies in the plane moved, turned or enlarged. Brushes fill rectangles with it, and the
// built-in effect of affine transforms is one.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

// Draws its input 0 where it is put, through the alpha of input 1.
inline constexpr GUID kPlacedPicture{
    0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x21, 0x02}};

// Its one property. All rectangles lie in the plane of the picture, before the matrix moves it.
struct PicturePlacement {
  D2D1_MATRIX_3X2_F matrix;
  D2D1_RECT_F filled;   // nothing is drawn outside; its edges are smooth
  D2D1_RECT_F picture;  // the part that is shown; outside, its nearest pixel counts, or it starts again
  bool isRepeatedAcross = false, isRepeatedDown = false;
  D2D1_RECT_F mask = {};  // what of the mask is stretched over the filled rectangle; empty: there is none
  float opacity = 1;
};

EffectClass DescribePlacedPicture();
EffectClass Describe2DAffineTransform();

}  // namespace platform
