/*
 * Boils the machine's registry entries for QuickTime, DirectX and Ghostscript down to states of 0
 * or 1 and compares them with those kept in `settings`. The module's file name, in any case, picks
 * which states are looked at; another name touches nothing and answers false.
 */
#include "plugins/HostEnvironment.h"

#include <memory>
#include <string>

#include "platform/text/Numbers.h"
#include "platform/text/Strings.h"

namespace {

CRegistryKey OpenMachineKey(const char16_t* path) {
  CRegistryKey key;
  key.OpenReadKey(HKEY_LOCAL_MACHINE, path);
  return key;
}

DWORD GetQuickTimeState() {
  DWORD size = 0;
  auto version =
      OpenMachineKey(u"SOFTWARE\\Apple Computer, Inc.\\QuickTime").QueryValueAlloc(u"Version", &size);
  // Only the fourth byte decides: 7 there gives 1, 5 gives 0.
  return version && size >= 4 && version[3] >= 6;
}

// The version is a text such as "4.09.00.0904".
DWORD GetDirectXState() {
  DWORD size = 0;
  auto version = OpenMachineKey(u"SOFTWARE\\Microsoft\\DirectX").QueryStringAlloc(u"Version", &size);
  if (!version || size < 10) return 0;
  std::u16string text = version.get();
  size_t dot = text.find(u'.');
  // Conversion stops at the next dot, so "4.09.00.0904" is compared as 4 and 9, and "4.08" gives
  // 0.
  return dot != text.npos && _wtoi(text.c_str()) >= 4 && _wtoi(text.c_str() + dot + 1) >= 9;
}

DWORD GetGhostscriptState() {
  constexpr char16_t kPath[] = u"SOFTWARE\\AFPL Ghostscript";
  Table<char16_t> names;
  names.m_bOwnsItems = TRUE;
  OpenMachineKey(kPath).EnumSubKeys(names);
  for (int i = 0; i < names.m_nCount; ++i) {
    double version = _wtof(names.GetAt(i));
    // Names that aren't numbers convert to 0 and drop out here. The first one in range settles the
    // answer.
    if (version < 7.0 || version >= 8.99) continue;
    CRegistryKey key;
    return key.OpenReadKey(HKEY_LOCAL_MACHINE, (std::u16string(kPath) + u'\\' + names.GetAt(i)).c_str()) == 0;
  }
  return 0;
}

// `unknown` stands in for a value not stored yet. With ~0 the first look counts as a change; with
// 0 it does so only if the state is 1.
bool HasChanged(CRegistryKey& settings, const char16_t* name, DWORD state, DWORD unknown) {
  if (settings.QueryDWORD(name, unknown) == state) return false;
  settings.SetDWORD(name, state);
  return true;
}

}  // namespace

bool CheckEnvironmentChange(const char16_t* fileName, CRegistryKey& settings) {
  constexpr DWORD kNeverSeen = ~0u;
  if (_wcsicmp(fileName, u"ID_KESTRUNE.QPX") == 0) {
    // Both are asked before the `||`, which would otherwise skip storing the DirectX state
    // whenever QuickTime had changed.
    bool quickTime = HasChanged(settings, u"LAST-QT-STATE", GetQuickTimeState(), kNeverSeen);
    bool directX = HasChanged(settings, u"LAST-DX-STATE", GetDirectXState(), kNeverSeen);
    return quickTime || directX;
  }
  if (_wcsicmp(fileName, u"ID_ORLITH.QPX") == 0)
    return HasChanged(settings, u"LAST-GS-STATE", GetGhostscriptState(), 0);
  return false;
}
