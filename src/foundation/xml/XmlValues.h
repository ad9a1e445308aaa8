// Typed values in an XML tree. Writers append to the node and answer the new element; readers take the first
// child or attribute of that name and answer false when it is missing. Without a node or a name nothing
// happens.
#pragma once

#include <type_traits>

#include "foundation/Fields.h"
#include "foundation/drawing/Points.h"
#include "foundation/xml/XmlNode.h"
#include "platform/text/Numbers.h"

void XmlAddAttribute(CXMLNode* node, const char16_t* name, const char16_t* value);
CXMLNode* XmlAddChildElement(CXMLNode* node, const char16_t* name);
CXMLNode* XmlAddStringElement(CXMLNode* node, const char16_t* name, const char16_t* text);
CXMLNode* XmlAddBinaryElement(CXMLNode* node, const char16_t* name, const char16_t* text);

// Texts stay the node's own; that of an element is null when it has none.
XmlAttribute* XmlFindAttribute(const CXMLNode* node, const char16_t* name);
CXMLNode* XmlFindChildElement(const CXMLNode* node, const char16_t* name);
bool XmlGetStringAttribute(const CXMLNode* node, const char16_t* name, const char16_t*& value);
bool XmlGetStringElement(const CXMLNode* node, const char16_t* name, const char16_t*& text);
bool XmlGetBinaryElement(const CXMLNode* node, const char16_t* name, const char16_t*& text);

void XmlSetVersion(CXMLNode* node, const char16_t* version);
const char16_t* XmlGetVersion(const CXMLNode* node);  // null when there is none

// The stored form of a number.
class XmlNumber {
 public:
  XmlNumber(int value);
  XmlNumber(UINT value);
  XmlNumber(double value);
  operator const char16_t*() const { return m_text; }

 private:
  char16_t m_text[330];  // the largest double has 309 digits before the point
};

// Reads a number as far as it goes; a text without digits is 0.
template <class T>
T XmlReadNumber(const char16_t* text) {
  if constexpr (std::is_floating_point_v<T>) return static_cast<T>(_wtof(text));
  if constexpr (std::is_same_v<T, UINT>) return wcstoul(text, nullptr, 0);
  return static_cast<T>(_wtoi(text));
}

template <class T>
void XmlAddNumberAttribute(CXMLNode* node, const char16_t* name, T value) {
  XmlAddAttribute(node, name, XmlNumber(value));
}
inline constexpr auto XmlAddIntAttribute = XmlAddNumberAttribute<int>;
inline constexpr auto XmlAddDoubleAttribute = XmlAddNumberAttribute<double>;

// One without a value counts as missing.
template <class T>
bool XmlGetNumberAttribute(const CXMLNode* node, const char16_t* name, T& value) {
  const char16_t* text = nullptr;
  if (!XmlGetStringAttribute(node, name, text) || !text) return false;
  value = XmlReadNumber<T>(text);
  return true;
}
inline constexpr auto XmlGetIntAttribute = XmlGetNumberAttribute<int>;
inline constexpr auto XmlGetDoubleAttribute = XmlGetNumberAttribute<double>;

template <class T>
CXMLNode* XmlAddNumberElement(CXMLNode* node, const char16_t* name, T value) {
  return XmlAddStringElement(node, name, XmlNumber(value));
}
inline constexpr auto XmlAddIntElement = XmlAddNumberElement<int>;
inline constexpr auto XmlAddUIntElement = XmlAddNumberElement<UINT>;
inline constexpr auto XmlAddDoubleElement = XmlAddNumberElement<double>;

// An element without text counts as missing. `value` changes only when there is one.
template <class T>
bool XmlGetNumberElement(const CXMLNode* node, const char16_t* name, T& value) {
  const char16_t* text = nullptr;
  if (!XmlGetStringElement(node, name, text) || !text) return false;
  value = XmlReadNumber<T>(text);
  return true;
}
inline constexpr auto XmlGetByteElement = XmlGetNumberElement<uint8_t>;
inline constexpr auto XmlGetIntElement = XmlGetNumberElement<int>;
inline constexpr auto XmlGetUIntElement = XmlGetNumberElement<UINT>;
inline constexpr auto XmlGetFloatElement = XmlGetNumberElement<float>;
inline constexpr auto XmlGetDoubleElement = XmlGetNumberElement<double>;

// A record of several numbers is an element with a child for each of them.
template <class Point>
inline constexpr auto kPointFields = std::tuple(Field{u"X", &Point::x}, Field{u"Y", &Point::y});
template <>
inline constexpr auto kFields<POINT> = kPointFields<POINT>;
template <>
inline constexpr auto kFields<FloatPoint> = kPointFields<FloatPoint>;
template <>
inline constexpr auto kFields<DoublePoint> = kPointFields<DoublePoint>;
template <>
inline constexpr auto kFields<RECT> = std::tuple(Field{u"Left", &RECT::left}, Field{u"Top", &RECT::top},
                                                 Field{u"Right", &RECT::right},
                                                 Field{u"Bottom", &RECT::bottom});

template <class Record>
CXMLNode* XmlAddRecordElement(CXMLNode* node, const char16_t* name, const Record& record) {
  CXMLNode* element = XmlAddChildElement(node, name);
  AllFields(record,
            [&](auto& field, auto& value) { return XmlAddNumberElement(element, field.name, value); });
  return element;
}
inline constexpr auto XmlAddIntPointElement = XmlAddRecordElement<POINT>;
inline constexpr auto XmlAddFloatPointElement = XmlAddRecordElement<FloatPoint>;
inline constexpr auto XmlAddDoublePointElement = XmlAddRecordElement<DoublePoint>;
inline constexpr auto XmlAddRectElement = XmlAddRecordElement<RECT>;

// The first missing number and what follows it are 0.
template <class Record>
bool XmlGetRecordElement(const CXMLNode* node, const char16_t* name, Record& record) {
  record = {};
  const CXMLNode* element = XmlFindChildElement(node, name);
  return AllFields(record,
                   [&](auto& field, auto& value) { return XmlGetNumberElement(element, field.name, value); });
}
inline constexpr auto XmlGetIntPointElement = XmlGetRecordElement<POINT>;
inline constexpr auto XmlGetFloatPointElement = XmlGetRecordElement<FloatPoint>;
inline constexpr auto XmlGetDoublePointElement = XmlGetRecordElement<DoublePoint>;
inline constexpr auto XmlGetRectElement = XmlGetRecordElement<RECT>;
