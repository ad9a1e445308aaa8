#include "foundation/system/DebugOutput.h"

#include <exception>
#include <iterator>
#include <new>

#include "platform/system/Debug.h"
#include "platform/text/Strings.h"
#include "platform/text/SystemMessages.h"

namespace {

constexpr DWORD kUserLanguage = 0x400;

// A line that is put together piece by piece and cut where the buffer ends.
class DebugLine {
 public:
  void Add(const char16_t* format, platform::FormatArguments arguments) {
    size_t used = wcslen(m_text);
    _vsnwprintf(m_text + used, std::size(m_text) - used, format, arguments);
  }
  // Destructors report, too, and must not fail where memory is short.
  void Write() const noexcept {
    try {
      OutputDebugStringW(m_text);
    } catch (const std::bad_alloc&) {
    }
  }

 private:
  char16_t m_text[4096] = u"";
};

}  // namespace

void PrintDebugText(const char16_t* format, platform::FormatArguments arguments) {
  DebugLine line;
  line.Add(format, arguments);
  line.Write();
}

int PrintDebugErrorText(DWORD error, const char16_t* format, platform::FormatArguments arguments) {
  char16_t text[512];
  if (!FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, error,
                      kUserLanguage, text, std::size(text), nullptr))
    return 0;
  DebugLine line;
  line.Add(format, arguments);
  line.Add(u" : %s", {text});
  line.Write();
  return 1;
}

void PrintDebugPlace(int line, const char16_t* file, const char16_t* format,
                     platform::FormatArguments arguments) {
  DebugLine text;
  text.Add(u"[dbg_printf(%s:%d)]: ", {file, line});
  if (format)
    text.Add(format, arguments);
  else
    text.Add(u"*** vsprintf error ***", {});
  text.Write();
}

void DebugPrintException(const char16_t* place) noexcept {
  try {
    throw;
  } catch (const std::exception& caught) {
    try {
      DebugPrintf(u"%s: %S", place, caught.what());
    } catch (...) {  // there is no memory even for the line
    }
  } catch (...) {  // nothing that has a text
  }
}
