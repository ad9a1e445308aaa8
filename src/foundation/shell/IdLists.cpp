#include "foundation/shell/IdLists.h"

#include <algorithm>
#include <memory>
#include <string>

#include "foundation/text/TextConvert.h"
#include "platform/text/CodePages.h"

using platform::ComPtr;

namespace {

constexpr size_t kLongestPath = 260;

IMalloc* ShellAllocator() {
  static IMalloc* s_allocator = [] {
    IMalloc* allocator = nullptr;
    SHGetMalloc(&allocator);
    return allocator;
  }();
  return s_allocator;
}

const ITEMIDLIST* Behind(const ITEMIDLIST* item) {
  return reinterpret_cast<const ITEMIDLIST*>(reinterpret_cast<const uint8_t*>(item) + item->mkid.cb);
}

// The bytes of the items without the closing zero.
size_t ItemBytes(const ITEMIDLIST* list) { return list ? GetIDListSize(list) - sizeof(WORD) : 0; }

// A new list of the two parts and a closing zero.
ITEMIDLIST* MakeList(const ITEMIDLIST* first, size_t firstSize, const ITEMIDLIST* second = nullptr,
                     size_t secondSize = 0) {
  auto* bytes = static_cast<uint8_t*>(ShellAllocator()->Alloc(firstSize + secondSize + sizeof(WORD)));
  if (!bytes) return nullptr;
  uint8_t* end = std::copy_n(reinterpret_cast<const uint8_t*>(first), firstSize, bytes);
  end = std::copy_n(reinterpret_cast<const uint8_t*>(second), secondSize, end);
  std::fill_n(end, sizeof(WORD), uint8_t{0});
  return reinterpret_cast<ITEMIDLIST*>(bytes);
}

struct ListDeleter {
  void operator()(ITEMIDLIST* list) const { FreeIDList(list); }
};
using OwnedList = std::unique_ptr<ITEMIDLIST, ListDeleter>;

ComPtr<IShellFolder> Desktop() {
  ComPtr<IShellFolder> desktop;
  SHGetDesktopFolder(desktop.Put());
  return desktop;
}

char16_t* CopyAnsiText(const char* text, size_t limit) {
  int length = static_cast<int>(std::find(text, text + limit, '\0') - text);
  std::u16string wide(length, 0);
  wide.resize(length ? MultiByteToWideChar(CP_ACP, 0, text, length, wide.data(), length) : 0);
  return DuplicateStringW(wide.c_str());
}

}  // namespace

UINT GetIDListSize(const ITEMIDLIST* list) {
  if (!list) return 0;
  UINT size = sizeof(WORD);
  for (; list->mkid.cb; list = Behind(list)) size += list->mkid.cb;
  return size;
}

ITEMIDLIST* CopyIDList(const ITEMIDLIST* list) { return list ? MakeList(list, ItemBytes(list)) : nullptr; }

ITEMIDLIST* ConcatIDLists(const ITEMIDLIST* first, const ITEMIDLIST* second) {
  if (!first && !second) return nullptr;
  return MakeList(first, ItemBytes(first), second, ItemBytes(second));
}

void FreeIDList(ITEMIDLIST* list) { ShellAllocator()->Free(list); }

const ITEMIDLIST* NextIDListItem(const ITEMIDLIST* list) {
  if (!list || !list->mkid.cb) return nullptr;
  const ITEMIDLIST* next = Behind(list);
  return next->mkid.cb ? next : nullptr;
}

ITEMIDLIST* SplitIDListParent(const ITEMIDLIST* list, ITEMIDLIST** last) {
  if (last) *last = nullptr;
  if (!list) return nullptr;
  const ITEMIDLIST* item = list;
  while (const ITEMIDLIST* next = NextIDListItem(item)) item = next;
  if (last) *last = CopyFirstIDListItem(item);
  return MakeList(list, reinterpret_cast<const uint8_t*>(item) - reinterpret_cast<const uint8_t*>(list));
}

