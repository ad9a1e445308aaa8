// Dialogs in the system's own font. A template that names no font, or on a system with characters of two
// bytes the usual one, is copied and gets that font before it is shown.
#pragma once

#include "platform/dialog/Dialogs.h"

// What the dialog ends with; -1 when the module has no such dialog.
INT_PTR RunDialogWithShellFont(HMODULE module, const char16_t* name, HWND owner, DLGPROC procedure,
                               LPARAM parameter = 0);

// A copy that the caller frees; null when the module has no such dialog.
HGLOBAL LoadDialogTemplateWithShellFont(HMODULE module, const char16_t* name);
