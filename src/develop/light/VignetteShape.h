// What a vignette leaves clear of a picture: an ellipse, or a rectangle with round corners.
#pragma once

#include <cstdint>
#include <span>

struct DevelopTuningPartIIIFields;

// In pixels from the centre of the shape.
struct VignetteShape {
  // Of a picture, or a crop, of this size.
  VignetteShape(const DevelopTuningPartIIIFields& settings, double width, double height);

  double halfWidth, halfHeight;      // to where the falloff ends
  double innerWidth, innerHeight;    // up to here the edges are straight,
  double cornerWidth, cornerHeight;  // and from there on round
  double cornerScale;
  double falloff;
  bool isEllipse;
};

// How far a place lies from the shape's edge, in units of the shape's size: below 0 inside, 0 on the edge.
double VignetteShapeDistance(const VignetteShape& shape, double x, double y);

// How much of the vignette there is, from 0 to 1, at neighbouring places; the first one's x is given.
void GetVignetteWeights(const VignetteShape& shape, int64_t x, double y, std::span<double> weights);
