/*
 * Makes components by class identifier and supplies the memory that they share with their callers.
 * CoCreateInstance looks the class up in a fixed table, calls its maker and asks the new object
 * for the wanted interface. Shell texts, the allocator object and CoTaskMemFree all use the C
 * heap, so a block from one can be freed through another.
 */
#include "platform/Com.h"

#include <algorithm>
#include <cstdlib>

#include "platform/ComObject.h"
#include "platform/graphics/ImagingFactory.h"
#include "platform/shell/ShellLink.h"
#include "platform/web/BrowserControl.h"

namespace {

// A new class needs only a row here. Its maker must return an object with one reference, which
// CoCreateInstance gives up.
constexpr struct {
  GUID id;
  IUnknown* (*create)();
} kClasses[] = {
    {CLSID_ShellLink, platform::NewShellLink},
    {CLSID_InternetShortcut, platform::NewInternetShortcut},
    {CLSID_WebBrowser, platform::NewBrowserObject},
    {CLSID_WICImagingFactory, platform::NewImagingFactory},
};

// One for the whole process, so references aren't counted.
class ShellAllocator : public IMalloc {
 public:
  HRESULT QueryInterface(const GUID& iid, void** object) override {
    if (!object) return E_POINTER;
    *object = iid == IMalloc::kIid || iid == IID_IUnknown ? this : nullptr;
    return *object ? S_OK : E_NOINTERFACE;
  }
  ULONG AddRef() override { return 1; }
  ULONG Release() override { return 1; }
  void* Alloc(size_t size) override { return std::malloc(size); }
  void Free(void* block) override { std::free(block); }
};

}  // namespace

HRESULT platform::LastErrorAsResult() {
  DWORD error = GetLastError();
  // Called after a failure, so a last error of 0 must not turn into S_OK. Error 5 gives
  // 0x80070005.
  return error ? HRESULT_FROM_WIN32(error) : E_FAIL;
}

char16_t* platform::NewShellText(std::u16string_view text) {
  // calloc clears the extra unit, which becomes the ending zero.
  auto* copy = static_cast<char16_t*>(std::calloc(text.size() + 1, sizeof(char16_t)));
  if (copy) std::copy(text.begin(), text.end(), copy);
  return copy;
}

HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, DWORD, const GUID& iid, void** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  if (outer) return CLASS_E_NOAGGREGATION;
  for (auto& row : kClasses) {
    if (row.id != classId) continue;
    IUnknown* created = row.create();
    HRESULT result = created->QueryInterface(iid, object);
    // Drops the maker's reference. After a success the caller's is the one left; if the interface
    // is missing, this ends the object.
    created->Release();
    return result;
  }
  return REGDB_E_CLASSNOTREG;
}

HRESULT CLSIDFromString(const char16_t* name, GUID* classId) {
  // The comparison is exact, including case. A null name counts as unknown, and classId is written
  // either way, so it must not be null.
  bool isBrowser = name && std::u16string_view(name) == u"Shell.Explorer";
  *classId = isBrowser ? CLSID_WebBrowser : GUID{};
  return isBrowser ? S_OK : CO_E_CLASSSTRING;
}

HRESULT SHGetMalloc(IMalloc** allocator) {
  static ShellAllocator s_allocator;
  if (!allocator) return E_POINTER;
  *allocator = &s_allocator;
  return S_OK;
}

void CoTaskMemFree(void* block) { std::free(block); }
