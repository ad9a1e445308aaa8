#include "foundation/files/Volumes.h"

#include <string>

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/files/Volumes.h"

namespace {

std::u16string RootOf(int drive) { return {static_cast<char16_t>('A' + drive), u':', u'\\'}; }

}  // namespace

BOOL GetVolumeLabelOf(const char16_t* root, char16_t* label) {
  return GetVolumeInformationW(root, label, 12, nullptr, nullptr, nullptr, nullptr, 0);
}

BOOL GetVolumeSerialOfDrive(int drive, DWORD* serial) {
  return GetVolumeInformationW(RootOf(drive).c_str(), nullptr, 0, serial, nullptr, nullptr, nullptr, 0);
}

BOOL IsCDRomDrive(int drive) { return GetDriveTypeW(RootOf(drive).c_str()) == DRIVE_CDROM; }

BOOL GetDiskSpaceOfPath(const char16_t* path, uint64_t* freeToCaller, uint64_t* total) {
  ULARGE_INTEGER available, size;
  // Not simply the root: another disk may be mounted on the way to the path.
  std::u16string folder = platform::FullPath(*path ? path : u".");
  while (!GetDiskFreeSpaceExW(folder.c_str(), &available, &size, nullptr)) {
    bool missing = GetLastError() == ERROR_FILE_NOT_FOUND || GetLastError() == ERROR_PATH_NOT_FOUND;
    if (!missing || folder.size() < 2) return FALSE;
    folder.resize(folder.find_last_of(u"\\/", folder.size() - 2) + 1);
  }
  if (freeToCaller) *freeToCaller = available.QuadPart;
  if (total) *total = size.QuadPart;
  return TRUE;
}
