#include "foundation/xml/XmlWriter.h"

#include <algorithm>

#include "foundation/xml/XmlNode.h"

using namespace std::string_view_literals;

namespace {

bool IsSpecial(char16_t c) { return c == '&' || c == '<' || c == '>'; }

}  // namespace

void AppendEscaped(std::u16string& out, std::u16string_view text) {
  // Most texts are numbers. Counting looks at many characters at once, where a search takes them one by one.
  if (std::ranges::count_if(text, IsSpecial) == 0) {
    out += text;
    return;
  }
  for (char16_t c : text)
    if (IsSpecial(c))
      out += c == '&' ? u"&amp;" : c == '<' ? u"&lt;" : u"&gt;";
    else
      out += c;
}

void WriteNode(std::u16string& out, const CXMLNode& node) {
  std::u16string_view name = node.m_pszName.View();
  out += node.m_bDeclaration ? u"<?"sv : u"<"sv;
  out += name;
  for (const XmlAttribute* attribute : node.GetAttributes()) {
    // Readers of these documents take values as they stand, so nothing is escaped.
    out += ' ';
    out += attribute->m_pszName.View();
    out += u"=\""sv;
    out += attribute->m_pszValue.View();
    out += '"';
  }
  bool empty = node.GetChildren().IsEmpty() && node.m_pszText.View().empty();
  out += node.m_bDeclaration ? u"?>"sv : empty ? u" />"sv : u">"sv;

  AppendEscaped(out, node.m_pszText.View());
  for (const CXMLNode* child : node.GetChildren()) WriteNode(out, *child);

  if (node.m_bDeclaration || empty) return;
  out += u"</"sv;
  out += name;
  out += '>';
}
