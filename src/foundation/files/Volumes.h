// Drives and the disks in them. Drive 0 is A.
#pragma once

#include "platform/Types.h"

// The label has at most 12 characters.
BOOL GetVolumeLabelOf(const char16_t* root, char16_t* label);
BOOL GetVolumeSerialOfDrive(int drive, DWORD* serial);
BOOL IsCDRomDrive(int drive);

// For the disk that holds the path, or will hold it once its folders are made; an empty path stands for the
// current folder. Both results may be null.
BOOL GetDiskSpaceOfPath(const char16_t* path, uint64_t* freeToCaller, uint64_t* total);
