/*
 * Cuts, joins and compares shell item lists and turns them into paths and back. Such a list is a
 * row of items, each led by a 16-bit size that counts itself, with a size of 0 at the end. The
 * first test builds lists from letters to check the plain memory work; the later ones take real
 * files through the shell folders. Functions that build a list give it to the caller, who holds it
 * in Owned, while NextIDListItem and SkipCommonIDListPrefix point into the list they were given.
 */
#include "foundation/shell/IdLists.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <memory>

#include "platform/ComObject.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

struct Deleter {
  void operator()(ITEMIDLIST* list) const { FreeIDList(list); }
};
using Owned = std::unique_ptr<ITEMIDLIST, Deleter>;

// A list with an item for each letter, as long as the letter's place in the alphabet.
struct Letters {
  std::string bytes;

  explicit Letters(const std::string& letters) {
    for (char c : letters) {
      // The size is the letter's place plus the two bytes of the size itself, low byte first: a
      // gives 3 and one byte of text, c gives 5 and three.
      bytes += static_cast<char>(c - 'a' + 3);
      bytes += '\0';
      bytes.append(c - 'a' + 1, c);
    }
    bytes.append(2, 0);
  }
  // The pointer is good only while this object lives. A temporary lasts to the end of the full
  // expression, which is enough for a call.
  operator const ITEMIDLIST*() const { return reinterpret_cast<const ITEMIDLIST*>(bytes.data()); }
};

std::string Show(const ITEMIDLIST* list) {
  if (!list) return "null";
  std::string letters;
  // Reads the low size byte alone, which suffices for the short items made above, and takes the
  // first byte after the size as the letter.
  for (auto* at = reinterpret_cast<const char*>(list); *at; at += *at) letters += at[2];
  return letters;
}

std::string Path(const ITEMIDLIST* list) {
  // The desktop is the root of the shell's names, so a full list can be resolved from there.
  platform::ComPtr<IShellFolder> desktop;
  SHGetDesktopFolder(desktop.Put());
  std::unique_ptr<char16_t[]> name(GetDisplayNameInFolder(desktop.Get(), list, SHGDN_FORPARSING));
  return name ? platform::Utf8(name.get()) : "null";
}

TEST(IdLists, AreCutAndJoined) {
  EXPECT_EQ(GetIDListSize(nullptr), 0u);
  EXPECT_EQ(GetIDListSize(Letters("")), 2u);
  EXPECT_EQ(GetIDListSize(Letters("ac")), 3u + 5 + 2);
  EXPECT_EQ(Show(Owned(CopyIDList(Letters("abc"))).get()), "abc");
  EXPECT_EQ(CopyIDList(nullptr), nullptr);
  EXPECT_EQ(Show(Owned(CopyFirstIDListItem(Letters("bc"))).get()), "b");

  EXPECT_EQ(Show(Owned(ConcatIDLists(Letters("ab"), Letters("c"))).get()), "abc");
  EXPECT_EQ(Show(Owned(ConcatIDLists(nullptr, Letters("c"))).get()), "c");
  EXPECT_EQ(Show(Owned(ConcatIDLists(Letters("ab"), nullptr)).get()), "ab");
  EXPECT_EQ(ConcatIDLists(nullptr, nullptr), nullptr);

  EXPECT_EQ(Show(NextIDListItem(Letters("abc"))), "bc");
  // At the end the answer is null and not an empty list.
  EXPECT_EQ(NextIDListItem(Letters("a")), nullptr);
  EXPECT_EQ(NextIDListItem(Letters("")), nullptr);

  struct {
    // A single item has an empty list as its parent, and an empty list splits into two empty ones,
    // not into null.
    std::string list, parent, last;
  } splits[] = {{"abc", "ab", "c"}, {"a", "", "a"}, {"", "", ""}};
  for (auto& row : splits) {
    ITEMIDLIST* last = nullptr;
    // Both halves are new lists that the caller has to free.
    Owned parent(SplitIDListParent(Letters(row.list), &last));
    EXPECT_EQ(Show(parent.get()), row.parent) << row.list;
    EXPECT_EQ(Show(Owned(last).get()), row.last) << row.list;
  }

  struct {
    // Skipping stops at the first item that differs: abc and ax share a, which leaves bc. A longer
    // prefix uses up the list and leaves an empty one.
    std::string list, prefix, rest;
  } skips[] = {{"abcd", "ab", "cd"}, {"ab", "abcd", ""}, {"abc", "ax", "bc"}, {"a", "b", "a"}};
  for (auto& row : skips) {
    Letters list(row.list), prefix(row.prefix);
    EXPECT_EQ(Show(SkipCommonIDListPrefix(list, prefix)), row.rest) << row.list;
  }
}

