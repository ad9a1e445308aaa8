// A plug-in module as the host sees it: a file, what it offers, and calls that load it when they need it and
// survive its crashes.
#pragma once

#include <atomic>
#include <latch>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <type_traits>
#include <vector>

#include "foundation/registry/RegistryKey.h"
#include "platform/FaultGuard.h"
#include "platform/modules/Modules.h"
#include "plugins/PlugInDescription.h"

// An export of a module, with the arguments that it takes.
template <class... Arguments>
struct PlugInEntry {
  const char* name;  // with its prefix
  int missing = 0;   // the answer when the module lacks it; 0: that of its kind
  bool deprecated = false;
};

// A loaded module. Whoever calls into it holds it, so that its code goes with the last call and not under it.
class CPlugInLibrary;

// Tells which kinds of metadata go with a format.
using MetadataKindsEntry = PlugInEntry<DWORD, int32_t*, const GUID**>;

class PlugIn {
 public:
  enum Flags : WORD { kInfoValid = 1, kEnabled = 2, kHasDialog = 4, kHasHelp = 8 };
  enum LoadResult { kLoaded, kNotLoaded, kEntryMissing, kInitFailed, kNoInformation };

  PlugIn(const PlugInKind& kind, std::u16string path);
  virtual ~PlugIn();

  const PlugInKind& GetKind() const { return m_kind; }
  const std::u16string& GetPath() const { return m_path; }
  const char16_t* GetFileName() const;
  // Null while nothing is known. What it holds never changes; a later load makes another one.
  std::shared_ptr<const PlugInDescription> GetDescription() const;

  bool HasFlag(Flags flag) const { return m_flags & flag; }
  void SetFlag(Flags flag, bool on);
  // Null for one that is disabled, too.
  std::shared_ptr<const PlugInDescription> GetUsableDescription() const {
    return HasFlag(kEnabled) ? GetDescription() : nullptr;
  }

  int Load() {
    std::shared_ptr<CPlugInLibrary> library;
    return Load(library);
  }
  // A call that still runs keeps the module until it returns, and an open image until it is closed.
  void Unload();
  bool AreEntryPointsResolved() const;
  // Loads the module when need be. Its code stays as long as the answer is held; null when it can't be had.
  std::shared_ptr<const void> KeepLoaded() { return Acquire(); }
  // Whether the module exports it; loads the module when need be.
  bool HasEntry(const char* name) {
    std::shared_ptr<CPlugInLibrary> library = Acquire();
    return library && FindEntry(*library, name);
  }
  // Asks the module anew what it offers.
  bool RefreshInfo();
  void FreeInfo();

  // Calls an entry and answers what it does, or the kind's code for what went wrong.
  template <class... Arguments>
  int Call(const PlugInEntry<Arguments...>& entry, std::type_identity_t<Arguments>... arguments) {
    return CallFor(nullptr, entry, arguments...);
  }
  // The same for a call that works on an open image: a crash tells which file to distrust.
  template <class... Arguments>
  int CallForImage(const PlugInEntry<void*, Arguments...>& entry, void* image,
                   std::type_identity_t<Arguments>... arguments) {
    return CallFor(image, entry, image, arguments...);
  }

  // Empty when the module names none or can't be asked.
  std::vector<GUID> GetMetadataKinds(const MetadataKindsEntry& entry, DWORD formatId);

  int ShowPlugInDialog(HWND parent);
  int Help(HWND parent, DWORD command, DWORD context);

  bool SaveInfoCache(CRegistryKey& key) const;
  // False when there is nothing or it tells of another file.
  bool LoadInfoCache(const CRegistryKey& key);

  // The text of a column in the manager's lists; it never writes more than `capacity` characters.
  void GetInfoText(int column, char16_t* buffer, int capacity) const;
  // Null while nothing is known of the module. The caller destroys it.
  HICON GetIcon(bool isLarge) const;

  // Place among the plug-ins of a kind; the file name decides between equal ones.
  std::atomic<WORD> m_orderKey = 0x8000;
  std::atomic<bool> m_unregistered = false;
  // The file when it was registered.
  DWORD m_fileSize = 0;
  uint64_t m_fileTime = 0;

 protected:
  // Decoders ask for more than the record that all modules tell.
  virtual int Complete(CPlugInLibrary& /*library*/, PlugInDescription& /*description*/) { return 0; }
  // Which of the formats a list shows.
  virtual bool ShowsFormat(const char* /*shortName*/) const { return true; }

