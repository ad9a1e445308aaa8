/*
 * Translates stat records and errno values into Windows file times, attributes and error numbers.
 */
#include "platform/files/FileRecord.h"

#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "platform/Errors.h"
#include "platform/files/Files.h"

namespace platform {

FILETIME ToFileTime(const timespec& time) {
  constexpr int64_t kSecondsFrom1601To1970 = 11644473600;
  // Steps of 100 ns since 1601: the start of 1970 gives 116444736000000000.
  auto steps =
      static_cast<uint64_t>((time.tv_sec + kSecondsFrom1601To1970) * 10'000'000 + time.tv_nsec / 100);
  return {static_cast<DWORD>(steps), static_cast<DWORD>(steps >> 32)};
}

DWORD AttributesOf(const std::string& local, const struct stat& info) {
  DWORD attributes = 0;
  struct stat target = info;
  if (S_ISLNK(info.st_mode)) {
    attributes |= FILE_ATTRIBUTE_REPARSE_POINT;
    // If the target is gone, the link's own record stays, and neither the folder nor the device
    // mark is set.
    stat(local.c_str(), &target);
  }
  if (S_ISDIR(target.st_mode))
    attributes |= FILE_ATTRIBUTE_DIRECTORY;
  else if (!S_ISREG(target.st_mode) && !S_ISLNK(target.st_mode))
    attributes |= FILE_ATTRIBUTE_DEVICE;
  if (IsReadOnly(info)) attributes |= FILE_ATTRIBUTE_READONLY;
  if (lgetxattr(local.c_str(), kHiddenAttribute, nullptr, 0) >= 0) attributes |= FILE_ATTRIBUTE_HIDDEN;
  return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

DWORD PathError(const std::string& local) {
  // Saved first, because access may overwrite it. For /a/b.txt the folder tested is /a/.
  int error = errno;
  if (error == ENOENT && access(local.substr(0, local.rfind('/') + 1).c_str(), F_OK) != 0)
    return ERROR_PATH_NOT_FOUND;
  return ErrorFromErrno(error);
}

}  // namespace platform
