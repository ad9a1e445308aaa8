#include "foundation/XmlWriter.h"

#include "foundation/XmlNode.h"

static bool IsSpecial(char16_t c) { return c == '&' || c == '<' || c == '>'; }

void AppendEscaped(std::u16string& out, std::u16string_view text) {
  // Most texts are numbers. Without a way out of the loop many characters are compared at once.
  bool special = false;
  for (char16_t c : text) special |= IsSpecial(c);
  if (!special) {
    out += text;
    return;
  }
  for (char16_t c : text) {
    if (IsSpecial(c)) {
      out += c == '&' ? u"&amp;" : c == '<' ? u"&lt;" : u"&gt;";
    } else {
      out += c;
    }
  }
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
