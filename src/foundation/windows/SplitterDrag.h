// The bar between two parts of a window, dragged to another place.
#pragma once

#include "platform/Types.h"

// Draws the bar by inverting what is there, so that drawing it again takes it away. It has the point in its
// middle and reaches from one side of the rectangle to the other.
void DrawSplitterBar(HDC context, const RECT& area, POINT point, int thickness, BOOL isVertical);

// Lets the user drag the splitter with the mouse or the arrow keys, until the button is released or Enter
// pressed. Answers its new middle in the parent's client area. A splitter that is higher than wide moves
// sideways.
int TrackSplitterDrag(HWND parent, HWND splitter, int minimum, int maximum, HCURSOR verticalBars,
                      HCURSOR horizontalBars);