const ITEMIDLIST* SkipCommonIDListPrefix(const ITEMIDLIST* list, const ITEMIDLIST* prefix) {
  if (!list || !prefix) return list;
  auto isSame = [](const SHITEMID& a, const SHITEMID& b) {
    auto* bytes = reinterpret_cast<const uint8_t*>(&a);
    return a.cb == b.cb && std::equal(bytes, bytes + a.cb, reinterpret_cast<const uint8_t*>(&b));
  };
  while (list->mkid.cb && isSame(list->mkid, prefix->mkid)) {
    list = Behind(list);
    prefix = Behind(prefix);
  }
  return list;
}

ITEMIDLIST* CopyFirstIDListItem(const ITEMIDLIST* list) {
  return list ? MakeList(list, list->mkid.cb) : nullptr;
}

BOOL AreIDListsEqual(const ITEMIDLIST* first, const ITEMIDLIST* second) {
  auto desktop = Desktop();
  if (!first || !second || !desktop) return FALSE;
  return static_cast<WORD>(desktop->CompareIDs(0, first, second)) == 0;
}

ITEMIDLIST* PathToIDList(const char16_t* path, ULONG* attributes) {
  auto desktop = Desktop();
  return desktop ? ParseDisplayNameInFolder(desktop.Get(), path, attributes) : nullptr;
}

ITEMIDLIST* ParseDisplayNameInFolder(IShellFolder* folder, const char16_t* path, ULONG* attributes) {
  if (!folder || !path || std::u16string_view(path).size() > kLongestPath) return nullptr;
  ITEMIDLIST* list = nullptr;
  HRESULT result = folder->ParseDisplayName(nullptr, nullptr, path, nullptr, &list, attributes);
  return SUCCEEDED(result) ? list : nullptr;
}

char16_t* GetDisplayNameInFolder(IShellFolder* folder, const ITEMIDLIST* item, DWORD flags) {
  STRRET name{};
  if (!folder || !item || FAILED(folder->GetDisplayNameOf(item, flags, &name))) return nullptr;
  switch (name.uType) {
    case STRRET_WSTR: {
      char16_t* copy = DuplicateStringW(name.pOleStr);
      CoTaskMemFree(name.pOleStr);
      return copy;
    }
    case STRRET_OFFSET:
      if (name.uOffset >= item->mkid.cb) return nullptr;
      return CopyAnsiText(reinterpret_cast<const char*>(item) + name.uOffset, item->mkid.cb - name.uOffset);
    case STRRET_CSTR: return CopyAnsiText(name.cStr, sizeof name.cStr);
    default: return nullptr;
  }
}

BOOL GetChildAttributes(const ITEMIDLIST* folder, UINT count, const ITEMIDLIST** children,
                        ULONG* attributes) {
  if (!attributes) return FALSE;
  ComPtr<IShellFolder> parent(BindToShellFolder(folder));
  if (!parent) {
    *attributes = 0;
    return FALSE;
  }
  return SUCCEEDED(parent->GetAttributesOf(count, children, attributes));
}

IShellFolder* BindToShellFolder(const ITEMIDLIST* list) {
  auto desktop = Desktop();
  if (!list || !desktop) return nullptr;
  ComPtr<IShellFolder> folder;
  if (SUCCEEDED(desktop->BindToObject(list, nullptr, IID_IShellFolder, folder.PutVoid())))
    return folder.Detach();

  // The desktop can't be bound to itself.
  ITEMIDLIST* own = nullptr;
  SHGetSpecialFolderLocation(nullptr, CSIDL_DESKTOP, &own);
  OwnedList ownList(own);
  return AreIDListsEqual(list, own) ? desktop.Detach() : nullptr;
}

IShellFolder* PathToShellFolder(const char16_t* path) {
  OwnedList list(PathToIDList(path, nullptr));
  return list ? BindToShellFolder(list.get()) : nullptr;
}
