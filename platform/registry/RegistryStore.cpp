#include "platform/registry/RegistryStore.h"

#include <sqlite3.h>

#include <cerrno>
#include <cstdio>

#include "platform/Errors.h"
#include "platform/text/CaseFold.h"

namespace platform {
namespace {

constexpr int kBusyMilliseconds = 10'000;

// A name is kept as it was written and once more folded, since SQLite knows the case of ASCII letters only.
// Text is UTF-16 in the file as well, so that names that aren't valid Unicode stay apart.
constexpr char kSchema[] = R"(
  PRAGMA encoding = 'UTF-16';
  PRAGMA journal_mode = WAL;
  BEGIN IMMEDIATE;
  CREATE TABLE registry_key(
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    parent INTEGER REFERENCES registry_key(id),
    name TEXT NOT NULL,
    folded TEXT NOT NULL,
    UNIQUE(parent, folded));
  CREATE TABLE registry_value(
    key INTEGER NOT NULL REFERENCES registry_key(id) ON DELETE CASCADE,
    folded TEXT NOT NULL,
    name TEXT NOT NULL,
    type INTEGER NOT NULL,
    data BLOB NOT NULL,
    PRIMARY KEY(key, folded)) WITHOUT ROWID;
  INSERT INTO registry_key VALUES(0, NULL, 'HKEY_CLASSES_ROOT', ''), (1, NULL, 'HKEY_CURRENT_USER', ''),
    (2, NULL, 'HKEY_LOCAL_MACHINE', '');
  COMMIT;)";

DWORD ErrorFromSqlite(sqlite3* database) {
  // The one foreign key that a call can break is the key that it works in.
  if (sqlite3_extended_errcode(database) == SQLITE_CONSTRAINT_FOREIGNKEY) return ERROR_KEY_DELETED;
  switch (sqlite3_errcode(database) & 0xFF) {
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB: return ERROR_BADDB;
    case SQLITE_BUSY: return ERROR_BUSY;
    case SQLITE_FULL: return ERROR_DISK_FULL;
    case SQLITE_READONLY:
    case SQLITE_PERM: return ERROR_ACCESS_DENIED;
    case SQLITE_NOMEM:
    case SQLITE_TOOBIG: return ERROR_NOT_ENOUGH_MEMORY;
    case SQLITE_CANTOPEN:
    case SQLITE_IOERR:
      // The file is there; another one beside it is missing and can't be made.
      if (int error = sqlite3_system_errno(database)) return ErrorFromErrno(error == ENOENT ? EACCES : error);
      [[fallthrough]];
    default: return ERROR_GEN_FAILURE;
  }
}

std::string AddressOf(const std::string& path) {
  std::string uri = "file:";
  for (char c : path) {
    if (c == '%' || c == '?' || c == '#') {
      char code[4];
      std::snprintf(code, sizeof code, "%%%02X", c);
      uri += code;
    } else {
      uri += c;
    }
  }
  return uri;
}

}  // namespace

// One run of a kept statement. It holds the store until its end, and then leaves the statement ready for the
// next.
class RegistryStore::Run {
 public:
  template <class... Values>
  Run(RegistryStore& store, const char* sql, const Values&... values)
      : m_guard(store.m_lock), m_store(store), m_statement(store.Prepare(sql)) {
    int at = 0;
    (Bind(++at, values), ...);
  }
  ~Run() {
    sqlite3_reset(m_statement);
    sqlite3_clear_bindings(m_statement);
  }

  bool Next() {
    int result = sqlite3_step(m_statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE) m_store.Throw();
    return result == SQLITE_ROW;
  }
  bool Changes() {
    Next();
    return sqlite3_changes(m_store.m_database.get()) > 0;
  }

  // Moves on to an entry of a sorted list, for a statement that takes the folded name to start from and how
  // many to skip, and whose last column is the folded name it came to.
  bool NextAt(DWORD index, Place& last) {
    bool goesOn = index == last.index + 1;
    Bind(2, goesOn ? std::u16string_view(last.folded) : u"");
    Bind(3, goesOn ? int64_t{1} : int64_t{index});
    if (!Next()) return false;
    last = {index, Text(sqlite3_column_count(m_statement) - 1)};
    return true;
  }

