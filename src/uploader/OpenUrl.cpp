/*
 * Opens an http or https address in the user's browser and turns down whatever begins otherwise.
 * On systems before version 8 the program registered for http is started with the address as its
 * argument; if that fails, and on newer systems, the shell opens the address itself.
 */
#include "uploader/OpenUrl.h"

#include "foundation/registry/RegistryKey.h"
#include "foundation/system/SystemInfo.h"
#include "platform/shell/ShellExecute.h"
#include "platform/text/CaseFold.h"
#include "platform/window/Windows.h"

bool IsWebAddress(const std::u16string& address) {
  std::u16string start = platform::FoldCase(address.substr(0, 8));
  return start.starts_with(platform::FoldCase(u"http://")) ||
         start.starts_with(platform::FoldCase(u"https://"));
}

namespace {

bool Open(HWND owner, const char16_t* verb, const char16_t* file, const char16_t* parameters) {
  // ShellExecuteW reports success by a value above 32.
  return reinterpret_cast<intptr_t>(ShellExecuteW(owner, verb, file, parameters, nullptr, SW_SHOWNORMAL)) >
         32;
}

// The program in a command line, with or without quotation marks.
std::u16string ProgramOf(const std::u16string& command) {
  if (command.starts_with(u'"')) {
    size_t end = command.find(u'"', 1);
    return end == command.npos ? u"" : command.substr(1, end - 1);
  }
  // Spaces before the last backslash belong to folders: C:\My Web\web.exe -new yields C:\My
  // Web\web.exe.
  size_t name = command.rfind(u'\\');
  return command.substr(0, command.find(u' ', name == command.npos ? 0 : name));
}

}  // namespace

int OpenUrlInDefaultBrowser(HWND owner, const std::u16string& address) {
  if (!IsWebAddress(address)) return 0;
  constexpr int kFirstWithDefaultPrograms = 8;
  if (!IsWindowsVersionAtLeast(kFirstWithDefaultPrograms)) {
    CRegistryKey key(HKEY_CLASSES_ROOT, u"http\\shell\\open\\command");
    auto command = key.QueryStringAlloc(nullptr);
    std::u16string program = command ? ProgramOf(command.get()) : u"";
    if (!program.empty() && Open(owner, nullptr, program.c_str(), address.c_str())) return 1;
  }
  return Open(owner, u"open", address.c_str(), nullptr);
}
