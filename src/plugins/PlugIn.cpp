/*
 * Maps a plug-in module on first need, calls its exports under guard and settles what becomes of
 * it after a crash. Calls get their library from Acquire, which takes the one in m_library or goes
 * through Load: map the file, call Init, copy the description. Callers hold the library by shared
 * pointer, so Unload merely lets go while calls still run, and the last holder ends the module.
 * m_lock orders loading and unloading; m_stateLock covers just the pointer copies. Crash results
 * gathered under m_lock are applied after its release.
 */
#include "plugins/PlugIn.h"

#include <algorithm>
#include <utility>

#include "foundation/shell/ShellIcons.h"
#include "foundation/system/DebugOutput.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"
#include "plugins/InfoCache.h"
#include "plugins/PlugInDialogs.h"
#include "plugins/PlugInSettings.h"
#include "plugins/PlugInTexts.h"
#include "plugins/Quarantine.h"
#include "plugins/TouchMemory.h"
#include "resources/PlugInNumbers.h"

PlugInSettings g_plugInSettings;

// One mapped module, owned through shared pointers. Whichever thread lets go last runs the
// destructor, hence the atomic flags.
class CPlugInLibrary {
  // Destroyed last of all: from then on the module may be started anew.
  struct End {
    // Members go in reverse order and `end` is declared first, so this runs after the FreeLibrary
    // above it. The latch is shared because a waiting LoadLocked still needs it once the library
    // is gone.
    ~End() { latch->count_down(); }
    const std::shared_ptr<std::latch> latch = std::make_shared<std::latch>(1);
  };

 public:
  CPlugInLibrary(HMODULE module, const PlugInKind& kind, const char16_t* fileName)
      : module(module), kind(kind), m_fileName(fileName) {}

  ~CPlugInLibrary() {
    // What crashed is neither called again nor unmapped: its locks and its items may still be around.
    if (!abandoned) Free();
    // Free may itself have crashed and set the flag, so it is tested again before unmapping.
    if (abandoned) return;
    DebugPrintf(u"PIM: Unloading %s\n", m_fileName.c_str());
    FreeLibrary(module);
  }

  FARPROC Find(const char* name) const { return GetProcAddress(module, name); }
  FARPROC FindOwn(const std::string& name) const { return Find((kind.prefix + name).c_str()); }

  // Each required name, or one of those between bars.
  bool HasRequiredEntries() const {
    return std::all_of(kind.required.begin(), kind.required.end(), [this](std::string_view names) {
      // With the prefix "P_", "A|B" is met by P_A or P_B. Without a bar, substr yields the whole
      // name and the second lookup is skipped.
      size_t bar = names.find('|');
      return FindOwn(std::string(names.substr(0, bar))) ||
             (bar != names.npos && FindOwn(std::string(names.substr(bar + 1))));
    });
  }

  // Tells the module, once, that it is needed no more. False when it crashed.
  bool Free() {
    // The exchange lets one caller through, so the destructor finds nothing to do when Unload has
    // called this before.
    if (!initialised.exchange(false)) return true;
    auto* function = reinterpret_cast<int (*)()>(FindOwn("Free"));
    return !function || PlugIn::Run(*this, [function] { function(); });
  }

  const End end;
  const HMODULE module;
  const PlugInKind& kind;
  std::atomic<bool> initialised = false;
  std::atomic<bool> abandoned = false;

 private:
  const std::u16string m_fileName;
};

// Loading and unloading, one at a time. What crashes on the way is reported once the lock is free: the answer
// comes through the window thread, which may want the same lock.
class PlugIn::LoadLock {
 public:
  // Members are set in the order of their declaration, so the holder is exchanged once m_guard has
  // the mutex. If the previous holder is this very thread, the lock is nested.
  explicit LoadLock(PlugIn& plugIn)
      : m_plugIn(plugIn),
        m_guard(plugIn.m_lock),
        m_isInner(plugIn.m_lockHolder.exchange(std::this_thread::get_id()) == std::this_thread::get_id()) {}
  // Runs before m_guard releases the mutex, so it can't wipe the id of the next thread. A nested
  // lock leaves the id to the outer one.
  ~LoadLock() {
    if (!m_isInner) m_plugIn.m_lockHolder = std::thread::id();
  }
  LoadLock(const LoadLock&) = delete;
  LoadLock& operator=(const LoadLock&) = delete;

