/*
 * Shows which module is being loaded and asks what to do with one that crashed. ShowLoadingDialog
 * creates its window once and sends it each further plug-in; CloseLoadingDialog sends it the
 * message to go. The window may belong to another thread, so both talk to it through SendMessage,
 * which returns once the message has been handled. The crash dialog is modal and changes the
 * plug-in itself before it ends.
 */
#include "plugins/PlugInDialogs.h"

#include "foundation/files/PathHelpers.h"
#include "foundation/shell/ShellIcons.h"
#include "foundation/windows/ShellFontDialogs.h"
#include "foundation/windows/WindowHelpers.h"
#include "platform/controls/Button.h"
#include "platform/controls/Static.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/LoadImages.h"
#include "platform/text/CodePages.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInManager.h"
#include "plugins/PlugInSettings.h"
#include "plugins/PlugInTexts.h"
#include "resources/PlugInNumbers.h"

namespace {

constexpr UINT kShowPlugIn = WM_APP, kClose = WM_APP + 1;

// The control's text is a format with a place for the host's name.
void PutHostName(HWND dialog, int control) {
  std::u16string host = platform::FromCodePage(CP_ACP, g_plugInSettings.host.hostText2);
  HWND window = GetDlgItem(dialog, control);
  SetWindowTextW(window, FillText(platform::TextOf(window), {host}).c_str());
}

// The control keeps the icon until the next one comes, or null.
void PutIcon(HWND dialog, HICON icon) {
  // STM_SETICON answers the icon that was there before. It is destroyed here, so callers must hand
  // over icons of their own and not shared ones.
  auto old = reinterpret_cast<HICON>(
      SendDlgItemMessageW(dialog, IDC_PLUG_IN_ICON, STM_SETICON, reinterpret_cast<WPARAM>(icon), 0));
  if (old) DestroyIcon(old);
}

HICON OrCommonIcon(HICON icon, bool isLarge) {
  if (icon) return icon;
  int size = GetSystemMetrics(isLarge ? SM_CXICON : SM_CXSMICON);
  // Loaded without LR_SHARED, so this icon can be destroyed like an extracted one and PutIcon
  // needs no distinction.
  return static_cast<HICON>(
      LoadImageW(g_plugInSettings.resources, MAKEINTRESOURCEW(IDI_PLUG_IN), IMAGE_ICON, size, size, 0));
}

void ShowPlugIn(HWND dialog, const PlugIn& plugIn) {
  SetDlgItemTextW(dialog, IDC_LOADING_FILE, plugIn.GetFileName());
  SetDlgItemTextW(dialog, IDC_LOADING_FOLDER, FolderOf(plugIn.GetPath()).c_str());
  // Uses the file's first icon, since the description with the right index may not be known before
  // the module is loaded.
  PutIcon(dialog, OrCommonIcon(ExtractFileIcon(plugIn.GetPath().c_str(), 0, TRUE), true));
  ShowWindow(dialog, SW_SHOWNA);  // whoever types below goes on
  // Paints at once, because the thread may be busy loading and not get to its message loop.
  UpdateWindow(dialog);
}

INT_PTR LoadingDialogProc(HWND dialog, UINT message, WPARAM, LPARAM lParam) {
  switch (message) {
    case WM_INITDIALOG: {
      // Of two threads that load their first module, one may be late.
      auto& current = *reinterpret_cast<std::atomic<HWND>*>(lParam);
      // The late window removes itself and leaves the first one in place, which then gets the
      // caller's message.
      if (IsWindow(current)) return DestroyWindow(dialog);
      // Stored from inside the creation, so CreateDialogParamW's answer isn't needed.
      current = dialog;
      PutHostName(dialog, IDC_LOADING_TEXT);
      SetWindowStyleBits(GetDlgItem(dialog, IDC_LOADING_FOLDER), SS_PATHELLIPSIS, SS_PATHELLIPSIS);
      return TRUE;
    }
    case kShowPlugIn: ShowPlugIn(dialog, *reinterpret_cast<const PlugIn*>(lParam)); return TRUE;
    // A window can be destroyed only by its own thread, which is why closing comes as a message.
    case kClose: return DestroyWindow(dialog);
    case WM_DESTROY: PutIcon(dialog, nullptr); return FALSE;
    default: return FALSE;
  }
}

INT_PTR PlugInCrashDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_INITDIALOG) {
    SetWindowLongPtrW(dialog, GWLP_USERDATA, lParam);
    auto& plugIn = *reinterpret_cast<PlugIn*>(lParam);
    CenterWindowOnParent(dialog, nullptr);
    SetDlgItemTextW(dialog, IDC_CRASHED_PATH, plugIn.GetPath().c_str());
    PutHostName(dialog, IDC_CRASH_TEXT);
    PutIcon(dialog, GetPlugInIcon(plugIn, true));
    return TRUE;
  }
  if (message == WM_DESTROY) PutIcon(dialog, nullptr);
  // Messages before WM_INITDIALOG end here too, so the pointer below is not used before it is set.
  if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
  auto& plugIn = *reinterpret_cast<PlugIn*>(GetWindowLongPtrW(dialog, GWLP_USERDATA));
  switch (LOWORD(wParam)) {
    case IDOK:
      // Disabled before unloading, or another thread's call could load the module again in
      // between.
      plugIn.SetFlag(PlugIn::kEnabled, false);
      plugIn.Unload();
      // Without the check mark the module stays off, but this dialog doesn't save that.
      if (IsDlgButtonChecked(dialog, IDC_DISABLE_FOR_GOOD) && g_plugInSettings.saveInfoCaches)
        g_plugInSettings.saveInfoCaches(plugIn);
      return EndDialog(dialog, 1);
    case IDCANCEL: return EndDialog(dialog, 0);
    default: return FALSE;
  }
}

}  // namespace

HICON GetPlugInIcon(const PlugIn& plugIn, bool isLarge) {
  return OrCommonIcon(plugIn.GetIcon(isLarge), isLarge);
}

// True when the dialog was shown, whichever button closed it: 1 and 0 both pass, a negative answer
// means that it failed. On false the caller writes a debug message instead.
bool ShowCrashDialog(PlugIn& plugIn) {
  if (g_plugInSettings.silent || g_plugInSettings.unattended) return false;
  if (std::u16string_view(plugIn.GetFileName()) == u"IDE_QELStd.qpx") return false;
  return RunDialogWithShellFont(g_plugInSettings.resources, MAKEINTRESOURCEW(IDD_PLUG_IN_CRASHED),
                                GetActiveWindow(), PlugInCrashDialogProc,
                                reinterpret_cast<LPARAM>(&plugIn)) >= 0;
}

void PlugInManager::ShowLoadingDialog(const PlugIn& plugIn) {
  if (g_plugInSettings.silent) return;
  // The one that there was may have gone with its owner.
  if (!IsWindow(m_loadingDialog)) {
    CreateDialogParamW(g_plugInSettings.resources, MAKEINTRESOURCEW(IDD_LOADING_PLUG_IN),
                       m_loadingDialogParent.exchange(nullptr), LoadingDialogProc,
                       reinterpret_cast<LPARAM>(&m_loadingDialog));
  }
  SendMessageW(m_loadingDialog, kShowPlugIn, 0, reinterpret_cast<LPARAM>(&plugIn));
}

int PlugInManager::CloseLoadingDialog() {
  m_loadingDialogParent = nullptr;
  // The exchange hands the window to one caller, so two that close at the same time send a single
  // message.
  if (HWND dialog = m_loadingDialog.exchange(nullptr)) SendMessageW(dialog, kClose, 0, 0);
  return 0;
}
