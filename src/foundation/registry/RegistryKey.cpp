#include "foundation/registry/RegistryKey.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "foundation/registry/RegistryTree.h"
#include "foundation/text/TextConvert.h"
#include "foundation/windows/ComboHistory.h"
#include "platform/Errors.h"
#include "platform/controls/ComboBox.h"
#include "platform/text/CodePages.h"
#include "platform/window/Messages.h"

namespace {

constexpr REGSAM kReadWrite = KEY_READ | KEY_WRITE;

std::string AnsiName(const char16_t* name) { return platform::ToCodePage(CP_ACP, name); }

// Asks the first key and, when it fails for any reason, the second one, with the same room for the answer.
template <class Ask>
LSTATUS ReadFrom(HKEY first, HKEY second, DWORD* size, Ask ask) {
  DWORD room = size ? *size : 0;
  LSTATUS result = ask(first);
  if (result == ERROR_SUCCESS || !second) return result;
  if (size) *size = room;
  return ask(second);
}

template <class Character>
std::basic_string<Character> Join(const Table<Character>& texts) {
  std::basic_string<Character> list;
  for (int i = 0; i < texts.m_nCount; ++i) list.append(texts.GetAt(i)) += Character();
  return list += Character();
}

template <class Character>
void AddCopy(Table<Character>& texts, std::basic_string_view<Character> text) {
  auto copy = std::make_unique<Character[]>(text.size() + 1);
  std::copy(text.begin(), text.end(), copy.get());
  texts.Add(copy.get());
  copy.release();
}

template <class List>
void AddNames(Table<char16_t>& table, HKEY first, HKEY second, List list) {
  std::vector<std::u16string> names;
  list(first, names);
  if (names.empty() && second) list(second, names);
  table.m_bOwnsItems = TRUE;
  for (auto& name : names) AddCopy<char16_t>(table, name);
}

}  // namespace

CRegistryKey::CRegistryKey(HKEY root, const char16_t* path) {
  if (Create(m_writeKey, root, path) == ERROR_SUCCESS)
    m_readKey = m_writeKey;
  else
    Open(m_readKey, root, path);
}

CRegistryKey::CRegistryKey(const CRegistryKey& parent, const char16_t* subKey) {
  auto derive = [subKey](const Key& parentRead, const Key& parentWrite, Key& read, Key& write) {
    if (parentWrite) Create(write, parentWrite.get(), subKey);
    if (write && parentWrite == parentRead)
      read = write;
    else if (parentRead)
      Open(read, parentRead.get(), subKey);
  };
  derive(parent.m_readKey, parent.m_writeKey, m_readKey, m_writeKey);
  derive(parent.m_fallbackReadKey, parent.m_fallbackWriteKey, m_fallbackReadKey, m_fallbackWriteKey);
}

CRegistryKey::CRegistryKey(HKEY readRoot, HKEY writeRoot, HKEY fallbackReadRoot, HKEY fallbackWriteRoot,
                           const char16_t* path) {
  OpenReadKey(readRoot, path);
  CreateWriteKey(writeRoot, path);
  OpenFallbackReadKey(fallbackReadRoot, path);
  // A written value is deleted from the fallback key; when that is the same key, the value would be lost.
  if (fallbackWriteRoot != writeRoot) CreateFallbackWriteKey(fallbackWriteRoot, path);
}

LSTATUS CRegistryKey::Open(Key& key, HKEY root, const char16_t* subKey) {
  HKEY opened = nullptr;
  LSTATUS result = RegOpenKeyExW(root, subKey, 0, KEY_READ, &opened);
  if (result == ERROR_SUCCESS) key.reset(opened, RegCloseKey);
  return result;
}

LSTATUS CRegistryKey::Create(Key& key, HKEY root, const char16_t* subKey) {
  HKEY created = nullptr;
  LSTATUS result = RegCreateKeyExW(root, subKey, 0, nullptr, REG_OPTION_NON_VOLATILE, kReadWrite, nullptr,
                                   &created, nullptr);
  if (result == ERROR_SUCCESS) key.reset(created, RegCloseKey);
  return result;
}

LSTATUS CRegistryKey::QueryValueEx(const char16_t* name, DWORD* type, void* data, DWORD* size) const {
  return ReadFrom(m_readKey.get(), m_fallbackReadKey.get(), size, [&](HKEY key) {
    return RegQueryValueExW(key, name, nullptr, type, static_cast<uint8_t*>(data), size);
  });
}

LSTATUS CRegistryKey::QueryValue(const char16_t* name, void* data, DWORD* size) const {
  return QueryValueEx(name, nullptr, data, size);
}

