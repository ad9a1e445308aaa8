/*
 * Implements the Win32 file calls on POSIX descriptors. Calls by path turn it into a local path
 * first and stop if that comes out empty; calls by handle look up the File that CreateFileW
 * registered, whose destructor closes the descriptor. Reading and writing share one loop. A file
 * without any write bit counts as read-only, and opening for writing and deleting check this
 * themselves, because the system lets root write such a file and asks only for rights to the
 * folder to delete it.
 */
#include "platform/files/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "platform/Errors.h"
#include "platform/files/FileRecord.h"
#include "platform/files/Paths.h"

using platform::Fail;
using platform::File;
using platform::PathError;

namespace {

// Runs read or write until all is done, the file ends or a call fails; answers whether none failed.
template <class Call, class Byte>
BOOL Transfer(Call call, HANDLE handle, Byte* bytes, DWORD size, DWORD* done) {
  // Set before the handle is looked up, so a call with a bad handle reports 0 bytes too.
  if (done) *done = 0;
  auto file = platform::FromHandle<File>(handle);
  if (!file) return FALSE;
  for (DWORD at = 0; at < size;) {
    ssize_t count = call(file->descriptor, bytes + at, size - at);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Fail(platform::ErrorFromErrno(errno), FALSE);
    // The end of the file is a success with fewer bytes than asked, or none.
    if (count == 0) break;
    at += static_cast<DWORD>(count);
    // Kept up to date in each round, so a later failure still tells what got through.
    if (done) *done = at;
  }
  return TRUE;
}

}  // namespace

HANDLE CreateFileW(const char16_t* path, DWORD access, DWORD, SECURITY_ATTRIBUTES*, DWORD disposition, DWORD,
                   HANDLE) {
  const HANDLE failed = INVALID_HANDLE_VALUE;
  bool write = access & GENERIC_WRITE;
  // A pipe to which nobody writes must not hold up who opens it.
  int flags = O_CLOEXEC | O_NONBLOCK | (!write ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY);
  switch (disposition) {
    case CREATE_NEW: flags |= O_CREAT | O_EXCL; break;
    case CREATE_ALWAYS:
    // Both open alike here; only CREATE_ALWAYS empties the file further down.
    case OPEN_ALWAYS: flags |= O_CREAT; break;
    case OPEN_EXISTING: break;
    default: return Fail(ERROR_INVALID_PARAMETER, failed);
  }
  std::string local = platform::LocalPath(path);
  if (local.empty()) return failed;
  int descriptor = open(local.c_str(), flags, 0666);
  if (descriptor < 0) return Fail(errno == EEXIST ? ERROR_FILE_EXISTS : PathError(local), failed);

  // From here the File owns the descriptor, and each early return closes it.
  auto file = std::make_shared<File>(descriptor);
  struct stat info;
  if (fstat(descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), failed);
  // CREATE_NEW is left out: it made the file itself, and a strict umask may have taken the write
  // bits.
  bool refused = write && disposition != CREATE_NEW && platform::IsReadOnly(info);
  // open accepts a folder for reading, so it is turned away here.
  if (S_ISDIR(info.st_mode) || refused) return Fail(ERROR_ACCESS_DENIED, failed);
  // Only now, so that a refused file keeps what it holds.
  if (disposition == CREATE_ALWAYS && S_ISREG(info.st_mode) && ftruncate(descriptor, 0) != 0)
    return Fail(platform::ErrorFromErrno(errno), failed);
  return platform::NewHandle(std::move(file));
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, OVERLAPPED* place) {
  auto* bytes = static_cast<char*>(buffer);
  if (!place) return Transfer(::read, file, bytes, size, read);
  off_t at = off_t{place->OffsetHigh} << 32 | place->Offset;
  // Transfer moves the pointer on, and its distance from the buffer's start gives the place: with
  // an offset of 4096 and 100 bytes already read, the next pread starts at 4196. The descriptor's
  // own position doesn't move.
  auto readThere = [&](int descriptor, char* to, size_t count) {
    return pread(descriptor, to, count, at + (to - bytes));
  };
  return Transfer(readThere, file, bytes, size, read);
}

BOOL WriteFile(HANDLE file, const void* bytes, DWORD size, DWORD* written, OVERLAPPED*) {
  return Transfer(::write, file, static_cast<const char*>(bytes), size, written);
}

