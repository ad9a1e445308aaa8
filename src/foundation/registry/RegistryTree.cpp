#include "foundation/registry/RegistryTree.h"

#include <memory>

#include "platform/Errors.h"
#include "platform/text/Strings.h"

namespace {

// The longest name that the registry takes, with its terminator.
constexpr DWORD kNameSize = 16384;

template <class Next>
LSTATUS List(std::vector<std::u16string>& names, Next next) {
  std::u16string name(kNameSize, 0);
  for (DWORD index = 0;; ++index) {
    DWORD size = kNameSize;
    LSTATUS result = next(index, name.data(), &size);
    if (result != ERROR_SUCCESS) return result == ERROR_NO_MORE_ITEMS ? ERROR_SUCCESS : result;
    names.emplace_back(name, 0, size);
  }
}

struct KeyCloser {
  void operator()(HKEY key) const { RegCloseKey(key); }
};
using OpenKey = std::unique_ptr<KeyHandle, KeyCloser>;

struct Value {
  std::u16string name;
  DWORD type = 0;
  std::vector<uint8_t> data;
};
struct Branch {
  std::u16string name;
  std::vector<Value> values;
  std::vector<Branch> subKeys;
};

LSTATUS ReadValue(HKEY key, Value& value) {
  DWORD size = 0;
  LSTATUS result = RegQueryValueExW(key, value.name.c_str(), nullptr, nullptr, nullptr, &size);
  if (result != ERROR_SUCCESS) return result;
  value.data.resize(size + 1);  // never empty: without a buffer only the size is told
  result = RegQueryValueExW(key, value.name.c_str(), nullptr, &value.type, value.data.data(), &size);
  value.data.resize(size);
  return result;
}

LSTATUS ReadBranch(HKEY key, Branch& branch) {
  std::vector<std::u16string> names;
  LSTATUS result = ListValueNames(key, names);
  for (size_t i = 0; i < names.size() && result == ERROR_SUCCESS; ++i)
    result = ReadValue(key, branch.values.emplace_back(Value{names[i]}));
  names.clear();
  if (result == ERROR_SUCCESS) result = ListSubKeys(key, names);
  for (size_t i = 0; i < names.size() && result == ERROR_SUCCESS; ++i) {
    HKEY subKey = nullptr;
    result = RegOpenKeyExW(key, names[i].c_str(), 0, KEY_READ, &subKey);
    if (result != ERROR_SUCCESS) break;
    result = ReadBranch(OpenKey(subKey).get(), branch.subKeys.emplace_back(Branch{names[i]}));
  }
  return result;
}

LSTATUS WriteBranch(const Branch& branch, HKEY root, const char16_t* path) {
  HKEY created = nullptr;
  LSTATUS result = RegCreateKeyExW(root, path, 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_ALL_ACCESS, nullptr,
                                   &created, nullptr);
  if (result != ERROR_SUCCESS) return result;
  OpenKey key(created);
  for (auto& [name, type, data] : branch.values) {
    result = RegSetValueExW(created, name.c_str(), 0, type, data.data(), static_cast<DWORD>(data.size()));
    if (result != ERROR_SUCCESS) return result;
  }
  for (auto& subKey : branch.subKeys)
    if ((result = WriteBranch(subKey, created, subKey.name.c_str())) != ERROR_SUCCESS) return result;
  return ERROR_SUCCESS;
}

bool IsFirstName(const std::u16string& name, const char16_t* path) {
  return _wcsnicmp(name.c_str(), path, name.size()) == 0 &&
         (path[name.size()] == 0 || path[name.size()] == u'\\');
}

}  // namespace

LSTATUS ListSubKeys(HKEY key, std::vector<std::u16string>& names) {
  return List(names, [key](DWORD index, char16_t* name, DWORD* size) {
    return RegEnumKeyExW(key, index, name, size, nullptr, nullptr, nullptr, nullptr);
  });
}

LSTATUS ListValueNames(HKEY key, std::vector<std::u16string>& names) {
  return List(names, [key](DWORD index, char16_t* name, DWORD* size) {
    return RegEnumValueW(key, index, name, size, nullptr, nullptr, nullptr, nullptr);
  });
}

LSTATUS DeleteRegistryKeyTree(HKEY root, const char16_t* path) {
  if (!path || !*path) return ERROR_INVALID_PARAMETER;
  HKEY opened = nullptr;
  LSTATUS result = RegOpenKeyExW(root, path, 0, KEY_READ, &opened);
  if (result != ERROR_SUCCESS) return result;
  OpenKey key(opened);

  std::vector<std::u16string> names;
  result = ListSubKeys(opened, names);
  for (size_t i = 0; i < names.size() && result == ERROR_SUCCESS; ++i)
    result = DeleteRegistryKeyTree(opened, names[i].c_str());
  return result == ERROR_SUCCESS ? RegDeleteKeyW(root, path) : result;
}

LSTATUS CopyRegistryKeyTree(HKEY source, HKEY destinationRoot, const char16_t* destination) {
  Branch branch;
  LSTATUS result = ReadBranch(source, branch);
  if (result != ERROR_SUCCESS) return result;
  if (source == destinationRoot) {
    std::erase_if(branch.subKeys,
                  [&](const Branch& subKey) { return IsFirstName(subKey.name, destination); });
  }
  return WriteBranch(branch, destinationRoot, destination);
}
