#include "foundation/shell/ShellLinks.h"

#include <vector>

#include "foundation/shell/IdLists.h"
#include "foundation/text/TextConvert.h"
#include "platform/shell/ShellLink.h"

using platform::ComPtr;

namespace {

// As long as a path can be, so that none is refused or cut.
constexpr int kPathRoom = 32768;

template <class T>
HRESULT Create(const GUID& classId, ComPtr<T>& object) {
  return CoCreateInstance(classId, nullptr, CLSCTX_INPROC_SERVER, T::kIid, object.PutVoid());
}

HRESULT LoadFrom(IUnknown* object, const char16_t* path) {
  ComPtr<IPersistFile> file;
  HRESULT result = object->QueryInterface(IID_IPersistFile, file.PutVoid());
  return FAILED(result) ? result : file->Load(path, STGM_READ);
}

HRESULT ReadLink(HWND owner, const char16_t* shortcut, char16_t** target, DWORD resolveFlags, BOOL resolve,
                 ITEMIDLIST** list) {
  ComPtr<IShellLinkW> link;
  HRESULT result = Create(CLSID_ShellLink, link);
  if (SUCCEEDED(result)) result = LoadFrom(link.Get(), shortcut);
  if (SUCCEEDED(result) && resolve) result = link->Resolve(owner, resolveFlags);
  if (FAILED(result)) return result;

  std::vector<char16_t> path(kPathRoom);
  result = link->GetPath(path.data(), kPathRoom, nullptr, 0);
  if (result == S_OK && path[0]) *target = DuplicateStringW(path.data());
  if (result == S_FALSE && list) result = link->GetIDList(list);
  return result;
}

HRESULT ReadInternetShortcut(const char16_t* shortcut, char16_t** target) {
  ComPtr<IUniformResourceLocatorW> locator;
  HRESULT result = Create(CLSID_InternetShortcut, locator);
  if (SUCCEEDED(result)) result = LoadFrom(locator.Get(), shortcut);
  if (FAILED(result)) return result;

  char16_t* address = nullptr;
  result = locator->GetURL(&address);
  if (result == S_FALSE) result = E_FAIL;
  if (SUCCEEDED(result) && address && *address) *target = DuplicateStringW(address);
  CoTaskMemFree(address);
  return result;
}

}  // namespace

HRESULT CreateShortcutForIDList(const ITEMIDLIST* target, const char16_t* shortcut,
                                const char16_t* description) {
  ComPtr<IShellLinkW> link;
  HRESULT result = Create(CLSID_ShellLink, link);
  if (SUCCEEDED(result)) result = link->SetIDList(target);
  if (SUCCEEDED(result) && description) result = link->SetDescription(description);
  ComPtr<IPersistFile> file;
  if (SUCCEEDED(result)) result = link->QueryInterface(IID_IPersistFile, file.PutVoid());
  return FAILED(result) ? result : file->Save(shortcut, TRUE);
}

HRESULT CreateShortcutForPath(const char16_t* target, const char16_t* shortcut, const char16_t* description) {
  ITEMIDLIST* list = PathToIDList(target, nullptr);
  if (!list) return E_FAIL;
  HRESULT result = CreateShortcutForIDList(list, shortcut, description);
  FreeIDList(list);
  return result;
}

HRESULT ResolveShellLink(HWND owner, const char16_t* shortcut, char16_t** target, DWORD resolveFlags,
                         BOOL resolve, BOOL tryInternetShortcut, ITEMIDLIST** list) {
  if (!shortcut || !target) return E_INVALIDARG;
  *target = nullptr;
  if (list) *list = nullptr;
  HRESULT result = ReadLink(owner, shortcut, target, resolveFlags, resolve, list);
  if (FAILED(result) && tryInternetShortcut) result = ReadInternetShortcut(shortcut, target);
  return result;
}
