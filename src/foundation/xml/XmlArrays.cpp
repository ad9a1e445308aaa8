/*
 * Reads arrays back from an XML tree: it finds and checks the header of a sparse array, and
 * collects points from elements of the same name. The integer points are made from the double
 * ones.
 */
#include "foundation/xml/XmlArrays.h"

#include <algorithm>
#include <cmath>

const CXMLNode* XmlFindSparseArray(const CXMLNode* node, const char16_t* name, int& size) {
  const CXMLNode* element = XmlFindChildElement(node, name);
  // The size is checked here because XmlGetSparseArray resizes its vector to it.
  return XmlGetIntAttribute(element, u"Size", size) && size >= 0 && size <= kMaxXmlArraySize ? element
                                                                                             : nullptr;
}

bool XmlGetDoublePointArray(const CXMLNode* node, const char16_t* name, std::vector<DoublePoint>& points) {
  points.clear();
  if (!node || !name) return false;
  struct Entry {
    int index;
    FloatPoint point;
  };
  std::vector<Entry> entries;
  for (const CXMLNode* element : node->FindChildrenByName(name)) {
    auto& [index, point] = entries.emplace_back();
    if (!XmlGetIntAttribute(element, u"Index", index)) return false;
    if (!XmlGetFloatElement(element, u"X", point.x) || !XmlGetFloatElement(element, u"Y", point.y))
      return false;
  }
  // The index only gives the order: points with 0, 2 and 5 become three neighbours. Equal indexes
  // come in no certain order.
  std::ranges::sort(entries, {}, &Entry::index);
  for (auto& [index, point] : entries) points.push_back({point.x, point.y});
  return true;
}

namespace {

// Towards zero; what no integer can hold is 0.
int Truncate(double value) { return std::fabs(value) < 0x1p31 ? static_cast<int>(value) : 0; }

}  // namespace

bool XmlGetIntPointArray(const CXMLNode* node, const char16_t* name, std::vector<POINT>& points) {
  std::vector<DoublePoint> read;
  bool complete = XmlGetDoublePointArray(node, name, read);
  points.clear();
  // 2.9 becomes 2, -2.9 becomes -2 and 3000000000 becomes 0. After a failure there is nothing to
  // convert.
  for (auto [x, y] : read) points.push_back({Truncate(x), Truncate(y)});
  return complete;
}
