// The regions of a mask whose pixels touch one another: where they lie and how large they are. They are
// numbered from 1 in the order in which the rows, read from the left, meet them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/Types.h"

class CConnectedComponents {
 public:
  struct Component {
    int label;
    int left, right, top, bottom;  // all inside
    int width, height;
    int centerX, centerY;  // the mean place of its pixels, cut off
    int pixelCount;
  };

  // The mask comes row by row, and all but 0 is set. Forgets the regions found before. False for an empty
  // mask and without memory.
  bool SetMask(const int* mask, int width, int height);
  // Finds the regions, whose pixels touch with their sides, or also with their corners. False without a mask.
  bool Label(bool eightConnected);
  void Clear();

  int GetComponentCount() const { return static_cast<int>(m_components.size()); }
  // Null for a label that there isn't.
  const Component* GetComponent(int label) const;
  // 0 where the mask is unset, -1 outside it and where nothing was labelled yet.
  int GetLabelAt(int x, int y) const {
    return IsInside({x, y}) ? m_labels[static_cast<size_t>(m_width) * y + x] : -1;
  }
  // The labels as a map of letters, and the regions, to the debugger.
  void DumpComponents() const;

  // Takes the point's unlabelled neighbours into the last region; false without one.
  bool VisitNeighbours(POINT point, std::span<const POINT> offsets, int label);

 private:
  bool IsInside(POINT point) const {
    return point.x >= 0 && point.y >= 0 && point.x < m_width && point.y < m_height;
  }
  int& LabelAt(POINT point) { return m_labels[static_cast<size_t>(m_width) * point.y + point.x]; }
  void AddToLast(POINT point, int label);

  std::vector<int> m_labels;
  int m_width = 0, m_height = 0;
  std::vector<Component> m_components;
  std::vector<POINT> m_waiting;    // points of the last region whose neighbours weren't visited yet
  int64_t m_sumX = 0, m_sumY = 0;  // of all its points
};