  RegistryValue Value() { return {Text(0), static_cast<DWORD>(Number(1)), Bytes(2)}; }
  int64_t Number(int column) { return sqlite3_column_int64(m_statement, column); }
  std::u16string Text(int column) {
    auto text = static_cast<const char16_t*>(sqlite3_column_text16(m_statement, column));
    return std::u16string(text, sqlite3_column_bytes16(m_statement, column) / sizeof(char16_t));
  }
  std::vector<BYTE> Bytes(int column) {
    auto data = static_cast<const BYTE*>(sqlite3_column_blob(m_statement, column));
    return std::vector<BYTE>(data, data + sqlite3_column_bytes(m_statement, column));
  }

 private:
  void Bind(int at, int64_t value) { Check(sqlite3_bind_int64(m_statement, at, value)); }
  void Bind(int at, std::u16string_view text) {
    Check(sqlite3_bind_text64(m_statement, at, reinterpret_cast<const char*>(text.data()),
                              text.size() * sizeof(char16_t), SQLITE_TRANSIENT, SQLITE_UTF16));
  }
  void Bind(int at, std::span<const BYTE> data) {
    // A null pointer would be stored as no value at all.
    Check(data.empty() ? sqlite3_bind_zeroblob(m_statement, at, 0)
                       : sqlite3_bind_blob64(m_statement, at, data.data(), data.size(), SQLITE_STATIC));
  }
  void Check(int result) {
    if (result != SQLITE_OK) m_store.Throw();
  }

  std::lock_guard<std::mutex> m_guard;
  RegistryStore& m_store;
  sqlite3_stmt* m_statement;
};

void RegistryStore::Closer::operator()(sqlite3* database) const { sqlite3_close_v2(database); }
void RegistryStore::Closer::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

