#include "platform/registry/RegistryFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <string>

#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/registry/RegistryStore.h"
#include "platform/system/Debug.h"
#include "platform/system/EventLog.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

struct CurrentFile {
  std::mutex lock;
  std::string path;
  std::shared_ptr<RegistryStore> store;
};

CurrentFile& Current();

// Closing writes SQLite's log into the file. Who still has a key, or opens one later, is served all the same.
void CloseAtExit() {
  std::lock_guard guard(Current().lock);
  Current().store = nullptr;
}

// Never destroyed: modules still use their keys while the process ends.
CurrentFile& Current() {
  static auto* current = [] {
    std::atexit(CloseAtExit);
    return new CurrentFile;
  }();
  return *current;
}

std::string UsualPath() {
  const char* data = getenv("XDG_DATA_HOME");
  if (data && *data == '/') return std::string(data) + "/photo-uploader/registry.db";
  const char* home = getenv("HOME");
  if (!home || *home != '/') throw RegistryError{ERROR_PATH_NOT_FOUND};
  return std::string(home) + "/.local/share/photo-uploader/registry.db";
}

void MakeFolder(const std::filesystem::path& folder) {
  if (mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST) return;
  if (errno != ENOENT) throw RegistryError{ErrorFromErrno(errno)};
  MakeFolder(folder.parent_path());
  if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST) throw RegistryError{ErrorFromErrno(errno)};
}

// Holds the folder against other processes that begin the file or find the same damage at this moment.
class FolderLock {
 public:
  explicit FolderLock(const std::filesystem::path& folder)
      : m_folder(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    flock(m_folder, LOCK_EX);
  }
  ~FolderLock() { close(m_folder); }
  FolderLock(const FolderLock&) = delete;

 private:
  int m_folder;
};

void Report(const std::u16string& text) {
  OutputDebugStringW((text + u"\n").c_str());
  HANDLE log = RegisterEventSourceW(nullptr, u"Registry");
  const char16_t* strings[] = {text.c_str()};
  ReportEventW(log, EVENTLOG_ERROR_TYPE, 0, 0, nullptr, 1, 0, strings, nullptr);
  DeregisterEventSource(log);
}

void SetAside(const std::string& path) {
  char date[32];
  time_t now = time(nullptr);
  tm parts;
  strftime(date, sizeof date, ".damaged-%Y%m%d-%H%M%S", localtime_r(&now, &parts));
  std::string aside = path + date;
  while (access(aside.c_str(), F_OK) == 0) aside += '+';

  // The log goes first: left behind alone it would be taken for a remnant and deleted.
  rename((path + "-wal").c_str(), (aside + "-wal").c_str());
  if (rename(path.c_str(), aside.c_str()) != 0) throw RegistryError{ErrorFromErrno(errno)};
  unlink((path + "-shm").c_str());
  Report(u"The registry file is damaged. It was kept as " + Utf16(aside) + u", and a new one begun.");
}

// Opens the file, or begins it when there is none: from its first moment on only the user may read it.
std::shared_ptr<RegistryStore> OpenOrBegin(const std::string& path) {
  int file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file >= 0) {
    close(file);
    // What stands beside a new file belonged to one that somebody deleted, and may still be in use there.
    unlink((path + "-wal").c_str());
    unlink((path + "-shm").c_str());
  }
  return std::make_shared<RegistryStore>(path);
}

std::shared_ptr<RegistryStore> Open(const std::string& path) {
  std::filesystem::path folder = std::filesystem::path(path).parent_path();
  MakeFolder(folder);
  FolderLock lock(folder);
  try {
    return OpenOrBegin(path);
  } catch (const RegistryError& error) {
    // On a full disk, or in a folder that is write-protected, what is stored can still be read.
    if (error.code != ERROR_BADDB) return std::make_shared<RegistryStore>(path, error.code);
  }
  SetAside(path);
  return OpenOrBegin(path);
}

}  // namespace

std::shared_ptr<RegistryStore> CurrentRegistry() {
  CurrentFile& current = Current();
  std::lock_guard guard(current.lock);
  // One that can only be read is opened anew: there may be room again.
  if (current.store && !current.store->IsReadOnly() && !current.store->IsDamaged() &&
      !current.store->HasMoved())
    return current.store;
  current.store = nullptr;
  current.store = Open(current.path.empty() ? UsualPath() : current.path);
  return current.store;
}

std::string GetRegistryFolder() {
  CurrentRegistry();
  CurrentFile& current = Current();
  std::lock_guard guard(current.lock);
  return std::filesystem::path(current.path.empty() ? UsualPath() : current.path).parent_path().string();
}

void SetRegistryFile(const std::string& path) {
  CurrentFile& current = Current();
  std::lock_guard guard(current.lock);
  current.path = path.empty() ? path : std::filesystem::absolute(path).string();
  current.store = nullptr;
}

}  // namespace platform
