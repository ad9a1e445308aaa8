/*
 * Keeps a window's placement between sessions, either as ten decimal numbers in an INI file or as
 * the raw WINDOWPLACEMENT in a binary registry value. Each restore function loads the stored
 * record first and falls back to ShowWindow when it can't be read. Otherwise it chooses a show
 * command, and Place sets position and visibility in one call. The restore functions differ in how
 * they weigh the caller's command against the stored one.
 */
#include "foundation/windows/WindowPlacements.h"

#include <optional>

#include "foundation/registry/IniValues.h"
#include "foundation/registry/RegistryKey.h"
#include "foundation/windows/WindowHelpers.h"
#include "platform/Errors.h"
#include "platform/registry/Profile.h"
#include "platform/text/Format.h"
#include "platform/window/Monitors.h"
#include "platform/window/Windows.h"

namespace {

constexpr char16_t kSection[] = u"Window";

// Taking the nearest monitor gives an answer even for a window that lies outside every screen.
MONITORINFO GetMonitor(HWND window) {
  MONITORINFO monitor = {.cbSize = sizeof(monitor)};
  GetMonitorInfoW(MonitorFromWindow(window, MONITOR_DEFAULTTONEAREST), &monitor);
  return monitor;
}

std::optional<WINDOWPLACEMENT> Load(const char16_t* subKey, const char16_t* name) {
  CRegistryKey key;
  key.OpenReadKey(HKEY_CURRENT_USER, subKey);
  WINDOWPLACEMENT placement;
  DWORD size = sizeof placement;
  // The value is a memory image of the structure, so one of any other size can't be read as a
  // placement and counts as not stored.
  if (key.QueryBinary(name, &placement, &size) != ERROR_SUCCESS || size != sizeof placement)
    return std::nullopt;
  placement.length = sizeof placement;
  return placement;
}

bool IsMinimized(int how) { return how == SW_SHOWMINIMIZED || how == SW_MINIMIZE; }

// The placement comes by value, so that the caller's copy keeps its stored show command.
void Place(HWND window, WINDOWPLACEMENT placement, int how) {
  placement.showCmd = static_cast<UINT>(how);
  SetWindowPlacement(window, &placement);
}

}  // namespace

BOOL SaveWindowPlacementToIni(const char16_t* file, const char16_t* key, HWND window) {
  WINDOWPLACEMENT p = {.length = sizeof p};
  if (!GetWindowPlacement(window, &p)) return FALSE;
  const RECT& normal = p.rcNormalPosition;
  char16_t text[120];
  // RestoreWindowPlacementFromIni reads these by position, so the order must stay. Ten numbers of
  // up to 11 characters, nine spaces and the terminator make exactly 120.
  swprintf(text, u"%d %d %d %d %d %d %d %d %d %d", p.flags, p.showCmd, p.ptMinPosition.x, p.ptMinPosition.y,
           p.ptMaxPosition.x, p.ptMaxPosition.y, normal.left, normal.top, normal.right, normal.bottom);
  return WritePrivateProfileStringW(kSection, key, text, file);
}

int RestoreWindowPlacementFromIni(const char16_t* file, const char16_t* key, HWND window, int how) {
  int n[10];
  if (!ReadIniNumbers(kSection, key, n, file)) {
    ShowWindow(window, how);
    return how;
  }
  // Where minimised windows go is up to the system.
  WINDOWPLACEMENT placement = {sizeof placement, static_cast<UINT>(n[0]), 0, {-1, -1},
                               {n[4], n[5]},     {n[6], n[7], n[8], n[9]}};
  Place(window, placement, how == SW_SHOWDEFAULT ? n[1] : how);
  return how;
}

LSTATUS SaveWindowPlacementToRegistry(const char16_t* subKey, const char16_t* name, HWND window) {
  CRegistryKey key;
  if (LSTATUS result = key.CreateWriteKey(HKEY_CURRENT_USER, subKey)) return result;
  WINDOWPLACEMENT placement = {.length = sizeof placement};
  if (!GetWindowPlacement(window, &placement)) return static_cast<LSTATUS>(GetLastError());
  if (placement.showCmd == SW_SHOWNORMAL) {
    // At an edge of the screen, the system still knows the place that the window had before.
    RECT& place = placement.rcNormalPosition;
    // The window rectangle is in screen coordinates, but a placement counts from the work area.
    // With a taskbar of 40 pixels at the top, dy is 0 - 40 = -40, and a window at 140 is stored at
    // 100.
    GetWindowRect(window, &place);
    MONITORINFO monitor = GetMonitor(window);
    int dx = monitor.rcMonitor.left - monitor.rcWork.left, dy = monitor.rcMonitor.top - monitor.rcWork.top;
    place = {place.left + dx, place.top + dy, place.right + dx, place.bottom + dy};
  }
  return key.SetBinary(name, &placement, sizeof placement);
}

int RestoreWindowPlacementFromRegistry(const char16_t* subKey, const char16_t* name, HWND window, int how) {
  auto placement = Load(subKey, name);
  if (!placement) {
    ShowWindow(window, how);
    return how;
  }
  int stored = static_cast<int>(placement->showCmd);
  // The caller's command counts here only when it is SW_HIDE. A minimised window comes back in its
  // normal size, even if it had been maximised before.
  Place(window, *placement, how == SW_HIDE ? SW_HIDE : IsMinimized(stored) ? SW_SHOWNORMAL : stored);
  return stored;
}

int RestoreWindowPlacementFromRegistryEx(const char16_t* subKey, const char16_t* name, HWND window, int how) {
  auto placement = Load(subKey, name);
  if (!placement) {
    ShowWindow(window, how);
    return how;
  }
  int stored = static_cast<int>(placement->showCmd);
  // A window that was minimised from the maximised state has the flag set, so a stored 2
  // (minimised) becomes 3 (maximised).
  if (IsMinimized(stored))
    stored = placement->flags & WPF_RESTORETOMAXIMIZED ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
  Place(window, *placement, how == SW_SHOWDEFAULT ? stored : how);
  // Maximising through the show command would make the window visible. A hidden one gets the style
  // bit and the size by hand instead, after Place has moved it, so that the monitor is that of the
  // restored position. A work area of 1920 by 1040 at 0, 0 gives that size at 1, 1.
  if (how == SW_HIDE && stored == SW_SHOWMAXIMIZED) {
    SetWindowStyleBits(window, WS_MAXIMIZE, WS_MAXIMIZE);
    RECT area = GetMonitor(window).rcWork;
    SetWindowPos(window, nullptr, area.left + 1, area.top + 1, area.right - area.left, area.bottom - area.top,
                 SWP_NOZORDER | SWP_NOACTIVATE);
  }
  return stored;
}