  // A nested lock answers 0 and leaves the bits for the outermost one, because the mutex stays
  // held after the inner one ends.
  int TakeCrashResult() { return m_isInner ? 0 : std::exchange(m_plugIn.m_crashResult, 0); }

 private:
  PlugIn& m_plugIn;
  std::lock_guard<std::recursive_mutex> m_guard;
  const bool m_isInner;  // a module that is being loaded may call back
};

PlugIn::PlugIn(const PlugInKind& kind, std::u16string path) : m_kind(kind), m_path(std::move(path)) {}

PlugIn::~PlugIn() = default;

// Without a separator find_last_of answers npos, and adding 1 wraps to 0: the whole path is the
// name. In C:\a\b.dll the last separator is at 4, so the name starts at 5.
const char16_t* PlugIn::GetFileName() const { return m_path.c_str() + m_path.find_last_of(u"\\/") + 1; }

// The copied pointer keeps its description alive even when FreeInfo or a reload replaces
// m_description meanwhile.
std::shared_ptr<const PlugInDescription> PlugIn::GetDescription() const {
  std::lock_guard guard(m_stateLock);
  return m_description;
}

void PlugIn::FreeInfo() {
  std::lock_guard guard(m_stateLock);
  m_description.reset();
}

// Either branch is one atomic operation, so threads that set different flags don't undo each
// other's change.
void PlugIn::SetFlag(Flags flag, bool on) {
  if (on)
    m_flags |= flag;
  else
    m_flags &= static_cast<WORD>(~flag);
}

bool PlugIn::IsGuarded() { return g_plugInSettings.handleExceptions; }
// The header's templates go through such helpers because CPlugInLibrary is only declared there.
void PlugIn::Abandon(CPlugInLibrary& library) { library.abandoned = true; }
FARPROC PlugIn::FindEntry(const CPlugInLibrary& library, const char* name) { return library.Find(name); }

void PlugIn::WarnOfDeprecated(const char* name) { DebugPrintf(u"WARNING: Deprecated function %S\n", name); }

std::shared_ptr<CPlugInLibrary> PlugIn::GetLibrary() const {
  std::lock_guard guard(m_stateLock);
  return m_library;
}

// A library without them is never kept.
bool PlugIn::AreEntryPointsResolved() const { return GetLibrary() != nullptr; }

// A module that is already there costs just m_stateLock, with no wait for m_lock. Callers must
// test for null: disabled, or failed to load.
std::shared_ptr<CPlugInLibrary> PlugIn::Acquire() {
  if (!HasFlag(kEnabled)) return nullptr;
  std::shared_ptr<CPlugInLibrary> library = GetLibrary();
  if (!library) Load(library);
  return library;
}

int PlugIn::Load(std::shared_ptr<CPlugInLibrary>& library) {
  int result, crashResult;
  {
    LoadLock lock(*this);
    result = LoadLocked(library);
    // m_crashResult belongs to m_lock, so it is fetched before the scope ends and applied after
    // it.
    crashResult = lock.TakeCrashResult();
  }
  ApplyCrashResult(crashResult);
  return result;
}

int PlugIn::LoadLocked(std::shared_ptr<CPlugInLibrary>& library) {
  library = GetLibrary();
  if (!library) {
    // One that somebody still uses was not told to end, and must not be started twice. One that is just being
    // ended by its last user must have come to its end.
    library = m_lastLibrary.lock();
    // The weak pointer expires before the destructor has run, so lock() can fail while the old
    // module is still inside Free or FreeLibrary. The latch covers that gap.
    if (!library && m_lastEnded) m_lastEnded->wait();
    if (library && library->abandoned) library.reset();
  }
  const bool isRunning = library != nullptr;
  if (!isRunning) {
    int result = LoadLibrary(library);
    if (result != kLoaded) return result;
  }
  // A running module is asked again only when its description is gone. RefreshInfo relies on this
  // to get a new one without a restart.
  int result = isRunning && GetDescription() ? int{kLoaded} : TakeInformation(*library);
  auto used = library;  // goes without the state's lock, since that may call the module
  if (result == kLoaded)
    library->initialised = true;
  else
    library.reset();
  m_lastLibrary = library;
  m_lastEnded = library ? library->end.latch : nullptr;
  // Declared after `used` and therefore released before it.
  std::lock_guard state(m_stateLock);
  m_library = library;
  return result;
}