BOOL GetFileTime(HANDLE handle, FILETIME* creation, FILETIME* access, FILETIME* write) {
  auto file = platform::FromHandle<File>(handle);
  if (!file) return FALSE;
  struct stat info;
  if (fstat(file->descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), FALSE);
  // Not every file system keeps the time of creation; the last change stands in for it.
  if (creation) *creation = platform::ToFileTime(info.st_mtim);
  if (access) *access = platform::ToFileTime(info.st_atim);
  if (write) *write = platform::ToFileTime(info.st_mtim);
  return TRUE;
}

BOOL GetFileSizeEx(HANDLE handle, LARGE_INTEGER* size) {
  auto file = platform::FromHandle<File>(handle);
  if (!file) return FALSE;
  struct stat info;
  if (fstat(file->descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), FALSE);
  size->QuadPart = info.st_size;
  return TRUE;
}

// Device and inode number together name a file; the inode number is split into two halves.
BOOL GetFileInformationByHandle(HANDLE handle, BY_HANDLE_FILE_INFORMATION* known) {
  auto file = platform::FromHandle<File>(handle);
  if (!file) return FALSE;
  struct stat info;
  if (fstat(file->descriptor, &info) != 0) return Fail(platform::ErrorFromErrno(errno), FALSE);
  *known = {static_cast<DWORD>(info.st_dev), static_cast<DWORD>(info.st_ino >> 32),
            static_cast<DWORD>(info.st_ino)};
  return TRUE;
}

DWORD GetFileAttributesW(const char16_t* path) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return INVALID_FILE_ATTRIBUTES;
  struct stat info;
  if (lstat(local.c_str(), &info) != 0) return Fail(PathError(local), INVALID_FILE_ATTRIBUTES);
  return platform::AttributesOf(local, info);
}

BOOL SetFileAttributesW(const char16_t* path, DWORD attributes) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return FALSE;
  struct stat info;
  // stat, chmod and setxattr all follow a link, so the change goes to its target.
  if (stat(local.c_str(), &info) != 0) return Fail(PathError(local), FALSE);
  bool wasReadOnly = platform::IsReadOnly(info), readOnly = attributes & FILE_ATTRIBUTE_READONLY;
  // The mask drops the file type, which st_mode holds as well.
  auto setMode = [&](mode_t mode) { return chmod(local.c_str(), mode & 07777) == 0; };
  // A read-only file takes no mark, so it is made writable before and read-only after.
  if (wasReadOnly && !readOnly && !setMode(info.st_mode | 0200)) return Fail(PathError(local), FALSE);
  // The results are left aside: a file system without such attributes, or a mark that wasn't
  // there, doesn't fail the call.
  if (attributes & FILE_ATTRIBUTE_HIDDEN)
    setxattr(local.c_str(), platform::kHiddenAttribute, "1", 1, 0);
  else
    removexattr(local.c_str(), platform::kHiddenAttribute);
  // All three write bits go: 0644 becomes 0444.
  if (!wasReadOnly && readOnly && !setMode(info.st_mode & ~0222u)) return Fail(PathError(local), FALSE);
  return TRUE;
}

BOOL DeleteFileW(const char16_t* path) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return FALSE;
  struct stat info;
  // A link itself never counts as read-only, so it can go even if its target is write-protected.
  if (lstat(local.c_str(), &info) != 0) return Fail(PathError(local), FALSE);
  if (platform::IsReadOnly(info)) return Fail(ERROR_ACCESS_DENIED, FALSE);
  return unlink(local.c_str()) == 0 ? TRUE : Fail(PathError(local), FALSE);
}

BOOL CreateDirectoryW(const char16_t* path, SECURITY_ATTRIBUTES*) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return FALSE;
  return mkdir(local.c_str(), 0777) == 0 ? TRUE : Fail(PathError(local), FALSE);
}

BOOL RemoveDirectoryW(const char16_t* path) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return FALSE;
  struct stat info, target;
  bool link = lstat(local.c_str(), &info) == 0 && S_ISLNK(info.st_mode);
  // rmdir refuses links, so a link to a folder goes by unlink.
  if (link && stat(local.c_str(), &target) == 0 && S_ISDIR(target.st_mode))
    return unlink(local.c_str()) == 0 ? TRUE : Fail(PathError(local), FALSE);
  if (rmdir(local.c_str()) == 0) return TRUE;
  // Files, and links that lead to no folder, end here with ERROR_DIRECTORY.
  return Fail(errno == ENOTDIR ? ERROR_DIRECTORY : PathError(local), FALSE);
}
