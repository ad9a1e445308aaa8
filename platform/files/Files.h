// Files and folders. Paths come in drive form or plain; a failed call leaves its last error.
#pragma once

#include "platform/Handles.h"
#include "platform/Types.h"

inline constexpr DWORD GENERIC_READ = 0x80000000;
inline constexpr DWORD GENERIC_WRITE = 0x40000000;
inline constexpr DWORD FILE_SHARE_READ = 1;
inline constexpr DWORD FILE_SHARE_WRITE = 2;

inline constexpr DWORD CREATE_NEW = 1;
inline constexpr DWORD CREATE_ALWAYS = 2;
inline constexpr DWORD OPEN_EXISTING = 3;
inline constexpr DWORD OPEN_ALWAYS = 4;

inline constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x1;
inline constexpr DWORD FILE_ATTRIBUTE_HIDDEN = 0x2;
inline constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
inline constexpr DWORD FILE_ATTRIBUTE_DEVICE = 0x40;  // pipes and sockets, too
inline constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
inline constexpr DWORD FILE_ATTRIBUTE_REPARSE_POINT = 0x400;
inline constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

// Where to read, for who doesn't go on behind the last bytes.
struct OVERLAPPED {
  DWORD Offset = 0, OffsetHigh = 0;
};

// Share modes aren't enforced. Read-only files don't open for writing, whoever asks.
HANDLE CreateFileW(const char16_t* path, DWORD access, DWORD share, SECURITY_ATTRIBUTES* security,
                   DWORD disposition, DWORD flags, HANDLE like);
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read, OVERLAPPED* place);
// `written` tells how much arrived, also when the disk is full.
BOOL WriteFile(HANDLE file, const void* bytes, DWORD size, DWORD* written, OVERLAPPED* overlapped);
BOOL GetFileTime(HANDLE file, FILETIME* creation, FILETIME* access, FILETIME* write);
BOOL GetFileSizeEx(HANDLE file, LARGE_INTEGER* size);

// What tells a file from all others, whatever name it was opened by.
struct BY_HANDLE_FILE_INFORMATION {
  DWORD dwVolumeSerialNumber, nFileIndexHigh, nFileIndexLow;
};
BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* info);

DWORD GetFileAttributesW(const char16_t* path);
// Read-only stands for "nobody may write"; the hidden mark is kept where the file system can hold it.
BOOL SetFileAttributesW(const char16_t* path, DWORD attributes);
BOOL DeleteFileW(const char16_t* path);
// Never replaces another file. Files, not folders, may go to another disk.
BOOL MoveFileW(const char16_t* from, const char16_t* to);
BOOL CreateDirectoryW(const char16_t* path, SECURITY_ATTRIBUTES* security);
// Of a link to a folder, only the link goes.
BOOL RemoveDirectoryW(const char16_t* path);
