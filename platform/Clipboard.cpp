/*
 * Keeps a clipboard inside the process: one global memory block for each format, and numbers for
 * named formats. A thread opens it, empties, sets or gets blocks, and closes it; those calls fail
 * on a thread that hasn't opened it. One lock guards the whole state but is held only during a
 * call, while openedBy keeps other threads out between calls. Registering a format needs no
 * opening.
 */
#include "platform/Clipboard.h"

#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "platform/CaseFold.h"
#include "platform/Errors.h"
#include "platform/GlobalMemory.h"

namespace {

constexpr UINT kFirstRegisteredFormat = 0xC000;

struct ClipboardState {
  std::mutex lock;
  // The default id, which no running thread has, means closed.
  std::thread::id openedBy;
  HWND owner = nullptr;
  std::map<UINT, HANDLE> blocks;
  std::map<std::u16string, UINT> formats;

  // Call with the lock held.
  bool IsMine() const { return openedBy == std::this_thread::get_id(); }
};

// Never destroyed: its blocks may still be asked for while the process ends.
ClipboardState& State() {
  static auto* state = new ClipboardState;
  return *state;
}

}  // namespace

BOOL OpenClipboard(HWND owner) {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  bool isOpen = state.openedBy != std::thread::id();
  // The same thread may open it again for the same owner. Openings aren't counted, so one
  // CloseClipboard ends them all.
  if (isOpen && !(state.IsMine() && state.owner == owner)) return platform::Fail(ERROR_ACCESS_DENIED, FALSE);
  state.openedBy = std::this_thread::get_id();
  state.owner = owner;
  return TRUE;
}

BOOL CloseClipboard() {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  if (!state.IsMine()) return platform::Fail(ERROR_CLIPBOARD_NOT_OPEN, FALSE);
  state.openedBy = {};
  return TRUE;
}

BOOL EmptyClipboard() {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  if (!state.IsMine()) return platform::Fail(ERROR_CLIPBOARD_NOT_OPEN, FALSE);
  for (auto& [format, block] : state.blocks) GlobalFree(block);
  state.blocks.clear();
  return TRUE;
}

// The clipboard owns the block from here on and frees it when it is replaced or emptied. After a
// failure it still belongs to the caller.
HANDLE SetClipboardData(UINT format, HANDLE block) {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  if (!state.IsMine()) return platform::Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN, nullptr);
  if (!block) return platform::Fail<HANDLE>(ERROR_INVALID_HANDLE, nullptr);
  HANDLE& place = state.blocks[format];
  // Setting the same block again must not free it, as it stays in use.
  if (place && place != block) GlobalFree(place);
  return place = block;
}

// The block still belongs to the clipboard, so the caller must not free it. A format without a
// block gives null and leaves the last error alone.
HANDLE GetClipboardData(UINT format) {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  if (!state.IsMine()) return platform::Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN, nullptr);
  auto found = state.blocks.find(format);
  return found == state.blocks.end() ? nullptr : found->second;
}

UINT RegisterClipboardFormatW(const char16_t* name) {
  if (!name || !*name) return platform::Fail(ERROR_INVALID_NAME, 0u);
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  // The first name gets 0xC000, the second 0xC001. A name already there, in whatever case, keeps
  // its number, and `next` goes unused.
  UINT next = kFirstRegisteredFormat + static_cast<UINT>(state.formats.size());
  return state.formats.emplace(platform::FoldCase(name), next).first->second;
}
