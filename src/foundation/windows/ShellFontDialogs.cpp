#include "foundation/windows/ShellFontDialogs.h"

#include <string>

#include "foundation/windows/DialogTemplate.h"
#include "platform/GlobalMemory.h"
#include "platform/window/SystemSettings.h"

namespace {

void UseShellFont(CDlgTemplateBlock& dialog) {
  constexpr WORD kUsualSize = 8;
  std::u16string face;
  WORD size = 0;
  if (!dialog.ReadFont(face, size))
    dialog.UseSystemFont(0);
  else if (GetSystemMetrics(SM_DBCSENABLED) && face == u"MS Shell Dlg")
    dialog.UseSystemFont(size == kUsualSize ? 0 : size);
}

}  // namespace

HGLOBAL LoadDialogTemplateWithShellFont(HMODULE module, const char16_t* name) {
  CDlgTemplateBlock dialog;
  if (!dialog.LoadFromResource(module, name)) return nullptr;
  UseShellFont(dialog);
  return dialog.Release();
}

INT_PTR RunDialogWithShellFont(HMODULE module, const char16_t* name, HWND owner, DLGPROC procedure,
                               LPARAM parameter) {
  HGLOBAL dialog = LoadDialogTemplateWithShellFont(module, name);
  if (!dialog) return -1;
  INT_PTR result = DialogBoxIndirectParamW(module, static_cast<const DLGTEMPLATE*>(GlobalLock(dialog)), owner,
                                           procedure, parameter);
  GlobalUnlock(dialog);
  GlobalFree(dialog);
  return result;
}
