/*
 * Implements the nodes of the XML tree: texts that can own their characters, lookup by name,
 * Base64 content and deep copies. Lookups walk the lists in order and compare names exactly,
 * including case. Binary content lives in the node's text as Base64 and is decoded on request.
 */
#include "foundation/xml/XmlNode.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "foundation/text/Base64.h"
#include "foundation/xml/XmlWriter.h"
#include "platform/Errors.h"
#include "platform/text/Unicode.h"

XmlText& XmlText::operator=(const char16_t* text) {
  size_t length = text ? std::u16string_view(text).size() : 0;
  // The copy is made before the old text is released, so a text may be assigned from itself or a
  // part of itself. Null stays null and doesn't become an empty text.
  char16_t* copy = text ? new char16_t[length + 1] : nullptr;
  if (text) std::copy_n(text, length + 1, copy);
  Release();
  m_text = copy;
  m_length = length;
  m_own = true;
  return *this;
}

XmlAttribute::XmlAttribute(const char16_t* name, const char16_t* value) {
  SetName(name);
  SetValue(value);
}

namespace {

template <class T>
T* Find(const CXMLNodeList<T>& items, std::u16string_view name) {
  for (T* item : items)
    if (item->m_pszName.View() == name) return item;
  return nullptr;
}

template <class T>
std::vector<T*> FindAll(const CXMLNodeList<T>& items, std::u16string_view name) {
  std::vector<T*> found;
  for (T* item : items)
    if (item->m_pszName.View() == name) found.push_back(item);
  return found;
}

}  // namespace

XmlAttribute* CXMLNode::FindAttribute(const char16_t* name) const { return Find(m_attributes, name); }
CXMLNode* CXMLNode::FindChild(const char16_t* name) const { return Find(m_children, name); }

std::vector<XmlAttribute*> CXMLNode::FindAttributesByName(const char16_t* name) const {
  return FindAll(m_attributes, name);
}
std::vector<CXMLNode*> CXMLNode::FindChildrenByName(const char16_t* name) const {
  return FindAll(m_children, name);
}

std::u16string CXMLNode::GetEscapedText() const {
  std::u16string escaped;
  AppendEscaped(escaped, m_pszText.View());
  return escaped;
}

bool CXMLNode::SetBinary(const char16_t* text) {
  auto bytes = std::as_bytes(std::span(std::u16string_view(text)));
  // Base64 makes four characters of every three bytes begun. The text "ab" is 4 bytes without its
  // terminator and takes 8 characters.
  std::string encoded((bytes.size() + 2) / 3 * 4, '\0');
  auto data = reinterpret_cast<const uint8_t*>(bytes.data());
  if (FAILED(Base64Encode(encoded.data(), encoded.size(), data, bytes.size()))) return false;
  SetText(platform::Utf16(encoded).c_str());
  return true;
}

// The node owns the result, which lasts until a later call decodes again.
const char16_t* CXMLNode::GetBinary() {
  std::string encoded = platform::Utf8(m_pszText.View());
  std::vector<uint8_t> bytes(encoded.size() * 3 / 4 + 1);
  size_t count = 0;
  if (SUCCEEDED(Base64Decode(bytes.data(), &count, encoded.data(), encoded.size())) && count > 0) {
    // The buffer starts zeroed, and the extra element ends the text. An odd last byte is dropped,
    // so 7 bytes give 3 characters.
    m_pBinary = std::make_unique<char16_t[]>(count / 2 + 1);
    std::memcpy(m_pBinary.get(), bytes.data(), count / 2 * 2);
  }
  return m_pBinary.get();
}

void CXMLNode::RemoveChildByName(const char16_t* name) { m_children.Remove(FindChild(name)); }

void CXMLNode::RemoveChild(CXMLNode*& child) {
  if (m_children.Remove(child)) child = nullptr;
}

// Copies the whole subtree by recursion, and the caller owns the result. Decoded binary content
// isn't taken along, as GetBinary can make it again from the text.
CXMLNode* CXMLNode::Clone() const {
  auto copy = new CXMLNode(m_pszName);
  if (!m_pszText.View().empty()) copy->SetText(m_pszText);
  copy->m_bDeclaration = m_bDeclaration;
  for (const CXMLNode* child : m_children) copy->AddChild(child->Clone());
  for (const XmlAttribute* attribute : m_attributes) copy->AddAttribute(attribute->Clone());
  return copy;
}