LSTATUS CRegistryKey::QueryValueExA(const char16_t* name, DWORD* type, void* data, DWORD* size) const {
  std::string ansiName = AnsiName(name);
  return ReadFrom(m_readKey.get(), m_fallbackReadKey.get(), size, [&](HKEY key) {
    return RegQueryValueExA(key, ansiName.c_str(), nullptr, type, static_cast<uint8_t*>(data), size);
  });
}

LSTATUS CRegistryKey::QueryValueA(const char16_t* name, void* data, DWORD* size) const {
  return QueryValueExA(name, nullptr, data, size);
}

LSTATUS CRegistryKey::QueryAll(const char16_t* name, std::vector<uint8_t>& data) const {
  return ReadFrom(m_readKey.get(), m_fallbackReadKey.get(), nullptr, [&](HKEY key) {
    DWORD size = 0;
    LSTATUS result = RegQueryValueExW(key, name, nullptr, nullptr, nullptr, &size);
    if (result != ERROR_SUCCESS) return result;
    data.resize(size + 1);  // never empty: without a buffer only the size is told
    result = RegQueryValueExW(key, name, nullptr, nullptr, data.data(), &size);
    data.resize(result == ERROR_SUCCESS ? size : 0);
    return result;
  });
}

std::unique_ptr<uint8_t[]> CRegistryKey::QueryValueAlloc(const char16_t* name, DWORD* size) const {
  std::vector<uint8_t> data;
  LSTATUS result = QueryAll(name, data);
  if (size) *size = static_cast<DWORD>(data.size());
  if (result != ERROR_SUCCESS) return nullptr;
  auto copy = std::make_unique<uint8_t[]>(data.size());
  std::copy(data.begin(), data.end(), copy.get());
  return copy;
}

std::unique_ptr<char16_t[]> CRegistryKey::QueryStringAlloc(const char16_t* name, DWORD* size) const {
  std::vector<uint8_t> data;
  LSTATUS result = QueryAll(name, data);
  if (size) *size = static_cast<DWORD>(data.size());
  if (result != ERROR_SUCCESS) return nullptr;
  auto text = std::make_unique<char16_t[]>(data.size() / sizeof(char16_t) + 2);
  std::copy(data.begin(), data.end(), reinterpret_cast<uint8_t*>(text.get()));
  return text;
}

template <class Number>
Number CRegistryKey::QueryNumber(const char16_t* name, Number missing) const {
  Number value = 0;
  DWORD size = sizeof value;
  return QueryValue(name, &value, &size) == ERROR_SUCCESS ? value : missing;
}

uint32_t CRegistryKey::QueryDWORD(const char16_t* name, uint32_t missing) const {
  return QueryNumber(name, missing);
}
uint64_t CRegistryKey::QueryQWORD(const char16_t* name, uint64_t missing) const {
  return QueryNumber(name, missing);
}

LSTATUS CRegistryKey::QueryMultiStringA(const char16_t* name, Table<char>& texts) const {
  texts.DeleteAll();
  texts.m_bOwnsItems = TRUE;
  std::vector<uint8_t> data;
  LSTATUS result = QueryAll(name, data);
  std::string_view rest(reinterpret_cast<const char*>(data.data()), data.size());
  while (!rest.empty() && rest[0]) {
    auto text = rest.substr(0, rest.find('\0'));
    AddCopy(texts, text);
    rest.remove_prefix(std::min(text.size() + 1, rest.size()));
  }
  return result;
}

LSTATUS CRegistryKey::QueryMultiStringW(const char16_t* name, Table<char16_t>& texts) const {
  texts.DeleteAll();
  texts.m_bOwnsItems = TRUE;
  std::vector<uint8_t> data;
  LSTATUS result = QueryAll(name, data);
  if (data.size() % sizeof(char16_t)) return -1;
  std::u16string_view rest(reinterpret_cast<const char16_t*>(data.data()), data.size() / sizeof(char16_t));
  // Empty texts count here, but for the terminator of the list at its very end.
  while (!rest.empty() && rest != std::u16string_view(u"\0", 1)) {
    auto text = rest.substr(0, rest.find(u'\0'));
    AddCopy(texts, text);
    rest.remove_prefix(std::min(text.size() + 1, rest.size()));
  }
  return result;
}

LSTATUS CRegistryKey::EnumSubKeys(Table<char16_t>& names) const {
  AddNames(names, m_readKey.get(), m_fallbackReadKey.get(), ListSubKeys);
  return ERROR_SUCCESS;
}

LSTATUS CRegistryKey::EnumValueNames(Table<char16_t>& names) const {
  AddNames(names, m_readKey.get(), m_fallbackReadKey.get(), ListValueNames);
  return ERROR_SUCCESS;
}

