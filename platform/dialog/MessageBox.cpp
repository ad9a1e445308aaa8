#include "platform/dialog/MessageBox.h"

#include <mutex>

#include "platform/Setup.h"

namespace platform {
namespace {

std::mutex g_answerLock;
std::function<int(const std::u16string&, UINT)>& Answer() {
  static auto* answer = new std::function<int(const std::u16string&, UINT)>;
  return *answer;
}

}  // namespace

void SetMessageBoxAnswer(std::function<int(const std::u16string& text, UINT flags)> answer) {
  std::lock_guard guard(g_answerLock);
  Answer() = std::move(answer);
}

}  // namespace platform

int MessageBoxW(HWND, const char16_t* text, const char16_t*, UINT flags) {
  std::function<int(const std::u16string&, UINT)> answer;
  {
    std::lock_guard guard(platform::g_answerLock);
    answer = platform::Answer();
  }
  return answer ? answer(text ? text : u"", flags) : 0;
}
