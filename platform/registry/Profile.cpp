#include "platform/registry/Profile.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Errors.h"
#include "platform/files/AtomicFile.h"
#include "platform/text/CaseFold.h"
#include "platform/text/CodePages.h"
#include "platform/text/Numbers.h"

namespace platform {
namespace {

std::u16string_view Trim(std::u16string_view text) {
  auto first = text.find_first_not_of(u" \t\r\n");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(u" \t\r\n") - first + 1);
}

bool IsComment(std::u16string_view line) { return line.empty() || line[0] == u';'; }

bool AreSame(std::u16string_view a, std::u16string_view b) { return FoldCase(a) == FoldCase(b); }

// Whether the line is the header of that section; of any section when no name is given.
bool IsHeader(std::u16string_view line, const char16_t* name = nullptr) {
  size_t end = line.find(u']');
  return line.starts_with(u'[') && end != line.npos &&
         (!name || AreSame(Trim(line.substr(1, end - 1)), Trim(name)));
}

bool HasKey(std::u16string_view line, const char16_t* key) {
  return !IsComment(line) && AreSame(Trim(line.substr(0, line.find(u'='))), Trim(key));
}

class IniFile {
 public:
  // False, with the last error set, when a file that is there can't be read.
  bool Read(const char16_t* path);
  bool Write(const char16_t* path) const;

  struct Section {
    size_t begin = 0, end = 0;  // of the lines below the header
  };
  std::optional<Section> Find(const char16_t* name) const;
  Section FindOrAdd(const char16_t* name);

  std::u16string Line(size_t at) const;
  void Replace(size_t at, std::u16string text) { m_lines[at] = Stored(std::move(text)); }
  void Insert(size_t at, std::u16string text);
  void Erase(size_t at) { m_lines.erase(m_lines.begin() + at); }

 private:
  enum class Encoding { Ansi, Utf8, Utf16, Utf16Swapped };
  static constexpr std::string_view kMarks[] = {"", "\xEF\xBB\xBF", "\xFF\xFE", "\xFE\xFF"};

  bool IsNarrow() const { return m_encoding <= Encoding::Utf8; }
  UINT CodePage() const { return m_encoding == Encoding::Utf8 ? CP_UTF8 : CP_ACP; }
  std::u16string Stored(std::u16string text) const;

  // As they stand in the file, with their ends. In a narrow file each unit is one byte, so that bytes which
  // mean nothing in its code page come back unharmed.
  std::vector<std::u16string> m_lines;
  std::u16string m_lineEnd = u"\r\n";
  Encoding m_encoding = Encoding::Ansi;
};

bool IniFile::Read(const char16_t* path) {
  auto file = ReadFileContent(path);
  if (!file) return GetLastError() == ERROR_FILE_NOT_FOUND;
  std::string& content = *file;
  for (auto encoding : {Encoding::Utf8, Encoding::Utf16, Encoding::Utf16Swapped})
    if (content.starts_with(kMarks[static_cast<int>(encoding)])) m_encoding = encoding;
  content.erase(0, kMarks[static_cast<int>(m_encoding)].size());
  std::u16string text;
  if (IsNarrow()) {
    std::transform(content.begin(), content.end(), std::back_inserter(text), [](char c) { return BYTE(c); });
  } else {
    text.resize(content.size() / sizeof(char16_t));
    memcpy(text.data(), content.data(), text.size() * sizeof(char16_t));
    if (m_encoding == Encoding::Utf16Swapped)
      for (char16_t& unit : text) unit = __builtin_bswap16(unit);
  }
  for (size_t at = 0, end; at < text.size(); at = end) {
    end = std::min(text.find(u'\n', at), text.size() - 1) + 1;
    m_lines.push_back(text.substr(at, end - at));
  }
  if (!m_lines.empty() && !m_lines[0].ends_with(u"\r\n") && m_lines[0].ends_with(u'\n')) m_lineEnd = u"\n";
  return true;
}

bool IniFile::Write(const char16_t* path) const {
  std::string content(kMarks[static_cast<int>(m_encoding)]);
  for (auto& line : m_lines) {
    for (char16_t unit : line) {
      if (m_encoding == Encoding::Utf16Swapped) unit = __builtin_bswap16(unit);
      content.append(reinterpret_cast<const char*>(&unit), IsNarrow() ? 1 : 2);
    }
  }
  return ReplaceFileContent(path, content);
}

std::u16string IniFile::Line(size_t at) const {
  const std::u16string& line = m_lines[at];
  if (!IsNarrow()) return std::u16string(Trim(line));
  std::string bytes(line.begin(), line.end());
  return std::u16string(Trim(FromCodePage(CodePage(), bytes)));
}

std::u16string IniFile::Stored(std::u16string text) const {
  // A line break would begin a line that nobody wrote.
  for (char16_t& c : text)
    if (c == u'\r' || c == u'\n') c = u' ';
  if (IsNarrow()) {
    std::string bytes = ToCodePage(CodePage(), text);
    text.clear();
    std::transform(bytes.begin(), bytes.end(), std::back_inserter(text), [](char c) { return BYTE(c); });
  }
  return text + m_lineEnd;
}

void IniFile::Insert(size_t at, std::u16string text) {
  if (at > 0 && !m_lines[at - 1].ends_with(u'\n')) m_lines[at - 1] += m_lineEnd;
  m_lines.insert(m_lines.begin() + at, Stored(std::move(text)));
}

std::optional<IniFile::Section> IniFile::Find(const char16_t* name) const {
  for (size_t at = 0; at < m_lines.size(); ++at) {
    if (!IsHeader(Line(at), name)) continue;
    size_t end = at + 1;
    while (end < m_lines.size() && !IsHeader(Line(end))) ++end;
    return Section{at + 1, end};
  }
  return {};
}

IniFile::Section IniFile::FindOrAdd(const char16_t* name) {
  if (auto section = Find(name)) return *section;
  Insert(m_lines.size(), u"[" + std::u16string(name) + u"]");
  return {m_lines.size(), m_lines.size()};
}

DWORD Copy(std::u16string_view text, char16_t* buffer, DWORD size, DWORD terminators) {
  if (!buffer) return 0;
  terminators = std::min(terminators, size);
  size_t count = std::min<size_t>(text.size(), size - terminators);
  std::fill_n(std::copy_n(text.begin(), count, buffer), terminators, 0);
  return static_cast<DWORD>(count);
}

}  // namespace
}  // namespace platform

