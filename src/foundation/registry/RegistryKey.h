// A registry key as the module's settings use it: reads ask one key and, when that fails, a second one;
// writes go to one key, and to a second one only while the first refuses them.
#pragma once

#include <memory>
#include <vector>

#include "foundation/Containers.h"
#include "platform/registry/Registry.h"

// Every call answers the result code of the key that was asked last.
class CRegistryKey {
 public:
  CRegistryKey() = default;
  // Creates or opens the key for reading and writing; one that may not be written is opened for reading only.
  // Failing shows in the later calls.
  CRegistryKey(HKEY root, const char16_t* path);
  // The sub-key of each key that the parent holds.
  CRegistryKey(const CRegistryKey& parent, const char16_t* subKey);
  CRegistryKey(HKEY readRoot, HKEY writeRoot, HKEY fallbackReadRoot, HKEY fallbackWriteRoot,
               const char16_t* path);

  // These put another key in place of the one that was there; after a failure that one stays.
  LSTATUS OpenReadKey(HKEY root, const char16_t* subKey) { return Open(m_readKey, root, subKey); }
  LSTATUS OpenFallbackReadKey(HKEY root, const char16_t* subKey) {
    return Open(m_fallbackReadKey, root, subKey);
  }
  LSTATUS CreateWriteKey(HKEY root, const char16_t* subKey) { return Create(m_writeKey, root, subKey); }
  LSTATUS CreateFallbackWriteKey(HKEY root, const char16_t* subKey) {
    return Create(m_fallbackWriteKey, root, subKey);
  }

  // Bytes of any type as they were stored; without a buffer only their number.
  LSTATUS QueryValueEx(const char16_t* name, DWORD* type, void* data, DWORD* size) const;
  LSTATUS QueryValue(const char16_t* name, void* data, DWORD* size) const;
  LSTATUS QueryBinary(const char16_t* name, void* data, DWORD* size) const {
    return QueryValue(name, data, size);
  }
  LSTATUS QueryString(const char16_t* name, void* data, DWORD* size) const {
    return QueryValue(name, data, size);
  }
  // Texts come back in the ANSI code page.
  LSTATUS QueryValueExA(const char16_t* name, DWORD* type, void* data, DWORD* size) const;
  LSTATUS QueryValueA(const char16_t* name, void* data, DWORD* size) const;

  // Null when there is no such value. The size is that of the stored bytes; a text is terminated even when
  // they aren't.
  std::unique_ptr<uint8_t[]> QueryValueAlloc(const char16_t* name, DWORD* size = nullptr) const;
  std::unique_ptr<char16_t[]> QueryStringAlloc(const char16_t* name, DWORD* size = nullptr) const;

  // A shorter value is filled up with zeros; a longer one counts as missing.
  uint32_t QueryDWORD(const char16_t* name, uint32_t missing) const;
  uint64_t QueryQWORD(const char16_t* name, uint64_t missing) const;

  // These fill the table with texts that it owns.
  LSTATUS QueryMultiStringA(const char16_t* name, Table<char>& texts) const;
  LSTATUS QueryMultiStringW(const char16_t* name, Table<char16_t>& texts) const;
  LSTATUS EnumSubKeys(Table<char16_t>& names) const;
  LSTATUS EnumValueNames(Table<char16_t>& names) const;
  // Adds the texts to what the combo box holds.
  LSTATUS LoadComboHistory(HWND combo, const char16_t* name) const;

  LSTATUS SetValue(const char16_t* name, const void* data, DWORD size, DWORD type);
  LSTATUS SetValueA(const char16_t* name, const void* data, DWORD size, DWORD type);
  LSTATUS SetBinary(const char16_t* name, const void* data, DWORD size);
  LSTATUS SetDWORD(const char16_t* name, uint32_t value);
  LSTATUS SetQWORD(const char16_t* name, uint64_t value);
  LSTATUS SetString(const char16_t* name, const char16_t* text);
  LSTATUS SetStringA(const char16_t* name, const char* text);
  // Lists are stored as bytes: each text with its terminator, then one more terminator.
  LSTATUS SetMultiStringBinary(const char16_t* name, const char16_t* list);
  LSTATUS SetMultiStringA(const char16_t* name, const Table<char>& texts);
  LSTATUS SetMultiStringW(const char16_t* name, const Table<char16_t>& texts);
  // Stores at most so many of the combo box's entries, and so many bytes; 0 sets no limit. The current text
  // can be made the first of them.
  LSTATUS SaveComboHistory(HWND combo, BOOL addCurrent, int maxItems, int maxBytes, const char16_t* name);

  LSTATUS DeleteValue(const char16_t* name);
  LSTATUS DeleteSubKey(const char16_t* name);

 private:
  // Reading and writing may share one open key, which closes with its last owner.
  using Key = std::shared_ptr<KeyHandle>;

  static LSTATUS Open(Key& key, HKEY root, const char16_t* subKey);
  static LSTATUS Create(Key& key, HKEY root, const char16_t* subKey);
  LSTATUS QueryAll(const char16_t* name, std::vector<uint8_t>& data) const;
  template <class Number>
  Number QueryNumber(const char16_t* name, Number missing) const;
  template <class Write>
  LSTATUS WriteOnce(const char16_t* name, Write write);
  template <class Delete>
  LSTATUS DeleteInBoth(Delete remove);

  Key m_readKey, m_fallbackReadKey, m_writeKey, m_fallbackWriteKey;
};
