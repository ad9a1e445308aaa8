// Plane geometry that masks, crops and filters share. Angles are in radians, as atan2(dy, dx) measures them.
// Integer results are cut off towards zero, after adding a half where it says "rounded"; what lies beyond 32
// bits becomes the nearest integer.
#pragma once

#include <vector>

#include "foundation/drawing/Points.h"
#include "platform/Types.h"

// Integers become doubles before anything is done with them: their differences and squares need more bits.
DoublePoint PointToDoublePoint(POINT point);
POINT DoublePointToPoint(DoublePoint point);

double GetDistanceBetweenPoints(DoublePoint a, DoublePoint b);
double GetDistanceBetweenPOINTs(POINT a, POINT b);
float GetDistanceBetweenFloatPoints(FloatPoint a, FloatPoint b);
double GetPOINTLength(POINT point);  // from 0, 0
DoublePoint GetMidPoint(DoublePoint a, DoublePoint b);
POINT GetMidPOINT(POINT a, POINT b);
FloatPoint GetMidFloatPoint(FloatPoint a, FloatPoint b);
// So many diagonals of a picture, in whole pixels; at least 1.
int GetScaledDiagonal(int width, int height, double factor);

// From the first point to the second.
double GetAngleBetweenPOINTs(POINT from, POINT to);
float GetAngleBetweenFloatPoints(FloatPoint from, FloatPoint to);
// Between -pi/2 and pi/2, whichever side the second point is on; not a number where the points coincide.
float GetElevationAngleBetweenFloatPoints(FloatPoint from, FloatPoint to);
DoublePoint RotatePointAroundCenter(DoublePoint point, double centerX, double centerY, double angle);
POINT RotatePOINTAroundCenter(POINT point, int centerX, int centerY, double angle);  // rounded
DoublePoint GetPointAtAngle(DoublePoint from, double angle, double distance);
// The point that lies `extra` behind the second one, seen from the first.
DoublePoint ExtendSegment(DoublePoint from, DoublePoint to, double extra);

// Where the lines through a0, a1 and through b0, b1 cross, also outside these points. False, and the result
// untouched, for parallel lines and where the crossing is a0 or a1 itself.
bool GetLinesIntersectionPoint(DoublePoint a0, DoublePoint a1, DoublePoint b0, DoublePoint b1,
                               DoublePoint* crossing);
// Rounded; false as well for a crossing beyond 32 bits.
bool GetLinesIntersectionPOINT(POINT a0, POINT a1, POINT b0, POINT b1, POINT* crossing);
// Of the point from the line through a and b; the sign tells the side.
double GetSignedDistanceToLine(POINT a, POINT b, POINT point);
double GetSignedDistanceToFloatLine(FloatPoint a, FloatPoint b, POINT point);

bool IsPOINTWithinDistanceOfRect(POINT point, const RECT* rect, int radius);
bool IsPOINTNearPOINT(POINT a, POINT b, int radius);

SIZE GetRectSize(const RECT& rect);
void ClipRectToBounds(RECT* rect, int minX, int maxX, int minY, int maxY);
// Rounded; null is left alone.
void ScaleRect(RECT* rect, double scaleX, double scaleY);
void ScalePOINT(POINT* point, double scaleX, double scaleY);
// The right and the bottom are the largest coordinates themselves.
void GetQuadBoundingRect(RECT* bounds, const POINT corners[4]);

// Whether every step goes straight across or straight up or down. One that stays in place doesn't.
bool IsRectilinearPolyline(const POINT* points, int count);
// Adds points until no step is longer than that to a diagonal neighbour. Some may repeat.
void DensifyPolyline(std::vector<POINT>& points);

// Moves the corners towards the crossing of the diagonals until all are as far from it as the nearest one.
// Without a crossing they stay. Always true.
bool EqualizeQuadDiagonals(DoublePoint corners[4]);
bool EqualizeQuadDiagonalsPOINT(POINT corners[4]);
// As the quadrilateral looks when it is stretched by these factors.
bool EqualizeQuadDiagonalsScaled(DoublePoint corners[4], int scaleX, int scaleY);
bool EqualizeQuadDiagonalsScaledPOINT(POINT corners[4], int scaleX, int scaleY);

void GetUnitSquareLeftEdge(DoublePoint* start, DoublePoint* end);
void GetUnitSquareRightEdge(DoublePoint* start, DoublePoint* end);
void GetUnitSquareTopEdge(DoublePoint* start, DoublePoint* end);     // y = 1
void GetUnitSquareBottomEdge(DoublePoint* start, DoublePoint* end);  // y = 0
// The edge beyond which a point lies; untouched for one inside.
void GetUnitSquareExitEdge(const DoublePoint* point, DoublePoint* start, DoublePoint* end);

// Where a filter that works on a region finds its pixels, and those of a mask that may have another
// resolution. Mask rows count from the lowest one. What doesn't apply is left as it was.
void ComputeFilterRegionGeometry(const RECT* area, const RECT* region, RECT* regionCopy,
                                 const RECT* reference, SIZE sizeA, SIZE sizeB, int referenceWidth,
                                 SIZE maskSize, BOOL clipToMask, const int* inY, int* outY, const int* inX,
                                 int* outX, int* outOffsetY, int* outOffsetX, int* outMaskRow,
                                 int* outMaskColumn, double* scale);
