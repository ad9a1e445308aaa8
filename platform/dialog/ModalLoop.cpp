#include "platform/dialog/ModalLoop.h"

#include <utility>

#include "platform/dialog/DialogKeys.h"
#include "platform/dialog/Dialogs.h"
#include "platform/window/Windows.h"

namespace platform {

namespace {

bool (*s_filter)(MSG&) = nullptr;

}  // namespace

void FilterModalMessages(bool (*filter)(MSG& message)) { s_filter = filter; }

void HandleMessage(MSG& message) {
  if (s_filter && s_filter(message)) return;
  HWND top = GetAncestor(message.hwnd, GA_ROOT);
  if (IsDialog(top) && IsDialogMessageW(top, &message)) return;
  TranslateMessage(&message);
  DispatchMessageW(&message);
}

bool RunModal(const std::function<bool()>& isOver) {
  MSG message;
  while (!isOver()) {
    BOOL result = GetMessageW(&message, nullptr, 0, 0);
    if (result <= 0) {
      // The loops below end for the same reason.
      if (result == 0) PostQuitMessage(static_cast<int>(message.wParam));
      return false;
    }
    HandleMessage(message);
  }
  return true;
}

OwnerBlock::OwnerBlock(HWND owner) {
  HWND top = GetAncestor(owner, GA_ROOT);
  if (top && top != GetDesktopWindow() && !EnableWindow(top, FALSE)) m_blocked = top;
}

void OwnerBlock::Release() {
  if (HWND blocked = std::exchange(m_blocked, nullptr)) EnableWindow(blocked, TRUE);
}

}  // namespace platform
