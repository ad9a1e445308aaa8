// The small things that menu items are drawn with: ticks, dots, and pictures that look pressed into the menu.
#pragma once

#include "platform/Types.h"

void DrawTick(HDC context, int x, int y, COLORREF color);
void DrawDot(HDC context, int x, int y, COLORREF color);

// A disabled picture: its shape in light and shadow. What has the colours of buttons and of their light edges
// isn't part of it. The bitmap that is selected in `image` is used up.
void EmbossImage(HDC context, POINT place, SIZE size, HDC image, COLORREF background);
// The same, for which only dark colours are part of the shape.
void EmbossImageHdc(HDC context, POINT place, SIZE size, HDC image, COLORREF background);
