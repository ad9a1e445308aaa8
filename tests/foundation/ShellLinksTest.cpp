/*
 * Checks shortcuts by writing them into a temporary folder and resolving them again. They are made
 * from a path or an item list, or written as internet shortcuts, and come back as a path, a URL or
 * an item list. Resolve wraps the call for tests that want text; one test calls ResolveShellLink
 * itself to get the list.
 */
#include "foundation/shell/ShellLinks.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>

#include "foundation/shell/IdLists.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

struct Answer {
  HRESULT result;
  std::string target;
};

// The target arrives as an array that the caller must delete[], which the unique_ptr takes over. A
// pointer that stayed null is reported as the word null, so that it can be told from empty text.
Answer Resolve(const std::u16string& shortcut, BOOL tryInternetShortcut = FALSE) {
  char16_t* text = nullptr;
  HRESULT result =
      ResolveShellLink(nullptr, shortcut.c_str(), &text, 0x10031, FALSE, tryInternetShortcut, nullptr);
  std::unique_ptr<char16_t[]> target(text);
  return {result, target ? platform::Utf8(text) : "null"};
}

TEST(ShellLinks, LeadBackToTheirFile) {
  tests::TempFolder folder;
  // Longer than the 260 characters that a path once had.
  std::string deep = folder.path + "/" + std::string(120, 'a') + "/" + std::string(120, 'b');
  std::filesystem::create_directories(deep);
  std::u16string shortcut = folder.Drive() + u"\\a.lnk";
  // One name outside ASCII and one with a blank; the second pass writes over the shortcut of the
  // first.
  for (std::string name : {"/照片.jpg", "/a b.jpg"}) {
    tests::WriteText(folder.path + name, "");
    std::u16string target = platform::DrivePath(folder.path + name);
    ASSERT_EQ(CreateShortcutForPath(target.c_str(), shortcut.c_str(), u"A picture"), S_OK);
    Answer answer = Resolve(shortcut);
    EXPECT_EQ(answer.result, S_OK);
    EXPECT_EQ(answer.target, platform::Utf8(target));
  }

  platform::ComPtr<IShellFolder> parent(
      PathToShellFolder(platform::DrivePath(std::filesystem::path(deep).parent_path().native()).c_str()));
  ASSERT_TRUE(parent);
  // A single item relative to the parent. Joined behind the parent's own list it names the deep
  // folder.
  ITEMIDLIST* last = ParseDisplayNameInFolder(parent.Get(), std::u16string(120, u'b').c_str(), nullptr);
  ITEMIDLIST* first =
      PathToIDList(platform::DrivePath(std::filesystem::path(deep).parent_path().native()).c_str(), nullptr);
  ITEMIDLIST* whole = ConcatIDLists(first, last);
  EXPECT_EQ(CreateShortcutForIDList(whole, shortcut.c_str(), nullptr), S_OK);
  EXPECT_EQ(Resolve(shortcut).target, platform::Utf8(platform::DrivePath(deep)));
  // ConcatIDLists leaves its two inputs to the caller, so three lists are freed.
  for (ITEMIDLIST* list : {first, last, whole}) FreeIDList(list);

  // No file lies at this path, since the x is only added to the name.
  EXPECT_EQ(CreateShortcutForPath((shortcut + u"x").c_str(), shortcut.c_str(), nullptr), E_FAIL);
}

TEST(ShellLinks, GiveTheItemsOfWhatIsNoFile) {
  tests::TempFolder folder;
  std::u16string shortcut = folder.Drive() + u"\\a.lnk";
  // One item and the end mark: the size 6 counts its own two bytes and the four after it, then two
  // zero bytes close the list. The explicit length 8 is needed because of the embedded zeros.
  std::string bytes("\x06\0\x71\0ab\0\0", 8);
  auto* object = reinterpret_cast<const ITEMIDLIST*>(bytes.data());
  ASSERT_EQ(CreateShortcutForIDList(object, shortcut.c_str(), nullptr), S_OK);
  // The link can be read, as the next call shows, but it has no path to give.
  EXPECT_EQ(Resolve(shortcut).result, S_FALSE);

  char16_t* target = nullptr;
  ITEMIDLIST* list = nullptr;
  EXPECT_EQ(ResolveShellLink(nullptr, shortcut.c_str(), &target, 0, TRUE, FALSE, &list), S_OK);
  EXPECT_EQ(target, nullptr);
  ASSERT_EQ(GetIDListSize(list), bytes.size());
  EXPECT_EQ(std::string(reinterpret_cast<char*>(list), bytes.size()), bytes);
  FreeIDList(list);
}

TEST(ShellLinks, ReadInternetShortcutsOnlyWhenAsked) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/a.url", "[InternetShortcut]\r\nURL=https://example.org/\r\n");
  tests::WriteText(folder.path + "/b.url", "[InternetShortcut]\r\n");
  std::u16string with = folder.Drive() + u"\\a.url", without = folder.Drive() + u"\\b.url";

  EXPECT_EQ(Resolve(with, TRUE).result, S_OK);
  EXPECT_EQ(Resolve(with, TRUE).target, "https://example.org/");
  EXPECT_TRUE(FAILED(Resolve(with, FALSE).result));
  EXPECT_EQ(Resolve(with, FALSE).target, "null");
  // A file without a URL line fails even when internet shortcuts are allowed.
  EXPECT_EQ(Resolve(without, TRUE).result, E_FAIL);
  EXPECT_TRUE(FAILED(Resolve(folder.Drive() + u"\\none.lnk", TRUE).result));
}

}  // namespace
