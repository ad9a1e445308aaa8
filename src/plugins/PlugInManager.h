// All plug-in modules that the host has registered, and who among them serves a request.
#pragma once

#include <mutex>

#include "plugins/DecoderPlugIn.h"
#include "plugins/EncoderPlugIn.h"
#include "plugins/OtherPlugIns.h"
#include "plugins/PlugInFolders.h"

// What the host is, as its plug-ins are told.
struct PlugInHostConfig {
  HMODULE resources = nullptr;  // the manager's texts and dialogs
  const char16_t* hostText1 = nullptr;
  const char16_t* hostText2 = nullptr;  // the host's display name
  const char16_t* version = nullptr;
  DWORD plugInFlags = 0;
  DWORD silent = 0;
  DWORD noCacheWrites = 0;
};

// Formats by their identifiers.
inline constexpr DWORD kFormatTiff = FormatId("TIFF");
inline constexpr DWORD kFormatOwn = FormatId("MIVO");
inline constexpr DWORD kFormatCr2 = 0x325243;  // raw pictures that a TIFF file may hold

// The host's help: a window and 1 with the number of a text, or a control and 12 with a table of controls and
// texts, which ends with a pair of zeros.
using PlugInHelpCallback = void (*)(HWND window, DWORD command, DWORD_PTR data);

// A plug-in lives from its registration to Shutdown, so pointers to them may be kept. All may be called from
// any thread once Init is done.
class PlugInManager {
 public:
  ~PlugInManager() { Shutdown(); }

  static PlugInManager& Get();

  void Init(const PlugInHostConfig& config, bool ownFormatAllowed);
  void Shutdown();

  // Registers a module's file for each kind of the mask that it serves; a bare name is looked for in the
  // folders. 1 when that added a plug-in.
  int RegisterPlugIn(DWORD kinds, const std::u16string& path);
  int RegisterPlugInInFolder(DWORD kinds, const std::u16string& name, const std::u16string& folder);
  void AddFolder(const std::u16string& folder);
  // How many plug-ins that added.
  int ScanFolders(DWORD kinds);
  int AddFolderAndScan(DWORD kinds, const std::u16string& folder);
  int UnregisterPlugIn(DWORD kinds, const std::u16string& name);
  int LoadPlugInByName(const char16_t* fileName);
  void SetRegistrationFilter(bool (*filter)(const char16_t* fileName)) { m_filter = filter; }

  int EnablePlugIn(const char16_t* fileName) { return SwitchPlugIn(fileName, true); }
  int DisablePlugIn(const char16_t* fileName) { return SwitchPlugIn(fileName, false); }
  // Pairs of file names: the first of each is disabled when the second is there.
  void ApplyConflictList(const std::vector<std::u16string>& names);
  void SetHandleExceptions(bool on);
  void SetIgnoreFileExtension(bool on) { m_ignoreFileExtension = on; }
  bool GetIgnoreFileExtension() const { return m_ignoreFileExtension; }
  void BeginUnattended();
  void EndUnattended();
  void SaveInfoCaches(DWORD kinds = ~0u);

  // The plug-ins of a kind as they are to be asked from now on.
  void SetOrder(const std::vector<PlugIn*>& plugIns);

  // Lets the user order, switch and set up the plug-ins of these kinds. 1 for OK, 0 for Cancel, which leaves
  // what was clicked until the next start; -1 when there was nothing to show, or the host is silent.
  INT_PTR ShowManagerDialog(HMODULE resources, HWND owner, PlugInHelpCallback help, DWORD kinds);
  // Kept for the user; nothing is looked for there.
  const std::u16string& GetPlugInFolder() const { return m_plugInFolder; }
  void SetPlugInFolder(const std::u16string& folder);

  // Registration names each module that it loads in a dialog, unless the host is silent. It stays until
  // Shutdown or until somebody closes it; its parent is set for the next time that it is made.
  void ShowLoadingDialog(const PlugIn& plugIn);
  int SetLoadingDialogParent(HWND parent) { return m_loadingDialogParent = parent, 0; }
  int CloseLoadingDialog();

  // In the order in which they are asked, without those that were unregistered.
  std::vector<PlugIn*> GetPlugIns(DWORD kinds = ~0u) const;
  template <class Kind>
  std::vector<Kind*> GetPlugIns() const;

