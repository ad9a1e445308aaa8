/*
 * Keeps the reported version in one 64-bit atomic, the major number in the upper half, which the
 * setter packs and the query splits again.
 */
#include "platform/system/SystemVersion.h"

#include <atomic>

#include "platform/Errors.h"
#include "platform/Setup.h"

namespace {

std::atomic<uint64_t> s_version = 10ull << 32;  // major, minor

}  // namespace

void platform::SetSystemVersion(DWORD major, DWORD minor) { s_version = uint64_t{major} << 32 | minor; }

BOOL GetVersionExW(OSVERSIONINFOW* info) {
  if (!info || info->dwOSVersionInfoSize < sizeof *info)
    return platform::Fail(ERROR_INSUFFICIENT_BUFFER, FALSE);
  // One load, so that major and minor come from the same SetSystemVersion call.
  uint64_t version = s_version;
  *info = {.dwOSVersionInfoSize = info->dwOSVersionInfoSize,
           .dwMajorVersion = static_cast<DWORD>(version >> 32),
           .dwMinorVersion = static_cast<DWORD>(version),
           .dwPlatformId = VER_PLATFORM_WIN32_NT};
  return TRUE;
}
