// Where the brush of a retouching tool is set down.
#pragma once

#include <vector>

#include "platform/Types.h"

// The points of a stroke that lie in the area, and what a fast hand has left out between two of them: steps
// of half the brush. Closer ones would only harden the rim.
std::vector<POINT> PlaceStrokePoints(const std::vector<POINT>& points, int diameter, const RECT& area);
