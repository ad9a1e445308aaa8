#include "foundation/xml/XmlParser.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "foundation/text/StringTokenizer.h"
#include "foundation/xml/XmlWriter.h"
#include "platform/text/Strings.h"

namespace qel {
namespace {

constexpr std::u16string_view kBlanks = u" \r\n";

// Real documents stay below ten levels. Far deeper ones would exhaust the stack when written or deleted.
constexpr size_t kMaxDepth = 1000;

// Builds the tree of one text. What it leaves out lies in the memory until the document goes.
class Reader {
 public:
  Reader(CXMLParser& document, XmlMemory& memory) : m_document(document), m_memory(memory) {}

  // Answers the root, or null when the text is no document.
  CXMLNode* Read(std::u16string_view text) {
    for (size_t open; (open = text.find('<')) != text.npos;) {
      if (!ReadText(Trimmed(text.substr(0, open), kBlanks))) return nullptr;
      size_t close = text.find('>', open + 1);
      if (close == text.npos || !ReadTag(text.substr(open + 1, close - open - 1))) return nullptr;
      text.remove_prefix(close + 1);
    }
    return m_root;
  }

 private:
  bool ReadText(std::u16string_view text) {
    if (text.empty()) return true;
    if (m_open.empty()) return false;
    char16_t* copy = Copy(text);
    if (std::ranges::count(text, u'&') > 0) {
      CXMLParser::DecodeEntities(copy);
      text = copy;
    }
    std::u16string translated;
    bool replaced = m_document.TranslateText(copy, translated);
    m_open.back()->m_pszText.Borrow(replaced ? Keep(translated) : std::u16string_view(copy, text.size()));
    return true;
  }

  bool ReadTag(std::u16string_view tag) {
    if (tag.empty()) return false;
    if (tag.front() == '/') {
      if (m_open.empty()) return false;
      m_open.pop_back();
      return true;
    }
    bool declaration = tag.front() == '?', empty = false;
    if (declaration) {
      tag = Trimmed(tag, u"?");
    } else if (tag.back() == '/') {
      empty = true;
      tag = Trimmed(tag.substr(0, tag.size() - 1), kBlanks);
    }
    if (m_open.size() == kMaxDepth) return false;

    CXMLNode* node = New<CXMLNode>();
    node->m_bDeclaration = declaration;
    if (!ReadNameAndAttributes(*node, tag)) return false;
    if (!m_root) m_root = node;
    if (!m_open.empty()) m_open.back()->AddChild(node);
    if (!empty) m_open.push_back(node);
    return true;
  }

  // A tag without "=" is all name, as written. Values are taken verbatim.
  bool ReadNameAndAttributes(CXMLNode& node, std::u16string_view tag) {
    size_t end = tag.find('=') == tag.npos ? tag.size() : tag.find_first_of(kBlanks);
    if (end == tag.npos) return false;
    node.m_pszName.Borrow(KeepName(tag.substr(0, end)));
    for (size_t equals; (equals = tag.find('=', end)) != tag.npos;) {
      size_t open = tag.find('"', equals);
      size_t close = open == tag.npos ? open : tag.find('"', open + 1);
      if (close == tag.npos) return false;
      XmlAttribute* attribute = New<XmlAttribute>();
      attribute->m_pszName.Borrow(KeepName(Trimmed(tag.substr(end, equals - end), kBlanks)));
      attribute->m_pszValue.Borrow(Keep(tag.substr(open + 1, close - open - 1)));
      node.AddAttribute(attribute);
      end = close + 1;
    }
    return true;
  }

  template <class T>
  T* New() {
    T* item = new (m_memory.Take<T>()) T;
    item->m_bParsed = true;
    return item;
  }

  // Documents have few names and many elements.
  std::u16string_view KeepName(std::u16string_view name) {
    if (name.empty()) return u"";
    std::u16string_view& known = m_names[(name.size() * 7 + name.front() + name.back()) % std::size(m_names)];
    if (known != name) known = Keep(name);
    return known;
  }

  std::u16string_view Keep(std::u16string_view text) { return {Copy(text), text.size()}; }

  char16_t* Copy(std::u16string_view text) {
    char16_t* copy = m_memory.Take<char16_t>(text.size() + 1);
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = 0;
    return copy;
  }

  CXMLParser& m_document;
  XmlMemory& m_memory;
  CXMLNode* m_root = nullptr;
  std::vector<CXMLNode*> m_open;
  std::u16string_view m_names[64];
};

}  // namespace

bool CXMLParser::TranslateText(const char16_t*, std::u16string&) { return false; }

void CXMLParser::SetRoot(CXMLNode* root) {
  m_pRoot.reset(root);
  m_memory.reset();
  m_nParsedLength = 0;
}

void CXMLParser::CreateDocument(bool withEncoding) {
  auto root = new CXMLNode(u"xml");
  root->m_bDeclaration = true;
  root->AddAttribute(new XmlAttribute(u"version", u"1.0"));
  if (withEncoding) root->AddAttribute(new XmlAttribute(u"encoding", u"utf-8"));
  SetRoot(root);
}

bool CXMLParser::Parse(std::u16string_view text) {
  auto memory = std::make_unique<XmlMemory>();
  CXMLNode* root = Reader(*this, *memory).Read(text);
  if (!root) return false;
  SetRoot(root);
  m_memory = std::move(memory);
  m_nParsedLength = text.size();
  return true;
}

void CXMLParser::Serialize(std::u16string& text, const CXMLNode* node) const {
  text.clear();
  if (!node) {
    node = GetRoot();
    text.reserve(m_nParsedLength);  // growing costs more than writing
  }
  if (node) WriteNode(text, *node);
}

void CXMLParser::SerializeToBuffer(char16_t* buffer, size_t length, const CXMLNode* node) const {
  std::u16string text;
  Serialize(text, node);
  wcsncpy(buffer, text.c_str(), length);
}

void CXMLParser::DecodeEntities(char16_t* text) {
  constexpr std::pair<std::u16string_view, char16_t> kEntities[] = {
      {u"&amp;", '&'}, {u"&lt;", '<'}, {u"&gt;", '>'}};
  std::u16string_view rest = text;
  char16_t* out = text;
  while (!rest.empty()) {
    size_t length = 1;
    char16_t character = rest.front();
    if (character == '&') {
      for (auto [entity, meaning] : kEntities)
        if (rest.starts_with(entity)) length = entity.size(), character = meaning;
    }
    *out++ = character;
    rest.remove_prefix(length);
  }
  *out = 0;
}

}  // namespace qel
