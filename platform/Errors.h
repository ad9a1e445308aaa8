// The last error of each thread, and the numbers that calls leave there.
#pragma once

#include "platform/Types.h"

// Read it right after the failure, before another call can overwrite it. A success needn't reset
// it: OpenClipboard, for one, leaves the old value there.
DWORD GetLastError();
void SetLastError(DWORD error);

// These are the numbers that Windows uses, so they must keep their values. GlobalUnlock also
// leaves this one, to tell an ordinary last unlock from a failure.
inline constexpr DWORD ERROR_SUCCESS = 0;
inline constexpr DWORD ERROR_FILE_NOT_FOUND = 2;
inline constexpr DWORD ERROR_PATH_NOT_FOUND = 3;
inline constexpr DWORD ERROR_TOO_MANY_OPEN_FILES = 4;
inline constexpr DWORD ERROR_ACCESS_DENIED = 5;
inline constexpr DWORD ERROR_INVALID_HANDLE = 6;
inline constexpr DWORD ERROR_NOT_ENOUGH_MEMORY = 8;
inline constexpr DWORD ERROR_INVALID_DATA = 13;
inline constexpr DWORD ERROR_NOT_SAME_DEVICE = 17;
inline constexpr DWORD ERROR_NO_MORE_FILES = 18;
inline constexpr DWORD ERROR_WRITE_PROTECT = 19;
inline constexpr DWORD ERROR_GEN_FAILURE = 31;
inline constexpr DWORD ERROR_SHARING_VIOLATION = 32;
inline constexpr DWORD ERROR_NOT_SUPPORTED = 50;
inline constexpr DWORD ERROR_BAD_NETPATH = 53;
inline constexpr DWORD ERROR_FILE_EXISTS = 80;
inline constexpr DWORD ERROR_INVALID_PARAMETER = 87;
inline constexpr DWORD ERROR_BUFFER_OVERFLOW = 111;
inline constexpr DWORD ERROR_DISK_FULL = 112;
inline constexpr DWORD ERROR_INSUFFICIENT_BUFFER = 122;
inline constexpr DWORD ERROR_INVALID_NAME = 123;
inline constexpr DWORD ERROR_MOD_NOT_FOUND = 126;
inline constexpr DWORD ERROR_PROC_NOT_FOUND = 127;
inline constexpr DWORD ERROR_DIR_NOT_EMPTY = 145;
inline constexpr DWORD ERROR_BUSY = 170;
inline constexpr DWORD ERROR_ALREADY_EXISTS = 183;
inline constexpr DWORD ERROR_BAD_EXE_FORMAT = 193;
inline constexpr DWORD ERROR_MORE_DATA = 234;
inline constexpr DWORD ERROR_NO_MORE_ITEMS = 259;
inline constexpr DWORD ERROR_DIRECTORY = 267;
inline constexpr DWORD ERROR_TOO_MANY_POSTS = 298;
inline constexpr DWORD ERROR_BADDB = 1009;
inline constexpr DWORD ERROR_CANTWRITE = 1013;
inline constexpr DWORD ERROR_KEY_DELETED = 1018;
inline constexpr DWORD ERROR_INVALID_FLAGS = 1004;
inline constexpr DWORD ERROR_NO_UNICODE_TRANSLATION = 1113;
inline constexpr DWORD ERROR_INVALID_WINDOW_HANDLE = 1400;
inline constexpr DWORD ERROR_CLASS_ALREADY_EXISTS = 1410;
inline constexpr DWORD ERROR_CLASS_DOES_NOT_EXIST = 1411;
inline constexpr DWORD ERROR_CLIPBOARD_NOT_OPEN = 1418;
inline constexpr DWORD ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION = 1459;
inline constexpr DWORD ERROR_RESOURCE_TYPE_NOT_FOUND = 1813;
inline constexpr DWORD ERROR_RESOURCE_NAME_NOT_FOUND = 1814;
inline constexpr DWORD ERROR_MENU_ITEM_NOT_FOUND = 1456;

inline constexpr HRESULT S_OK = 0;
// A success too, as it isn't negative: test with SUCCEEDED or FAILED, not against S_OK.
inline constexpr HRESULT S_FALSE = 1;
// The top bit is set in each failure below, which makes the signed result negative. FAILED relies
// on that.
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
inline constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
// Not what HRESULT_FROM_WIN32 makes of ERROR_NOT_ENOUGH_MEMORY: that is 8 and gives 0x80070008.
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
// The same value as HRESULT_FROM_WIN32(ERROR_INVALID_PARAMETER), since 87 is 0x57.
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);
// Equals HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER), since 122 is 0x7A.
inline constexpr HRESULT STRSAFE_E_INSUFFICIENT_BUFFER = static_cast<HRESULT>(0x8007007A);

inline constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
inline constexpr bool FAILED(HRESULT result) { return result < 0; }

// An error as a failure; 0 stays S_OK.
inline constexpr HRESULT HRESULT_FROM_WIN32(DWORD error) {
  // Only the low 16 bits of the error survive: 2 becomes 0x80070002, and so would 0x10002.
  return error ? static_cast<HRESULT>(0x80070000 | (error & 0xFFFF)) : S_OK;
}

namespace platform {

// The platform's number for an errno value.
DWORD ErrorFromErrno(int error);

// Leaves the error for the caller and answers `result`, so that a failure is one line.
template <class T>
T Fail(DWORD error, T result) {
  // T comes from `result`, so a null handle needs its type spelled out, as in Fail<HANDLE>(error,
  // nullptr); a bare nullptr would answer std::nullptr_t.
  SetLastError(error);
  return result;
}

}  // namespace platform
