/*
 * Registers window classes and finds them again by name or number. Names are case-folded on the
 * way in and on the way out, so their case doesn't matter. A number only leads to a folded name,
 * which is then looked up together with the module; one lock guards both maps.
 */
#include <algorithm>
#include <map>
#include <mutex>

#include "platform/controls/Controls.h"
#include "platform/text/CaseFold.h"
#include "platform/window/WindowClasses.h"

using namespace platform;

namespace {

struct Classes {
  std::mutex lock;
  // A module that is loaded again has another handle: what it left behind is never found.
  std::map<std::pair<std::u16string, HINSTANCE>, std::shared_ptr<const WindowClass>> byName;
  std::map<WORD, std::u16string> byNumber;
};

Classes& All() {
  // Never deleted, so it can still be used while the program ends.
  static auto* classes = new Classes;
  return *classes;
}

}  // namespace

WORD RegisterClassExW(const WNDCLASSEXW* description) {
  if (!description || description->cbSize != sizeof(WNDCLASSEXW) || !description->lpfnWndProc)
    return Fail<WORD>(ERROR_INVALID_PARAMETER, 0);
  if (IS_INTRESOURCE(description->lpszClassName) || !*description->lpszClassName)
    return Fail<WORD>(ERROR_INVALID_NAME, 0);
  auto added = std::make_shared<WindowClass>();
  added->name = description->lpszClassName;
  added->description = *description;
  // The caller's string may go after the call, so the kept description points to the class's own
  // copy of the name.
  added->description.lpszClassName = added->name.c_str();
  added->description.lpszMenuName = nullptr;

  Classes& all = All();
  std::u16string key = FoldCase(added->name);
  std::lock_guard guard(all.lock);
  if (!all.byName.emplace(std::pair(key, description->hInstance), added).second)
    return Fail<WORD>(ERROR_CLASS_ALREADY_EXISTS, 0);
  // The first class gets 0xC000, the second 0xC001.
  WORD number = static_cast<WORD>(0xC000 + all.byNumber.size() % 0x4000);
  all.byNumber[number] = std::move(key);
  return number;
}

std::shared_ptr<const WindowClass> platform::FindClass(HINSTANCE module, const char16_t* name) {
  static std::once_flag s_controls;
  // Has to come before the lock is taken: RegisterClassExW takes the same one, and it can't be
  // taken twice by one thread.
  std::call_once(s_controls, RegisterControls);

  Classes& all = All();
  std::lock_guard guard(all.lock);
  std::u16string key;
  if (!IS_INTRESOURCE(name))
    key = FoldCase(name);
  else if (auto numbered = all.byNumber.find(static_cast<WORD>(reinterpret_cast<uintptr_t>(name)));
           numbered != all.byNumber.end())
    key = numbered->second;
  auto found = all.byName.find({key, module});
  // The module's own class goes first; one registered without a module is found from all of them.
  if (found == all.byName.end()) found = all.byName.find({key, nullptr});
  return found == all.byName.end() ? Fail(ERROR_CLASS_DOES_NOT_EXIST, nullptr) : found->second;
}

BOOL GetClassInfoExW(HINSTANCE module, const char16_t* name, WNDCLASSEXW* description) {
  auto found = FindClass(module, name);
  if (found) *description = found->description;
  return found != nullptr;
}
