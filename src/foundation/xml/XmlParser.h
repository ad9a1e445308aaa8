// An XML document of the library's own kind: small, lenient, written on one line. It knows elements,
// attributes in double quotes, texts and the declaration; no comments, CDATA sections, document types or
// numeric entities.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "foundation/xml/XmlMemory.h"
#include "foundation/xml/XmlNode.h"

namespace qel {

class CXMLParser {
 public:
  CXMLParser() = default;
  virtual ~CXMLParser() = default;

  // May replace the text of an element while a document is parsed.
  virtual bool TranslateText(const char16_t* text, std::u16string& translated);

  CXMLNode* GetRoot() const { return m_pRoot.get(); }
  // Takes ownership. Every new tree comes in through here.
  virtual void SetRoot(CXMLNode* root);
  // A new document with nothing but the declaration; the top-level element becomes its child.
  void CreateDocument(bool withEncoding);

  // Text that is no document leaves the old tree as it was. Elements still open at the end are accepted.
  bool Parse(std::u16string_view text);

  // Write the node, or the whole document without one. The buffer is terminated only when the text is
  // shorter.
  void Serialize(std::u16string& text, const CXMLNode* node = nullptr) const;
  void SerializeToBuffer(char16_t* buffer, size_t length, const CXMLNode* node = nullptr) const;

  // Turns "&amp;", "&lt;" and "&gt;" into what they stand for, in place.
  static void DecodeEntities(char16_t* text);

 private:
  struct Delete {
    void operator()(CXMLNode* root) const { CXMLNode::Delete(root); }
  };

  std::unique_ptr<XmlMemory> m_memory;  // holds the nodes and texts that were parsed
  std::unique_ptr<CXMLNode, Delete> m_pRoot;
  size_t m_nParsedLength = 0;
};

}  // namespace qel
