// The pixels of a picture that lie on a path, and their mean colours.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "imaging/core/Pixels.h"

struct PixelPlace {
  int x, y;
  bool operator==(const PixelPlace&) const = default;
};

// A 24-bit picture whose rows are at hand.
class CPixelGrid {
 public:
  explicit CPixelGrid(const CDIB& image) : m_width(image.GetWidth()), m_rows(image.GetHeight()) {
    for (int y = 0; y < image.GetHeight(); ++y) m_rows[y] = PixelRow<Bgr24>(image, y);
  }
  Bgr24& operator[](PixelPlace place) const { return m_rows[place.y][place.x]; }

  // The pixel there; outside, the nearest one.
  Bgr24 GetNearest(PixelPlace place) const {
    return m_rows[std::clamp(place.y, 0, static_cast<int>(m_rows.size()) - 1)]
                 [std::clamp(place.x, 0, m_width - 1)];
  }

  // How many columns or rows a place lies outside.
  int GetDistance(PixelPlace place) const {
    const int height = static_cast<int>(m_rows.size());
    return std::max({0, -place.x, place.x - m_width + 1, -place.y, place.y - height + 1});
  }

 private:
  int m_width;
  std::vector<Bgr24*> m_rows;
};

class CPathSamples {
 public:
  void Clear() {
    m_places.clear();
    m_sums.assign(1, {});
  }
  void Add(PixelPlace place, Bgr24 color) {
    m_places.push_back(place);
    const auto [blue, green, red] = m_sums.back();
    m_sums.push_back({blue + color.blue, green + color.green, red + color.red});
  }
  int GetCount() const { return static_cast<int>(m_places.size()); }
  PixelPlace GetPlace(int i) const { return m_places[i]; }
  // Whether the next sample falls into the same pixel, and so takes its place.
  bool IsCovered(int i) const { return i + 1 < GetCount() && m_places[i] == m_places[i + 1]; }

  // Of `count` neighbours; behind the last one comes the first one again.
  Bgr24 GetMean(int first, int count) {
    if (count != m_divisor) {
      m_divisor = count;
      m_share = (uint64_t{1} << kShift) / count + 1;
    }
    const int end = first + count, all = GetCount();
    auto mean = [&](int channel) {
      uint32_t sum = m_sums[std::min(end, all)][channel] - m_sums[first][channel];
      if (end > all) sum += m_sums[end - all][channel];
      return static_cast<uint8_t>(sum * m_share >> kShift);
    };
    return {mean(0), mean(1), mean(2)};
  }

 private:
  static constexpr int kShift = 52;  // divides the sums of up to four million samples exactly

  std::vector<PixelPlace> m_places;
  std::vector<std::array<uint32_t, 3>> m_sums;  // up to each sample, so that every window costs the same
  int m_divisor = 0;
  uint64_t m_share = 0;
};
