#include "foundation/xml/XmlValues.h"

#include <cmath>
#include <iterator>
#include <limits>

#include "platform/text/Format.h"

void XmlAddAttribute(CXMLNode* node, const char16_t* name, const char16_t* value) {
  if (node && name) node->AddAttribute(new XmlAttribute(name, value));
}

CXMLNode* XmlAddChildElement(CXMLNode* node, const char16_t* name) {
  if (!node || !name) return nullptr;
  auto child = new CXMLNode(name);
  node->AddChild(child);
  return child;
}

CXMLNode* XmlAddStringElement(CXMLNode* node, const char16_t* name, const char16_t* text) {
  CXMLNode* child = XmlAddChildElement(node, name);
  if (child) child->SetText(text);
  return child;
}

CXMLNode* XmlAddBinaryElement(CXMLNode* node, const char16_t* name, const char16_t* text) {
  CXMLNode* child = XmlAddChildElement(node, name);
  if (child && text) child->SetBinary(text);
  return child;
}

XmlAttribute* XmlFindAttribute(const CXMLNode* node, const char16_t* name) {
  return node && name ? node->FindAttribute(name) : nullptr;
}

CXMLNode* XmlFindChildElement(const CXMLNode* node, const char16_t* name) {
  return node && name ? node->FindChild(name) : nullptr;
}

bool XmlGetStringAttribute(const CXMLNode* node, const char16_t* name, const char16_t*& value) {
  const XmlAttribute* attribute = XmlFindAttribute(node, name);
  if (attribute) value = attribute->m_pszValue;
  return attribute;
}

bool XmlGetStringElement(const CXMLNode* node, const char16_t* name, const char16_t*& text) {
  const CXMLNode* child = XmlFindChildElement(node, name);
  if (child) text = child->m_pszText;
  return child;
}

bool XmlGetBinaryElement(const CXMLNode* node, const char16_t* name, const char16_t*& text) {
  CXMLNode* child = XmlFindChildElement(node, name);
  if (child) text = child->GetBinary();
  return child;
}

void XmlSetVersion(CXMLNode* node, const char16_t* version) { XmlAddAttribute(node, u"version", version); }

const char16_t* XmlGetVersion(const CXMLNode* node) {
  const char16_t* version = nullptr;
  XmlGetStringAttribute(node, u"version", version);
  return version;
}

XmlNumber::XmlNumber(int value) { _snwprintf(m_text, std::size(m_text), u"%d", value); }
XmlNumber::XmlNumber(UINT value) { _snwprintf(m_text, std::size(m_text), u"%u", value); }
XmlNumber::XmlNumber(double value) {
  // Infinity has no digits and would be read back as 0.
  constexpr double kLargest = std::numeric_limits<double>::max();
  _snwprintf(m_text, std::size(m_text), u"%.12f", std::isinf(value) ? std::copysign(kLargest, value) : value);
}
