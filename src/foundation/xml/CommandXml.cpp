/*
 * Builds and reads command documents, in which a "command" element holds a "parameters" element
 * with one child for each parameter. The child's element name is the type, its "id" attribute the
 * id and its text the value. Setters turn values into text and getters parse it back, and both
 * reach the element through FindParameter. That method keeps an index of the tree which grows as
 * parameters are appended and is dropped when the root changes.
 */
#include "foundation/xml/CommandXml.h"

#include <algorithm>

#include "foundation/text/TextConvert.h"
#include "foundation/xml/XmlValues.h"
#include "platform/text/Strings.h"

// The empty "parameters" element is made at once, because FindParameter appends only below one
// that exists.
bool CCommandXMLParser::CreateCommand(const char16_t* name) {
  CreateDocument(false);
  CXMLNode* command = XmlAddChildElement(GetRoot(), u"command");
  XmlAddStringElement(command, u"name", name);
  XmlAddChildElement(command, u"parameters");
  return true;
}

// The command may be the root itself or a direct child of it.
CXMLNode* CCommandXMLParser::GetParameters() const {
  CXMLNode* command = GetRoot();
  if (command && command->m_pszName.View() != u"command") command = command->FindChild(u"command");
  return XmlFindChildElement(command, u"parameters");
}

CXMLNode* CCommandXMLParser::FindParameter(const char16_t* id, const char16_t* type, bool create) {
  CXMLNode* parameters = GetParameters();
  if (!parameters) return nullptr;

  // What has been appended since the last time.
  CXMLNode* next = m_lastIndexed ? m_lastIndexed->m_pNext : *parameters->GetChildren().begin();
  // Only nodes behind the last indexed one are visited, so a lookup after one append looks at one
  // node. This relies on parameters being added at the end and not removed or renamed.
  for (; next; next = next->m_pNext) {
    for (const XmlAttribute* attribute : next->GetAttributes()) {
      if (attribute->m_pszName.View() != u"id") continue;
      // The first of several parameters with the same id and type stays in the index. The keys are
      // views into the node's own texts, so these must outlive the entry unchanged.
      m_index.try_emplace({attribute->m_pszValue.View(), next->m_pszName.View()}, next);
    }
    m_lastIndexed = next;
  }

  auto found = m_index.find({id, type});
  if (found != m_index.end()) return found->second;
  if (!create) return nullptr;
  // The new node isn't indexed here. The next call does that, with keys that point into the tree
  // and not at the caller's strings.
  CXMLNode* parameter = XmlAddChildElement(parameters, type);
  XmlAddAttribute(parameter, u"id", id);
  return parameter;
}

// The index holds pointers and views into the old tree, so it is emptied before the base class
// takes the new root.
void CCommandXMLParser::SetRoot(CXMLNode* root) {
  m_index.clear();
  m_lastIndexed = nullptr;
  CXMLParser::SetRoot(root);
}

namespace {

bool SetParameter(CCommandXMLParser& document, const char16_t* id, const char16_t* type,
                  const char16_t* text) {
  CXMLNode* parameter = document.FindParameter(id, type, true);
  if (parameter) parameter->SetText(text);
  return parameter;
}

}  // namespace

bool CCommandXMLParser::SetInt(const char16_t* id, int value) {
  return SetParameter(*this, id, u"int", XmlNumber(value));
}
// Above 2147483647 the text is negative, and is read back as the same value.
bool CCommandXMLParser::SetDWord(const char16_t* id, DWORD value) {
  return SetParameter(*this, id, u"dword", XmlNumber(static_cast<int>(value)));
}
bool CCommandXMLParser::SetFloat(const char16_t* id, double value) {
  // The largest double has 309 digits before the point. With sign, point, six decimals and
  // terminator that makes 318 characters.
  char16_t text[330];
  swprintf(text, u"%f", value);
  return SetParameter(*this, id, u"float", text);
}
bool CCommandXMLParser::SetString(const char16_t* id, const char16_t* text) {
  return SetParameter(*this, id, u"string", text);
}

namespace {

template <class T>
bool GetNumber(CCommandXMLParser& document, const char16_t* id, const char16_t* type, T& value) {
  const CXMLNode* parameter = document.FindParameter(id, type, false);
  // An element without text still counts as found and gives 0; a missing one leaves the value
  // alone.
  if (parameter) value = parameter->m_pszText ? XmlReadNumber<T>(parameter->m_pszText) : 0;
  return parameter;
}

}  // namespace

bool CCommandXMLParser::GetInt(const char16_t* id, int& value) { return GetNumber(*this, id, u"int", value); }
bool CCommandXMLParser::GetDWord(const char16_t* id, DWORD& value) {
  // The text is that of a signed number, so it is read as int first: "-1" becomes 4294967295.
  int number;
  bool found = GetNumber(*this, id, u"dword", number);
  if (found) value = static_cast<DWORD>(number);
  return found;
}
bool CCommandXMLParser::GetFloat(const char16_t* id, double& value) {
  return GetNumber(*this, id, u"float", value);
}

bool CCommandXMLParser::GetString(const char16_t* id, char16_t* buffer, size_t length) {
  const CXMLNode* parameter = FindParameter(id, u"string", false);
  // A parameter without text leaves the buffer as it was, though the answer is true.
  if (parameter && parameter->m_pszText) wcsncpy(buffer, parameter->m_pszText, length);
  return parameter;
}
bool CCommandXMLParser::GetString(const char16_t* id, std::u16string& text) {
  const CXMLNode* parameter = FindParameter(id, u"string", false);
  if (parameter) text = parameter->m_pszText.View();
  return parameter;
}
// Null stands for a missing parameter as well as for one without text.
char16_t* CCommandXMLParser::GetStringDup(const char16_t* id) {
  const CXMLNode* parameter = FindParameter(id, u"string", false);
  return parameter && parameter->m_pszText ? DuplicateStringW(parameter->m_pszText) : nullptr;
}