RegistryStore::RegistryStore(const std::string& path) {
  Open(path, SQLITE_OPEN_READWRITE);
  sqlite3_busy_timeout(m_database.get(), kBusyMilliseconds);

  // Before anything is written, so that a damaged file stays as it was found.
  if (Run check(*this, "PRAGMA integrity_check(1)"); !check.Next() || check.Text(0) != u"ok") {
    sqlite3_db_config(m_database.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    throw RegistryError{ERROR_BADDB};
  }
  if (!Run(*this, "SELECT 1 FROM sqlite_schema WHERE name = 'registry_key'").Next()) Execute(kSchema);
  Execute("PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON");
}

RegistryStore::RegistryStore(const std::string& path, DWORD whyReadOnly) : m_whyReadOnly(whyReadOnly) {
  const int flags = SQLITE_OPEN_READONLY | SQLITE_OPEN_URI;
  try {
    // With the log beside it, which may hold the latest values.
    Open(AddressOf(path), flags);
    HasKey(kCurrentUser);  // throws when there is nothing to read
  } catch (const RegistryError&) {
    // As a file that nobody writes: then it needs no others.
    m_statements.clear();
    Open(AddressOf(path) + "?immutable=1", flags);
    HasKey(kCurrentUser);
  }
}

void RegistryStore::Open(const std::string& path, int flags) {
  sqlite3* database = nullptr;
  int result = sqlite3_open_v2(path.c_str(), &database, flags | SQLITE_OPEN_NOMUTEX, nullptr);
  m_database.reset(database);
  if (result != SQLITE_OK) Throw();
}

bool RegistryStore::IsDamaged() {
  std::lock_guard guard(m_lock);
  return m_damaged;
}

bool RegistryStore::HasMoved() {
  std::lock_guard guard(m_lock);
  int moved = 0;
  sqlite3_file_control(m_database.get(), "main", SQLITE_FCNTL_HAS_MOVED, &moved);
  return moved != 0;
}

bool RegistryStore::HasKey(KeyId key) {
  return Run(*this, "SELECT 1 FROM registry_key WHERE id = ?", key).Next();
}

std::optional<RegistryStore::KeyId> RegistryStore::FindKey(KeyId parent, std::u16string_view name) {
  Run run(*this, "SELECT id FROM registry_key WHERE parent = ? AND folded = ?", parent, FoldCase(name));
  if (!run.Next()) return std::nullopt;
  return run.Number(0);
}

RegistryStore::KeyId RegistryStore::AddKey(KeyId parent, std::u16string_view name) {
  // Another process may add the same key at this moment, or delete it again.
  Run(*this, "INSERT INTO registry_key(parent, name, folded) VALUES(?, ?, ?) ON CONFLICT DO NOTHING", parent,
      name, FoldCase(name))
      .Next();
  if (auto key = FindKey(parent, name)) return *key;
  throw RegistryError{ERROR_KEY_DELETED};
}

bool RegistryStore::DeleteKey(KeyId key) {
  return Run(*this,
             "DELETE FROM registry_key WHERE id = ?1 AND NOT EXISTS(SELECT 1 FROM registry_key WHERE parent "
             "= ?1)",
             key)
      .Changes();
}

std::optional<std::u16string> RegistryStore::KeyNameAt(KeyId parent, DWORD index) {
  Run run(*this,
          "SELECT name, folded FROM registry_key WHERE parent = ? AND folded >= ? "
          "ORDER BY folded LIMIT 1 OFFSET ?",
          parent);
  if (!run.NextAt(index, m_listedKeys[parent])) return std::nullopt;
  return run.Text(0);
}

std::optional<RegistryValue> RegistryStore::FindValue(KeyId key, std::u16string_view name) {
  Run run(*this, "SELECT name, type, data FROM registry_value WHERE key = ? AND folded = ?", key,
          FoldCase(name));
  if (!run.Next()) return std::nullopt;
  return run.Value();
}

std::optional<RegistryValue> RegistryStore::ValueAt(KeyId key, DWORD index) {
  Run run(*this,
          "SELECT name, type, data, folded FROM registry_value WHERE key = ? AND folded >= ? "
          "ORDER BY folded LIMIT 1 OFFSET ?",
          key);
  if (!run.NextAt(index, m_listedValues[key])) return std::nullopt;
  return run.Value();
}

void RegistryStore::SetValue(KeyId key, std::u16string_view name, DWORD type, std::span<const BYTE> data) {
  Run(*this,
      "INSERT INTO registry_value(key, folded, name, type, data) VALUES(?, ?, ?, ?, ?) "
      "ON CONFLICT DO UPDATE SET type = excluded.type, data = excluded.data",
      key, FoldCase(name), name, int64_t{type}, data)
      .Next();
}

bool RegistryStore::DeleteValue(KeyId key, std::u16string_view name) {
  return Run(*this, "DELETE FROM registry_value WHERE key = ? AND folded = ?", key, FoldCase(name)).Changes();
}

void RegistryStore::Execute(const char* sql) {
  if (sqlite3_exec(m_database.get(), sql, nullptr, nullptr, nullptr) != SQLITE_OK) Throw();
}

sqlite3_stmt* RegistryStore::Prepare(const char* sql) {
  auto& statement = m_statements[sql];
  if (!statement) {
    sqlite3_stmt* prepared = nullptr;
    if (sqlite3_prepare_v3(m_database.get(), sql, -1, SQLITE_PREPARE_PERSISTENT, &prepared, nullptr)) Throw();
    statement.reset(prepared);
  }
  return statement.get();
}

void RegistryStore::Throw() {
  if (m_whyReadOnly) throw RegistryError{m_whyReadOnly};
  DWORD error = ErrorFromSqlite(m_database.get());
  if (error == ERROR_BADDB) {
    m_damaged = true;
    // Closing must not write what waits in the log into a file that is damaged.
    sqlite3_db_config(m_database.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
  }
  throw RegistryError{error};
}

}  // namespace platform
