// The elements of an XML document with their texts and attributes. A node owns what hangs below it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A text that ends in a zero, or none. It is a copy of its own, unless the document that it was parsed from
// keeps it.
class XmlText {
 public:
  XmlText() = default;
  XmlText(const XmlText&) = delete;
  ~XmlText() { Release(); }

  XmlText& operator=(const char16_t* text);
  XmlText& operator=(const XmlText& text) { return *this = text.m_text; }

  // Takes a text that is followed by a zero and outlives this one.
  void Borrow(std::u16string_view text) {
    Release();
    m_text = text.data();
    m_length = text.size();
    m_own = false;
  }

  operator const char16_t*() const { return m_text; }
  std::u16string_view View() const { return {m_text, m_length}; }

 private:
  void Release() {
    if (m_own) delete[] m_text;
  }

  const char16_t* m_text = nullptr;
  size_t m_length : 63 = 0;
  size_t m_own : 1 = false;
};

// The children or the attributes of a node, in document order; the list owns them.
template <class T>
class CXMLNodeList {
 public:
  struct Iterator {
    T* item;
    T* operator*() const { return item; }
    Iterator& operator++() { return item = item->m_pNext, *this; }
    bool operator==(const Iterator&) const = default;
  };

  CXMLNodeList() = default;
  CXMLNodeList(const CXMLNodeList&) = delete;
  ~CXMLNodeList() {
    for (T* item = m_first; item;) T::Delete(std::exchange(item, item->m_pNext));
  }

  Iterator begin() const { return {m_first}; }
  Iterator end() const { return {nullptr}; }
  bool IsEmpty() const { return !m_first; }

  void Append(T* item) {
    (m_last ? m_last->m_pNext : m_first) = item;
    m_last = item;
  }

  // Deletes the item; answers false when it isn't in the list.
  bool Remove(T* item) {
    T* before = nullptr;
    for (T* at = m_first; at != item; at = at->m_pNext) {
      if (!at) return false;
      before = at;
    }
    if (!item) return false;
    (before ? before->m_pNext : m_first) = item->m_pNext;
    if (m_last == item) m_last = before;
    T::Delete(item);
    return true;
  }

 private:
  T* m_first = nullptr;
  T* m_last = nullptr;
};

// What a list holds. Parsed items lie in their document's memory, which isn't given back one by one.
template <class T>
struct XmlItem {
  static void Delete(T* item) {
    if (item->m_bParsed)
      std::destroy_at(item);
    else
      delete item;
  }

  T* m_pNext = nullptr;
  bool m_bParsed = false;
};

struct XmlAttribute : XmlItem<XmlAttribute> {
  XmlAttribute() = default;
  XmlAttribute(const char16_t* name, const char16_t* value);

  void SetName(const char16_t* name) { m_pszName = name; }
  void SetValue(const char16_t* value) { m_pszValue = value; }
  XmlAttribute* Clone() const { return new XmlAttribute(m_pszName, m_pszValue); }

  XmlText m_pszName;
  XmlText m_pszValue;
};

class CXMLNode : public XmlItem<CXMLNode> {
 public:
  CXMLNode() = default;
  explicit CXMLNode(const char16_t* name) { SetName(name); }

  // The node takes ownership. Names may repeat.
  void AddChild(CXMLNode* node) { m_children.Append(node); }
  void AddAttribute(XmlAttribute* attribute) { m_attributes.Append(attribute); }

  void SetName(const char16_t* name) { m_pszName = name; }
  void SetText(const char16_t* text) { m_pszText = text; }

  // The text with "&", "<" and ">" as entities.
  std::u16string GetEscapedText() const;

  // Keeps a text as base64 of its UTF-16 bytes. Reading one that isn't base64 answers what was read before.
  bool SetBinary(const char16_t* text);
  const char16_t* GetBinary();

  const CXMLNodeList<XmlAttribute>& GetAttributes() const { return m_attributes; }
  const CXMLNodeList<CXMLNode>& GetChildren() const { return m_children; }
  std::vector<XmlAttribute*> FindAttributesByName(const char16_t* name) const;
  std::vector<CXMLNode*> FindChildrenByName(const char16_t* name) const;
  XmlAttribute* FindAttribute(const char16_t* name) const;
  CXMLNode* FindChild(const char16_t* name) const;

  void RemoveChildByName(const char16_t* name);
  // Sets the caller's pointer to null; a node that isn't a child stays.
  void RemoveChild(CXMLNode*& child);

  CXMLNode* Clone() const;

  bool m_bDeclaration = false;  // "<?name ...?>", which is never closed
  XmlText m_pszName;
  XmlText m_pszText;

 private:
  CXMLNodeList<XmlAttribute> m_attributes;
  CXMLNodeList<CXMLNode> m_children;
  std::unique_ptr<char16_t[]> m_pBinary;
};
