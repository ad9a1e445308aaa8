// How much of a change of saturation each hue takes: skin and its neighbours are spared.
#pragma once

#include <vector>

class AdvancedColorTables {
 public:
  // In per cent, of the dips at orange (A) and on both sides of red (B).
  struct Shape {
    int widthA = 50, widthB = 50, heightA = 85, heightB = 85;
    bool operator==(const Shape&) const = default;
  };

  // Makes tables with so many hues; nothing is done for a shape that they have already.
  void Build(const Shape& shape, int count);

  bool IsBuilt() const { return !m_forMore.empty(); }
  // For a rise of saturation, and for a fall: there the dips are a third as deep.
  const std::vector<float>& GetPositiveWeights() const { return m_forMore; }
  const std::vector<float>& GetNegativeWeights() const { return m_forLess; }

 private:
  Shape m_shape;
  std::vector<float> m_forMore, m_forLess;
};
