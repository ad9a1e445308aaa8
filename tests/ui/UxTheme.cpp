#include "platform/Types.h"

extern "C" {
HANDLE OpenThemeData(HWND, const char16_t* classes) {
  return *classes ? reinterpret_cast<HANDLE>(uintptr_t{0x20000}) : nullptr;
}
int g_closed = 0;
HRESULT CloseThemeData(HANDLE) { return ++g_closed; }
COLORREF GetThemeSysColor(HANDLE theme, int index) {
  return static_cast<COLORREF>(reinterpret_cast<uintptr_t>(theme)) + static_cast<COLORREF>(index);
}
int CountClosed() { return g_closed; }
}
