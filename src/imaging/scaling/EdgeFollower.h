// One value on an edge of an enlarged picture, mixed along the edge and sharpened across it.
#pragma once

// What counts as a step or an edge. Levels are those of the image's own depth.
struct EdgeLimits {
  EdgeLimits(bool isDeep, float sharpness);

  float unit;  // a level of 8 bits
  float sharpness;
  float flatness;  // steeper places take the crisp value alone
  float edge;      // those steeper than this are edges
};

// The values of one channel around a place of the source, five rows of five.
using EdgePatch = float[5][5];

// How fast the values change; y counts upwards, against the rows.
struct Slope {
  float x, y;
};

// The offsets lead from the patch's middle to the place. `steepness` is what the slope would be if it went
// the same way throughout.
float FollowEdge(const EdgePatch& patch, float offsetX, float offsetY, Slope slope, float steepness,
                 const EdgeLimits& limits, float crispValue);
