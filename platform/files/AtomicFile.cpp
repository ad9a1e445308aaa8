/*
 * Replaces files by writing the new content under a passing name and renaming it over the target.
 * ReplaceFileContent finds the real target, checks that it may be written, and takes a StagedFile
 * through Create, Write and Commit in that order; its destructor clears up after a step that
 * failed. Reading goes through the CreateFileW layer, while writing works on local paths and
 * descriptors.
 */
#include "platform/files/AtomicFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <random>

#include "platform/Errors.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"

namespace platform {
namespace {

bool FailWithErrno() { return Fail(ErrorFromErrno(errno), false); }

// Also for a link whose target isn't there yet.
std::string FollowLinks(std::filesystem::path path) {
  // A relative link target is joined to the link's folder, an absolute one replaces the whole
  // path. The limit ends a circle of links.
  std::error_code error;
  for (int links = 0; links < 40 && std::filesystem::is_symlink(path, error); ++links)
    path = path.parent_path() / std::filesystem::read_symlink(path, error);
  return path;
}

}  // namespace

bool RenameWithoutReplacing(const std::string& from, const std::string& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Some file systems can't do that in one step.
  struct stat info;
  // lstat also finds a link that leads nowhere, which counts as taken.
  if (lstat(to.c_str(), &info) == 0) {
    errno = EEXIST;
    return false;
  }
  return rename(from.c_str(), to.c_str()) == 0;
}

StagedFile::~StagedFile() {
  if (m_file >= 0) close(m_file);
  // Commit empties the name, so only a file that never got its target's name is removed.
  if (!m_name.empty()) unlink(m_name.c_str());
}

bool StagedFile::Create(mode_t mode) {
  // The target's own folder keeps the rename within one file system. Without a slash, npos + 1
  // gives 0 and the folder is empty.
  std::string folder = m_target.substr(0, m_target.rfind('/') + 1);
  do {
    char name[24];
    std::snprintf(name, sizeof name, ".new-%08x", std::random_device()());
    m_file = open((folder + name).c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, mode);
    if (m_file >= 0) m_name = folder + name;
  } while (m_file < 0 && errno == EEXIST);
  return m_file >= 0 || FailWithErrno();
}

bool StagedFile::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    // write may take only a part; the rest goes in the next round.
    ssize_t count = write(m_file, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return FailWithErrno();
    bytes.remove_prefix(static_cast<size_t>(count));
  }
  return true;
}

bool StagedFile::Commit(bool replace) {
  // Some disks tell only now that they are full.
  if (fsync(m_file) != 0) return FailWithErrno();
  bool done =
      replace ? rename(m_name.c_str(), m_target.c_str()) == 0 : RenameWithoutReplacing(m_name, m_target);
  if (!done) return FailWithErrno();
  m_name.clear();
  return true;
}

std::optional<std::string> ReadFileContent(const char16_t* path, size_t most) {
  HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return {};
  const std::unique_ptr<void, decltype(&CloseHandle)> own(file, &CloseHandle);
  std::string content;
  LARGE_INTEGER whole = {};
  GetFileSizeEx(file, &whole);
  content.reserve(std::min<size_t>(whole.QuadPart, most));
  char buffer[65536];
  DWORD size = 0;
  BOOL isRead;
  // With a limit of 100000, the reads of a longer file ask for 65536, 34464 and then 0 bytes; the
  // last gives size 0 and ends the loop.
  auto next = [&] { return static_cast<DWORD>(std::min(sizeof buffer, most - content.size())); };
  while ((isRead = ReadFile(file, buffer, next(), &size, nullptr)) && size > 0) content.append(buffer, size);
  return isRead ? std::optional(std::move(content)) : std::nullopt;
}

bool ReplaceFileContent(const char16_t* path, std::string_view content) {
  std::string target = LocalPath(path);
  if (target.empty()) return false;
  // Renaming over a link would replace the link instead of its target.
  target = FollowLinks(target);

  struct stat old;
  bool exists = stat(target.c_str(), &old) == 0;
  if (!exists && errno != ENOENT) return FailWithErrno();
  // Renaming needs no right to the old file, and root needs none at all: a write-protected file stays as it
  // is.
  if (exists && (!S_ISREG(old.st_mode) || !(old.st_mode & 0222) || access(target.c_str(), W_OK) != 0))
    return Fail(ERROR_ACCESS_DENIED, false);

  StagedFile file(target);
  // The staged copy of an existing file stays private until owner and mode are set; a new file
  // gets 0666 less the umask.
  if (!file.Create(exists ? 0600 : 0666)) return false;
  if (exists) {
    // Whoever may not give files away becomes the owner of the new one.
    [[maybe_unused]] int ignored = fchown(file.Descriptor(), old.st_uid, old.st_gid);
    // This comes after fchown, which can clear the set-user-ID and set-group-ID bits.
    if (fchmod(file.Descriptor(), old.st_mode & 07777) != 0) return FailWithErrno();
  }
  return file.Write(content) && file.Commit(true);
}

}  // namespace platform
