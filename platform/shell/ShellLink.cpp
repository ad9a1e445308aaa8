/*
 * Implements the shortcut object, with both of its interfaces working on one LinkFile in memory.
 * Load fills it from a file, SetIDList and SetDescription from the caller; the getters and Save
 * only read it. Nothing reaches the disk before Save, which replaces the file's content with what
 * LinkBytes makes of the link.
 */
#include "platform/shell/ShellLink.h"

#include <algorithm>

#include "platform/ComObject.h"
#include "platform/files/AtomicFile.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/shell/ItemIds.h"
#include "platform/shell/LinkFile.h"

namespace {

// Shortcuts take a few kilobytes. What only bears their name is not read whole.
constexpr int64_t kLargestLink = 1 << 20;

std::optional<std::vector<uint8_t>> ReadStart(const char16_t* path) {
  HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return {};
  LARGE_INTEGER size{};
  GetFileSizeEx(file, &size);
  std::vector<uint8_t> bytes(std::clamp<int64_t>(size.QuadPart, 0, kLargestLink));
  DWORD read = 0;
  BOOL isRead = ReadFile(file, bytes.data(), static_cast<DWORD>(bytes.size()), &read, nullptr);
  CloseHandle(file);
  if (!isRead) return {};
  // Cut to what was really read, so that the parser doesn't take the vector's unused zeros for
  // content.
  bytes.resize(read);
  return bytes;
}

class ShellLink : public platform::ComObject<IShellLinkW, IPersistFile> {
 public:
  HRESULT Load(const char16_t* path, DWORD) override {
    if (!path) return E_INVALIDARG;
    auto bytes = ReadStart(path);
    if (!bytes) return platform::LastErrorAsResult();
    auto link = platform::ParseLink(*bytes);
    if (!link) return E_FAIL;
    // Replaced only after the parse has succeeded: a failed Load leaves the earlier link as it
    // was.
    m_link = std::move(*link);
    if (m_link.path.empty()) m_link.path = platform::PathFromItems(m_link.items).value_or(u"");
    // The last resort, after the stored path and the items. The ".." takes away the shortcut's own
    // name: "C:\d\x.lnk\..\a.txt" means "C:\d\a.txt".
    if (m_link.path.empty() && !m_link.relativePath.empty())
      m_link.path = platform::FullPath(std::u16string(path) + u"\\..\\" + m_link.relativePath);
    return S_OK;
  }

  HRESULT Save(const char16_t* path, BOOL) override {
    if (!path) return E_INVALIDARG;
    auto bytes = platform::LinkBytes(m_link);
    if (!bytes) return E_FAIL;
    std::string_view content(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    return platform::ReplaceFileContent(path, content) ? S_OK : platform::LastErrorAsResult();
  }

  HRESULT GetPath(char16_t* path, int capacity, WIN32_FIND_DATAW*, DWORD) override {
    if (!path || capacity <= 0) return E_INVALIDARG;
    *path = 0;
    // The closing zero needs room too: a path of 10 characters takes a capacity of 11. With less,
    // the caller gets an empty text and never a cut one.
    if (m_link.path.size() >= static_cast<size_t>(capacity)) return STRSAFE_E_INSUFFICIENT_BUFFER;
    std::copy_n(m_link.path.c_str(), m_link.path.size() + 1, path);
    return m_link.path.empty() ? S_FALSE : S_OK;
  }

  HRESULT GetIDList(ITEMIDLIST** list) override {
    if (!list) return E_POINTER;
    *list = m_link.items.empty() ? nullptr : platform::NewItemList(m_link.items);
    return *list ? S_OK : S_FALSE;
  }

  HRESULT SetIDList(const ITEMIDLIST* list) override {
    auto items = platform::ItemsOf(list);
    m_link.items.assign(items.begin(), items.end());
    // Path and attributes follow the new items, so nothing of the former target stays in them.
    // Items that name no file leave the path empty and the attributes 0.
    m_link.path = platform::PathFromItems(items).value_or(u"");
    DWORD found = m_link.path.empty() ? 0 : GetFileAttributesW(m_link.path.c_str());
    m_link.attributes = found == INVALID_FILE_ATTRIBUTES ? 0 : found;
    return S_OK;
  }

  HRESULT SetDescription(const char16_t* text) override {
    m_link.description = text ? text : u"";
    return S_OK;
  }

  HRESULT Resolve(HWND, DWORD) override { return S_OK; }

 private:
  platform::LinkFile m_link;
};

}  // namespace

// Each of the two interfaces brings its own IUnknown, so the cast has to choose one.
IUnknown* platform::NewShellLink() { return static_cast<IShellLinkW*>(new ShellLink); }
