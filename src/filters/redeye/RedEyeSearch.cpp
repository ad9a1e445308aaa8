/*
 * Looks for the eye in two stages, on a small crop around the clicked point that is blurred and
 * brought to 24 bits. FindReddest climbs from the point to the reddest pixel, through ellipses
 * that grow while they find red. FindReach then widens an ellipse around that pixel until the
 * count of red pixels stands still or red becomes sparse. Both work in the crop's own coordinates
 * with memory rows, and only the last step returns to the picture's coordinates, with rows from
 * the top.
 */
#include "filters/redeye/RedEyeSearch.h"

#include <algorithm>

#include "filters/blur/GaussianBlur.h"
#include "filters/geometry/Crop.h"
#include "filters/redeye/RedEyeTests.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"

namespace {

constexpr int kFirstReach = 5;
constexpr double kLeastRedness = 0.1;

// From 5 this gives 6, 7, 8, 9, 10, 12, 14 and so on. The added 1 is needed, as 1.1 * 5 cut to a
// whole number would stay at 5 and the loops would not advance.
int GetNextReach(int reach) { return 1 + static_cast<int>(1.1 * reach); }

struct RedPoint {
  int x, y;
  double redness;
};

double GetRedness(Bgr24 pixel) { return GetRednessMetric(pixel.red, pixel.green, pixel.blue); }

// Calls use(x, y, pixel) for what lies in the window's ellipse.
template <class Use>
void ForEllipse(const CDIB& image, const RECT& window, const Use& use) {
  const int width = window.right - window.left, height = window.bottom - window.top;
  for (int y = window.top; y < window.bottom; ++y) {
    const Bgr24* row = PixelRow<Bgr24>(image, y);
    for (int x = window.left; x < window.right; ++x)
      if (IsInsideInscribedEllipse(x - window.left, y - window.top, width, height)) use(x, y, row[x]);
  }
}

// The window grows for as long as it finds something redder, and before that, while there is any red.
RedPoint FindReddest(const CDIB& image, POINT start, int farthest) {
  // A redness of 0 remains when no red is found, and the caller takes that as no eye.
  RedPoint best = {start.x, start.y, 0};
  bool grows = true;
  for (int reach = kFirstReach; grows && reach <= farthest; reach = GetNextReach(reach)) {
    const RECT window = {std::max(start.x - reach, 0), std::max(start.y - reach, 0),
                         std::min(start.x + reach + 1, image.GetWidth() - 1),
                         std::min(start.y + reach + 1, image.GetHeight() - 1)};
    grows = false;
    ForEllipse(image, window, [&](int x, int y, Bgr24 pixel) {
      if (!IsRedPixel(pixel.red, pixel.green, pixel.blue)) return;
      const double redness = GetRedness(pixel);
      if (redness > best.redness) {
        best = {x, y, redness};
        grows = true;
      } else if (best.redness <= kLeastRedness) {
        grows = true;
      }
    });
    DebugPrintf(u"IP_RedeyeRectFromPoint Stage 1 : [%3d , %3d - %3d , %3d (%3d x %3d) : MaxRedMetric=%5lf\n",
                window.left, window.top, window.right, window.bottom, window.right - window.left,
                window.bottom - window.top, best.redness);
  }
  return best;
}

// How far from its reddest pixel the eye reaches: until a larger window holds no more red.
int FindReach(const CDIB& image, const RedPoint& center) {
  // Half the peak for weak reds, never more than 0.1: a peak of 0.15 gives 0.075, one of 0.6 gives
  // 0.1.
  const double threshold = std::min(center.redness * 0.5, kLeastRedness);
  int previous = 0;
  // No limit is needed here: once the window is clipped to the same box twice, the count repeats
  // and ends the loop.
  for (int reach = kFirstReach;;) {
    const RECT window = {std::max(center.x - reach, 0), std::max(center.y - reach, 0),
                         std::min(center.x + reach + 1, image.GetWidth() - 1),
                         std::min(center.y + reach, image.GetHeight() - 1)};
    int red = 0, total = 0;
    ForEllipse(image, window, [&](int, int, Bgr24 pixel) {
      ++total;
      red += IsRedPixel(pixel.red, pixel.green, pixel.blue) && GetRedness(pixel) > threshold;
    });
    const double ratio = static_cast<double>(red) / total;
    DebugPrintf(
        u"IP_RedeyeRectFromPoint Stage 2 : [%3d , %3d - %3d , %3d (%3d x %3d) : "
        u"RedPixelCount=%3d TotPixelCount=%3d, Ratio=%5lf\n",
        window.left, window.top, window.right, window.bottom, window.right - window.left,
        window.bottom - window.top, red, total, ratio);
    // Stepped before the test, so the result lies one step outside the last window counted: equal
    // counts at 7 and 8 return 9.
    reach = GetNextReach(reach);
    if (red == previous || !(ratio >= 0.2)) return reach;
    previous = red;
  }
}

}  // namespace

