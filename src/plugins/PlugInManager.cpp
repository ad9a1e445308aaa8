#include "plugins/PlugInManager.h"

#include <algorithm>

#include "foundation/StartOrder.h"
#include "foundation/files/Files.h"
#include "foundation/files/PathHelpers.h"
#include "foundation/files/ProgramFolder.h"
#include "foundation/text/CutText.h"
#include "platform/Errors.h"
#include "platform/files/Files.h"
#include "platform/text/CodePages.h"
#include "platform/text/Format.h"
#include "platform/text/Strings.h"
#include "plugins/FileVersionInfo.h"
#include "plugins/HostEnvironment.h"
#include "plugins/PlugInSettings.h"

namespace {

constexpr char16_t kSettings[] = u"Software\\QEL Systems\\PlugIns\\V2";

}  // namespace

START_ORDER(kStartPlugInManager) PlugInManager g_plugInManager;

PlugInManager& PlugInManager::Get() { return g_plugInManager; }

namespace {

template <size_t size>
void CopyHostText(char (&field)[size], const char16_t* text) {
  std::string narrow = text ? platform::ToCodePage(CP_ACP, text) : std::string();
  std::fill_n(field, size, '\0');
  CutUtf8(narrow, size - 1).copy(field, size);
}

// One byte in the registry; what isn't there counts as `missing`.
bool ReadSwitch(const CRegistryKey& key, const char16_t* name, bool missing) {
  uint8_t value;
  DWORD size = 1;
  return key.QueryBinary(name, &value, &size) == ERROR_SUCCESS && size == 1 ? value != 0 : missing;
}

}  // namespace

void PlugInManager::Init(const PlugInHostConfig& config, bool ownFormatAllowed) {
  m_ownFormatAllowed = ownFormatAllowed;
  m_noCacheWrites = config.noCacheWrites != 0;
  m_settings = std::make_unique<CRegistryKey>(HKEY_CURRENT_USER, kSettings);
  m_cacheKeys.clear();
  for (const PlugInKind* kind : AllPlugInKinds()) {
    std::u16string name = std::u16string(u"InfoCache\\") + kind->cacheKey;
    m_cacheKeys.emplace(kind, CRegistryKey(*m_settings, name.c_str()));
  }
  g_plugInSettings.handleExceptions = ReadSwitch(*m_settings, u"HandleExceptions", true);
  m_ignoreFileExtension = ReadSwitch(*m_settings, u"IgnoreFileExtension", false);

  g_plugInSettings.host = {.flags = config.plugInFlags != 0};
  CopyHostText(g_plugInSettings.host.hostText1, config.hostText1);
  CopyHostText(g_plugInSettings.host.hostText2, config.hostText2);
  g_plugInSettings.resources = config.resources;
  g_plugInSettings.silent = static_cast<uint8_t>(config.silent) != 0;
  g_plugInSettings.saveInfoCaches = [](const PlugIn& plugIn) { Get().SaveCrashed(plugIn); };
  ReadPlugInFolder();

  AddFolder(GetProgramFolder() + u"PlugIns");
}

// The folder beside this module's file, unless the user has chosen another one.
void PlugInManager::ReadPlugInFolder() {
  char16_t module[MAX_PATH];
  DWORD length = GetModuleFileNameW(platform::ModuleFromAddress(this), module, MAX_PATH);
  m_plugInFolder.clear();
  if (length > 0 && length < MAX_PATH) TakePlugInFolder(FolderOf(module));
  auto stored = m_settings->QueryStringAlloc(u"PIFolderV2");
  if (stored) TakePlugInFolder(stored.get());
}

void PlugInManager::TakePlugInFolder(std::u16string folder) {
  if (folder.empty()) return;
  if (!folder.ends_with(u'\\')) folder += u'\\';
  if (folder.size() < MAX_PATH) m_plugInFolder = std::move(folder);
}

void PlugInManager::SetPlugInFolder(const std::u16string& folder) {
  TakePlugInFolder(folder);
  if (m_settings) m_settings->SetString(u"PIFolderV2", folder.c_str());
}

void PlugInManager::Shutdown() {
  CloseLoadingDialog();
  // The modules go while tables and keys still stand: their last calls may lead back here.
  for (PlugIn* plugIn : GetPlugIns()) plugIn->Unload();
  g_plugInSettings.saveInfoCaches = nullptr;
  std::vector<std::unique_ptr<PlugIn>> plugIns;
  {
    std::lock_guard guard(m_lock);
    plugIns.swap(m_plugIns);
  }
  plugIns.clear();
  m_cacheKeys.clear();
  m_settings.reset();
  m_folders = {};
}

