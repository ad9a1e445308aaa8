// Arrays in an XML tree. Like single values: writers append to the node, readers answer false for what is
// missing or incomplete.
#pragma once

#include <vector>

#include "foundation/xml/XmlValues.h"

// Arrays written here have at most 256 entries; a damaged size must not take all memory.
inline constexpr int kMaxXmlArraySize = 65536;

// Writes only the entries that aren't 0, each with its index.
template <class T>
bool XmlAddSparseArray(CXMLNode* node, const char16_t* name, const std::vector<T>& values) {
  CXMLNode* element = XmlAddChildElement(node, name);
  if (!element) return false;
  XmlAddIntAttribute(element, u"Size", static_cast<int>(values.size()));
  for (size_t i = 0; i < values.size(); ++i) {
    if (values[i] == 0) continue;
    XmlAddIntAttribute(XmlAddNumberElement(element, u"Value", values[i]), u"Index", static_cast<int>(i));
  }
  return true;
}
inline constexpr auto XmlAddSparseIntArray = XmlAddSparseArray<int>;
inline constexpr auto XmlAddSparseFloatArray = XmlAddSparseArray<float>;
inline constexpr auto XmlAddSparseDoubleArray = XmlAddSparseArray<double>;

// The element of an array, and its size. Null when there is none, or when the size can't be true.
const CXMLNode* XmlFindSparseArray(const CXMLNode* node, const char16_t* name, int& size);

// The vector gets the stored size. Entries that aren't stored keep their value, new ones are 0; a value
// without an index leaves the vector empty.
template <class T>
bool XmlGetSparseArray(const CXMLNode* node, const char16_t* name, std::vector<T>& values) {
  // Doubles come back in single precision, as they always did.
  using Stored = std::conditional_t<std::is_same_v<T, double>, float, T>;
  int size, index;
  const CXMLNode* element = XmlFindSparseArray(node, name, size);
  if (!element) return false;
  values.resize(size);
  for (const CXMLNode* child : element->FindChildrenByName(u"Value")) {
    if (!XmlGetIntAttribute(child, u"Index", index)) {
      values.clear();
      return false;
    }
    if (index < 0 || index >= size) continue;
    values[index] = child->m_pszText ? XmlReadNumber<Stored>(child->m_pszText) : 0;
  }
  return true;
}
inline constexpr auto XmlGetSparseIntArray = XmlGetSparseArray<int>;
inline constexpr auto XmlGetSparseFloatArray = XmlGetSparseArray<float>;
inline constexpr auto XmlGetSparseDoubleArray = XmlGetSparseArray<double>;

// Writes one element of that name for each point.
template <class Point>
bool XmlAddPointArray(CXMLNode* node, const char16_t* name, const std::vector<Point>& points) {
  if (!node || !name) return false;
  for (size_t i = 0; i < points.size(); ++i)
    XmlAddIntAttribute(XmlAddRecordElement(node, name, points[i]), u"Index", static_cast<int>(i));
  return true;
}
inline constexpr auto XmlAddIntPointArray = XmlAddPointArray<POINT>;
inline constexpr auto XmlAddFloatPointArray = XmlAddPointArray<FloatPoint>;
inline constexpr auto XmlAddDoublePointArray = XmlAddPointArray<DoublePoint>;

// The points come in the order of their index, in single precision; one that is incomplete leaves the vector
// empty.
bool XmlGetDoublePointArray(const CXMLNode* node, const char16_t* name, std::vector<DoublePoint>& points);
bool XmlGetIntPointArray(const CXMLNode* node, const char16_t* name, std::vector<POINT>& points);