int PlugIn::LoadLibrary(std::shared_ptr<CPlugInLibrary>& loaded) {
  DebugPrintf(u"PIM: Loading %s\n", GetFileName());
  HMODULE module = nullptr;
  // Given a full path, this flag makes Windows look for the module's own dependencies in the
  // module's folder instead of the host's.
  auto load = [&] { module = LoadLibraryExW(m_path.c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH); };
  if (!IsGuarded()) {
    load();
  } else if (platform::RunGuarded(load) != platform::Outcome::Returned) {
    // No library object exists yet, so there is no ErrorHandler to ask and the crash is simply one
    // to report.
    HandleCrash(nullptr, nullptr);
    return kNotLoaded;
  }
  if (!module) {
    DebugPrintLastError(u"PIM: LoadLibrary failed on %s\n", GetFileName());
    return kNotLoaded;
  }

  auto library = std::make_shared<CPlugInLibrary>(module, m_kind, GetFileName());
  // From here on an early return drops `library`, whose destructor unmaps the module.
  if (!library->HasRequiredEntries()) return kEntryMissing;
  // PlugInEntry keeps only the pointer, so the string must outlive the call.
  std::string init = std::string(m_kind.prefix) + "Init";
  if (CallIn(*library, nullptr, PlugInEntry<PlugInHostInfo*>{init.c_str()}, &g_plugInSettings.host) != 0)
    return kInitFailed;
  SetFlag(kHasDialog, library->FindOwn("ShowPlugInDialog") != nullptr);
  SetFlag(kHasHelp, library->FindOwn("Help") != nullptr);
  loaded = std::move(library);
  return kLoaded;
}

// Publishes a description only once it is copied whole and completed. On failure m_description
// keeps its former value.
int PlugIn::TakeInformation(CPlugInLibrary& library) {
  std::string name = std::string(m_kind.prefix) + "GetPlugInInfo";
  void* record = nullptr;
  if (CallIn(library, nullptr, PlugInEntry<void**>{name.c_str()}, &record) != 0) return kNoInformation;
  if (!record) {
    // A decoder may have nothing to tell; all others must.
    if (m_kind.mask != kDecoderPlugIns) return kNoInformation;
    FreeInfo();
  } else {
    auto description = std::make_shared<PlugInDescription>();
    bool isWhole = false;
    if (!Read([&] { isWhole = DescribePlugIn(m_kind, record, *description); }) || !isWhole)
      return kNoInformation;
    // Comes before publishing, since a description may not change once others can see it.
    if (Complete(library, *description) != 0) return kNoInformation;
    std::lock_guard guard(m_stateLock);
    m_description = std::move(description);
  }
  SetFlag(kInfoValid, true);
  return kLoaded;
}

void PlugIn::Unload() {
  int crashResult;
  {
    LoadLock lock(*this);
    std::shared_ptr<CPlugInLibrary> library;
    {
      std::lock_guard state(m_stateLock);
      // Taken out first, so that a call starting now finds no library and waits for m_lock in
      // Load.
      library.swap(m_library);
    }
    // Where others still use the module, the last of them ends it.
    if (library && library.use_count() == 1 && !library->Free()) HandleCrash(library.get(), nullptr);
    crashResult = lock.TakeCrashResult();
  }
  ApplyCrashResult(crashResult);
}

// The first Load makes sure that the module runs; the second finds no description and asks anew.
// If that fails, LoadLocked lets go of the module too.
bool PlugIn::RefreshInfo() {
  if (Load() != kLoaded) return false;
  FreeInfo();
  return Load() == kLoaded;
}

int PlugIn::TakeMetadataKinds(CPlugInLibrary& library, const MetadataKindsEntry& entry, DWORD formatId,
                              std::vector<GUID>& kinds) {
  int32_t count = 0;
  const GUID* first = nullptr;
  int result = CallIn(library, nullptr, entry, formatId, &count, &first);
  if (result != 0 || count < 1 || !first) return result;
  // Only the touching is guarded, because assign allocates and a fault would skip its cleanup.
  // Three kinds make 48 bytes to touch.
  if (!Read([&] { TouchMemory(first, count * sizeof(GUID)); })) return m_kind.failed;
  kinds.assign(first, first + count);
  return 0;
}

