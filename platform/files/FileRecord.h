// What the system keeps about a file, in the callers' terms. For the layer's own file calls.
#pragma once

#include <sys/stat.h>
#include <unistd.h>

#include <string>

#include "platform/Handles.h"
#include "platform/Types.h"

namespace platform {

// An open file.
struct File : Object {
  explicit File(int descriptor) : descriptor(descriptor) {}
  ~File() override { close(descriptor); }
  bool IsKernelObject() const override { return true; }
  const int descriptor;
};

FILETIME ToFileTime(const timespec& time);

// The attributes of a file whose lstat record is given. A link counts as a reparse point.
DWORD AttributesOf(const std::string& local, const struct stat& info);

// The extended attribute that a hidden file carries, where the file system keeps any.
inline constexpr char kHiddenAttribute[] = "user.hidden";

// Whether nobody may write it, which is what a read-only file is here.
inline bool IsReadOnly(const struct stat& info) { return !S_ISLNK(info.st_mode) && !(info.st_mode & 0222); }

// The platform's number for errno after a call on this path: a missing folder is told from a missing file.
DWORD PathError(const std::string& local);

}  // namespace platform
