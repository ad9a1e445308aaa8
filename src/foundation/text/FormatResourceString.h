// A text with values in it, whose format is one of the module's texts.
#pragma once

#include "platform/Errors.h"
#include "platform/text/Format.h"

HRESULT FormatResourceText(char16_t* destination, size_t bytes, HMODULE module, UINT number,
                           platform::FormatArguments arguments);

// STRSAFE_E_INSUFFICIENT_BUFFER when the text was cut; E_INVALIDARG, with nothing written, when the module
// lacks the text or the size makes no sense.
template <class... Arguments>
HRESULT FormatResourceString(char16_t* destination, size_t bytes, HMODULE module, UINT number,
                             Arguments... arguments) {
  return FormatResourceText(destination, bytes, module, number, {platform::FormatArgument(arguments)...});
}