  std::shared_ptr<CPlugInLibrary> Acquire();
  static FARPROC FindEntry(const CPlugInLibrary& library, const char* name);

  // Reads what the module handed out, under guard when the settings say so; false where there was nothing.
  template <class Function>
  static bool Read(Function&& read) {
    if (!IsGuarded()) {
      read();
      return true;
    }
    return platform::RunGuarded(read) == platform::Outcome::Returned;
  }

  // Runs the module's own code likewise; false when it crashed.
  template <class Function>
  static bool Run(CPlugInLibrary& library, Function&& call) {
    if (!IsGuarded()) {
      call();
      return true;
    }
    platform::Outcome outcome = platform::RunGuarded(call);
    if (outcome == platform::Outcome::Faulted) Abandon(library);
    return outcome == platform::Outcome::Returned;
  }

  template <class... Arguments>
  int CallIn(CPlugInLibrary& library, void* image, const PlugInEntry<Arguments...>& entry,
             std::type_identity_t<Arguments>... arguments) {
    auto* function = reinterpret_cast<int (*)(Arguments...)>(FindEntry(library, entry.name));
    if (!function) return entry.missing ? entry.missing : m_kind.missing;
    int result = 0;
    if (Run(library, [&] { result = function(arguments...); })) return result;
    HandleCrash(&library, image);
    return m_kind.failed;
  }

  int TakeMetadataKinds(CPlugInLibrary& library, const MetadataKindsEntry& entry, DWORD formatId,
                        std::vector<GUID>& kinds);

  // An entry that takes wide text, or the older one beside it.
  template <class... Arguments>
  struct WideOrNarrow {
    WideOrNarrow(const CPlugInLibrary& library, const char* wide, const char* narrow)
        : isWide(FindEntry(library, wide)),
          function(reinterpret_cast<int (*)(Arguments...)>(FindEntry(library, isWide ? wide : narrow))) {}

    const bool isWide;
    int (*const function)(Arguments...);
  };

  // A crash of the module: its own error handler says what is to become of it, unless the file is to blame.
  void HandleCrash(CPlugInLibrary* library, void* image);
  void HandleCrashOnFile(CPlugInLibrary& library, const char16_t* path);

 private:
  friend CPlugInLibrary;

  template <class... Arguments>
  int CallFor(void* image, const PlugInEntry<Arguments...>& entry,
              std::type_identity_t<Arguments>... arguments) {
    if (entry.deprecated) WarnOfDeprecated(entry.name);
    std::shared_ptr<CPlugInLibrary> library = Acquire();
    return library ? CallIn(*library, image, entry, arguments...) : m_kind.failed;
  }

  static bool IsGuarded();
  static void Abandon(CPlugInLibrary& library);
  static void WarnOfDeprecated(const char* name);

  class LoadLock;
  std::shared_ptr<CPlugInLibrary> GetLibrary() const;
  // Sets the library when the answer is kLoaded, else null.
  int Load(std::shared_ptr<CPlugInLibrary>& library);
  int LoadLocked(std::shared_ptr<CPlugInLibrary>& library);
  int LoadLibrary(std::shared_ptr<CPlugInLibrary>& loaded);
  int TakeInformation(CPlugInLibrary& library);
  int CallErrorHandler(CPlugInLibrary* library);
  void HandleCrashResult(int result);
  void ApplyCrashResult(int result);
  void ReportCrash() const;

  const PlugInKind& m_kind;
  const std::u16string m_path;
  std::atomic<WORD> m_flags = kEnabled;

  std::recursive_mutex m_lock;  // loading and unloading
  std::atomic<std::thread::id> m_lockHolder;
  int m_crashResult = 0;           // under m_lock: of crashes since it was taken
  mutable std::mutex m_stateLock;  // the two pointers below, for the moment of copying them
  std::shared_ptr<CPlugInLibrary> m_library;
  std::weak_ptr<CPlugInLibrary> m_lastLibrary;  // under m_lock, as is the next one
  std::shared_ptr<std::latch> m_lastEnded;      // open once that library is gone
  std::shared_ptr<const PlugInDescription> m_description;
};

// The order of all plug-in lists.
bool operator<(const PlugIn& a, const PlugIn& b);
bool operator==(const PlugIn& a, const PlugIn& b);
