/*
 * Checks the registry key class and the functions that copy and delete whole trees. The fixture
 * points the registry at a file in a temporary folder, so the tests share no keys. Values are
 * written through one key and often read through another, or as raw bytes, to see what was really
 * stored. The later tests cover keys with a second place to read and write, lists of texts, names
 * of any length, and trees copied into themselves.
 */
#include "foundation/registry/RegistryKey.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/registry/RegistryTree.h"
#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf8;

class RegistryKey : public testing::Test {
 protected:
  RegistryKey() { platform::SetRegistryFile(m_folder.path + "/registry.db"); }
  ~RegistryKey() override {
    // These settings belong to the process, not the fixture, so each test has to undo them. It
    // happens before m_folder is destroyed, as members go after this body.
    platform::SetMachineKeysReadOnly(false);
    platform::SetRegistryFile("");
  }

  // Gives the type, a colon and the raw bytes, so "3:" starts a REG_MULTI_SZ. The first query has
  // no buffer and only asks for type and size.
  static std::string Bytes(const CRegistryKey& key, const char16_t* name) {
    DWORD size = 0, type = 0;
    if (auto result = key.QueryValueEx(name, &type, nullptr, &size))
      return "failed: " + std::to_string(result);
    auto data = key.QueryValueAlloc(name, &size);
    return std::to_string(type) + ":" + std::string(reinterpret_cast<char*>(data.get()), size);
  }

  template <class Character>
  static std::string Join(const Table<Character>& texts) {
    // Ends each text with a semicolon instead of putting one between two, so that an empty text in
    // a list can be seen: "a;;b;" has three.
    std::string joined;
    for (int i = 0; i < texts.m_nCount; ++i) {
      if constexpr (sizeof(Character) == 1)
        joined += texts.GetAt(i);
      else
        joined += Utf8(texts.GetAt(i));
      joined += ';';
    }
    return joined;
  }

  tests::TempFolder m_folder;
};

TEST_F(RegistryKey, ReadsWhatItWrote) {
  CRegistryKey parent(HKEY_CURRENT_USER, u"Software\\Test");
  {
    CRegistryKey key(parent, u"Below\\Deeper");
    // The highest bit is set, which would expose a signed conversion on the way.
    EXPECT_EQ(key.SetDWORD(u"number", 0x80000001), 0);
    EXPECT_EQ(key.SetQWORD(u"large", 1ull << 40), 0);
    EXPECT_EQ(key.SetString(u"text", u"上传"), 0);
    EXPECT_EQ(key.SetStringA(u"narrow", "é"), 0);
  }
  CRegistryKey key(HKEY_CURRENT_USER, u"Software\\Test\\Below\\Deeper");
  EXPECT_EQ(key.QueryDWORD(u"number", 5), 0x80000001);
  EXPECT_EQ(key.QueryQWORD(u"large", 5), 1ull << 40);
  // Eight bytes don't fit a DWORD, so the default is returned and not the lower half.
  EXPECT_EQ(key.QueryDWORD(u"large", 5), 5u);
  EXPECT_EQ(key.QueryDWORD(u"none", 5), 5u);
  DWORD size = 0;
  EXPECT_EQ(Utf8(key.QueryStringAlloc(u"text", &size).get()), "上传");
  // The size is in bytes and includes the terminator: three characters of two bytes.
  EXPECT_EQ(size, 6u);
  EXPECT_EQ(Utf8(key.QueryStringAlloc(u"narrow").get()), "é");
  char narrow[8];
  size = sizeof narrow;
  EXPECT_EQ(key.QueryValueA(u"narrow", narrow, &size), 0);
  EXPECT_STREQ(narrow, "é");
  EXPECT_EQ(key.QueryStringAlloc(u"none", &size), nullptr);
  // A failed query must reset the size, which still holds a number from before.
  EXPECT_EQ(size, 0u);
  EXPECT_EQ(key.DeleteValue(u"text"), 0);
  EXPECT_EQ(key.QueryStringAlloc(u"text"), nullptr);

  // What others stored: a number with three bytes, a text without its terminator.
  key.SetBinary(u"short", "\1\2\3", 3);
  // The lowest byte comes first, and the absent fourth counts as zero.
  EXPECT_EQ(key.QueryDWORD(u"short", 5), 0x030201u);
  // The three bytes are 61 00 62 and end in the middle of the b. Only zeros behind them complete
  // the letter and end the text, while the size stays that of the stored bytes.
  key.SetValue(u"open", u"ab", 3, REG_SZ);
  auto text = key.QueryStringAlloc(u"open", &size);
  EXPECT_EQ(size, 3u);
  EXPECT_EQ(Utf8(text.get()), "ab");
}

