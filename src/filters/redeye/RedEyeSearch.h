// Finds the red eye that somebody has clicked.
#pragma once

#include <optional>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"
#include "platform/Types.h"

// A square around the reddest pixel near the point, as large as the red reaches. Both count rows from the
// top, and the square may reach beyond the picture. Nothing where there is no red eye, for images of other
// depths than 24 and 64 bits, and for small ones, whose shorter side is below 45.
std::optional<RECT> IP_RedeyeRectFromPoint(const CDIBHandle& image, POINT point,
                                           const Progress& progress = {});
