// Straight lines in shades of grey on 24-bit images. Rows count in memory, and the last point of a line isn't
// drawn. Plain lines are brightest in their middle; with `isRelief` they have a dark and a light side. What
// lies outside the image is left out, and images of another depth are left alone.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

struct LineSegment {
  int x0, y0, x1, y1;
};

// A line that runs backwards along its longer side has its ends exchanged, also for the caller. With `blend`
// the image shines through, except under steep plain lines.
void DrawAntialiasedLine24(LineSegment& segment, const CDIBHandle& image, bool isRelief, bool blend);

// Along the row of the first point, or along its column when both have the same.
void DrawAxisAlignedLine24(const LineSegment& segment, const CDIBHandle& image, bool isRelief);

// Towards a light grey: all the way at coverage 0 and intensity 1, not at all at coverage 255.
void BlendPixelTowardGrey24(int x, int y, uint8_t coverage, const CDIBHandle& image, double intensity);