std::optional<RECT> IP_RedeyeRectFromPoint(const CDIBHandle& image, POINT point, const Progress& progress) {
  if (!image || (image->GetPixelFormat() != kFormat24 && image->GetPixelFormat() != kFormat64)) return {};
  // A tenth of the shorter side, rounded. A side of 44 gives 4, less than kFirstReach, so
  // FindReddest never enters its loop and nothing is found.
  const int farthest = static_cast<int>(std::min(image->GetWidth(), image->GetHeight()) * 0.1 + 0.5);
  // Takes 64 bits, so that a point near the limits of int does not overflow before it is clamped.
  auto limit = [](int64_t place, int side) {
    return static_cast<int>(std::clamp<int64_t>(place, 0, side - 1));
  };
  const RECT box = {limit(int64_t{point.x} - farthest, image->GetWidth()),
                    limit(int64_t{point.y} - farthest, image->GetHeight()),
                    limit(int64_t{point.x} + farthest, image->GetWidth()),
                    limit(int64_t{point.y} + farthest, image->GetHeight())};
  CCropParams cropParams({.m_rcCrop = box});
  // Only the crop gets the progress; the blur and the search run without it.
  cropParams.ReportTo(progress);
  CDIBHandle part = CCrop().Run(image, &cropParams);
  if (!part) return {};
  CGaussianBlurParams blurParams({.m_fRadius = 1, .m_bIntegerRadius = true});
  part = CGaussianBlur().Run(part, &blurParams);
  if (part) part = ConvertDIBToFormat(part, kFormat24);
  if (!part) return {};

  // The box ends before the picture's last column and row, which can be clicked nevertheless. From here on
  // rows count as they lie in memory.
  const int last = part->GetHeight() - 1;
  // Turns the row over: with box.top 40 and a crop of 120 rows, a click at row 100 becomes 119 -
  // 60 = 59.
  const POINT start = {std::clamp(point.x, box.left, box.right - 1) - box.left,
                       last - (std::clamp(point.y, box.top, box.bottom - 1) - box.top)};
  DebugPrintf(u"IP_RedeyeRectFromPoint: ----- Starting Search ----- \n");
  DebugPrintf(u"IP_RedeyeRectFromPoint: Searching from point [%d,%d] = %5lf\n", start.x, start.y,
              GetRedness(PixelRow<Bgr24>(*part, start.y)[start.x]));
  const RedPoint best = FindReddest(*part, start, farthest);
  if (best.redness < kLeastRedness) return {};
  DebugPrintf(u"IP_RedeyeRectFromPoint: Max red point [%d,%d] = %5lf\n", best.x, best.y, best.redness);

  const int reach = FindReach(*part, best);
  // Undoes the flip made for the start: row 59 of that crop is 40 + 119 - 59 = 100 again.
  const int x = box.left + best.x, y = box.top + last - best.y;
  return RECT{x - reach, y - reach, x + reach, y + reach};
}
