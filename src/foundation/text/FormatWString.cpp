#include "foundation/text/FormatWString.h"

void FormatWString(std::u16string& text, const char16_t* format, platform::FormatArguments arguments) {
  constexpr size_t kUsual = 2048, kLongest = 43008;
  std::u16string result(kUsual, 0);
  int length = _vsnwprintf(result.data(), result.size() + 1, format, arguments);
  if (length < 0) {
    result.resize(kLongest);
    length = _vsnwprintf(result.data(), result.size() + 1, format, arguments);
  }
  if (length >= 0) result.resize(static_cast<size_t>(length));
  if (!result.empty()) text = std::move(result);
}
