/*
 * Checks how Windows paths and local paths are turned into each other, with the local root as
 * drive C:. Bytes of local names that can't be shown as they are become private-use characters, so
 * that the way back leads to the same file. Names are matched without regard to case where no
 * exact match exists. Tests that need real files work in a temporary folder, while the path
 * calculations at the start and the buffer functions at the end are pure text work.
 */
#include "platform/files/Paths.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/Errors.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::DrivePath;
using platform::LocalPath;
using platform::Utf8;

TEST(Paths, FullPathsAreTextWork) {
  struct {
    const char16_t *path, *full;
  } rows[] = {
      {u"C:\\a\\b", u"C:\\a\\b"},
      {u"c:/a/./b/", u"C:\\a\\b\\"},
      {u"/a//b/../c", u"C:\\a\\c"},
      {u"C:\\..\\..", u"C:\\"},
      {u"\\\\?\\C:\\a", u"C:\\a"},
      {u"D:\\a\\..", u"D:\\"},
      {u"\\\\server\\share\\a\\..\\..", u"\\\\server\\share"},
      {u"\\\\?\\UNC\\server\\share\\a", u"\\\\server\\share\\a"},
      {u"", u""},
  };
  for (auto& r : rows) EXPECT_EQ(Utf8(platform::FullPath(r.path)), Utf8(r.full)) << Utf8(r.path);
}

TEST(Paths, LocalAndDriveFormsMatch) {
  tests::TempFolder folder;
  std::string name = folder.path + "/Grüße 照片.jpg";
  std::ofstream(name).close();
  EXPECT_EQ(LocalPath(DrivePath(name)), name);
  EXPECT_EQ(LocalPath(platform::Utf16(name)), name);
  EXPECT_EQ(Utf8(DrivePath("/")), "C:\\");
  // A drive without a backslash means the current folder on it, not its root.
  EXPECT_EQ(LocalPath(u"C:"), LocalPath(u"."));
}

TEST(Paths, LeadBackToNamesThatAreNoText) {
  tests::TempFolder folder;
  // A byte that can't be shown becomes U+F000 plus its value: the backslash 0x5C turns into
  // U+F05C, and 0xE9 into U+F0E9. A name that really contains U+F05C has its three bytes EF 81 9C
  // escaped one by one, or it would be read back as a backslash.
  struct {
    const char *name, *shown;
  } rows[] = {{"a\\b.jpg", "a\uF05Cb.jpg"},
              {"caf\xE9.jpg", "caf\uF0E9.jpg"},
              {"\xE7\x85 \xED\xA0\x80", "\uF0E7\uF085 \uF0ED\uF0A0\uF080"},
              {"\uF05C\uF0E9 照😀", "\uF0EF\uF081\uF09C\uF0EF\uF083\uF0A9 照😀"}};
  for (auto& r : rows) {
    const std::string file = folder.path + "/" + r.name;
    std::ofstream(file).close();
    EXPECT_EQ(Utf8(DrivePath(file)), Utf8(folder.Drive()) + "\\" + r.shown);
    EXPECT_EQ(LocalPath(DrivePath(file)), file) << r.shown;
  }
  // The file with the lower-case name is left over from the second row of the loop above.
  const std::string upper = folder.path + "/CAF\xE9.JPG";
  EXPECT_EQ(LocalPath(DrivePath(upper)), folder.path + "/caf\xE9.jpg") << "in any case of letters";
}

TEST(Paths, WhatHasNoLocalFormFails) {
  struct {
    const char16_t* path;
    DWORD error;
  } rows[] = {{u"\\\\server\\share\\a", ERROR_BAD_NETPATH},
              {u"D:\\a", ERROR_PATH_NOT_FOUND},
              {u"", ERROR_PATH_NOT_FOUND}};
  for (auto& r : rows) {
    // Clears the code of the row before, since the last two rows expect the same one.
    SetLastError(0);
    EXPECT_EQ(LocalPath(r.path), "");
    EXPECT_EQ(GetLastError(), r.error) << Utf8(r.path);
  }
}

