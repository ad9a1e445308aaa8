// The screens that windows are on. All of them together count as one here, as the desktop tells it.
#pragma once

#include "platform/Types.h"

using HMONITOR = struct MonitorHandle*;

inline constexpr DWORD MONITOR_DEFAULTTOPRIMARY = 1;
inline constexpr DWORD MONITOR_DEFAULTTONEAREST = 2;

// Null when there is no screen.
HMONITOR MonitorFromWindow(HWND window, DWORD flags);

struct MONITORINFO {
  DWORD cbSize;
  RECT rcMonitor, rcWork;
  DWORD dwFlags;
};
struct MONITORINFOEXW : MONITORINFO {
  char16_t szDevice[32];
};
static_assert(sizeof(MONITORINFOEXW) == 104);

inline constexpr DWORD MONITORINFOF_PRIMARY = 1;

// `cbSize` says which of the two records it is.
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info);

struct DISPLAY_DEVICEW {
  DWORD cb;
  char16_t DeviceName[32], DeviceString[128];
  DWORD StateFlags;
  char16_t DeviceID[128], DeviceKey[128];
};
static_assert(sizeof(DISPLAY_DEVICEW) == 840);

inline constexpr DWORD DISPLAY_DEVICE_ACTIVE = 1;

// The monitors at an adapter, which GetMonitorInfoW names. FALSE behind the last one.
BOOL EnumDisplayDevicesW(const char16_t* adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD flags);
