#include "foundation/windows/MessageBoxes.h"

#include <iterator>
#include <string>

#include "platform/Errors.h"
#include "platform/dialog/MessageBox.h"
#include "platform/modules/Resources.h"
#include "platform/text/SystemMessages.h"

namespace {

struct ResourceText {
  ResourceText(HMODULE module, UINT number, int size = 256) { LoadStringW(module, number, text, size); }
  operator const char16_t*() const { return text; }
  char16_t text[256];
};

// Without the end of its line, which a box would show as one more.
std::u16string ErrorText(DWORD error) {
  char16_t buffer[512];
  DWORD length = FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, error,
                                LANG_USER_DEFAULT, buffer, std::size(buffer), nullptr);
  std::u16string text(buffer, length);
  text.erase(text.find_last_not_of(u"\r\n") + 1);
  return text;
}

BOOL ShowError(HWND owner, const std::u16string& text, const char16_t* caption, DWORD error) {
  if (!text.empty()) MessageBoxW(owner, text.c_str(), caption, MB_ICONINFORMATION);
  SetLastError(error);
  return !text.empty();
}

}  // namespace

int MessageBoxFromResource(HMODULE module, HWND owner, UINT text, UINT caption, UINT flags) {
  constexpr int kCaptionSize = 80;
  return MessageBoxResourceText(module, owner, text, ResourceText(module, caption, kCaptionSize), flags);
}

int MessageBoxResourceText(HMODULE module, HWND owner, UINT text, const char16_t* caption, UINT flags) {
  return MessageBoxW(owner, ResourceText(module, text), caption, flags);
}

int MessageBoxResourceCaption(HMODULE module, HWND owner, const char16_t* text, UINT caption, UINT flags) {
  return MessageBoxW(owner, text, ResourceText(module, caption), flags);
}

BOOL ShowLastErrorBox(HWND owner, const char16_t* caption) {
  DWORD error = GetLastError();
  return ShowError(owner, ErrorText(error), caption, error);
}

BOOL ShowLastErrorBoxResource(HMODULE module, HWND owner, UINT caption) {
  constexpr UINT kInvalidName = 3002;
  DWORD error = GetLastError();
  std::u16string text = ErrorText(error);
  if (ResourceText own(module, kInvalidName); error == ERROR_INVALID_NAME && *own) text = own;
  return ShowError(owner, text, ResourceText(module, caption), error);
}

int ShowErrorCodeBox(const char16_t* caption, WORD error, UINT flags) {
  std::u16string text = ErrorText(error);
  return MessageBoxW(nullptr, text.empty() ? u"An unknown error occurred" : text.c_str(), caption, flags);
}

int ShowErrorCodeBoxResource(HMODULE module, UINT caption, WORD error, UINT flags) {
  return ShowErrorCodeBox(ResourceText(module, caption), error, flags);
}
