// A formatted text of any usual length as a string.
#pragma once

#include <string>

#include "platform/text/Format.h"

void FormatWString(std::u16string& text, const char16_t* format, platform::FormatArguments arguments);

// An empty result leaves the string as it was; one of more than 43,008 characters is cut.
template <class... Arguments>
void FormatWString(std::u16string& text, const char16_t* format, Arguments... arguments) {
  FormatWString(text, format, platform::FormatArguments{platform::FormatArgument(arguments)...});
}
