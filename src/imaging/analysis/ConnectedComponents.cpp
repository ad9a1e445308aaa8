/*
 * Finds connected regions by flood filling. SetMask marks the set pixels as unlabelled; Label
 * scans for such a pixel, opens a region there and spreads from it over a stack of waiting points
 * until none is left. Bounds, pixel count and sums grow with each point in AddToLast, and size and
 * centre follow when the region is finished. Labelling uses up the marks, so a second run, even
 * with other neighbours, needs SetMask again.
 */
#include "imaging/analysis/ConnectedComponents.h"

#include <algorithm>
#include <new>
#include <string>

#include "foundation/system/DebugOutput.h"

namespace {

constexpr int kUnlabelled = -1;

// The first four touch with their sides.
constexpr POINT kNeighbours[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};

char16_t GetLetter(int label) {
  if (label == kUnlabelled) return u'*';
  // Label 1 gives 'A', label 2 'B'; after 'Z' come the characters that follow it.
  return label < 1 ? u'.' : static_cast<char16_t>((label + 'A' - 1) % 256);
}

}  // namespace

bool CConnectedComponents::SetMask(const int* mask, int width, int height) {
  if (!mask || width < 1 || height < 1) return false;
  // The old result goes first, so when memory runs out the object is empty rather than half
  // replaced.
  Clear();
  try {
    m_labels.resize(static_cast<size_t>(width) * height);
  } catch (const std::bad_alloc&) {
    return false;
  }
  m_width = width;
  m_height = height;
  std::transform(mask, mask + m_labels.size(), m_labels.begin(),
                 [](int value) { return value != 0 ? kUnlabelled : 0; });
  return true;
}

bool CConnectedComponents::Label(bool eightConnected) {
  if (m_labels.empty()) return false;
  const std::span<const POINT> offsets(kNeighbours, eightConnected ? 8 : 4);
  for (int y = 0; y < m_height; ++y) {
    for (int x = 0; x < m_width; ++x) {
      if (LabelAt({x, y}) != kUnlabelled) continue;
      // Labels run without gaps, which lets GetComponent find a region at label - 1.
      const int label = GetComponentCount() + 1;
      m_components.push_back({.label = label, .left = x, .right = x, .top = y, .bottom = y});
      m_sumX = m_sumY = 0;
      AddToLast({x, y}, label);
      while (!m_waiting.empty()) {
        POINT point = m_waiting.back();
        m_waiting.pop_back();
        VisitNeighbours(point, offsets, label);
      }
      Component& done = m_components.back();
      done.width = done.right - done.left + 1;
      done.height = done.bottom - done.top + 1;
      // The first pixel is already counted, so the divisor is at least 1. Pixels at x 0 and 1 give
      // 1 / 2, which is 0.
      done.centerX = static_cast<int>(m_sumX / done.pixelCount);
      done.centerY = static_cast<int>(m_sumY / done.pixelCount);
    }
  }
  return true;
}

void CConnectedComponents::Clear() { *this = {}; }

const CConnectedComponents::Component* CConnectedComponents::GetComponent(int label) const {
  return label >= 1 && label <= GetComponentCount() ? &m_components[label - 1] : nullptr;
}

void CConnectedComponents::AddToLast(POINT point, int label) {
  Component& last = m_components.back();
  // Labelled before it waits, so a point is never added twice, however many neighbours lead to it.
  LabelAt(point) = label;
  m_waiting.push_back(point);
  ++last.pixelCount;
  last.left = std::min(last.left, point.x);
  last.right = std::max(last.right, point.x);
  last.top = std::min(last.top, point.y);
  last.bottom = std::max(last.bottom, point.y);
  m_sumX += point.x;
  m_sumY += point.y;
}

bool CConnectedComponents::VisitNeighbours(POINT point, std::span<const POINT> offsets, int label) {
  if (m_components.empty()) return false;
  for (POINT offset : offsets) {
    POINT next = {point.x + offset.x, point.y + offset.y};
    if (IsInside(next) && LabelAt(next) == kUnlabelled) AddToLast(next, label);
  }
  return true;
}

void CConnectedComponents::DumpComponents() const {
  if (m_labels.empty()) return DebugPrintf(u"CConnectedComponents - Error : m_pBits == NULL\n");
  // The highest y is printed first, which puts row 0 at the bottom of the map.
  for (int y = m_height - 1; y >= 0; --y) {
    std::u16string row;
    for (int x = 0; x < m_width; ++x) row += GetLetter(GetLabelAt(x, y));
    DebugPrintf(u"CConnectedComponents - %s\n", row.c_str());
  }
  for (const Component& c : m_components) {
    DebugPrintf(u"CConnectedComponents - Component[%d]: [%d,%d]-[%d,%d] : %d Pixels]\n", c.label, c.left,
                c.top, c.right, c.bottom, c.pixelCount);
  }
}
