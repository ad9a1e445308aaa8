// The one drive of the system, C:, and the disks mounted in it.
#pragma once

#include "platform/Types.h"

inline constexpr UINT DRIVE_NO_ROOT_DIR = 1;
inline constexpr UINT DRIVE_FIXED = 3;
inline constexpr UINT DRIVE_CDROM = 5;

UINT GetDriveTypeW(const char16_t* root);
// The label is empty and no serial number is kept on the disk, so the file system's own id stands in for it.
BOOL GetVolumeInformationW(const char16_t* root, char16_t* label, DWORD labelSize, DWORD* serial,
                           DWORD* longestName, DWORD* flags, char16_t* fileSystem, DWORD fileSystemSize);
BOOL GetDiskFreeSpaceExW(const char16_t* folder, ULARGE_INTEGER* freeToCaller, ULARGE_INTEGER* total,
                         ULARGE_INTEGER* free);
