#include "uploader/host/Exports.h"

#include <algorithm>
#include <cstring>

#include "d2d/Direct2DUtils.h"
#include "foundation/text/CutText.h"
#include "foundation/text/ResourceStrings.h"
#include "foundation/threads/ThreadLib.h"
#include "metadata/xmp/DngXmpSdk.h"
#include "platform/classlib/Dialog.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "uploader/UploaderTexts.h"
#include "uploader/dialogs/AboutDlg.h"
#include "uploader/host/Help.h"
#include "uploader/host/PhotoPlugIns.h"
#include "uploader/service/ServiceSettings.h"
#include "uploader/upload/UploadCommand.h"

namespace {

bool s_isInitialized = false;
PlugInInfo s_info = {};
PlugInCommand s_command = {};

// The module's dialogs and texts come from its own file while the host is in one of its calls.
class ModuleState {
 public:
  ModuleState() : m_outer(AfxGetResourceHandle()) { AfxSetResourceHandle(OwnModule()); }
  ~ModuleState() { AfxSetResourceHandle(m_outer); }
  ModuleState(const ModuleState&) = delete;
  ModuleState& operator=(const ModuleState&) = delete;

  static HMODULE OwnModule() {
    static HMODULE s_module = platform::ModuleFromAddress(reinterpret_cast<const void*>(&CXP_Init));
    return s_module;
  }

 private:
  HINSTANCE m_outer;
};

template <size_t kSize>
void SetField(char (&field)[kSize], UINT text) {
  std::string whole = platform::Utf8(LoadUploaderText(text));
  std::string_view narrow = CutUtf8(whole, kSize - 1);
  std::fill(field, field + kSize, 0);
  std::copy(narrow.begin(), narrow.end(), field);
}

void FillInfo() {
  s_command.flags = 5;
  s_command.unknown48 = 48;
  s_command.unknown64 = 64;
  SetField(s_command.name, IDS_COMMAND_NAME);
  SetField(s_command.menuText, IDS_COMMAND_MENU);
  SetField(s_command.description, IDS_COMMAND_DESCRIPTION);
  SetField(s_command.shortName, IDS_COMMAND_SHORT_NAME);
  s_info.second = 100;
  SetField(s_info.name, IDS_PLUG_IN_NAME);
  s_info.count = 1;
  s_info.records = &s_command;
}

// No exception gets out: the host may be of another kind.
template <class Work>
void Guard(Work work) noexcept {
  try {
    work();
  } catch (...) {
  }
}

}  // namespace

int CXP_Init(const HostStartRecord* start) {
  int result = -1;
  Guard([&] {
    ModuleState state;
    g_hResourceModule = ModuleState::OwnModule();
    FillInfo();
    s_isInitialized = true;
    if (!ThreadLib::InitWithBuckets(5, 0)) return;
    constexpr dng_xmp_namespace kNamespaces[] = {{kHostNamespace, "fennow"}, {nullptr, nullptr}};
    dng_xmp_sdk::InitializeSDK(kNamespaces);
    StartPlugIns(*start, ModuleState::OwnModule());
    ReloadServiceSettings();
    CreateD2DFactory();  // looks for no device yet; without one the uploader runs as well
    result = 0;
  });
  return result;
}

int CXP_GetPlugInInfo(PlugInInfo** info) {
  if (!s_isInitialized) return -1;
  *info = &s_info;
  return 0;
}

int CXP_InvokeCommand(const HostCommandRecord* command) {
  if (!s_isInitialized) return -1;
  Guard([&] {
    ModuleState state;
    RunUploadCommand(*command);
  });
  return 0;
}

int CXP_ShowPlugInDialog(HWND parent) {
  if (!s_isInitialized) return -1;
  Guard([&] {
    ModuleState state;
    CAboutDlg(CWnd::FromHandle(parent)).DoModal();
  });
  return 0;
}

int CXP_Free() {
  Guard([] {
    ReleaseD2DFactory();
    dng_xmp_sdk::TerminateSDK();
    ThreadLib::Term();
  });
  return 0;
}

int CXP_Help(HWND owner) {
  Guard([&] {
    ModuleState state;
    SetHelpModule(ModuleState::OwnModule());
    ShowHelpContents(owner);
  });
  return 0;
}