std::vector<GUID> PlugIn::GetMetadataKinds(const MetadataKindsEntry& entry, DWORD formatId) {
  std::vector<GUID> kinds;
  if (std::shared_ptr<CPlugInLibrary> library = Acquire())
    TakeMetadataKinds(*library, entry, formatId, kinds);
  return kinds;
}

int PlugIn::ShowPlugInDialog(HWND parent) {
  std::string name = std::string(m_kind.prefix) + "ShowPlugInDialog";
  // A device module wants to know for which device; the lists ask for all.
  if (m_kind.mask == kDevicePlugIns) return Call(PlugInEntry<HWND, DWORD>{name.c_str()}, parent, ~0u);
  return Call(PlugInEntry<HWND>{name.c_str()}, parent);
}

int PlugIn::Help(HWND parent, DWORD command, DWORD context) {
  std::string name = std::string(m_kind.prefix) + "Help";
  return Call(PlugInEntry<HWND, DWORD, DWORD>{name.c_str()}, parent, command, context);
}

bool PlugIn::SaveInfoCache(CRegistryKey& key) const {
  InfoCacheHeader header{.orderKey = m_orderKey,
                         .flags = m_flags,
                         .fileSize = m_fileSize,
                         .fileTime = m_fileTime,
                         .version = m_kind.cacheVersion};
  std::shared_ptr<const PlugInDescription> description = HasFlag(kInfoValid) ? GetDescription() : nullptr;
  CByteBuffer buffer(1024);
  if (!WriteInfoCache(buffer, m_kind, header, description.get())) return false;
  auto bytes = buffer.Written();
  return key.SetBinary(m_path.c_str(), bytes.data(), static_cast<DWORD>(bytes.size())) == ERROR_SUCCESS;
}

// m_fileSize and m_fileTime must be set before, as they tell whether the entry fits the present
// file. Entries of an older version are refused, newer ones accepted.
bool PlugIn::LoadInfoCache(const CRegistryKey& key) {
  DWORD size = 0;
  auto value = key.QueryValueAlloc(m_path.c_str(), &size);
  if (!value) return false;
  CByteBuffer buffer(std::span<const uint8_t>(value.get(), size));
  InfoCacheHeader header;
  if (!ReadInfoCacheHeader(buffer, header)) return false;
  // The user's order outlives the file that it was made with.
  m_orderKey = header.orderKey;
  if (header.fileSize != m_fileSize || header.fileTime != m_fileTime || header.version < m_kind.cacheVersion)
    return false;
  FreeInfo();
  // Brings back kEnabled as well, so a module saved as disabled stays disabled.
  m_flags = header.flags;
  if (!HasFlag(kInfoValid)) return true;
  std::shared_ptr<PlugInDescription> description = ReadInfoCacheDescription(buffer, m_kind);
  SetFlag(kInfoValid, description != nullptr);
  std::lock_guard guard(m_stateLock);
  m_description = std::move(description);
  return m_description != nullptr;
}

// A column without a branch or without data leaves the buffer untouched.
void PlugIn::GetInfoText(int column, char16_t* buffer, int capacity) const {
  if (capacity <= 0) return;
  // Cuts to fit and always terminates: a capacity of 5 turns "Decoder" into "Deco".
  auto put = [&](const std::u16string& text) {
    size_t length = std::min(text.size(), static_cast<size_t>(capacity) - 1);
    std::copy_n(text.data(), length, buffer);
    buffer[length] = 0;
  };
  bool hasFormats = m_kind.form == PlugInRecordForm::Formats || m_kind.mask == kEncoderPlugIns;
  std::shared_ptr<const PlugInDescription> description = GetDescription();
  if (column == 0) {
    put(GetFileName());
  } else if (column == 2 && description) {
    put(platform::FromCodePage(CP_ACP, description->name));
  } else if (column == 3 && description && hasFormats) {
    std::vector<std::string> names;
    for (const auto& format : description->formats) names.push_back(format.shortName);
    if (m_kind.mask == kEncoderPlugIns) {
      for (size_t i = 0; i < description->records.size(); ++i) {
        auto format = description->GetRecord<IEP_FormatInfoS>(i);
        names.emplace_back(format.shortName, strnlen(format.shortName, sizeof format.shortName));
      }
    }
    // Names are appended to text already in the buffer, so the caller must pass in defined
    // contents, such as an empty string.
    std::u16string all(buffer, std::find(buffer, buffer + capacity, u'\0'));
    size_t room = capacity;
    for (const std::string& name : names) {
      if (!ShowsFormat(name.c_str())) continue;
      std::u16string piece = (all.empty() ? u"" : u" ") + platform::FromCodePage(CP_ACP, name);
      // Equality is refused too, which leaves a place for the terminator. With an empty buffer of
      // 8, BMP leaves 5, " TIFF" needs 5 and is skipped, " GIF" needs 4 and goes in: "BMP GIF".
      if (piece.size() >= room) continue;  // a later one may still fit
      all += piece;
      room -= piece.size();
    }
    for (char16_t& c : all) c = towupper(c);
    put(all);
  } else if (column == 4 && hasFormats) {
    // Cuts before the last separator: C:\a\b.dll gives 5 - 1 = 4 characters, C:\a. The max keeps a
    // bare file name from going below zero and yields an empty text.
    put(m_path.substr(0, std::max<size_t>(GetFileName() - m_path.c_str(), 1) - 1));
  }
}