using namespace platform;

DWORD GetPrivateProfileStringW(const char16_t* section, const char16_t* key, const char16_t* missing,
                               char16_t* buffer, DWORD size, const char16_t* path) {
  IniFile file;
  if (section && key && file.Read(path)) {
    for (auto [at, end] = file.Find(section).value_or(IniFile::Section()); at < end; ++at) {
      std::u16string line = file.Line(at);
      if (!HasKey(line, key)) continue;
      auto value = Trim(std::u16string_view(line).substr(std::min(line.find(u'='), line.size() - 1) + 1));
      bool isQuoted = value.size() > 1 && (value[0] == u'"' || value[0] == u'\'') && value.back() == value[0];
      return Copy(isQuoted ? value.substr(1, value.size() - 2) : value, buffer, size, 1);
    }
  }
  return Copy(missing ? missing : u"", buffer, size, 1);
}

UINT GetPrivateProfileIntW(const char16_t* section, const char16_t* key, int missing, const char16_t* path) {
  char16_t text[32];
  DWORD size = GetPrivateProfileStringW(section, key, u"", text, std::size(text), path);
  return size > 0 ? wcstoul(text, nullptr, 10) : static_cast<UINT>(missing);
}

DWORD GetPrivateProfileSectionW(const char16_t* section, char16_t* buffer, DWORD size, const char16_t* path) {
  std::u16string lines;
  IniFile file;
  if (section && file.Read(path)) {
    for (auto [at, end] = file.Find(section).value_or(IniFile::Section()); at < end; ++at) {
      std::u16string line = file.Line(at);
      if (!IsComment(line)) lines += line + u'\0';
    }
  }
  // Two terminators where the last line is cut, or where there is none.
  return Copy(lines, buffer, size, lines.empty() || lines.size() >= size ? 2 : 1);
}

BOOL WritePrivateProfileStringW(const char16_t* section, const char16_t* key, const char16_t* value,
                                const char16_t* path) {
  if (!section || !key || !value) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  IniFile file;
  if (!file.Read(path)) return FALSE;
  std::u16string line = std::u16string(key) + u'=' + value;
  auto [at, end] = file.FindOrAdd(section);
  size_t behind = at;  // a new key follows the last one, before the empty lines that part the sections
  for (; at < end && !HasKey(file.Line(at), key); ++at)
    if (!file.Line(at).empty()) behind = at + 1;
  if (at < end)
    file.Replace(at, line);
  else
    file.Insert(behind, line);
  return file.Write(path);
}

BOOL WritePrivateProfileSectionW(const char16_t* section, const char16_t* lines, const char16_t* path) {
  if (!section || !lines) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  IniFile file;
  if (!file.Read(path)) return FALSE;
  auto [begin, end] = file.FindOrAdd(section);
  for (size_t at = end; at-- > begin;)
    if (!IsComment(file.Line(at))) file.Erase(at);
  for (std::u16string_view line = lines; !line.empty(); line = line.data() + line.size() + 1)
    file.Insert(begin++, std::u16string(line));
  return file.Write(path);
}
