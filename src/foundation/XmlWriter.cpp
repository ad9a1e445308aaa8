#include "foundation/XmlWriter.h"

#include "foundation/XmlNode.h"

void AppendEscaped(std::u16string& out, std::u16string_view text) {
  size_t written = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    char16_t c = text[i];
    if (c != '&' && c != '<' && c != '>') continue;
    out += text.substr(written, i - written);
    out += c == '&' ? u"&amp;" : c == '<' ? u"&lt;" : u"&gt;";
    written = i + 1;
  }
  out += text.substr(written);
}

void WriteNode(std::u16string& out, const CXMLNode& node) {
  std::u16string_view name = node.m_pszName.View();
  out += node.m_bDeclaration ? u"<?" : u"<";
  out += name;
  for (const XmlAttribute* attribute : node.GetAttributes()) {
    // Readers of these documents take values as they stand, so nothing is escaped.
    out += ' ';
    out += attribute->m_pszName.View();
    out += u"=\"";
    out += attribute->m_pszValue.View();
    out += '"';
  }
  bool empty = node.GetChildren().IsEmpty() && node.m_pszText.View().empty();
  out += node.m_bDeclaration ? u"?>" : empty ? u" />" : u">";

  AppendEscaped(out, node.m_pszText.View());
  for (const CXMLNode* child : node.GetChildren()) WriteNode(out, *child);

  if (node.m_bDeclaration || empty) return;
  out += u"</";
  out += name;
  out += '>';
}
