#include "foundation/windows/ComboHistory.h"

#include <algorithm>

#include "foundation/registry/RegistryKey.h"
#include "platform/Errors.h"
#include "platform/controls/ComboBox.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

namespace {

// Empty for an entry that isn't there.
std::u16string GetEntry(HWND combo, WPARAM index) {
  LRESULT length = SendMessageW(combo, CB_GETLBTEXTLEN, index, 0);
  std::u16string text(static_cast<size_t>(std::max<LRESULT>(length, 0)), u'\0');
  if (!text.empty()) SendMessageW(combo, CB_GETLBTEXT, index, reinterpret_cast<LPARAM>(text.data()));
  return text;
}

std::u16string GetCurrentText(HWND combo) {
  LRESULT selected = SendMessageW(combo, CB_GETCURSEL, 0, 0);
  if (selected != CB_ERR) return GetEntry(combo, static_cast<WPARAM>(selected));
  char16_t typed[260];
  GetWindowTextW(combo, typed, 260);
  return typed;
}

void MoveToTop(HWND combo, const std::u16string& text) {
  auto wanted = reinterpret_cast<LPARAM>(text.c_str());
  LRESULT old = SendMessageW(combo, CB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), wanted);
  if (old != CB_ERR) SendMessageW(combo, CB_DELETESTRING, static_cast<WPARAM>(old), 0);
  SendMessageW(combo, CB_INSERTSTRING, 0, wanted);
  SendMessageW(combo, CB_SETCURSEL, 0, 0);
}

}  // namespace

std::u16string ListComboHistory(HWND combo, BOOL addCurrent, int maxItems, int maxBytes) {
  std::u16string current = addCurrent ? GetCurrentText(combo) : u"";
  if (!current.empty()) MoveToTop(combo, current);

  auto count = static_cast<int>(SendMessageW(combo, CB_GETCOUNT, 0, 0));
  if (maxItems) count = std::min(count, maxItems);
  std::u16string list;
  for (int i = 0; i < count; ++i) {
    std::u16string text = GetEntry(combo, static_cast<WPARAM>(i));
    size_t bytes = (list.size() + text.size() + 2) * sizeof(char16_t);
    if (maxBytes && bytes > static_cast<size_t>(maxBytes)) break;
    // An empty one would end the list for whoever reads it.
    if (!text.empty()) list.append(text) += u'\0';
  }
  return list += u'\0';
}

int SaveComboHistoryToRegistry(HWND combo, BOOL addCurrent, int maxItems, int maxBytes,
                               const char16_t* subKey, const char16_t* name) {
  return CRegistryKey(HKEY_CURRENT_USER, subKey)
             .SaveComboHistory(combo, addCurrent, maxItems, maxBytes, name) == ERROR_SUCCESS;
}

int LoadComboHistoryFromRegistry(HWND combo, const char16_t* subKey, const char16_t* name) {
  CRegistryKey key;
  key.OpenReadKey(HKEY_CURRENT_USER, subKey);
  return key.LoadComboHistory(combo, name) == ERROR_SUCCESS;
}
