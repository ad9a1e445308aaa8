/*
 * Reads and changes lists of file descriptions, in two ways. The two free functions go through the
 * list on disk at each call, by way of Place, ReadList, SplitLines and ParseLine, and the writing
 * one leaves the order of the lines alone. DescriptionFile instead loads the list into a table,
 * works there, and writes its entries in the destructor, followed by the lines it couldn't use.
 * Both ways compare names without regard to case and end in WriteList.
 */
#include "foundation/files/DescriptionFile.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "foundation/system/DebugOutput.h"
#include "foundation/text/TextConvert.h"
#include "platform/files/AtomicFile.h"
#include "platform/files/Files.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"

namespace {

// Other programs put data of their own behind this character.
constexpr char kPrivateData = 4;

struct Line {
  std::string name;
  std::string_view rest;  // the description with the spaces before it
};

std::string_view SkipSpaces(std::string_view text) {
  // A text of nothing but spaces gives npos, which is cut to the size and so leaves an empty view.
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// None when the closing quote is missing.
std::optional<Line> ParseLine(std::string_view line) {
  bool isQuoted = line.starts_with('"');
  // Starts at 1 to pass over the opening quote: "my file.txt" Hello gives the name my file.txt and
  // the rest with its leading space.
  size_t end = line.find(isQuoted ? '"' : ' ', 1);
  if (isQuoted && end == line.npos) return {};
  if (isQuoted) return Line{std::string(line.substr(1, end - 1)), line.substr(end + 1)};
  // Without a space the whole line is the name and the rest is empty.
  return Line{std::string(line.substr(0, end)), line.substr(std::min(end, line.size()))};
}

std::string FormatLine(const std::string& name, std::string_view description) {
  std::string quote = name.find(' ') == name.npos ? "" : "\"";
  return quote + name + quote + ' ' + std::string(description) + "\r\n";
}

// The lines without their ends; empty ones are left out.
std::vector<std::string_view> SplitLines(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    // Lists with "\r\n" and with "\n" alone both work.
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (!line.empty()) lines.push_back(line);
    // The last line may lack its end, and then end + 1 would lie behind the text.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

// A name that would break the line it stands in.
bool IsUnlistable(std::string_view name) { return name.empty() || name.find_first_of("\"\r\n") != name.npos; }

// In one line and in the code page of the list.
std::string ToStored(std::string text, BOOL oem) {
  for (size_t at = 0; (at = text.find_first_of("\r\n", at)) != text.npos; ++at)
    text.replace(at, text.compare(at, 2, "\r\n") == 0 ? 2 : 1, " ");
  if (!oem) return text;
  // CharToOemA isn't told the size of its target, so the room has to be there beforehand.
  // Returning c_str() drops the unused zeros.
  std::string stored(text.size() * 3 + 1, 0);
  CharToOemA(text.c_str(), stored.data());
  return stored.c_str();
}

std::string ToAnsi(std::u16string_view text) {
  std::string narrow(text.size() * 3, 0);
  // Cut to the bytes written. An empty or failed conversion leaves an empty name, which
  // IsUnlistable refuses.
  narrow.resize(WideCharToMultiByte(CP_ACP, 0, text.data(), static_cast<int>(text.size()), narrow.data(),
                                    static_cast<int>(narrow.size()), nullptr, nullptr));
  return narrow;
}

// Where the list of a file's folder is, and how the file is called in it.
struct Place {
  std::u16string list;
  std::string name;

  explicit Place(std::u16string_view path) {
    // Without a separator npos + 1 is 0, so the whole path is the name and the list is sought in
    // the current folder.
    size_t nameStart = path.find_last_of(u"\\/") + 1;
    list = std::u16string(path.substr(0, nameStart)) + u"descript.ion";
    name = ToAnsi(path.substr(nameStart));
  }
};

// The whole list: empty when the folder has none, and no value when it has one that can't be read.
std::optional<std::string> ReadList(const std::u16string& path) {
  // Callers give up when there is no value. If every failure counted as an empty list, a write
  // would replace a list that merely couldn't be opened.
  auto text = platform::ReadFileContent(path.c_str());
  bool isMissing =
      !text && (GetLastError() == ERROR_FILE_NOT_FOUND || GetLastError() == ERROR_PATH_NOT_FOUND);
  return isMissing ? "" : text;
}

void SetHidden(const std::u16string& path, BOOL hidden) {
  DWORD attributes = GetFileAttributesW(path.c_str());
  // The two negations compare the flag with the wish as truth values; when they agree there is
  // nothing to do, and otherwise the XOR below flips just this bit.
  if (attributes == INVALID_FILE_ATTRIBUTES || !(attributes & FILE_ATTRIBUTE_HIDDEN) == !hidden) return;
  SetFileAttributesW(path.c_str(), attributes ^ FILE_ATTRIBUTE_HIDDEN);
}

BOOL WriteList(const std::u16string& path, const std::string& content, BOOL hidden) {
  if (!platform::ReplaceFileContent(path.c_str(), content)) return FALSE;
  SetHidden(path, hidden);
  return TRUE;
}

}  // namespace

char* ReadFileDescription(const char16_t* path, BOOL oem) {
  if (!path) return nullptr;
  Place place(path);
  auto text = ReadList(place.list);
  if (!text) return nullptr;
  for (std::string_view raw : SplitLines(*text)) {
    auto line = ParseLine(raw);
    if (!line || _stricmp(line->name.c_str(), place.name.c_str()) != 0) continue;
    std::string description(SkipSpaces(line->rest));
    // A later line with the same name may still have a description.
    if (description.empty()) continue;
    // Cut after the test for emptiness, so a line with nothing but private data ends the search
    // with an empty text.
    description.resize(std::min(description.find(kPrivateData), description.size()));
    if (!oem) return DuplicateStringA(description.c_str());
    std::string ansi(description.size() * 3 + 1, 0);
    OemToCharA(description.c_str(), ansi.data());
    return DuplicateStringA(ansi.c_str());
  }
  return nullptr;
}

BOOL WriteFileDescription(const char16_t* path, const char* description, BOOL hidden, BOOL oem) {
  if (!path) return FALSE;
  Place place(path);
  auto text = ReadList(place.list);
  if (!text || IsUnlistable(place.name)) return FALSE;

  bool isRemoved = !description || !*description;
  std::string stored = isRemoved ? "" : ToStored(description, oem);
  bool isFound = false;
  std::string content;
  for (std::string_view raw : SplitLines(*text)) {
    auto line = ParseLine(raw);
    if (!line || _stricmp(line->name.c_str(), place.name.c_str()) != 0) {
      // Lines of other files, and those that can't be parsed, go back as they were except for
      // their line ends and any empty lines between them.
      content.append(raw).append("\r\n");
    } else {
      isFound = true;
      // Keeps the spelling of the name in the list. When the name stands there twice, both lines
      // get the new text.
      if (!isRemoved) content += FormatLine(line->name, stored);
    }
  }
  if (!isFound && !isRemoved) content += FormatLine(place.name, stored);
  // Also reached when a description is removed and there is no list, hence the missing file counts
  // as success.
  if (content.empty()) return DeleteFileW(place.list.c_str()) || GetLastError() == ERROR_FILE_NOT_FOUND;
  // Nothing was there to remove, so the file and its hidden flag stay untouched.
  if (!isFound && isRemoved) return TRUE;
  return WriteList(place.list, content, hidden);
}

bool DescriptionFile::Pair::operator<(const Pair& other) const {
  return _stricmp(name.c_str(), other.name.c_str()) > 0;
}

bool DescriptionFile::Pair::operator==(const Pair& other) const {
  return _stricmp(name.c_str(), other.name.c_str()) == 0;
}

DescriptionFile::DescriptionFile(const char16_t* path, BOOL hidden, BOOL oem, BOOL load)
    : m_bHidden(hidden), m_bOem(oem), m_path(path ? path : u"") {
  m_entries.m_bOwnsItems = TRUE;
  if (load) Load();
}

DescriptionFile::~DescriptionFile() {
  if (!m_isModified || m_isUnreadable) return;
  // An exception that left the destructor would end the program.
  try {
    std::string content;
    for (int i = 0; i < m_entries.m_nCount; ++i) {
      const Pair& entry = *m_entries.GetAt(i);
      // An entry without a description is written as its name and a space. Load later puts such a
      // line among the other lines.
      content += FormatLine(entry.name, entry.description.value_or(""));
    }
    content += m_otherLines;
    WriteList(m_path, content, m_bHidden);
  } catch (const std::exception&) {
    DebugPrintException(u"DescriptionFile");  // the list stays as it was
  }
}

void DescriptionFile::Load() {
  auto text = ReadList(m_path);
  m_isUnreadable = !text;
  if (!text) return;
  for (std::string_view raw : SplitLines(*text)) {
    auto line = ParseLine(raw);
    // Takes away just one space, the one that FormatLine puts back, so further spaces survive the
    // round trip.
    std::string_view description = line ? line->rest.substr(line->rest.starts_with(' ')) : "";
    // A line that failed to parse has an empty description here, so the first test keeps the
    // second from reading a missing value.
    if (description.empty() || line->name.empty())
      m_otherLines.append(raw).append("\r\n");
    else
      m_entries.Add(new Pair{line->name, std::string(description)});
  }
  m_entries.Sort();
}

void DescriptionFile::SetDescription(const char* name, const char* description) {
  if (!name || IsUnlistable(name)) return;
  auto* entry = new Pair{name, {}};
  // A null description leaves an entry without a value, for which GetDescription answers null;
  // RemoveDescription takes the entry out altogether.
  if (description) entry->description = ToStored(description, m_bOem);
  m_entries.RemoveAt(m_entries.Find(entry));
  m_entries.Insert(entry);
  m_isModified = true;
}

void DescriptionFile::RemoveDescription(const char* name) {
  Pair key{name ? name : "", {}};
  int index = m_entries.Find(&key);
  if (index < 0) return;
  m_entries.RemoveAt(index);
  m_isModified = true;
}

const char* DescriptionFile::GetDescription(const char* name) const {
  // Null is looked up as an empty name, which no entry has: Load and SetDescription both keep such
  // names out.
  Pair key{name ? name : "", {}};
  const Pair* entry = m_entries.Lookup(&key);
  return entry && entry->description ? entry->description->c_str() : nullptr;
}
