/*
 * Tests reading shortcuts: binary .lnk files and .url text files. The small builders put a .lnk
 * together piece by piece, working out each size and offset from the texts given, so that a test
 * can join the pieces in file order or damage one on purpose. TargetOf writes the result to a
 * file, loads it through the COM interfaces and turns the outcome into a text. A damaged file has
 * to be refused as a whole rather than give some other target.
 */
#include "platform/shell/ShellLink.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::ComPtr;
using tests::TempFolder;

// Shortcuts laid out by hand, as other programs write them.
struct Bytes : std::string {
  // Lowest byte first: U16(0x501F) appends 1F 50. Bits beyond size are dropped.
  Bytes& Number(uint64_t value, int size) {
    for (int i = 0; i < size; ++i) push_back(static_cast<char>(value >> 8 * i));
    return *this;
  }
  Bytes& U16(uint64_t value) { return Number(value, 2); }
  Bytes& U32(uint64_t value) { return Number(value, 4); }
  Bytes& Narrow(const std::string& text) {
    append(text).push_back(0);
    return *this;
  }
  Bytes& Wide(const std::u16string& text) {
    for (char16_t c : text) U16(c);
    return U16(0);
  }
};

// Flags in the header that tell which parts follow. The parts stand in this order, except
// kUnicode, which only says that the texts are wide.
enum { kItems = 1, kLocation = 2, kDescription = 4, kRelativePath = 8, kUnicode = 0x80 };

Bytes Header(uint32_t parts) {
  Bytes bytes;
  bytes.U32(76).U32(0x21401).U32(0).U32(0xC0).U32(0x46000000).U32(parts).U32(0x20);
  // The seven numbers take 28 bytes; zeros fill up to the 76 that the first number states.
  bytes.append(76 - bytes.size(), 0);
  return bytes;
}

// 17 bytes, as the first number says: four numbers and an empty label at offset 16. The location
// builders count on this length.
Bytes Volume() { return Bytes().U32(17).U32(3).U32(0x12345678).U32(16).Number(0, 1); }

Bytes NarrowLocation(const std::string& base, const std::string& rest) {
  // Places are counted from the start of the location. With "C:\pics\" and "a.jpg" the base is at
  // 28 + 17 = 45, the rest at 45 + 8 + 1 = 54, and the whole has 60 bytes.
  uint32_t basePlace = 28 + 17, restPlace = basePlace + base.size() + 1;
  Bytes bytes;
  bytes.U32(restPlace + rest.size() + 1).U32(28).U32(1).U32(28).U32(basePlace).U32(0).U32(restPlace);
  bytes += Volume();
  return bytes.Narrow(base).Narrow(rest);
}

Bytes WideLocation(const std::string& narrow, const std::u16string& wide) {
  // For "C:\?.jpg" and its wide form of 9 characters: narrow text at 53, its empty rest at 62,
  // wide text at 63, its empty rest at 83, end at 85. The longer header of 36 bytes has room for
  // the two wide places.
  uint32_t narrowPlace = 36 + 17, widePlace = narrowPlace + narrow.size() + 2,
           end = widePlace + wide.size() * 2 + 4;
  Bytes bytes;
  bytes.U32(end)
      .U32(36)
      .U32(1)
      .U32(36)
      .U32(narrowPlace)
      .U32(0)
      .U32(widePlace - 1)
      .U32(widePlace)
      .U32(end - 2);
  bytes += Volume();
  return bytes.Narrow(narrow).Narrow("").Wide(wide).Wide(u"");
}

Bytes ShareLocation(const std::string& share, const std::string& rest) {
  // The share's own record follows the header of 28 bytes: 20 bytes of numbers, then the name.
  // There is no volume and no base path, so their places are 0.
  uint32_t restPlace = 28 + 20 + share.size() + 1;
  Bytes bytes;
  bytes.U32(restPlace + rest.size() + 1).U32(28).U32(2).U32(0).U32(0).U32(28).U32(restPlace);
  bytes.U32(20 + share.size() + 1).U32(0).U32(20).U32(0).U32(0x20000);
  return bytes.Narrow(share).Narrow(rest);
}

