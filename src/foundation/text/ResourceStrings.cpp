#include "foundation/text/ResourceStrings.h"

#include "platform/modules/Modules.h"
#include "platform/modules/Resources.h"

HMODULE g_hResourceModule = nullptr;

int LoadResourceString(std::u16string& out, int number, HMODULE module) {
  if (!module) {
    static const HMODULE host = GetModuleHandleW(nullptr);
    module = host;
  }
  HRSRC block = FindResourceW(module, MAKEINTRESOURCEW(number / 16 + 1), RT_STRING);
  DWORD size = block ? SizeofResource(module, block) : 0;
  if (size <= 1) return 0;
  out.resize(size / 2);  // no text is longer than its block
  int length = LoadStringW(module, number, out.data(), static_cast<int>(out.size()));
  out.resize(std::char_traits<char16_t>::length(out.c_str()));
  return length > 0;
}

std::u16string WStringFromTextOrId(const char16_t* textOrNumber) {
  if (!textOrNumber) return {};
  if (!IS_INTRESOURCE(textOrNumber)) return textOrNumber;
  std::u16string text;
  LoadResourceString(text, static_cast<int>(reinterpret_cast<uintptr_t>(textOrNumber)), nullptr);
  return text;
}
