#include "uploader/upload/UploadCommand.h"

#include "foundation/text/ResourceStrings.h"
#include "foundation/windows/MessageBoxes.h"
#include "imaging/core/DIBFactory.h"
#include "platform/classlib/Wnd.h"
#include "platform/dialog/MessageBox.h"
#include "resources/UploaderNumbers.h"
#include "uploader/dialogs/FacebookMainDlg.h"
#include "uploader/service/FacebookAPI.h"
#include "uploader/signin/FacebookLoginDlg.h"
#include "uploader/signin/TokenStore.h"

bool RemoveUnsupportedItems(std::vector<HostItem>& items) {
  return std::erase_if(items, [](const HostItem& item) { return item.format == 0; }) > 0;
}

namespace {

// The images of the run live as long as this.
struct ImageAllocator {
  ImageAllocator() { CDIBFactory::Startup(); }
  ~ImageAllocator() { CDIBFactory::Shutdown(); }
};

bool SignIn() {
  CFacebookLoginDlg dialog;
  if (dialog.DoModal() != IDOK) return false;
  SaveToken(dialog.m_strExpiresIn, dialog.m_strAccessToken);
  return true;
}

void RunDialogs(const HostCommandRecord& command, std::vector<HostItem>& items) {
  ImageAllocator allocator;
  if (!HasValidStoredToken() && !SignIn()) return;
  auto api = std::make_shared<FacebookAPI>(
      InternetOpenW(u"Fennow Facebook Uploader", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0));
  CFacebookMainDlg dialog(&items, &command.callbacks, api, CWnd::FromHandle(command.window));
  dialog.DoModal();
}

}  // namespace

void RunUploadCommand(const HostCommandRecord& command) {
  // The host's window stays usable during the sign-in; a second run inside the first would share its state.
  static bool s_isRunning = false;
  if (s_isRunning) return;
  struct Mark {
    Mark() { s_isRunning = true; }
    ~Mark() { s_isRunning = false; }
  } mark;

  std::vector<HostItem> items(command.items, command.items + std::max(0, command.count));
  if (RemoveUnsupportedItems(items))
    MessageBoxFromResource(g_hResourceModule, command.window, IDS_UNSUPPORTED_FILES, IDS_PLUG_IN_NAME,
                           MB_ICONEXCLAMATION);
  if (!items.empty()) RunDialogs(command, items);
}
