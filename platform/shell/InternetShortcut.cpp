// Files that hold the address of a page.
#include "platform/ComObject.h"
#include "platform/files/Files.h"
#include "platform/registry/Profile.h"
#include "platform/shell/ShellLink.h"

namespace {

// An INI file that holds an address.
class InternetShortcut : public platform::ComObject<IUniformResourceLocatorW, IPersistFile> {
 public:
  HRESULT Load(const char16_t* path, DWORD) override {
    if (!path) return E_INVALIDARG;
    // Asked first because the profile call answers its default for a missing file, which would
    // look like a shortcut without an address.
    if (GetFileAttributesW(path) == INVALID_FILE_ATTRIBUTES) return platform::LastErrorAsResult();
    // The buffer is made as large as the longest address and then cut to the length that was read.
    // Without a URL entry it ends up empty.
    m_address.resize(kLongestAddress);
    m_address.resize(
        GetPrivateProfileStringW(u"InternetShortcut", u"URL", u"", m_address.data(), kLongestAddress, path));
    return S_OK;
  }

  // Addresses are only read.
  HRESULT Save(const char16_t*, BOOL) override { return E_NOTIMPL; }

  // S_FALSE with a null address is the answer before Load, for a file without an address, and when
  // no text could be made.
  HRESULT GetURL(char16_t** address) override {
    if (!address) return E_POINTER;
    *address = m_address.empty() ? nullptr : platform::NewShellText(m_address);
    return *address ? S_OK : S_FALSE;
  }

 private:
  static constexpr DWORD kLongestAddress = 65536;

  std::u16string m_address;
};

}  // namespace

IUnknown* platform::NewInternetShortcut() {
  return static_cast<IUniformResourceLocatorW*>(new InternetShortcut);
}