TEST_F(RegistryKey, StaysReadableWhereWritingIsRefused) {
  // Has to be written before the machine's keys become read-only, or there would be nothing to
  // read below.
  CRegistryKey(HKEY_LOCAL_MACHINE, u"Software\\Shared").SetDWORD(u"v", 7);
  platform::SetMachineKeysReadOnly(true);
  // The first key exists and must still open for reading; the second can't be created, so its
  // queries fall back to the default.
  CRegistryKey key(HKEY_LOCAL_MACHINE, u"Software\\Shared"), missing(HKEY_LOCAL_MACHINE, u"Software\\New");
  EXPECT_EQ(key.QueryDWORD(u"v", 0), 7u);
  EXPECT_EQ(key.SetDWORD(u"v", 8), ERROR_CANTWRITE);
  EXPECT_EQ(key.DeleteValue(u"v"), ERROR_CANTWRITE);
  EXPECT_EQ(missing.QueryDWORD(u"v", 5), 5u);
}

TEST_F(RegistryKey, KeepsAValueInOnePlaceOnly) {
  CRegistryKey second(HKEY_CURRENT_USER, u"Second"), key;
  ASSERT_EQ(key.OpenFallbackReadKey(HKEY_CURRENT_USER, u"Second"), 0);
  ASSERT_EQ(key.CreateFallbackWriteKey(HKEY_CURRENT_USER, u"Second"), 0);
  EXPECT_EQ(key.SetDWORD(u"v", 1), 0);  // nothing else takes it
  EXPECT_EQ(second.QueryDWORD(u"v", 0), 1u);
  EXPECT_EQ(key.QueryDWORD(u"v", 0), 1u);

  // From here on First takes precedence for writing and reading, with Second behind it.
  ASSERT_EQ(key.CreateWriteKey(HKEY_CURRENT_USER, u"First"), 0);
  ASSERT_EQ(key.OpenReadKey(HKEY_CURRENT_USER, u"First"), 0);
  // First has no such value yet, so the one in Second is found.
  EXPECT_EQ(key.QueryDWORD(u"v", 0), 1u);
  EXPECT_EQ(key.SetDWORD(u"v", 2), 0);
  EXPECT_EQ(key.QueryDWORD(u"v", 0), 2u);
  // Writing to First also removed the older value from Second, so 0 is the default.
  EXPECT_EQ(second.QueryDWORD(u"v", 0), 0u);

  // A first value that doesn't fit must not shrink the room for the second.
  second.SetBinary(u"long", "12", 2);
  // Six bytes are too many for the four in data, so the query moves on to the two bytes in Second.
  CRegistryKey(HKEY_CURRENT_USER, u"First").SetBinary(u"long", "123456", 6);
  char data[4];
  DWORD size = 4;
  EXPECT_EQ(key.QueryBinary(u"long", data, &size), 0);
  EXPECT_EQ(size, 2u);
  // Nor may it make room that isn't there.
  second.SetBinary(u"long", "ABCDE", 5);
  size = 4;
  // A size left at 6 by the first attempt would let these five bytes run over the end of data.
  EXPECT_EQ(key.QueryBinary(u"long", data, &size), ERROR_MORE_DATA);

  // All four places are the same key here, so removing the value from the other place must not
  // delete the one just written.
  CRegistryKey same(HKEY_CURRENT_USER, HKEY_CURRENT_USER, HKEY_CURRENT_USER, HKEY_CURRENT_USER, u"Same");
  EXPECT_EQ(same.SetDWORD(u"v", 3), 0);
  EXPECT_EQ(CRegistryKey(HKEY_CURRENT_USER, u"Same").QueryDWORD(u"v", 0), 3u);
}

TEST_F(RegistryKey, ReadsTextListsToTheirEndAndNoFurther) {
  CRegistryKey key(HKEY_CURRENT_USER, u"Lists");
  // Lengths are given because the texts contain zeros. In the second row the narrow reader stops
  // at the empty text, while the wide one keeps it and goes on to the b. The fourth row has no
  // terminator and its text is still returned.
  struct {
    std::string stored, narrow;
    std::u16string wideStored;
    std::string wide;
  } rows[] = {{{"a\0b\0\0", 5}, "a;b;", {u"a\0b\0\0", 5}, "a;b;"},
              {{"a\0\0b\0\0", 6}, "a;", {u"a\0\0b\0\0", 6}, "a;;b;"},
              {{"\0", 1}, "", {u"\0", 1}, ""},
              {"ab", "ab;", u"ab", "ab;"},
              {"", "", u"", ""}};
  for (auto& row : rows) {
    Table<char> narrow;
    Table<char16_t> wide;
    key.SetBinary(u"a", row.stored.data(), row.stored.size());
    key.SetBinary(u"w", row.wideStored.data(), row.wideStored.size() * 2);
    EXPECT_EQ(key.QueryMultiStringA(u"a", narrow), 0);
    EXPECT_EQ(key.QueryMultiStringW(u"w", wide), 0);
    EXPECT_EQ(Join(narrow), row.narrow) << row.stored;
    EXPECT_EQ(Join(wide), row.wide) << row.stored;

    key.SetMultiStringA(u"a", narrow);
    key.SetMultiStringW(u"w", wide);
    // Writing back gives the same bytes only if the list was properly ended and both readers saw
    // the same texts. The 2 below stands for the type and colon in front.
    if (row.stored.ends_with('\0') && row.narrow == row.wide) {
      EXPECT_EQ(Bytes(key, u"a"), "3:" + row.stored);
      EXPECT_EQ(Bytes(key, u"w").size(), 2 + row.wideStored.size() * 2);
    }
  }
  key.SetMultiStringBinary(u"w", u"x\0yz\0\0more");
  // The list ends at the first double zero, so "more" is not stored. Six characters make twelve
  // bytes, plus the two in front.
  EXPECT_EQ(Bytes(key, u"w"), std::string("3:x\0\0\0y\0z\0\0\0\0\0", 14));
  key.SetBinary(u"odd", "abc", 3);
  Table<char16_t> texts;
  // Three bytes are no whole number of wide characters. That gives -1, unlike the system's code
  // for a value that doesn't exist.
  EXPECT_EQ(key.QueryMultiStringW(u"odd", texts), -1);
  EXPECT_EQ(key.QueryMultiStringW(u"none", texts), ERROR_FILE_NOT_FOUND);
}

