/*
 * Checks the search for files by pattern: which names match, in which order they come, and what is
 * told about each. Find() turns a whole search into one string, with a space behind each name, or
 * "error" and the code if nothing is found.
 */
#include "platform/files/FindFiles.h"

#include <gtest/gtest.h>

#include "platform/Errors.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

std::string Find(const std::u16string& pattern) {
  WIN32_FIND_DATAW data;
  HANDLE search = FindFirstFileW(pattern.c_str(), &data);
  if (search == INVALID_HANDLE_VALUE) return "error " + std::to_string(GetLastError());
  std::string names;
  do {
    names += platform::Utf8(data.cFileName) + " ";
  } while (FindNextFileW(search, &data));
  // Running out of names is reported as an error too; another code would mean that the search
  // broke off.
  EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
  EXPECT_TRUE(FindClose(search));
  return names;
}

TEST(FindFiles, PatternsIgnoreCase) {
  tests::TempFolder folder;
  for (const char* name : {"b.QPX", "a.qpx", "Photo.jpg", "photo2.JPG", "aXbXc", "back\\slash", "bad\xFF"})
    tests::WriteText(folder.path + "/" + name, "");
  // Names come sorted without regard to case. A backslash and a byte that isn't UTF-8 are moved to
  // U+F000 plus their value, 0x5C to U+F05C. `?` stands for exactly one character, so Photo.jpg
  // doesn't match "photo?.jpg". Error 2 is a missing file, 3 a missing folder.
  struct {
    const char16_t* pattern;
    const char* found;
  } rows[] = {
      {u"*", ". .. a.qpx aXbXc b.QPX back\uF05Cslash bad\uF0FF Photo.jpg photo2.JPG "},
      {u"*.Qpx", "a.qpx b.QPX "},
      {u"photo*", "Photo.jpg photo2.JPG "},
      {u"photo?.jpg", "photo2.JPG "},
      {u"a*x*c", "aXbXc "},
      {u"PHOTO.JPG", "Photo.jpg "},
      {u"*.png", "error 2"},
      {u"photo", "error 2"},
      {u"none\\*", "error 3"},
  };
  for (auto& r : rows) EXPECT_EQ(Find(folder.Drive() + u"\\" + r.pattern), r.found) << r.found;
}

TEST(FindFiles, LinksAreReparsePoints) {
  tests::TempFolder folder;
  std::filesystem::create_directory(folder.path + "/real");
  std::filesystem::create_symlink("real", folder.path + "/link");
  tests::WriteText(folder.path + "/size", "12345");
  WIN32_FIND_DATAW data;
  FindClose(FindFirstFileW((folder.Drive() + u"\\link").c_str(), &data));
  EXPECT_EQ(data.dwFileAttributes, FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT);
  EXPECT_EQ(data.dwReserved0, IO_REPARSE_TAG_SYMLINK);
  FindClose(FindFirstFileW((folder.Drive() + u"\\size").c_str(), &data));
  EXPECT_EQ(data.nFileSizeLow, 5u);
}

}  // namespace
