/*
 * Keeps the clipboard's blocks in this process and exchanges only text with the desktop. A thread
 * opens it, works on the blocks and closes it; in between, calls from other threads fail. Closing
 * hands changed text to the desktop, and reading first looks whether the desktop has a newer one.
 * Both go through the message queue and are left out while there are no windows.
 */
#include "platform/window/Clipboard.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "platform/Errors.h"
#include "platform/GlobalMemory.h"
#include "platform/text/CaseFold.h"
#include "platform/window/MessageQueue.h"

namespace {

constexpr UINT kFirstRegisteredFormat = 0xC000;

struct ClipboardState {
  // Guards openedBy, owner and formats. The blocks need no lock, as only the thread that has the
  // clipboard open touches them.
  std::mutex lock;
  std::thread::id openedBy;
  HWND owner = nullptr;
  std::map<std::u16string, UINT> formats;

  // These belong to the thread that has the clipboard open.
  std::map<UINT, HANDLE> blocks;
  std::u16string shared;   // the text that the desktop had when we last met it
  bool isChanged = false;  // since then, by us

  // While it is closed, openedBy is the empty id, which no running thread has.
  bool IsMine() {
    std::lock_guard guard(lock);
    return openedBy == std::this_thread::get_id();
  }
  void Empty() {
    for (auto& [format, block] : blocks) GlobalFree(block);
    blocks.clear();
  }
};

// Never destroyed: its blocks may still be asked for while the process ends.
ClipboardState& State() {
  static auto* state = new ClipboardState;
  return *state;
}

std::u16string ReadText(HANDLE block) {
  const auto* start = static_cast<const char16_t*>(block ? GlobalLock(block) : nullptr);
  if (!start) return {};
  // Ends at the first null or at the end of the block, so a text without a terminator is read no
  // further than its memory.
  std::u16string text(start, std::find(start, start + GlobalSize(block) / sizeof(char16_t), u'\0'));
  GlobalUnlock(block);
  return text;
}

HANDLE NewText(const std::u16string& text) {
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, (text.size() + 1) * sizeof(char16_t));
  if (!block) return nullptr;
  std::copy_n(text.c_str(), text.size() + 1, static_cast<char16_t*>(GlobalLock(block)));
  GlobalUnlock(block);
  return block;
}

// For other programs to paste.
void GiveText(ClipboardState& state) {
  auto ours = state.blocks.find(CF_UNICODETEXT);
  // Remembered so that TakeText knows our own text when it comes back and keeps the blocks of
  // other formats. Without a text block the desktop gets an empty text.
  state.shared = ours == state.blocks.end() ? u"" : ReadText(ours->second);
  state.isChanged = false;
  platform::MessageQueue::Get().Run([text = state.shared] {
    platform::GetDesktop()->SetClipboardText(text);
    return 0;
  });
}

// When another program has copied something, all that we had is gone.
void TakeText(ClipboardState& state) {
  auto text = std::make_shared<std::u16string>();
  bool isRead = platform::MessageQueue::Get().Run([text] {
    *text = platform::GetDesktop()->GetClipboardText();
    return 1;
  });
  // An answer of 0 counts as not read, and then everything stays. The same goes for a text that we
  // have met already.
  if (!isRead || *text == state.shared) return;
  state.Empty();
  state.shared = *text;
  if (HANDLE block = text->empty() ? nullptr : NewText(*text)) state.blocks[CF_UNICODETEXT] = block;
}

// Only while there are windows: without one nobody could hand out what we have.
bool HasDesktop() { return platform::MessageQueue::Get().HasWindows(); }

}  // namespace

BOOL OpenClipboard(HWND owner) {
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  auto me = std::this_thread::get_id();
  bool isOpen = state.openedBy != std::thread::id();
  // The same thread may open it again for the same owner. Nothing is counted, so a single close
  // ends it.
  if (isOpen && !(state.openedBy == me && state.owner == owner))
    return platform::Fail(ERROR_ACCESS_DENIED, FALSE);
  state.openedBy = me;
  state.owner = owner;
  return TRUE;
}

BOOL CloseClipboard() {
  ClipboardState& state = State();
  if (!state.IsMine()) return platform::Fail(ERROR_CLIPBOARD_NOT_OPEN, FALSE);
  // Handed over while the clipboard is still ours, as another thread could otherwise change the
  // blocks meanwhile. The lock isn't held yet, so others who try to open it are refused at once
  // and don't wait. Without windows the change stays marked for a later close.
  if (state.isChanged && HasDesktop()) GiveText(state);
  std::lock_guard guard(state.lock);
  state.openedBy = {};
  return TRUE;
}

BOOL EmptyClipboard() {
  ClipboardState& state = State();
  if (!state.IsMine()) return platform::Fail(ERROR_CLIPBOARD_NOT_OPEN, FALSE);
  state.Empty();
  // Also keeps GetClipboardData from fetching the desktop's old text before we close.
  state.isChanged = true;
  return TRUE;
}

HANDLE SetClipboardData(UINT format, HANDLE block) {
  ClipboardState& state = State();
  if (!state.IsMine()) return platform::Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN, nullptr);
  if (!block) return platform::Fail<HANDLE>(ERROR_INVALID_HANDLE, nullptr);
  HANDLE& place = state.blocks[format];
  // The clipboard owns what it is given and frees what it replaces. Setting the same block again
  // must not free it.
  if (place && place != block) GlobalFree(place);
  state.isChanged = true;
  return place = block;
}

// The block stays the clipboard's: callers must not free it, and it may go with the next change.
HANDLE GetClipboardData(UINT format) {
  ClipboardState& state = State();
  if (!state.IsMine()) return platform::Fail<HANDLE>(ERROR_CLIPBOARD_NOT_OPEN, nullptr);
  if (!state.isChanged && HasDesktop()) TakeText(state);
  auto found = state.blocks.find(format);
  return found == state.blocks.end() ? nullptr : found->second;
}

UINT RegisterClipboardFormatW(const char16_t* name) {
  if (!name || !*name) return platform::Fail(ERROR_INVALID_NAME, 0u);
  ClipboardState& state = State();
  std::lock_guard guard(state.lock);
  // Names are never removed, so the count gives a fresh number: 0xC000, then 0xC001. A known name
  // keeps its old one, because emplace doesn't overwrite, and case makes no difference.
  UINT next = kFirstRegisteredFormat + static_cast<UINT>(state.formats.size());
  return state.formats.emplace(platform::FoldCase(name), next).first->second;
}
