/*
 * Answers questions about drives and disk space by turning the path into a local one and asking
 * statvfs about the file system that holds it. Any path on that file system will do, not just its
 * root.
 */
#include "platform/files/Volumes.h"

#include <sys/statvfs.h>

#include <cerrno>

#include "platform/Errors.h"
#include "platform/files/FileRecord.h"
#include "platform/files/Paths.h"

namespace {

using platform::Fail;

bool ReadVolume(const char16_t* path, struct statvfs& volume) {
  std::string local = platform::LocalPath(path ? path : u".");
  if (local.empty()) return false;
  return statvfs(local.c_str(), &volume) == 0 || Fail(platform::PathError(local), false);
}

}  // namespace

// LocalPath is empty for shares and other drives but not for missing names, so a path on C: counts
// as fixed even if nothing is there.
UINT GetDriveTypeW(const char16_t* root) {
  return platform::LocalPath(root).empty() ? DRIVE_NO_ROOT_DIR : DRIVE_FIXED;
}

BOOL GetVolumeInformationW(const char16_t* root, char16_t* label, DWORD labelSize, DWORD* serial,
                           DWORD* longestName, DWORD* flags, char16_t* fileSystem, DWORD fileSystemSize) {
  struct statvfs volume;
  if (!ReadVolume(root, volume)) return FALSE;
  if (label && labelSize) *label = 0;
  // Folds the upper half of the id into the lower, so both count in 32 bits.
  if (serial) *serial = static_cast<DWORD>(volume.f_fsid ^ volume.f_fsid >> 32);
  if (longestName) *longestName = static_cast<DWORD>(volume.f_namemax);
  if (flags) *flags = 0;
  if (fileSystem && fileSystemSize) *fileSystem = 0;
  return TRUE;
}

BOOL GetDiskFreeSpaceExW(const char16_t* folder, ULARGE_INTEGER* freeToCaller, ULARGE_INTEGER* total,
                         ULARGE_INTEGER* free) {
  struct statvfs volume;
  if (!ReadVolume(folder, volume)) return FALSE;
  // f_bavail leaves out the blocks reserved for the superuser, which f_bfree includes. The product
  // is formed in 64 bits.
  if (freeToCaller) freeToCaller->QuadPart = uint64_t{volume.f_bavail} * volume.f_frsize;
  if (total) total->QuadPart = uint64_t{volume.f_blocks} * volume.f_frsize;
  if (free) free->QuadPart = uint64_t{volume.f_bfree} * volume.f_frsize;
  return TRUE;
}
