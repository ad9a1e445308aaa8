#include "foundation/system/SystemInfo.h"

#include <iterator>
#include <tuple>

#include "platform/GlobalMemory.h"
#include "platform/gdi/Charsets.h"
#include "platform/modules/Modules.h"
#include "platform/shell/ShellSettings.h"
#include "platform/system/SystemVersion.h"
#include "platform/text/Locale.h"
#include "platform/text/Numbers.h"
#include "platform/text/SystemMessages.h"

namespace {

// What modules fill in that export DllGetVersion.
struct DllVersion {
  DWORD cbSize, dwMajorVersion, dwMinorVersion, dwBuildNumber, dwPlatformID;
};

OSVERSIONINFOW SystemVersion() {
  OSVERSIONINFOW info{.dwOSVersionInfoSize = sizeof info};
  GetVersionExW(&info);
  return info;
}

}  // namespace

DWORD GetLastErrorText(char16_t* buffer, int length) {
  DWORD error = GetLastError();
  if (!buffer || length <= 0) return error;
  buffer[0] = 0;
  FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, error,
                 LANG_USER_DEFAULT, buffer, static_cast<DWORD>(length), nullptr);
  return error;
}

BOOL IsOSVersionAtLeast(DWORD major, DWORD minor) {
  OSVERSIONINFOW info = SystemVersion();
  return std::tie(info.dwMajorVersion, info.dwMinorVersion) >= std::tie(major, minor);
}

BOOL IsWindowsVersionAtLeast(int level) {
  constexpr struct {
    DWORD major, minor;
  } kLevels[] = {{0, 0}, {4, 0}, {4, 0}, {4, 10}, {4, 90}, {5, 0}, {5, 1}, {5, 2}, {6, 0}, {6, 1}, {6, 2}};
  if (level < 0 || level >= std::ssize(kLevels)) return FALSE;
  return IsOSVersionAtLeast(kLevels[level].major, kLevels[level].minor);
}

DWORD GetOSPlatformId() { return SystemVersion().dwPlatformId; }

BOOL IsOSMajorVersion4OrLater() { return IsOSVersionAtLeast(4, 0); }

BOOL IsWindowsXPOrLater() { return GetOSPlatformId() == VER_PLATFORM_WIN32_NT && IsOSVersionAtLeast(5, 1); }

BOOL IsWindows2000() {
  return GetOSPlatformId() == VER_PLATFORM_WIN32_NT && IsOSVersionAtLeast(5, 0) && !IsOSVersionAtLeast(5, 1);
}

UINT GetUserDefaultCharset() {
  char16_t codePage[8];
  if (!GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_IDEFAULTANSICODEPAGE, codePage, std::size(codePage)))
    return 0;
  CHARSETINFO info{};
  auto* number = reinterpret_cast<const void*>(static_cast<uintptr_t>(_wtoi(codePage)));
  return TranslateCharsetInfo(number, &info, TCI_SRCCODEPAGE) ? info.ciCharset : 0;
}

HRESULT GetDllVersion(const char16_t* file, DWORD* major, DWORD* minor) {
  if (!major || !minor) return E_INVALIDARG;
  HMODULE module = file ? LoadLibraryW(file) : nullptr;
  if (!module) return E_FAIL;
  DllVersion version{.cbSize = sizeof version, .dwMajorVersion = 4};
  auto* query = reinterpret_cast<HRESULT (*)(DllVersion*)>(GetProcAddress(module, "DllGetVersion"));
  HRESULT result = query && FAILED(query(&version)) ? E_FAIL : S_OK;
  FreeLibrary(module);
  if (FAILED(result)) return result;
  *major = version.dwMajorVersion;
  *minor = version.dwMinorVersion;
  return S_OK;
}

BOOL CanAllocate(size_t bytes) {
  HGLOBAL block = GlobalAlloc(GMEM_FIXED, bytes);
  GlobalFree(block);
  return block != nullptr;
}

BOOL IsRecycleConfirmationOff() {
  SHELLFLAGSTATE settings{};
  SHGetSettings(&settings, SSF_NOCONFIRMRECYCLE);
  return settings.fNoConfirmRecycle != 0;
}