  // The decoder that opens the request. With `image` the picture stays open. Without a name only modules that
  // are loaded already are tried.
  ID_PlugIn* FindDecoderForFile(const IDP_OpenRequestS& request, ID_PlugIn* preferred, void** image);
  ID_PlugIn* FindDecoderByFormatId(DWORD formatId, int* formatIndex = nullptr) const;
  ID_PlugIn* FindDecoderByExtension(const char16_t* extension, int* formatIndex = nullptr) const;
  bool IsDecodableExtension(const char16_t* extension) const { return FindDecoderByExtension(extension); }
  bool IsDecodableFile(const char16_t* path) const;
  // 1 when no decoder knows the extension.
  DWORD GetDecoderFormatIdForExtension(const char16_t* extension) const;
  DWORD GetDecoderFormatIdForFile(const char16_t* path) const;
  DWORD GetDecoderFormatFlags(DWORD formatId) const;
  bool GetDecoderFormatText(std::u16string& text, DWORD formatId, bool description) const;
  bool GetRawDecoderFolder(std::u16string& folder) const;

  // Answers a module that is loaded.
  IE_PlugIn* FindEncoderByFormatId(DWORD formatId, int* formatIndex = nullptr);
  IE_PlugIn* FindEncoderByExtension(const char16_t* extension, int* formatIndex = nullptr);
  bool GetEncoderExtension(DWORD formatId, std::u16string& extension) const;
  std::vector<IE_PlugIn*> GetEncoders(bool all) const;

  AM_PlugIn* FindArchiverForFile(const char* path);
  AM_PlugIn* FindArchiverByExtension(const char16_t* extension, int* formatIndex = nullptr) const;
  bool IsArchiveExtension(const char16_t* extension) const { return FindArchiverByExtension(extension); }
  bool IsArchiveFile(const char16_t* path) const;
  DWORD GetArchiveFormatFlags(const char16_t* path) const;

  DC_PlugIn* FindDevicePlugInByModel(const char16_t* model, int* recordIndex = nullptr) const;
  CX_PlugIn* FindCommandPlugIn(const char16_t* fileName) const;
  PX_PlugIn* FindPanePlugIn(const char16_t* fileName) const;

  // The filter of a file dialog: texts and patterns in turn, each with its zero, and one more zero.
  std::u16string BuildDecoderFilter(bool descriptions) const;
  std::u16string BuildEncoderFilter(DWORD selectedId, DWORD flags, int* selectedIndex) const;

  // What a result code means: the module's own words where it has some.
  std::u16string GetErrorText(const PlugInKind& kind, PlugIn* plugIn, int code) const;

 private:
  std::u16string ResolvePath(const std::u16string& path) const;
  bool HasPlugIn(const PlugInKind& kind, const char16_t* fileName) const;
  std::unique_ptr<PlugIn> MakePlugIn(const PlugInKind& kind, const std::u16string& path) const;
  CRegistryKey& CacheKey(const PlugInKind& kind) { return m_cacheKeys.at(&kind); }
  void ReadPlugInFolder();
  void TakePlugInFolder(std::u16string folder);
  void SaveCrashed(const PlugIn& plugIn);
  void StoreVersion(const std::u16string& path) const;
  void RenumberOrderKeys();
  int SwitchPlugIn(const char16_t* fileName, bool on);

  mutable std::mutex m_lock;  // for the moment of copying or adding
  std::vector<std::unique_ptr<PlugIn>> m_plugIns;
  CPlugInFolders m_folders;

  std::unique_ptr<CRegistryKey> m_settings;
  std::map<const PlugInKind*, CRegistryKey> m_cacheKeys;
  std::u16string m_plugInFolder;
  std::atomic<HWND> m_loadingDialog = nullptr, m_loadingDialogParent = nullptr;
  std::atomic<bool> m_ignoreFileExtension = false;
  bool m_ownFormatAllowed = false;
  bool m_noCacheWrites = false;
  bool (*m_filter)(const char16_t* fileName) = nullptr;
};

template <class Kind>
std::vector<Kind*> PlugInManager::GetPlugIns() const {
  std::vector<Kind*> result;
  for (PlugIn* plugIn : GetPlugIns())
    if (auto* found = dynamic_cast<Kind*>(plugIn)) result.push_back(found);
  return result;
}

// Modules for the raw pictures of cameras, by their file names. Null is neither.
bool IsRawDecoderPlugIn(const PlugIn* plugIn);
bool IsDngEncoderPlugIn(const PlugIn* plugIn);
