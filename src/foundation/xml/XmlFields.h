// Records as XML elements, with a child for each field that the record lists.
#pragma once

#include "foundation/xml/XmlArrays.h"

template <class T>
bool XmlAddField(CXMLNode* element, const char16_t* name, const T& value) {
  return XmlAddNumberElement(element, name, value);
}
template <class T>
bool XmlAddField(CXMLNode* element, const char16_t* name, const std::vector<T>& values) {
  if constexpr (std::is_arithmetic_v<T>)
    return XmlAddSparseArray(element, name, values);
  else
    return XmlAddPointArray(element, name, values);
}

template <class T>
bool XmlGetField(const CXMLNode* element, const char16_t* name, T& value) {
  return XmlGetNumberElement(element, name, value);
}
template <class T>
bool XmlGetField(const CXMLNode* element, const char16_t* name, std::vector<T>& values) {
  int size;
  if (!XmlFindSparseArray(element, name, size)) return false;
  std::fill(values.begin(), values.end(), T{});  // what isn't written is 0
  return XmlGetSparseArray(element, name, values);
}
inline bool XmlGetField(const CXMLNode* element, const char16_t* name, std::vector<DoublePoint>& points) {
  return XmlGetDoublePointArray(element, name, points);
}

template <class Record>
void XmlAddFields(CXMLNode* element, const Record& record) {
  AllFields(record, [&](auto& field, auto& value) { return XmlAddField(element, field.name, value); });
}

// False at the first field that is missing: it and those after it keep their values.
template <class Record>
bool XmlGetFields(const CXMLNode* element, Record& record) {
  return AllFields(record, [&](auto& field, auto& value) { return XmlGetField(element, field.name, value); });
}