TEST(Paths, CaseMattersOnlyWhenANameIsThere) {
  tests::TempFolder folder;
  std::filesystem::create_directories(folder.path + "/Fotos/É");
  std::ofstream(folder.path + "/Fotos/É/a.jpg").close();
  std::ofstream(folder.path + "/Fotos/É/A.JPG").close();
  std::ofstream(folder.path + "/Fotos/É/b.jpg").close();
  // An exact name wins. Otherwise each existing part is matched without case, É included, and
  // parts that don't exist, such as New/x, stay as asked.
  struct {
    const char *asked, *found;
  } rows[] = {
      {"/Fotos/É/a.jpg", "/Fotos/É/a.jpg"}, {"/fotos/é/A.JPG", "/Fotos/É/A.JPG"},
      {"/FOTOS/é/B.jpg", "/Fotos/É/b.jpg"}, {"/fotos/é/New/x", "/Fotos/É/New/x"},
      {"/fotos/é/A.jpg", "/Fotos/É/A.JPG"},  // two would do: always the same one
  };
  for (auto& r : rows)
    EXPECT_EQ(LocalPath(DrivePath(folder.path + r.asked)), folder.path + r.found) << r.asked;
}

TEST(Paths, TemporaryFilesAreNewAndEmpty) {
  tests::TempFolder folder;
  char16_t first[MAX_PATH], second[MAX_PATH];
  // With the number 0 the call picks an unused name and creates the file, which is why the second
  // call has to find another name.
  ASSERT_NE(GetTempFileNameW(folder.Drive().c_str(), u"quick", 0, first), 0u);
  ASSERT_NE(GetTempFileNameW(folder.Drive().c_str(), u"quick", 0, second), 0u);
  EXPECT_NE(Utf8(first), Utf8(second));
  // Three letters of the prefix are used, so "quick" gives "qui".
  EXPECT_TRUE(std::u16string_view(first).starts_with(folder.Drive() + u"\\qui"));
  EXPECT_EQ(std::filesystem::file_size(LocalPath(first)), 0u);

  EXPECT_EQ(GetTempFileNameW((folder.Drive() + u"\\none").c_str(), u"q", 0, first), 0u);
  EXPECT_EQ(GetLastError(), ERROR_DIRECTORY);
}

TEST(Paths, BuffersKeepTheirRootAndTheirSize) {
  struct {
    // The parent of "C:\a\" is "C:\a", because just the closing backslash goes. A root stays its
    // own parent, and a bare name has neither parent nor root.
    const char16_t *path, *more, *appended, *parent, *root;
  } rows[] = {
      {u"C:\\", u"a", u"C:\\a", u"C:\\", u"C:\\"},
      {u"C:\\a", u"\\b", u"C:\\a\\b", u"C:\\", u"C:\\"},
      {u"C:\\a\\", u"b\\c", u"C:\\a\\b\\c", u"C:\\a", u"C:\\"},
      {u"a", u"", u"a", u"", u""},
      {u"\\\\s\\x\\a", u"b", u"\\\\s\\x\\a\\b", u"\\\\s\\x", u"\\\\s\\x"},
  };
  for (auto& r : rows) {
    char16_t path[MAX_PATH];
    // The functions change the buffer in place, so it is filled anew before each. copy() writes no
    // terminating null, so that is added by hand.
    auto fill = [&] {
      std::u16string(r.path).copy(path, MAX_PATH), path[std::u16string_view(r.path).size()] = 0;
    };
    fill(), PathAppendW(path, r.more);
    EXPECT_EQ(Utf8(path), Utf8(r.appended));
    fill(), PathRemoveFileSpecW(path);
    EXPECT_EQ(Utf8(path), Utf8(r.parent));
    fill(), PathStripToRootW(path);
    EXPECT_EQ(Utf8(path), Utf8(r.root));
  }

  // These are 258 letters in a buffer of 260. "\b" and the null would need 261 places, but a lone
  // backslash still fits. It is then overwritten by a letter, which leaves no room for another,
  // and the text has to stay as it is.
  std::u16string full(MAX_PATH - 2, u'a');
  full.resize(MAX_PATH);
  EXPECT_FALSE(PathAppendW(full.data(), u"b"));
  EXPECT_TRUE(PathAddBackslashW(full.data()));
  full[MAX_PATH - 2] = 'a';
  EXPECT_FALSE(PathAddBackslashW(full.data()));
  EXPECT_EQ(std::u16string_view(full.c_str()), std::u16string(MAX_PATH - 1, u'a'));
}

}  // namespace
