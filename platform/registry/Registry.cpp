#include "platform/registry/Registry.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>
#include <string>
#include <string_view>

#include "platform/Handles.h"
#include "platform/Setup.h"
#include "platform/registry/RegistryFile.h"
#include "platform/registry/RegistryStore.h"
#include "platform/text/CodePages.h"

namespace platform {

namespace {

std::atomic<bool> g_machineKeysReadOnly = false;

}  // namespace

void SetMachineKeysReadOnly(bool readOnly) { g_machineKeysReadOnly = readOnly; }

namespace {

constexpr size_t kLongestKeyName = 255, kLongestValueName = 16383;

struct Key : Object {
  std::shared_ptr<RegistryStore> store;
  RegistryStore::KeyId id;
  REGSAM access;
  bool ofMachine;
};

// Runs the work of one call and makes its result code of what it throws.
template <class Work>
LSTATUS Answer(Work work) noexcept {
  try {
    work();
    return ERROR_SUCCESS;
  } catch (const RegistryError& error) {
    return static_cast<LSTATUS>(error.code);
  } catch (const std::bad_alloc&) {
    return ERROR_NOT_ENOUGH_MEMORY;
  } catch (...) {
    return ERROR_GEN_FAILURE;
  }
}

void Require(bool condition, DWORD error) {
  if (!condition) throw RegistryError{error};
}

constexpr REGSAM kWriting = KEY_SET_VALUE | KEY_CREATE_SUB_KEY;

std::optional<RegistryStore::KeyId> RootOf(HKEY handle) {
  if (handle == HKEY_CURRENT_USER) return RegistryStore::kCurrentUser;
  if (handle == HKEY_LOCAL_MACHINE) return RegistryStore::kLocalMachine;
  if (handle == HKEY_CLASSES_ROOT) return RegistryStore::kClassesRoot;
  return std::nullopt;
}

// The open key behind a handle, or one of the roots, which are always open.
std::shared_ptr<Key> KeyOf(HKEY handle) {
  auto root = RootOf(handle);
  if (!root) {
    auto key = std::dynamic_pointer_cast<Key>(FindObject(handle));
    Require(key != nullptr, ERROR_INVALID_HANDLE);
    return key;
  }
  bool ofMachine = handle != HKEY_CURRENT_USER;
  auto key = std::make_shared<Key>();
  key->store = CurrentRegistry();
  key->id = *root;
  key->access = ofMachine && g_machineKeysReadOnly ? KEY_READ : KEY_ALL_ACCESS;
  key->ofMachine = ofMachine;
  return key;
}

std::shared_ptr<Key> KeyFor(HKEY handle, REGSAM access) {
  auto key = KeyOf(handle);
  Require((key->access & access) == access, ERROR_ACCESS_DENIED);
  // What is written to a file that was set aside would be lost without a word.
  Require(!(access & kWriting) || !key->store->HasMoved(), ERROR_KEY_DELETED);
  return key;
}

// Takes the first name off a path.
std::u16string_view NextName(std::u16string_view& path) {
  auto name = path.substr(0, path.find(u'\\'));
  path.remove_prefix(std::min(name.size() + 1, path.size()));
  return name;
}

// A call in a key that somebody deleted finds nothing there; say so.
[[noreturn]] void ThrowMissing(Key& key, DWORD error) {
  throw RegistryError{key.store->HasKey(key.id) ? error : ERROR_KEY_DELETED};
}

RegistryStore::KeyId FindPath(Key& key, std::u16string_view path) {
  auto id = key.id;
  while (!path.empty()) {
    auto found = key.store->FindKey(id, NextName(path));
    if (!found) ThrowMissing(key, ERROR_FILE_NOT_FOUND);
    id = *found;
  }
  return id;
}

HKEY Open(const Key& from, RegistryStore::KeyId id, REGSAM access) {
  Require(!(access & kWriting) || !from.ofMachine || !g_machineKeysReadOnly, ERROR_ACCESS_DENIED);
  auto key = std::make_shared<Key>(from);
  key->id = id;
  key->access = access;
  return NewHandle<HKEY>(key);
}

std::u16string_view View(const char16_t* text) { return text ? text : u""; }

// Gives out a value's bytes by the rules that all reading calls share.
void CopyData(std::span<const BYTE> stored, BYTE* data, DWORD* size) {
  if (!size) return;
  DWORD room = *size;
  *size = static_cast<DWORD>(stored.size());
  if (!data) return;
  Require(stored.size() <= room, ERROR_MORE_DATA);
  std::copy(stored.begin(), stored.end(), data);
}

void CopyName(std::u16string_view stored, char16_t* name, DWORD* size) {
  Require(stored.size() < *size, ERROR_MORE_DATA);
  *std::copy(stored.begin(), stored.end(), name) = 0;
  *size = static_cast<DWORD>(stored.size());
}

bool IsText(DWORD type) { return type == REG_SZ || type == REG_EXPAND_SZ || type == REG_MULTI_SZ; }

void Query(HKEY handle, std::u16string_view name, bool narrow, DWORD* type, BYTE* data, DWORD* size) {
  Require(!data || size, ERROR_INVALID_PARAMETER);
  auto key = KeyFor(handle, KEY_QUERY_VALUE);
  auto value = key->store->FindValue(key->id, name);
  if (!value) ThrowMissing(*key, ERROR_FILE_NOT_FOUND);
  if (type) *type = value->type;
  if (!narrow || !IsText(value->type)) return CopyData(value->data, data, size);
  std::u16string wide(value->data.size() / sizeof(char16_t), 0);
  memcpy(wide.data(), value->data.data(), wide.size() * sizeof(char16_t));
  std::string text = ToCodePage(CP_ACP, wide);
  CopyData({reinterpret_cast<const BYTE*>(text.data()), text.size()}, data, size);
}

void Set(HKEY handle, std::u16string_view name, DWORD type, std::span<const BYTE> data) {
  Require(name.size() <= kLongestValueName && (data.data() || data.empty()), ERROR_INVALID_PARAMETER);
  auto key = KeyFor(handle, KEY_SET_VALUE);
  key->store->SetValue(key->id, name, type, data);
}

}  // namespace
}  // namespace platform

