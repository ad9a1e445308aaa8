// Shapes with whole pixels: no pixel is drawn half, except along the curve of a chord. Those that have an
// inside fill it with the selected brush and draw their rim with the selected pen. A right and a bottom edge
// don't belong to the shape.
#pragma once

#include "platform/Types.h"

inline constexpr int GM_COMPATIBLE = 1;
inline constexpr int GM_ADVANCED = 2;

// x' = x * eM11 + y * eM21 + eDx, y' = x * eM12 + y * eM22 + eDy.
struct XFORM {
  float eM11, eM12, eM21, eM22, eDx, eDy;
};

// Answers the mode that was set before. In advanced mode an ellipse has its right and bottom edge, too.
int SetGraphicsMode(HDC context, int mode);
// Only in advanced mode, and only ellipses turn with it.
BOOL SetWorldTransform(HDC context, const XFORM* transform);

BOOL Ellipse(HDC context, int left, int top, int right, int bottom);
// The part of the ellipse that is cut off by a line. It lies on the way against the clock from the first
// direction, seen from the centre, to the second. The brush has one colour.
BOOL Chord(HDC context, int left, int top, int right, int bottom, int xFirst, int yFirst, int xSecond,
           int ySecond);
BOOL Rectangle(HDC context, int left, int top, int right, int bottom);
// The corners are quarters of an ellipse of that size.
BOOL RoundRect(HDC context, int left, int top, int right, int bottom, int cornerWidth, int cornerHeight);
BOOL Polygon(HDC context, const POINT* points, int count);

inline constexpr int R2_XORPEN = 7, R2_COPYPEN = 13;
// How LineTo lays the pen's colour on what is there; a line that is drawn twice with R2_XORPEN is gone.
// Answers the mode that was set before.
int SetROP2(HDC context, int mode);

BOOL MoveToEx(HDC context, int x, int y, POINT* previous);
// The end point is left out, and the next line begins there.
BOOL LineTo(HDC context, int x, int y);

int FillRect(HDC context, const RECT* area, HBRUSH brush);
// One pixel wide, inside the rectangle.
int FrameRect(HDC context, const RECT* area, HBRUSH brush);
inline constexpr UINT BDR_SUNKENOUTER = 2, BDR_RAISEDINNER = 4, EDGE_ETCHED = 6;
inline constexpr UINT BF_TOP = 2, BF_RECT = 15;
// Lines of light and shadow along the upper side or all around, each one pixel wide.
BOOL DrawEdge(HDC context, RECT* area, UINT edge, UINT sides);
// Turns over every second pixel of the frame; drawn twice, it is gone.
BOOL DrawFocusRect(HDC context, const RECT* area);
