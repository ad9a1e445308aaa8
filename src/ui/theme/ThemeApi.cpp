/*
 * Loads UxTheme.dll on the first question about it and answers later lookups by name from a table
 * of addresses, until the library is unloaded and both are dropped.
 */
#include "ui/theme/ThemeApi.h"

#include <string>
#include <unordered_map>

namespace {

HMODULE s_hThemeDll = nullptr;
bool s_bLoadAttempted = false;

// Only those that were found: what a library lacks is looked for again.
std::unordered_map<std::string, FARPROC>& Entries() {
  static auto* entries = new std::unordered_map<std::string, FARPROC>;
  return *entries;
}

}  // namespace

bool CThemeApi::IsThemeLibraryAvailable() {
  // The flag is set before loading, so a failed attempt is not repeated.
  if (!std::exchange(s_bLoadAttempted, true)) s_hThemeDll = LoadLibraryW(u"UxTheme.dll");
  return s_hThemeDll != nullptr;
}

void CThemeApi::UnloadThemeLibrary() {
  if (!s_hThemeDll) return;
  FreeLibrary(std::exchange(s_hThemeDll, nullptr));
  s_bLoadAttempted = false;
  Entries().clear();
}

FARPROC CThemeApi::GetThemeProc(const char* name, FARPROC fallback) {
  return IsThemeLibraryAvailable() ? GetProcAddress(s_hThemeDll, name) : fallback;
}

FARPROC CThemeApi::FindEntry(const char* name) {
  if (!IsThemeLibraryAvailable()) return nullptr;
  // A miss leaves a null entry, which is why it is looked up again.
  FARPROC& entry = Entries()[name];
  if (!entry) entry = GetProcAddress(s_hThemeDll, name);
  return entry;
}
