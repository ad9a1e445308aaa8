// The registry's keys and values in a SQLite file of the user's own. A call that fails throws a
// RegistryError.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/Types.h"

struct sqlite3;
struct sqlite3_stmt;

namespace platform {

struct RegistryError {
  DWORD code;
};

struct RegistryValue {
  std::u16string name;
  DWORD type;
  std::vector<BYTE> data;
};

class RegistryStore {
 public:
  // Numbers of deleted keys are never given out again, so that an open handle can tell.
  using KeyId = int64_t;
  static constexpr KeyId kClassesRoot = 0, kCurrentUser = 1, kLocalMachine = 2;

  // Opens the file, which must exist; an empty one is filled. Throws ERROR_BADDB when it is damaged.
  explicit RegistryStore(const std::string& path);
  // Only reads the file, as it is at this moment. Whatever else is tried fails with the error.
  RegistryStore(const std::string& path, DWORD whyReadOnly);

  // Whether a call found the file damaged since then, and whether another file, or none, has taken its place.
  bool IsDamaged();
  bool HasMoved();
  bool IsReadOnly() const { return m_whyReadOnly != 0; }

  bool HasKey(KeyId key);
  std::optional<KeyId> FindKey(KeyId parent, std::u16string_view name);
  // The new key's number, or that of a key that is there already.
  KeyId AddKey(KeyId parent, std::u16string_view name);
  // False, and nothing is done, when the key has sub-keys.
  bool DeleteKey(KeyId key);
  std::optional<std::u16string> KeyNameAt(KeyId parent, DWORD index);

  std::optional<RegistryValue> FindValue(KeyId key, std::u16string_view name);
  std::optional<RegistryValue> ValueAt(KeyId key, DWORD index);
  void SetValue(KeyId key, std::u16string_view name, DWORD type, std::span<const BYTE> data);
  bool DeleteValue(KeyId key, std::u16string_view name);

 private:
  class Run;
  // What a walk through a list has come to, so that the next step needn't count from the start.
  struct Place {
    DWORD index = 0;
    std::u16string folded;
  };
  using Places = std::unordered_map<KeyId, Place>;
  struct Closer {
    void operator()(sqlite3* database) const;
    void operator()(sqlite3_stmt* statement) const;
  };

  void Open(const std::string& path, int flags);
  void Execute(const char* sql);
  sqlite3_stmt* Prepare(const char* sql);
  [[noreturn]] void Throw();

  std::mutex m_lock;
  std::unique_ptr<sqlite3, Closer> m_database;
  std::unordered_map<const char*, std::unique_ptr<sqlite3_stmt, Closer>> m_statements;  // by their literal
  Places m_listedKeys, m_listedValues;
  const DWORD m_whyReadOnly = 0;
  bool m_damaged = false;
};

}  // namespace platform
