// Shapes with whole pixels: no pixel is drawn half.
#pragma once

#include "platform/Types.h"

inline constexpr int GM_COMPATIBLE = 1;
inline constexpr int GM_ADVANCED = 2;

// x' = x * eM11 + y * eM21 + eDx, y' = x * eM12 + y * eM22 + eDy.
struct XFORM {
  float eM11, eM12, eM21, eM22, eDx, eDy;
};

// Answers the mode that was set before. In advanced mode a rectangle's right and bottom edge belong to it.
int SetGraphicsMode(HDC context, int mode);
// Only in advanced mode.
BOOL SetWorldTransform(HDC context, const XFORM* transform);

// Fills with the selected brush and draws the rim with the selected pen.
BOOL Ellipse(HDC context, int left, int top, int right, int bottom);
