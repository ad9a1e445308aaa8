/*
 * Keeps the handles of a curve in a vector and finds, removes and draws them by index.
 * InsertSorted alone orders them by x, so a handle moved through GetAt keeps its index even when
 * it passes a neighbour. Drawing and hit tests both start from GetRect.
 */
#include "foundation/drawing/CurveHandles.h"

#include <algorithm>

#include "platform/gdi/BitmapHeaders.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"

namespace {

bool IsWithin(const RECT& rect, POINT point, int margin) {
  // Edges count as inside: a handle at x 10 with half size 3 covers 7 to 13, or 2 to 18 with the
  // margin of 5.
  return point.x >= rect.left - margin && point.x <= rect.right + margin && point.y >= rect.top - margin &&
         point.y <= rect.bottom + margin;
}

}  // namespace

bool CurveHandle::Contains(POINT point) const { return IsWithin(GetRect(), point, 0); }

bool CurveHandle::ContainsLoose(POINT point) const { return IsWithin(GetRect(), point, 5); }

int CurveHandleList::InsertSorted(POINT point) {
  auto next = std::ranges::find_if(m_handles, [&](auto& handle) { return handle.x > point.x; });
  m_handles.insert(next, {.x = point.x, .y = point.y});
  return 1;
}

void CurveHandle::Draw(HDC context) const {
  HPEN pen = CreatePen(PS_SOLID, 1, selected ? RGB(0, 0, 255) : hot ? RGB(255, 255, 0) : RGB(255, 255, 255));
  HGDIOBJ old = SelectObject(context, pen);
  RECT r = GetRect();
  MoveToEx(context, r.left, r.top, nullptr);
  // LineTo leaves out its end pixel, which the next side then draws; the last side ends on the
  // corner where the first began.
  for (POINT corner : {POINT{r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}, {r.left, r.top}})
    LineTo(context, corner.x, corner.y);
  // The pen must be out of the context before it can be deleted.
  SelectObject(context, old);
  DeleteObject(pen);
}

int CurveHandleList::RemoveAt(int index) {
  if (index < 0 || index >= GetCount()) return 0;
  m_handles.erase(m_handles.begin() + index);
  return 1;
}

int CurveHandleList::HitTest(POINT point) const {
  auto found = std::ranges::find_if(m_handles, [&](auto& handle) { return handle.ContainsLoose(point); });
  return found == m_handles.end() ? -1 : static_cast<int>(found - m_handles.begin());
}

int CurveHandleList::FindX(int x) const {
  auto found = std::ranges::find(m_handles, x, &CurveHandle::x);
  return found == m_handles.end() ? -1 : static_cast<int>(found - m_handles.begin());
}

void CurveHandleList::Draw(HDC context) const {
  for (const CurveHandle& handle : m_handles) handle.Draw(context);
}