std::vector<PlugIn*> PlugInManager::GetPlugIns(DWORD kinds) const {
  std::vector<PlugIn*> result;
  std::lock_guard guard(m_lock);
  for (auto& plugIn : m_plugIns)
    if (plugIn->GetKind().mask & kinds && !plugIn->m_unregistered) result.push_back(plugIn.get());
  std::stable_sort(result.begin(), result.end(), [](PlugIn* a, PlugIn* b) { return *a < *b; });
  return result;
}

bool PlugInManager::HasPlugIn(const PlugInKind& kind, const char16_t* fileName) const {
  std::lock_guard guard(m_lock);
  return std::any_of(m_plugIns.begin(), m_plugIns.end(), [&](auto& plugIn) {
    return &plugIn->GetKind() == &kind && _wcsicmp(plugIn->GetFileName(), fileName) == 0;
  });
}

std::unique_ptr<PlugIn> PlugInManager::MakePlugIn(const PlugInKind& kind, const std::u16string& path) const {
  switch (kind.mask) {
    case kArchivePlugIns: return std::make_unique<AM_PlugIn>(path);
    case kDevicePlugIns: return std::make_unique<DC_PlugIn>(path);
    case kDecoderPlugIns: return std::make_unique<ID_PlugIn>(path);
    case kEncoderPlugIns: return std::make_unique<IE_PlugIn>(path, m_ownFormatAllowed);
    case kCommandPlugIns: return std::make_unique<CX_PlugIn>(path);
    case kPanePlugIns: return std::make_unique<PX_PlugIn>(path);
  }
  return nullptr;
}

// The path itself when it names a file in a folder, else the newest file of that name in our folders.
std::u16string PlugInManager::ResolvePath(const std::u16string& path) const {
  if (path.find(u'\\') != path.npos && FileExists(path)) return path;
  auto found = m_folders.Find(path);
  auto file = found.find(ToLower(path));
  return file == found.end() ? std::u16string() : file->second;
}

namespace {

// A release that is known to do harm.
bool IsBlockedPlugIn(const std::u16string& path) {
  if (_wcsicmp(FileNameOf(path).c_str(), u"AM_VANTREL.QPX") != 0) return false;
  DWORD version[4];
  return CFileVersionInfo(path.c_str()).GetFileVersion(version) == 0 && version[0] == 1 && version[1] == 1 &&
         version[2] == 0;
}

}  // namespace

int PlugInManager::RegisterPlugIn(DWORD kinds, const std::u16string& path) {
  if (!m_settings) return 0;
  std::u16string fileName = FileNameOf(path), fullPath = ResolvePath(path);
  // Longer paths don't reach the plug-ins whole, and a cut one names another file.
  if (fullPath.empty() || fullPath.size() >= MAX_PATH || IsBlockedPlugIn(fullPath)) return 0;
  if (m_filter && !m_filter(fileName.c_str())) return 0;
  bool reload = CheckEnvironmentChange(fileName.c_str(), *m_settings);
  FILETIME time{};
  int64_t size = 0;
  GetFileTimeAndSize(fullPath.c_str(), &time, &size);

  int added = 0;
  bool cacheWritten = false;
  for (const PlugInKind* kind : AllPlugInKinds()) {
    if (!(kind->mask & kinds) || HasPlugIn(*kind, FileNameOf(fullPath).c_str())) continue;
    std::unique_ptr<PlugIn> plugIn = MakePlugIn(*kind, fullPath);
    plugIn->m_fileSize = static_cast<DWORD>(size);
    plugIn->m_fileTime = uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime;
    bool startsDisabled = kind == &kCommandKind && ToLower(fullPath).find(u"cx_sellory.qpx") != fullPath.npos;
    if (startsDisabled) plugIn->SetFlag(PlugIn::kEnabled, false);

    if (reload || !plugIn->LoadInfoCache(CacheKey(*kind))) {
      ShowLoadingDialog(*plugIn);
      int result = plugIn->Load();
      // That a module is not of this kind is worth remembering too.
      if (!m_noCacheWrites && (result == PlugIn::kLoaded || result == PlugIn::kEntryMissing)) {
        plugIn->SaveInfoCache(CacheKey(*kind));
        cacheWritten = true;
      }
    }
    if (!plugIn->HasFlag(PlugIn::kInfoValid)) continue;
    PlugIn& registered = *plugIn;
    {
      std::lock_guard guard(m_lock);
      m_plugIns.push_back(std::move(plugIn));
    }
    registered.Unload();  // it comes back with the first call
    ++added;
  }
  if (cacheWritten) StoreVersion(fullPath);
  return added > 0;
}

void PlugInManager::StoreVersion(const std::u16string& path) const {
  DWORD version[4];
  if (CFileVersionInfo(path.c_str()).GetFileVersion(version) != 0) return;
  std::u16string name = FileNameOf(path);
  char16_t text[40];
  _snwprintf(text, std::size(text), u"%d.%d.%d.%.4d", version[0], version[1], version[2], version[3]);
  CRegistryKey key(*m_settings, name.substr(0, name.rfind(u'.')).c_str());
  key.SetStringA(u"version", platform::ToCodePage(CP_ACP, text).c_str());
}