HICON PlugIn::GetIcon(bool isLarge) const {
  std::shared_ptr<const PlugInDescription> description = GetDescription();
  if (!description) return nullptr;
  return ExtractFileIcon(m_path.c_str(), static_cast<int>(description->icon), isLarge);
}

void PlugIn::HandleCrash(CPlugInLibrary* library, void* image) {
  if (!HasFlag(kEnabled)) return;
  int result = CallErrorHandler(library);
  // When the quarantine takes the image, the result is cleared and the module stays enabled.
  if (image && Quarantine::Get().OfferOpenImage(image, g_plugInSettings.unattended)) result = 0;
  HandleCrashResult(result);
}

void PlugIn::HandleCrashOnFile(CPlugInLibrary& library, const char16_t* path) {
  if (!HasFlag(kEnabled)) return;
  int result = CallErrorHandler(&library);
  if (path && *path && Quarantine::Get().OfferFile(path, g_plugInSettings.unattended)) result = 0;
  HandleCrashResult(result);
}

// Answers kReport when there is no handler or when the handler crashes as well. The module gets a
// copy of the silent setting, so writing to it changes nothing here.
int PlugIn::CallErrorHandler(CPlugInLibrary* library) {
  constexpr int kReport = 1;
  auto* function = library ? reinterpret_cast<int (*)(DWORD*)>(library->FindOwn("ErrorHandler")) : nullptr;
  if (!function) return kReport;
  DWORD silent = g_plugInSettings.silent;
  int result = kReport;
  return Run(*library, [&] { result = function(&silent); }) ? result : kReport;
}

void PlugIn::HandleCrashResult(int result) {
  // Bits are combined because one load can crash more than once: 1 and 4 make 5, to report and to
  // disable.
  if (m_lockHolder.load() == std::this_thread::get_id())
    m_crashResult |= result;
  else
    ApplyCrashResult(result);
}

// Bit 1 reports, 2 and 4 both disable and unload, and 2 also saves that state. With 4 alone the
// saved state is left as it was.
void PlugIn::ApplyCrashResult(int result) {
  if (result & 1 && !ShowCrashDialog(*this)) ReportCrash();
  if (result & (2 | 4)) {
    // Must come before Unload: a crash in the module's Free then returns from HandleCrash at once
    // and starts no second round.
    SetFlag(kEnabled, false);
    Unload();
  }
  if (result & 2 && g_plugInSettings.saveInfoCaches) g_plugInSettings.saveInfoCaches(*this);
}

void PlugIn::ReportCrash() const {
  std::u16string format;
  LoadResourceString(format, IDS_PLUG_IN_CRASHED, g_plugInSettings.resources);
  std::u16string host = platform::FromCodePage(CP_ACP, g_plugInSettings.host.hostText2);
  DebugPrintf(u"%s\n", FillText(format, {host, GetFileName()}).c_str());
}

bool operator<(const PlugIn& a, const PlugIn& b) {
  if (a.m_orderKey != b.m_orderKey) return a.m_orderKey < b.m_orderKey;
  return _wcsicmp(a.GetFileName(), b.GetFileName()) < 0;
}

// Compares the same two things as operator<, so plug-ins are equal exactly when neither sorts
// before the other.
bool operator==(const PlugIn& a, const PlugIn& b) {
  return a.m_orderKey == b.m_orderKey && _wcsicmp(a.GetFileName(), b.GetFileName()) == 0;
}