TEST(IdLists, StandForFiles) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/照片 a.jpg", "");
  std::u16string path = folder.Drive() + u"\\照片 a.jpg";

  // The caller passes the attributes it asks about and gets back those that apply; a picture is no
  // folder, so that bit goes.
  ULONG attributes = SFGAO_FOLDER | SFGAO_FILESYSTEM;
  Owned file(PathToIDList(path.c_str(), &attributes));
  ASSERT_TRUE(file);
  EXPECT_EQ(attributes, SFGAO_FILESYSTEM);
  EXPECT_EQ(Path(file.get()), platform::Utf8(path));
  EXPECT_FALSE(PathToIDList((path + u"x").c_str(), nullptr));
  // The repeated separators make the path too long, although they name nothing new.
  EXPECT_FALSE(PathToIDList((folder.Drive() + std::u16string(260, u'\\')).c_str(), nullptr));

  ITEMIDLIST* last = nullptr;
  Owned parent(SplitIDListParent(file.get(), &last));
  Owned name(last), same(PathToIDList(folder.Drive().c_str(), nullptr));
  EXPECT_TRUE(AreIDListsEqual(parent.get(), same.get()));
  EXPECT_FALSE(AreIDListsEqual(parent.get(), file.get()));
  EXPECT_FALSE(AreIDListsEqual(parent.get(), nullptr));

  platform::ComPtr<IShellFolder> bound(BindToShellFolder(parent.get()));
  ASSERT_TRUE(bound);
  // The last item means something only to the folder that holds it, hence the bound parent and not
  // the desktop.
  std::unique_ptr<char16_t[]> shown(GetDisplayNameInFolder(bound.Get(), name.get(), SHGDN_NORMAL));
  EXPECT_EQ(platform::Utf8(shown.get()), "照片 a.jpg");
  Owned child(ParseDisplayNameInFolder(bound.Get(), u"照片 a.jpg", nullptr));
  Owned whole(ConcatIDLists(parent.get(), child.get()));
  EXPECT_EQ(Path(whole.get()), platform::Utf8(path));
  EXPECT_FALSE(ParseDisplayNameInFolder(bound.Get(), u"..\\..", nullptr));

  const ITEMIDLIST* children[] = {name.get()};
  attributes = SFGAO_FOLDER | SFGAO_FILESYSTEM;
  EXPECT_TRUE(GetChildAttributes(parent.get(), 1, children, &attributes));
  EXPECT_EQ(attributes, SFGAO_FILESYSTEM);

  // The lists outlive the files they stand for. Asking about them now has to fail and clear the
  // attributes, which still held a value from before.
  std::filesystem::remove_all(folder.path);
  EXPECT_FALSE(GetChildAttributes(parent.get(), 1, children, &attributes));
  EXPECT_EQ(attributes, 0u);
  EXPECT_FALSE(BindToShellFolder(parent.get()));
}

TEST(IdLists, TheDesktopIsAFolderToo) {
  ITEMIDLIST* own = nullptr;
  ASSERT_EQ(SHGetSpecialFolderLocation(nullptr, CSIDL_DESKTOP, &own), S_OK);
  Owned desktop(own), drive(PathToIDList(u"C:\\", nullptr));
  // The desktop's own list is empty, so there is no item to bind to and the desktop folder itself
  // must be returned.
  platform::ComPtr<IShellFolder> folder(BindToShellFolder(desktop.get()));
  ASSERT_TRUE(folder);
  std::unique_ptr<char16_t[]> name(GetDisplayNameInFolder(folder.Get(), drive.get(), SHGDN_NORMAL));
  EXPECT_EQ(platform::Utf8(name.get()), "C:\\");
}

// Other folders may answer with narrow names.
class NarrowFolder : public platform::ComObject<IShellFolder> {
 public:
  HRESULT ParseDisplayName(HWND, IUnknown*, const char16_t*, ULONG*, ITEMIDLIST**, ULONG*) override {
    return E_NOTIMPL;
  }
  HRESULT BindToObject(const ITEMIDLIST*, IUnknown*, const GUID&, void**) override { return E_NOTIMPL; }
  HRESULT CompareIDs(LPARAM, const ITEMIDLIST*, const ITEMIDLIST*) override { return E_NOTIMPL; }
  HRESULT GetAttributesOf(UINT, const ITEMIDLIST**, ULONG*) override { return E_NOTIMPL; }
  HRESULT GetDisplayNameOf(const ITEMIDLIST*, DWORD form, STRRET* name) override {
    // The requested form doubles as the kind of answer, which lets the test choose between a name
    // inside the item and one inside the STRRET.
    name->uType = form;
    if (form == STRRET_OFFSET) name->uOffset = 3;
    if (form == STRRET_CSTR) std::strcpy(name->cStr, "ä");
    return S_OK;
  }
};

TEST(IdLists, NarrowNamesBecomeWide) {
  platform::ComPtr<IShellFolder> folder(new NarrowFolder);
  // The item d is 6 bytes long: two of size and four letters. Offset 3 counts from the start of
  // the item and so skips one letter, leaving three.
  std::unique_ptr<char16_t[]> inItem(GetDisplayNameInFolder(folder.Get(), Letters("d"), STRRET_OFFSET));
  std::unique_ptr<char16_t[]> inPlace(GetDisplayNameInFolder(folder.Get(), Letters("d"), STRRET_CSTR));
  EXPECT_EQ(platform::Utf8(inItem.get()), "ddd");  // the item ends without a zero
  EXPECT_EQ(platform::Utf8(inPlace.get()), "ä");
}

}  // namespace