int PlugInManager::RegisterPlugInInFolder(DWORD kinds, const std::u16string& name,
                                          const std::u16string& folder) {
  return RegisterPlugIn(kinds, JoinPath(folder, name));
}

void PlugInManager::AddFolder(const std::u16string& folder) { m_folders.Add(folder); }

int PlugInManager::ScanFolders(DWORD kinds) {
  size_t before = GetPlugIns().size();
  for (auto& [name, path] : m_folders.Find(u"*.QPX")) RegisterPlugIn(kinds, path);
  RenumberOrderKeys();
  return static_cast<int>(GetPlugIns().size() - before);
}

int PlugInManager::AddFolderAndScan(DWORD kinds, const std::u16string& folder) {
  AddFolder(folder);
  return ScanFolders(kinds);
}

void PlugInManager::SetOrder(const std::vector<PlugIn*>& plugIns) {
  std::lock_guard guard(m_lock);  // nobody sorts by keys that change
  WORD next = 0;
  for (PlugIn* plugIn : plugIns) plugIn->m_orderKey = next++;
}

void PlugInManager::RenumberOrderKeys() {
  for (const PlugInKind* kind : AllPlugInKinds()) {
    // Only archivers, decoders and encoders compete; the others are listed by name.
    bool isOrdered = kind->mask & (kArchivePlugIns | kDecoderPlugIns | kEncoderPlugIns);
    WORD next = 0;
    std::vector<PlugIn*> plugIns = GetPlugIns(kind->mask);
    std::lock_guard guard(m_lock);  // nobody sorts by keys that change
    for (PlugIn* plugIn : plugIns) plugIn->m_orderKey = isOrdered ? next++ : 0x8000;
  }
}

int PlugInManager::UnregisterPlugIn(DWORD kinds, const std::u16string& name) {
  int found = 0;
  for (PlugIn* plugIn : GetPlugIns()) {
    if (_wcsicmp(plugIn->GetPath().c_str(), name.c_str()) != 0 &&
        _wcsicmp(plugIn->GetFileName(), name.c_str()) != 0)
      continue;
    plugIn->m_unregistered = true;
    found = 1;
  }
  for (auto& [kind, key] : m_cacheKeys)
    if (found && kind->mask & kinds) key.DeleteValue(name.c_str());
  return found;
}

int PlugInManager::LoadPlugInByName(const char16_t* fileName) {
  int result = -1;
  for (PlugIn* plugIn : GetPlugIns()) {
    if (_wcsicmp(plugIn->GetFileName(), fileName) != 0) continue;
    if (plugIn->Load() != PlugIn::kLoaded) return -1;
    result = 0;
  }
  return result;
}

int PlugInManager::SwitchPlugIn(const char16_t* fileName, bool on) {
  for (PlugIn* plugIn : GetPlugIns())
    if (_wcsicmp(plugIn->GetFileName(), fileName) == 0) plugIn->SetFlag(PlugIn::kEnabled, on);
  SaveInfoCaches();
  return 1;
}

void PlugInManager::ApplyConflictList(const std::vector<std::u16string>& names) {
  std::vector<PlugIn*> plugIns = GetPlugIns();
  auto isNamed = [](const std::u16string& name) {
    return [&name](PlugIn* plugIn) { return _wcsicmp(plugIn->GetFileName(), name.c_str()) == 0; };
  };
  for (size_t i = 0; i + 1 < names.size() && !names[i].empty(); i += 2) {
    if (std::none_of(plugIns.begin(), plugIns.end(), isNamed(names[i + 1]))) continue;
    for (PlugIn* plugIn : plugIns)
      if (isNamed(names[i])(plugIn)) plugIn->SetFlag(PlugIn::kEnabled, false);
  }
  SaveInfoCaches();
}

void PlugInManager::SetHandleExceptions(bool on) { g_plugInSettings.handleExceptions = on; }
void PlugInManager::BeginUnattended() { g_plugInSettings.unattended = true; }
void PlugInManager::EndUnattended() { g_plugInSettings.unattended = false; }

void PlugInManager::SaveInfoCaches(DWORD kinds) {
  if (!m_settings) return;
  for (PlugIn* plugIn : GetPlugIns(kinds)) plugIn->SaveInfoCache(CacheKey(plugIn->GetKind()));
}

// One that crashes while it is registered is in no list yet.
void PlugInManager::SaveCrashed(const PlugIn& plugIn) {
  SaveInfoCaches();
  if (m_settings && !plugIn.m_unregistered) plugIn.SaveInfoCache(CacheKey(plugIn.GetKind()));
}
