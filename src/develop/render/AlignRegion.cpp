#include "develop/render/AlignRegion.h"

#include <algorithm>

#include "develop/corrections/RegionRects.h"
#include "develop/render/DevelopRenderRequest.h"

namespace {

constexpr int kLargePattern = 6;   // rows and columns
constexpr int kLeastLength = 320;  // what its decoding looks at

// Grows a range by its neighbours and then to whole patterns at both ends, and back towards the picture's
// start until it is long enough.
void AlignLarge(LONG& first, LONG& end, int length) {
  constexpr int kNeighbours = 2 * kLargePattern;
  first = std::max(first - kNeighbours, 0) / kLargePattern * kLargePattern;
  end = std::min((end + kNeighbours + kLargePattern - 1) / kLargePattern * kLargePattern, length);
  const int missing = kLeastLength - (end - first);
  if (missing > 0)
    first -= kLargePattern * std::min((missing + kLargePattern - 1) / kLargePattern, first / kLargePattern);
}

void AlignSmall(RECT& region, SIZE size, const RAWImageInfo& info) {
  constexpr int kNeighbours = 3;
  region = {std::max(region.left - kNeighbours, 0), std::max(region.top - kNeighbours, 0),
            std::min(region.right + kNeighbours, size.cx), std::min(region.bottom + kNeighbours, size.cy)};
  // Rows are stored from the lowest one.
  region.bottom += (size.cy - region.bottom) % (2 * std::max(info.decimation, 1));
  region.left -= region.left % (2 * std::max(info.columnDecimation, 1));
}

}  // namespace

RECT AlignRegionForDemosaic(const DevelopRenderRequest& request, SIZE size, RECT& region) {
  const RECT wanted = region;
  if (request.rawInfo.patternCode == 9) {
    AlignLarge(region.left, region.right, size.cx);
    AlignLarge(region.top, region.bottom, size.cy);
  } else {
    AlignSmall(region, size, request.rawInfo);
  }
  return MakeRectRelative(region, wanted);
}