LSTATUS CRegistryKey::LoadComboHistory(HWND combo, const char16_t* name) const {
  std::vector<uint8_t> data;
  LSTATUS result = QueryAll(name, data);
  std::u16string list(data.size() / sizeof(char16_t), u'\0');
  std::copy_n(data.begin(), list.size() * sizeof(char16_t), reinterpret_cast<uint8_t*>(list.data()));
  list += u'\0';  // others may have left it out
  for (const char16_t* text = list.c_str(); *text; text += std::char_traits<char16_t>::length(text) + 1)
    SendMessageW(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
  return result;
}

template <class Write>
LSTATUS CRegistryKey::WriteOnce(const char16_t* name, Write write) {
  LSTATUS result = m_writeKey ? write(m_writeKey.get()) : ERROR_CANTWRITE;
  if (!m_fallbackWriteKey) return result;
  if (result != ERROR_SUCCESS) return write(m_fallbackWriteKey.get());
  RegDeleteValueW(m_fallbackWriteKey.get(), name);  // or an old value would come back one day
  return ERROR_SUCCESS;
}

LSTATUS CRegistryKey::SetValue(const char16_t* name, const void* data, DWORD size, DWORD type) {
  return WriteOnce(name, [&](HKEY key) {
    return RegSetValueExW(key, name, 0, type, static_cast<const uint8_t*>(data), size);
  });
}

LSTATUS CRegistryKey::SetValueA(const char16_t* name, const void* data, DWORD size, DWORD type) {
  std::string ansiName = AnsiName(name);
  return WriteOnce(name, [&](HKEY key) {
    return RegSetValueExA(key, ansiName.c_str(), 0, type, static_cast<const uint8_t*>(data), size);
  });
}

LSTATUS CRegistryKey::SetBinary(const char16_t* name, const void* data, DWORD size) {
  return SetValue(name, data, size, REG_BINARY);
}

LSTATUS CRegistryKey::SetDWORD(const char16_t* name, uint32_t value) {
  return SetValue(name, &value, sizeof value, REG_DWORD);
}

LSTATUS CRegistryKey::SetQWORD(const char16_t* name, uint64_t value) {
  return SetValue(name, &value, sizeof value, REG_QWORD);
}

LSTATUS CRegistryKey::SetString(const char16_t* name, const char16_t* text) {
  size_t length = std::char_traits<char16_t>::length(text);
  return SetValue(name, text, static_cast<DWORD>((length + 1) * sizeof(char16_t)), REG_SZ);
}

LSTATUS CRegistryKey::SetStringA(const char16_t* name, const char* text) {
  return SetValueA(name, text, static_cast<DWORD>(strlen(text) + 1), REG_SZ);
}

LSTATUS CRegistryKey::SetMultiStringBinary(const char16_t* name, const char16_t* list) {
  const char16_t* end = list;
  while (*end) end += std::char_traits<char16_t>::length(end) + 1;
  return SetBinary(name, list, static_cast<DWORD>((end + 1 - list) * sizeof(char16_t)));
}

LSTATUS CRegistryKey::SetMultiStringA(const char16_t* name, const Table<char>& texts) {
  std::string list = Join(texts);
  return SetBinary(name, list.data(), static_cast<DWORD>(list.size()));
}

LSTATUS CRegistryKey::SetMultiStringW(const char16_t* name, const Table<char16_t>& texts) {
  std::u16string list = Join(texts);
  return SetBinary(name, list.data(), static_cast<DWORD>(list.size() * sizeof(char16_t)));
}

LSTATUS CRegistryKey::SaveComboHistory(HWND combo, BOOL addCurrent, int maxItems, int maxBytes,
                                       const char16_t* name) {
  std::u16string list = ListComboHistory(combo, addCurrent, maxItems, maxBytes);
  return SetBinary(name, list.data(), static_cast<DWORD>(list.size() * sizeof(char16_t)));
}

template <class Delete>
LSTATUS CRegistryKey::DeleteInBoth(Delete remove) {
  if (m_fallbackWriteKey) remove(m_fallbackWriteKey.get());
  return m_writeKey ? remove(m_writeKey.get()) : ERROR_CANTWRITE;
}

LSTATUS CRegistryKey::DeleteValue(const char16_t* name) {
  return DeleteInBoth([name](HKEY key) { return RegDeleteValueW(key, name); });
}

LSTATUS CRegistryKey::DeleteSubKey(const char16_t* name) {
  return DeleteInBoth([name](HKEY key) { return RegDeleteKeyW(key, name); });
}
