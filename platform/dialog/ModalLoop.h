// How everything waits that must be answered first: dialogs and message boxes.
#pragma once

#include <functional>

#include "platform/window/Messages.h"

namespace platform {

// Handles messages until `isOver`. False when the program is to end.
bool RunModal(const std::function<bool()>& isOver);

// What all loops do with a message.
void HandleMessage(MSG& message);

// Sees every message before the loops handle it; true takes it away. Null ends that.
void FilterModalMessages(bool (*filter)(MSG& message));

// Makes the owner and what lies above it deaf for as long as the object stands.
class OwnerBlock {
 public:
  explicit OwnerBlock(HWND owner);
  ~OwnerBlock() { Release(); }
  OwnerBlock(const OwnerBlock&) = delete;
  OwnerBlock& operator=(const OwnerBlock&) = delete;
  void Release();

 private:
  HWND m_blocked = nullptr;
};

}  // namespace platform