Bytes Item(const Bytes& content) {
  Bytes item;
  // The size counts its own two bytes.
  item.U16(content.size() + 2);
  item += content;
  return item;
}

// The computer, drive C:, a folder of the oldest kind and a file with a wide name as well.
Bytes Items() {
  Bytes computer, drive, folder, file;
  computer.Number(0x501F, 2).U32(0x20D04FE0).U32(0x1069'3AEA).U32(0x0008D8A2).U32(0x9D30302B);
  drive.Number(0x2F, 1).append("C:\\");
  drive.append(19, 0);
  folder.U16(0x31).U32(0).U32(0).U16(0x10).Narrow("pics");
  file.U16(0x32).U32(7).U32(0).U16(0x20).Narrow("NAVE~1.JPG").Number(0, 1);
  // Offsets in an item count from its size field, which Item adds later, hence the 2. The zero
  // byte after the short name makes the length even: 24 bytes, so the block starts at 26.
  uint32_t block = file.size() + 2;
  // The block has 20 bytes of numbers, 16 for seven wide characters with their terminator, and 2
  // at the end that repeat where the block starts. Its name is expected in the path instead of the
  // short one.
  file.U16(20 + 16 + 2).U16(3).U32(0xBEEF0004).U32(0).U32(0).U16(20).U16(0).Wide(u"naïve.j").U16(block);
  Bytes items;
  for (auto* content : {&computer, &drive, &folder, &file}) items += Item(*content);
  // An item of size 0 ends the list.
  return items.U16(0);
}

Bytes Sized(const Bytes& items) {
  Bytes bytes;
  // The size includes the closing zero of the list but not these two bytes.
  bytes.U16(items.size());
  bytes += items;
  return bytes;
}

Bytes Text(const std::u16string& text) {
  Bytes bytes;
  bytes.U16(text.size()).Wide(text);
  // These texts carry their length in characters and no terminator, so the one Wide added is cut
  // off: "A" becomes 01 00 41 00.
  bytes.resize(bytes.size() - 2);
  return bytes;
}

std::string Joined(std::initializer_list<std::string> parts) {
  std::string whole;
  for (auto& part : parts) whole += part;
  return whole;
}

// What GetPath says of a file with these bytes, or how it fails.
std::string TargetOf(const TempFolder& folder, const std::string& bytes) {
  // Each call overwrites the same file, so the cases must run one after another.
  tests::WriteText(folder.path + "/a.lnk", bytes);
  ComPtr<IShellLinkW> link;
  ComPtr<IPersistFile> file;
  EXPECT_EQ(CoCreateInstance(CLSID_ShellLink, nullptr, CLSCTX_INPROC_SERVER, IID_IShellLinkW, link.PutVoid()),
            S_OK);
  EXPECT_EQ(link->QueryInterface(IID_IPersistFile, file.PutVoid()), S_OK);
  // Loading has to find the damage; "failed" would mean that it came out only when the path was
  // asked for.
  if (FAILED(file->Load((folder.Drive() + u"\\a.lnk").c_str(), STGM_READ))) return "damaged";
  char16_t path[MAX_PATH];
  HRESULT result = link->GetPath(path, MAX_PATH, nullptr, 0);
  return result == S_OK ? platform::Utf8(path) : result == S_FALSE ? "none" : "failed";
}

TEST(ShellLink, ReadsWhatOthersWrite) {
  TempFolder folder;
  std::string beside = platform::Utf8(folder.Drive());
  // Four zero bytes close a complete file. Some of the cases leave them out and must be read all
  // the same.
  std::string end(4, 0);
  // A list that is well formed but begins with another object than the computer, so it leads to no
  // path.
  Bytes someObject = Item(Bytes().U16(0x501F).U32(0x21EC2020).U32(0).U32(0).U32(0)).U16(0);
  // Where both are present, the path of the location wins over the items. A relative path is
  // resolved against the folder of the shortcut, with "." and ".." worked out. The damaged cases
  // claim sizes or places beyond the bytes that are there.
  struct {
    const char* name;
    std::string bytes, target;
  } rows[] = {
      {"narrow path", Joined({Header(kLocation), NarrowLocation("D:\\pics\\a.jpg", ""), end}),
       "D:\\pics\\a.jpg"},
      {"path in two parts", Joined({Header(kLocation), NarrowLocation("C:\\pics\\", "a.jpg")}),
       "C:\\pics\\a.jpg"},
      {"wide path", Joined({Header(kLocation), WideLocation("C:\\?.jpg", u"C:\\照片.jpg"), end}),
       "C:\\照片.jpg"},
      {"share", Joined({Header(kLocation), ShareLocation("\\\\nas\\pics", "a.jpg")}), "\\\\nas\\pics\\a.jpg"},
      {"items only", Joined({Header(kItems), Sized(Items()), end}), "C:\\pics\\naïve.j"},
      {"items and path", Joined({Header(kItems | kLocation), Sized(Items()), NarrowLocation("C:\\a", "")}),
       "C:\\a"},
      {"relative path",
       Joined({Header(kDescription | kRelativePath | kUnicode), Text(u"A"), Text(u".\\b\\..\\ä.jpg")}),
       beside + "\\ä.jpg"},
      {"no file", Joined({Header(kItems), Sized(someObject), end}), "none"},
      {"nothing in it", Header(0), "none"},
      {"empty file", "", "damaged"},
      {"another file", std::string(200, 'x'), "damaged"},
      {"items past the end", Joined({Header(kItems), Bytes().U16(0xFFFF), Items()}), "damaged"},
      {"item past the list", Joined({Header(kItems), Sized(Bytes().U16(0xFFF0).U16(0)), end}), "damaged"},
      {"endless location", Joined({Header(kLocation), Bytes().U32(0xFFFFFFFF), std::string(60, 0)}),
       "damaged"},
      {"text far away",
       Joined({Header(kLocation), Bytes().U32(28).U32(28).U32(1).U32(28).U32(0x7FFFFFFF).U32(0).U32(9)}),
       "damaged"},
      {"endless text", Joined({Header(kRelativePath | kUnicode), Bytes().U16(0xFFFF), "a"}), "damaged"},
  };
  for (auto& row : rows) EXPECT_EQ(TargetOf(folder, row.bytes), row.target) << row.name;
}

TEST(ShellLink, GivesNoOtherTargetWhenCutShort) {
  TempFolder folder;
  // The closing zeros are left out, so the file ends with its location and every shorter length
  // lacks something needed.
  std::string whole =
      Joined({Header(kItems | kLocation), Sized(Items()), WideLocation("C:\\b.jpg", u"C:\\b.jpg")});
  ASSERT_EQ(TargetOf(folder, whole), "C:\\b.jpg");
  // From some length on the items are complete and would lead to "C:\pics\naïve.j"; a cut location
  // must not fall back on them.
  for (size_t size = 0; size < whole.size(); ++size)
    EXPECT_EQ(TargetOf(folder, whole.substr(0, size)), "damaged") << size;
}

TEST(ShellLink, ReadsTheAddressOfAnInternetShortcut) {
  TempFolder folder;
  // The address contains a "=" itself, so only the first one in the line separates name and value.
  tests::WriteText(folder.path + "/a.url", "[InternetShortcut]\r\nURL=https://example.org/?a=b\r\n");
  ComPtr<IUniformResourceLocatorW> locator;
  ComPtr<IPersistFile> file;
  ASSERT_EQ(CoCreateInstance(CLSID_InternetShortcut, nullptr, CLSCTX_INPROC_SERVER,
                             IID_IUniformResourceLocatorW, locator.PutVoid()),
            S_OK);
  ASSERT_EQ(locator->QueryInterface(IID_IPersistFile, file.PutVoid()), S_OK);
  // A failed Load must leave the object fit for the next one.
  EXPECT_TRUE(FAILED(file->Load((folder.Drive() + u"\\none.url").c_str(), STGM_READ)));
  ASSERT_EQ(file->Load((folder.Drive() + u"\\a.url").c_str(), STGM_READ), S_OK);
  char16_t* address = nullptr;
  ASSERT_EQ(locator->GetURL(&address), S_OK);
  EXPECT_EQ(platform::Utf8(address), "https://example.org/?a=b");
  // GetURL allocates the text, and the caller has to free it.
  CoTaskMemFree(address);
}

}  // namespace
