// Where pictures lie in the plane of a stack of layers. Its origin is the lower left corner of all layers,
// where bitmaps have their first row.
#pragma once

#include "platform/graphics/Direct2D.h"

inline constexpr D2D1_MATRIX_3X2_F kIdentityMatrix = {1, 0, 0, 1, 0, 0};

// A matrix that squeezes everything into a line, or is none, shows nothing.
bool IsInvertible(const D2D1_MATRIX_3X2_F& matrix);
D2D1_MATRIX_3X2_F Inverse(const D2D1_MATRIX_3X2_F& matrix);

// A rectangle of pixels, as large as one makes them.
struct LayerArea {
  SIZE size;
  POINT corner = {0, 0};          // the lower left one, in these pixels
  double scaleX = 1, scaleY = 1;  // pixels for each one of a layer in full size

  bool operator==(const LayerArea&) const = default;
  bool IsEmpty() const { return size.cx < 1 || size.cy < 1; }
};

// All of a picture that has this size in full.
LayerArea ScaledArea(SIZE full, double scaleX, double scaleY);
// What lies in both, whose pixels are of one size; and the least that holds both.
LayerArea CommonArea(const LayerArea& a, const LayerArea& b);
LayerArea JoinedArea(const LayerArea& a, const LayerArea& b);
// The part of an area as images count it, from the upper left corner.
RECT RectInside(const LayerArea& part, const LayerArea& whole);

// From the pixels of one area to those of another, where the transform moves layers in full size.
D2D1_MATRIX_3X2_F MatrixBetween(const LayerArea& from, const D2D1_MATRIX_3X2_F& transform,
                                const LayerArea& to);
// Where the transform brings an area, in pixels as the other one has them.
LayerArea MovedArea(const LayerArea& area, const D2D1_MATRIX_3X2_F& transform, const LayerArea& like);
// What of an area shows in the view once the transform has moved it, and a little around that.
LayerArea ShownArea(const LayerArea& area, const D2D1_MATRIX_3X2_F& transform, const LayerArea& view);
