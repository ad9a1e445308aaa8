// Shapes with soft edges, for the look of the standard controls. Sizes may be fractions of a pixel.
#pragma once

#include <initializer_list>

#include "platform/gdi/Bitmaps.h"

namespace platform {

// As many pixels as `at96` are on a screen of 96 dots per inch.
int Scaled(int at96);
double ScaledSize(double at96);

struct Spot {
  double x, y;
};

void FillRound(HDC context, const RECT& area, double radius, COLORREF color);
// One line all around, with another colour inside.
void DrawPanel(HDC context, const RECT& area, double radius, COLORREF line, COLORREF inside);
// A line through all spots, with round ends and corners.
void DrawStroke(HDC context, std::initializer_list<Spot> spots, double width, COLORREF color);
// The mark of what is chosen, in a square.
void DrawTick(HDC context, const RECT& box, COLORREF color);
// The sign of something that opens downwards, around that spot.
void DrawChevron(HDC context, Spot centre, COLORREF color);

}  // namespace platform