namespace {

// An array is its count and its values, each with a space after it.
template <class T>
bool SetArray(CCommandXMLParser& document, const char16_t* id, const char16_t* type, const T* values,
              int count) {
  // %g keeps six significant digits, so 0.1234567 is stored as 0.123457.
  constexpr const char16_t* kFormat = std::is_floating_point_v<T> ? u"%g " : u"%d ";
  // An int takes at most 11 characters and a %g number 13, each with a space, so 30 for each value
  // is ample. The 10 extra hold the count when there are no values.
  std::u16string text(count * size_t{30} + 10, 0);
  char16_t* position = text.data();
  position += FormatAtPointer(&position, u"%d ", count);
  // Each call starts on the terminator of the one before. The values 5 and 7 give "2 5 7 ".
  for (int i = 0; i < count; ++i) position += FormatAtPointer(&position, kFormat, values[i]);
  return SetParameter(document, id, type, text.c_str());
}

}  // namespace

bool CCommandXMLParser::SetFloatArray(const char16_t* id, const double* values, int count) {
  return SetArray(*this, id, u"float-array", values, count);
}
bool CCommandXMLParser::SetFloatingPointArray(const char16_t* id, const float* values, int count) {
  return SetArray(*this, id, u"floatingPoint-array", values, count);
}
bool CCommandXMLParser::SetIntArray(const char16_t* id, const int* values, int count) {
  return SetArray(*this, id, u"int-array", values, count);
}
bool CCommandXMLParser::SetByteArray(const char16_t* id, const uint8_t* values, int count) {
  return SetArray(*this, id, u"byte-array", values, count);
}

namespace {

class ArrayReader {
 public:
  // The text pointer stays on the count, which the first Read then skips like any other value.
  explicit ArrayReader(const CXMLNode& parameter) : m_text(parameter.m_pszText ? parameter.m_pszText : u"") {
    m_count = std::max(0, XmlReadNumber<int>(m_text));
  }
  int Count() const { return m_count; }

  // The next value stands after the next space; answers false when there is none.
  template <class T>
  bool Read(T& value) {
    while (*m_text && *m_text != ' ') ++m_text;
    // After the last value comes a space and then the end, so "2 5 7 " gives 5, 7 and then false.
    // Values must be parted by single spaces, since whatever follows a space is taken as a value.
    if (!*m_text || !*++m_text) return false;
    value = XmlReadNumber<T>(m_text);
    return true;
  }

 private:
  const char16_t* m_text;
  int m_count;
};

template <class T>
bool GetArray(CCommandXMLParser& document, const char16_t* id, const char16_t* type, T* values, int capacity,
              int& count) {
  const CXMLNode* parameter = document.FindParameter(id, type, false);
  if (!parameter) return false;
  ArrayReader reader(*parameter);
  // A stored count of 5 with room for 3 reads 3 and reports 3. The count is set even if the text
  // then ends early.
  count = std::min(reader.Count(), capacity);
  return std::all_of(values, values + count, [&](T& value) { return reader.Read(value); });
}

}  // namespace

bool CCommandXMLParser::GetFloatArray(const char16_t* id, double* values, int capacity, int& count) {
  return GetArray(*this, id, u"float-array", values, capacity, count);
}
bool CCommandXMLParser::GetFloatingPointArray(const char16_t* id, float* values, int capacity, int& count) {
  return GetArray(*this, id, u"floatingPoint-array", values, capacity, count);
}
bool CCommandXMLParser::GetIntArray(const char16_t* id, int* values, int capacity, int& count) {
  return GetArray(*this, id, u"int-array", values, capacity, count);
}
bool CCommandXMLParser::GetByteArray(const char16_t* id, uint8_t* values, int& count) {
  int stored;
  // The stored count goes into a variable of its own, so a refusal leaves the caller's capacity in
  // `count`.
  if (!values || !GetByteArrayCount(id, stored) || stored > count) return false;
  return GetArray(*this, id, u"byte-array", values, stored, count);
}
bool CCommandXMLParser::GetByteArrayCount(const char16_t* id, int& count) {
  const CXMLNode* parameter = FindParameter(id, u"byte-array", false);
  if (parameter) count = ArrayReader(*parameter).Count();
  return parameter;
}

namespace {

// Writer and reader share this order. The record 1, 2, 3, 4 is stored as "4 3 1 4 2 ", where the
// first 4 is the count.
constexpr int kRectOrder[] = {2, 0, 3, 1};

}  // namespace

bool CCommandXMLParser::SetRectArray(const char16_t* id, const std::vector<Rect>& rects) {
  std::vector<double> values;
  for (const Rect& rect : rects)
    for (int field : kRectOrder) values.push_back(rect[field]);
  return SetArray(*this, id, u"rect-array", values.data(), static_cast<int>(values.size()));
}

bool CCommandXMLParser::GetRectArray(const char16_t* id, std::vector<Rect>& rects, int& count) {
  const CXMLNode* parameter = FindParameter(id, u"rect-array", false);
  if (!parameter) return false;
  ArrayReader reader(*parameter);
  count = reader.Count();
  // Records are added behind those already in the vector. A count of 10 gives two records and
  // ignores the last two numbers. The vector grows only with what is really read, so too large a
  // count ends in false and not in a huge allocation.
  for (int i = 0; i < count / 4; ++i) {
    Rect rect;
    for (int field : kRectOrder)
      if (!reader.Read(rect[field])) return false;
    rects.push_back(rect);
  }
  return true;
}
