#include "platform/shell/ShellFolder.h"

#include "platform/ComObject.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/shell/ItemIds.h"

namespace {

// What the shell says about a file, or 0 with the last error set. The desktop and the computer have no path.
ULONG AttributesOf(const std::u16string& path) {
  if (path.empty()) return SFGAO_FOLDER;
  DWORD found = GetFileAttributesW(path.c_str());
  if (found == INVALID_FILE_ATTRIBUTES) return 0;
  return SFGAO_FILESYSTEM | (found & FILE_ATTRIBUTE_DIRECTORY ? SFGAO_FOLDER : 0) |
         (found & FILE_ATTRIBUTE_READONLY ? SFGAO_READONLY : 0);
}

// The path with its names as they are written on the disk; empty when it has no local form.
std::u16string AsOnDisk(const std::u16string& path) {
  return path.empty() ? path : platform::DrivePath(platform::LocalPath(path));
}

class ShellFolder : public platform::ComObject<IShellFolder> {
 public:
  // The items that lead here from the desktop, and the path that they stand for.
  ShellFolder(std::vector<uint8_t> items, std::u16string path)
      : m_items(std::move(items)), m_path(std::move(path)) {
    if (!m_path.empty() && m_path.back() != u'\\') m_path += u'\\';
  }

  HRESULT ParseDisplayName(HWND, IUnknown*, const char16_t* name, ULONG* eaten, ITEMIDLIST** list,
                           ULONG* attributes) override {
    if (!name || !*name || !list) return E_INVALIDARG;
    *list = nullptr;
    std::u16string path = AsOnDisk(m_path + name);
    ULONG found = path.empty() ? 0 : AttributesOf(path);
    if (!found) return platform::LastErrorAsResult();
    if (!path.starts_with(m_path) || path.size() == m_path.size()) return E_INVALIDARG;

    auto items = platform::ItemsFromPath(path, found & SFGAO_FOLDER);
    *list = platform::NewItemList(platform::SkipItems(items, platform::CountItems(m_items)));
    if (!*list) return E_OUTOFMEMORY;
    if (eaten) *eaten = static_cast<ULONG>(std::char_traits<char16_t>::length(name));
    if (attributes) *attributes &= found;
    return S_OK;
  }

  HRESULT BindToObject(const ITEMIDLIST* list, IUnknown*, const GUID& iid, void** object) override {
    if (!object) return E_POINTER;
    *object = nullptr;
    auto path = PathOf(list);
    if (platform::ItemsOf(list).empty() || !path) return E_INVALIDARG;
    ULONG found = AttributesOf(*path);
    if (!found) return platform::LastErrorAsResult();
    if (!(found & SFGAO_FOLDER)) return E_INVALIDARG;
    auto* folder = new ShellFolder(Below(list), AsOnDisk(*path));
    HRESULT result = folder->QueryInterface(iid, object);
    folder->Release();
    return result;
  }

  // By the names: lists of different ages hold other dates for the same file.
  HRESULT CompareIDs(LPARAM, const ITEMIDLIST* first, const ITEMIDLIST* second) override {
    auto a = PathOf(first), b = PathOf(second);
    if (!a || !b) return E_INVALIDARG;
    int order = a->compare(*b);
    // The desktop and the computer have no path, but are two.
    if (!order)
      order =
          platform::CountItems(platform::ItemsOf(first)) - platform::CountItems(platform::ItemsOf(second));
    return static_cast<uint16_t>(order < 0 ? -1 : order > 0);
  }

  HRESULT GetAttributesOf(UINT count, const ITEMIDLIST** items, ULONG* attributes) override {
    if (!items || !attributes) return E_INVALIDARG;
    for (UINT i = 0; i < count; ++i) {
      auto path = PathOf(items[i]);
      if (!path) return E_INVALIDARG;
      ULONG found = AttributesOf(*path);
      if (!found) return platform::LastErrorAsResult();
      *attributes &= found;
    }
    return S_OK;
  }

  HRESULT GetDisplayNameOf(const ITEMIDLIST* item, DWORD flags, STRRET* name) override {
    if (!name) return E_INVALIDARG;
    auto path = PathOf(item);
    if (!path || path->empty()) return E_INVALIDARG;
    bool isWhole = (flags & SHGDN_FORPARSING) && !(flags & SHGDN_INFOLDER);
    size_t last = path->rfind(u'\\');
    if (!isWhole && last + 1 < path->size()) path->erase(0, last + 1);  // a drive keeps its backslash
    name->uType = STRRET_WSTR;
    name->pOleStr = platform::NewShellText(*path);
    return name->pOleStr ? S_OK : E_OUTOFMEMORY;
  }

 private:
  std::vector<uint8_t> Below(const ITEMIDLIST* list) const {
    auto items = m_items;
    auto more = platform::ItemsOf(list);
    items.insert(items.end(), more.begin(), more.end());
    return items;
  }
  std::optional<std::u16string> PathOf(const ITEMIDLIST* list) const {
    return platform::PathFromItems(Below(list));
  }

  std::vector<uint8_t> m_items;
  std::u16string m_path;  // with a backslash at its end; empty for the desktop and the computer
};

}  // namespace

HRESULT SHGetDesktopFolder(IShellFolder** folder) {
  if (!folder) return E_POINTER;
  *folder = new ShellFolder({}, {});
  return S_OK;
}

HRESULT SHGetSpecialFolderLocation(HWND, int folder, ITEMIDLIST** list) {
  if (!list) return E_POINTER;
  *list = folder == CSIDL_DESKTOP ? platform::NewItemList({}) : nullptr;
  return *list ? S_OK : E_INVALIDARG;
}
