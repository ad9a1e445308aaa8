// The square handles by which the points of a curve are dragged.
#pragma once

#include <vector>

#include "platform/Types.h"

struct CurveHandle {
  LONG x = 0, y = 0;
  LONG halfSize = 3;
  BOOL hot = FALSE, selected = FALSE;

  void SetPosition(POINT point) { x = point.x, y = point.y; }
  RECT GetRect() const { return {x - halfSize, y - halfSize, x + halfSize, y + halfSize}; }
  // Whether the point lies on the handle or its outline.
  bool Contains(POINT point) const;
  // The same with 5 pixels more on every side.
  bool ContainsLoose(POINT point) const;
  // The outline: blue when selected, else yellow when hot, else white.
  void Draw(HDC context) const;
};

class CurveHandleList {
 public:
  // Puts a new handle behind those whose x is not greater; answers 1.
  int InsertSorted(POINT point);
  // 0 when there is no such handle.
  int RemoveAt(int index);

  int GetCount() const { return static_cast<int>(m_handles.size()); }
  CurveHandle& GetAt(int index) { return m_handles[index]; }
  const CurveHandle& GetAt(int index) const { return m_handles[index]; }

  // Both answer the index of the first that fits, or -1.
  int HitTest(POINT point) const;
  int FindX(int x) const;

  void Draw(HDC context) const;

 private:
  std::vector<CurveHandle> m_handles;
};