using namespace platform;

LSTATUS RegCreateKeyExW(HKEY key, const char16_t* subKey, DWORD, char16_t*, DWORD, REGSAM access,
                        const SECURITY_ATTRIBUTES*, HKEY* result, DWORD* disposition) {
  return Answer([&] {
    Require(subKey && result, ERROR_INVALID_PARAMETER);
    auto parent = KeyOf(key);
    auto id = parent->id;
    bool created = false;
    for (std::u16string_view path = subKey; !path.empty();) {
      auto name = NextName(path);
      auto found = parent->store->FindKey(id, name);
      if (!found) {
        Require(!name.empty() && name.size() <= kLongestKeyName, ERROR_INVALID_PARAMETER);
        KeyFor(key, KEY_CREATE_SUB_KEY);
        found = parent->store->AddKey(id, name);
        created = true;
      }
      id = *found;
    }
    *result = Open(*parent, id, access);
    if (disposition) *disposition = created ? REG_CREATED_NEW_KEY : REG_OPENED_EXISTING_KEY;
  });
}

LSTATUS RegOpenKeyExW(HKEY key, const char16_t* subKey, DWORD, REGSAM access, HKEY* result) {
  return Answer([&] {
    Require(result, ERROR_INVALID_PARAMETER);
    auto parent = KeyOf(key);
    *result = Open(*parent, FindPath(*parent, View(subKey)), access);
  });
}

LSTATUS RegCloseKey(HKEY key) {
  return Answer([&] {
    if (RootOf(key)) return;
    KeyOf(key);
    TakeObject(key);
  });
}

LSTATUS RegDeleteKeyW(HKEY key, const char16_t* subKey) {
  return Answer([&] {
    Require(subKey && *subKey, ERROR_INVALID_PARAMETER);
    auto parent = KeyOf(key);
    Require(!parent->ofMachine || !g_machineKeysReadOnly, ERROR_ACCESS_DENIED);
    Require(parent->store->DeleteKey(FindPath(*parent, subKey)), ERROR_ACCESS_DENIED);
  });
}

LSTATUS RegQueryValueExW(HKEY key, const char16_t* name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
  return Answer([&] { Query(key, View(name), false, type, data, size); });
}

LSTATUS RegQueryValueExA(HKEY key, const char* name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
  return Answer([&] { Query(key, FromCodePage(CP_ACP, name ? name : ""), true, type, data, size); });
}

LSTATUS RegSetValueExW(HKEY key, const char16_t* name, DWORD, DWORD type, const BYTE* data, DWORD size) {
  return Answer([&] { Set(key, View(name), type, {data, size}); });
}

LSTATUS RegSetValueExA(HKEY key, const char* name, DWORD, DWORD type, const BYTE* data, DWORD size) {
  return Answer([&] {
    auto wideName = FromCodePage(CP_ACP, name ? name : "");
    if (!data || !IsText(type)) return Set(key, wideName, type, {data, size});
    auto text = FromCodePage(CP_ACP, {reinterpret_cast<const char*>(data), size});
    Set(key, wideName, type, {reinterpret_cast<const BYTE*>(text.data()), text.size() * sizeof(char16_t)});
  });
}

LSTATUS RegDeleteValueW(HKEY handle, const char16_t* name) {
  return Answer([&] {
    auto key = KeyFor(handle, KEY_SET_VALUE);
    if (!key->store->DeleteValue(key->id, View(name))) ThrowMissing(*key, ERROR_FILE_NOT_FOUND);
  });
}

LSTATUS RegEnumKeyExW(HKEY handle, DWORD index, char16_t* name, DWORD* nameSize, DWORD*, char16_t*, DWORD*,
                      FILETIME*) {
  return Answer([&] {
    Require(name && nameSize, ERROR_INVALID_PARAMETER);
    auto key = KeyFor(handle, KEY_ENUMERATE_SUB_KEYS);
    auto found = key->store->KeyNameAt(key->id, index);
    if (!found) ThrowMissing(*key, ERROR_NO_MORE_ITEMS);
    CopyName(*found, name, nameSize);
  });
}

LSTATUS RegEnumValueW(HKEY handle, DWORD index, char16_t* name, DWORD* nameSize, DWORD*, DWORD* type,
                      BYTE* data, DWORD* size) {
  return Answer([&] {
    Require(name && nameSize && (!data || size), ERROR_INVALID_PARAMETER);
    auto key = KeyFor(handle, KEY_QUERY_VALUE);
    auto value = key->store->ValueAt(key->id, index);
    if (!value) ThrowMissing(*key, ERROR_NO_MORE_ITEMS);
    if (type) *type = value->type;
    CopyName(value->name, name, nameSize);
    CopyData(value->data, data, size);
  });
}
