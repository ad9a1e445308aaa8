#include "foundation/text/FormatResourceString.h"

#include <iterator>

#include "platform/modules/Resources.h"

HRESULT FormatResourceText(char16_t* destination, size_t bytes, HMODULE module, UINT number,
                           platform::FormatArguments arguments) {
  size_t size = bytes / sizeof(char16_t);
  char16_t format[256];
  if (size < 2 || size > INT32_MAX || !LoadStringW(module, number, format, std::size(format)))
    return E_INVALIDARG;
  return _vsnwprintf(destination, size, format, arguments) < 0 ? STRSAFE_E_INSUFFICIENT_BUFFER : S_OK;
}
