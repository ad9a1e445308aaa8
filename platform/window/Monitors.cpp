/*
 * Describes the whole desktop as one primary monitor with a fixed handle and name, and asks the
 * system settings for its size on each call. The name from GetMonitorInfoW is the one that
 * EnumDisplayDevicesW expects.
 */
#include "platform/window/Monitors.h"

#include <algorithm>
#include <string_view>

#include "platform/Errors.h"
#include "platform/window/SystemSettings.h"

using namespace platform;

namespace {

// Only compared, never followed as a pointer; it just has to differ from null.
const HMONITOR kScreen = reinterpret_cast<HMONITOR>(uintptr_t{1});
constexpr std::u16string_view kAdapter = u"\\\\.\\DISPLAY1";

}  // namespace

// A screen width of 0 means that there is no screen.
HMONITOR MonitorFromWindow(HWND, DWORD) { return GetSystemMetrics(SM_CXSCREEN) ? kScreen : nullptr; }

BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info) {
  if (monitor != kScreen) return Fail(ERROR_INVALID_HANDLE, FALSE);
  // The caller must set cbSize beforehand, since it decides whether the name behind the basic
  // record may be written.
  if (!info || (info->cbSize != sizeof(MONITORINFO) && info->cbSize != sizeof(MONITORINFOEXW)))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  info->rcMonitor = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
  SystemParametersInfoW(SPI_GETWORKAREA, 0, &info->rcWork, 0);
  info->dwFlags = MONITORINFOF_PRIMARY;
  if (info->cbSize == sizeof(MONITORINFOEXW)) {
    // The name takes 12 characters and a 0, which fits the 32 of szDevice.
    char16_t* name = static_cast<MONITORINFOEXW*>(info)->szDevice;
    *std::ranges::copy(kAdapter, name).out = 0;
  }
  return TRUE;
}

BOOL EnumDisplayDevicesW(const char16_t* adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD) {
  // There is a single monitor, so index 1 already ends a caller's enumeration.
  if (!adapter || adapter != kAdapter || index > 0 || !device || device->cb != sizeof(*device)) return FALSE;
  *device = {.cb = sizeof(*device),
             .DeviceName = u"\\\\.\\DISPLAY1\\Monitor0",
             .DeviceString = u"Monitor",
             .StateFlags = DISPLAY_DEVICE_ACTIVE,
             .DeviceID = {},
             .DeviceKey = {}};
  return TRUE;
}
