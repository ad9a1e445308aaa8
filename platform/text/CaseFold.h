// Comparing names without regard to case: Unicode's simple folding, one character for one, whatever the
// locale.
#pragma once

#include <string>
#include <string_view>

namespace platform {

char32_t FoldCase(char32_t character);
std::u16string FoldCase(std::u16string_view text);

}  // namespace platform
