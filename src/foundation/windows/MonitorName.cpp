#include "foundation/windows/MonitorName.h"

#include <algorithm>
#include <string_view>

#include "platform/text/Numbers.h"
#include "platform/window/Monitors.h"
#include "platform/window/Windows.h"

BOOL GetMonitorDeviceName(HWND window, int* number, char16_t* name, int size) {
  HMONITOR monitor = MonitorFromWindow(window ? window : GetDesktopWindow(), MONITOR_DEFAULTTOPRIMARY);
  MONITORINFOEXW info = {};
  info.cbSize = sizeof(info);
  if (!GetMonitorInfoW(monitor, &info)) return FALSE;

  // The monitor that is in use, or else the last one.
  constexpr DWORD kMost = 100;
  DISPLAY_DEVICEW device = {.cb = sizeof(device)}, found = {};
  for (DWORD i = 0; i < kMost && !(found.StateFlags & DISPLAY_DEVICE_ACTIVE); ++i) {
    if (!EnumDisplayDevicesW(info.szDevice, i, &device, 0)) break;
    found = device;
  }

  std::u16string_view adapter = info.szDevice, description = found.DeviceString;
  if (number) *number = _wtoi(info.szDevice + std::min(adapter.find_first_of(u"0123456789"), adapter.size()));
  if (name && size > 0) name[description.copy(name, static_cast<size_t>(size) - 1)] = 0;
  return TRUE;
}