TEST_F(RegistryKey, ListsNamesOfAnyLength) {
  std::u16string name(3000, u'n');
  CRegistryKey key(HKEY_CURRENT_USER, u"Names"), empty;
  // These temporaries are needed only because constructing them creates the subkeys.
  CRegistryKey(key, u"One"), CRegistryKey(key, u"Two");
  key.SetDWORD(name.c_str(), 1);
  key.SetDWORD(u"z", 1);
  Table<char16_t> keys, values, others;
  key.EnumSubKeys(keys);
  key.EnumValueNames(values);
  EXPECT_EQ(Join(keys), "One;Two;");
  EXPECT_EQ(Join(values), Utf8(name) + ";z;");
  // With nothing but a fallback key to read from, the names must come from there.
  empty.OpenFallbackReadKey(HKEY_CURRENT_USER, u"Names");
  empty.EnumSubKeys(others);
  EXPECT_EQ(Join(others), "One;Two;");
}

TEST_F(RegistryKey, CopiesAndDeletesTrees) {
  CRegistryKey(HKEY_CURRENT_USER, u"App\\Back\\Deep\\Deeper").SetString(u"v", u"text");
  // A value of no bytes, given as a null pointer, which the copies have to cope with.
  CRegistryKey(HKEY_CURRENT_USER, u"App").SetBinary(u"", nullptr, 0);
  HKEY app = nullptr;
  ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"App", 0, KEY_ALL_ACCESS, &app), 0);

  // Gives the error code if the key can't be opened, so "2" means it doesn't exist, or else the
  // type and first byte of its value, as in "1:t".
  auto value = [](const char16_t* path) {
    CRegistryKey key;
    LSTATUS result = key.OpenReadKey(HKEY_CURRENT_USER, path);
    return result ? std::to_string(result) : Bytes(key, u"v").substr(0, 3);
  };
  // The copy lies inside what is copied, twice, and its name begins like that of another key.
  EXPECT_EQ(CopyRegistryKeyTree(app, app, u"Backup\\1"), 0);
  EXPECT_EQ(value(u"App\\Backup\\1\\Back\\Deep\\Deeper"), "1:t");
  // The target must not be copied into itself. Back has to be copied all the same, though Backup
  // begins with its name.
  EXPECT_EQ(value(u"App\\Backup\\1\\Backup"), "2");
  // Names the target from another root this time, though it still lies below the source.
  EXPECT_EQ(CopyRegistryKeyTree(app, HKEY_CURRENT_USER, u"App\\Backup\\2"), 0);
  EXPECT_EQ(value(u"App\\Backup\\2\\Back\\Deep\\Deeper"), "1:t");

  // An empty name would mean the given root itself, here all of the user's keys.
  EXPECT_EQ(DeleteRegistryKeyTree(HKEY_CURRENT_USER, u""), ERROR_INVALID_PARAMETER);
  EXPECT_EQ(DeleteRegistryKeyTree(app, u"Back"), 0);
  EXPECT_EQ(value(u"App\\Back"), "2");
  EXPECT_EQ(DeleteRegistryKeyTree(HKEY_CURRENT_USER, u"App"), 0);
  EXPECT_EQ(value(u"App"), "2");
  EXPECT_EQ(DeleteRegistryKeyTree(HKEY_CURRENT_USER, u"App"), ERROR_FILE_NOT_FOUND);
  // The handle was opened before App was deleted. It no longer leads to a key, but still has to be
  // closed.
  EXPECT_EQ(CopyRegistryKeyTree(app, HKEY_CURRENT_USER, u"Other"), ERROR_KEY_DELETED);
  RegCloseKey(app);
}

}  // namespace
