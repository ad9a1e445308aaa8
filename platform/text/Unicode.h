// UTF-8 and UTF-16, without regard to any code page or locale. Invalid input becomes U+FFFD.
#pragma once

#include <string>
#include <string_view>

namespace platform {

std::string Utf8(std::u16string_view text);
std::u16string Utf16(std::string_view text);

}  // namespace platform
