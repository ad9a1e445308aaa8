/*
 * Cuts lists of rectangles by a hole or a limit and names the kind of the result. Empty pieces are
 * left out, which KindOf relies on.
 */
#include "platform/gdi/RectList.h"

#include "platform/gdi/DeviceContexts.h"

namespace platform {

RectList Without(const RectList& area, const RECT& hole) {
  RectList left;
  auto keep = [&](const RECT& r) {
    if (!IsEmpty(r)) left.push_back(r);
  };
  for (const RECT& r : area) {
    RECT cut = Common(r, hole);
    if (IsEmpty(cut)) {
      left.push_back(r);
      continue;
    }
    // The strips above and below take the full width, the side pieces only the cut's height, so
    // none overlap. {0,0,10,10} without {3,3,6,6} gives {0,0,10,3}, {0,3,3,6}, {6,3,10,6} and
    // {0,6,10,10}.
    keep({r.left, r.top, r.right, cut.top});
    keep({r.left, cut.top, cut.left, cut.bottom});
    keep({cut.right, cut.top, r.right, cut.bottom});
    keep({r.left, cut.bottom, r.right, r.bottom});
  }
  return left;
}

RectList Within(const RectList& area, const RECT& limits) {
  RectList inside;
  for (const RECT& r : area)
    if (RECT cut = Common(r, limits); !IsEmpty(cut)) inside.push_back(cut);
  return inside;
}

int KindOf(const RectList& area) {
  return area.empty() ? NULLREGION : area.size() == 1 ? SIMPLEREGION : COMPLEXREGION;
}

}  // namespace platform
