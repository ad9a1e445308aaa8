#include "uploader/host/Help.h"

#include <string>

#include "foundation/files/PathHelpers.h"
#include "platform/dialog/MessageBox.h"
#include "platform/modules/Modules.h"
#include "platform/web/HtmlHelp.h"
#include "platform/web/Variants.h"
#include "platform/window/Windows.h"

namespace {

HMODULE s_helpModule = nullptr;

const std::u16string& HelpPath() {
  static std::u16string s_path;
  if (!s_path.empty()) return s_path;
  char16_t module[MAX_PATH];
  DWORD length = GetModuleFileNameW(s_helpModule, module, MAX_PATH);
  if (length == 0 || length >= MAX_PATH) return s_path;
  ReplaceExtensionW(module, u"chm", module);
  return s_path = module;
}

}  // namespace

void SetHelpModule(HMODULE module) { s_helpModule = module; }

namespace {

void Show(UINT command, DWORD_PTR context, HWND owner) {
  HWND help = HtmlHelpW(GetDesktopWindow(), HelpPath().c_str(), command, context);
  if (help)
    SetWindowPos(help, HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
  else
    ShowPlugInHelp(owner);
}

}  // namespace

void ShowHelpContents(HWND owner) { Show(HH_DISPLAY_TOC, 0, owner); }

void ShowHelpTopic(DWORD context, HWND owner) {
  Show(context ? HH_HELP_CONTEXT : HH_DISPLAY_TOC, context, owner);
}

void ShowPlugInHelp(HWND owner) {
  HH_LAST_ERROR error = {sizeof(error), 0, nullptr};
  if (!HtmlHelpW(owner, nullptr, HH_GET_LAST_ERROR, reinterpret_cast<DWORD_PTR>(&error))) return;
  if (error.hr < 0 && error.description) MessageBoxW(owner, error.description, HelpPath().c_str(), MB_OK);
  SysFreeString(error.description);
}
