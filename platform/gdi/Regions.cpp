/*
 * Wraps rectangle lists in region handles and subtracts one region from another, hole by hole. An
 * empty region is an empty list.
 */
#include "platform/gdi/Regions.h"

#include "platform/gdi/Objects.h"

using namespace platform;

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
  auto region = std::make_shared<Region>();
  RECT area = {left, top, right, bottom};
  if (!IsEmpty(area)) region->area = {area};
  return NewHandle<HRGN>(std::move(region));
}

int CombineRgn(HRGN targetHandle, HRGN firstHandle, HRGN secondHandle, int how) {
  auto target = FromHandle<Region>(targetHandle), first = FromHandle<Region>(firstHandle),
       second = FromHandle<Region>(secondHandle);
  if (!target || !first || !second || how != RGN_DIFF) return Fail(ERROR_INVALID_PARAMETER, 0);
  // Works on a copy and stores it last, so a target that is also the first or second region isn't
  // changed while it is read.
  RectList left = first->area;
  for (const RECT& hole : second->area) left = Without(left, hole);
  target->area = std::move(left);
  return KindOf(target->area);
}
