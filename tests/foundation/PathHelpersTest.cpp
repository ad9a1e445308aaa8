/*
 * Checks the functions that split, join and change paths, in both wide and narrow text. Most tests
 * are tables with one path per row and the results of several functions on it. Buffers start with
 * a "#", so a function that leaves its output alone can be told from one that empties it. Two
 * tests need more than text: one switches the code page, the other puts a file on the disk.
 */
#include "foundation/files/PathHelpers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf8;

// A buffer as callers have it.
struct Buffer {
  // The text may have at most MAX_PATH - 1 characters, as nothing here checks its length and the
  // terminator follows it.
  Buffer(std::u16string_view text = u"#") { *std::copy(text.begin(), text.end(), data) = 0; }
  operator char16_t*() { return data; }
  std::string Text() const { return Utf8(data); }
  char16_t data[MAX_PATH];
};

// With Chinese page 936, where the second byte of a character can be a backslash.
struct ChinesePage {
  ChinesePage() { platform::SetCodePages(936, 936); }
  // The code pages hold for the whole process, so UTF-8 is put back for the tests that follow.
  ~ChinesePage() { platform::SetCodePages(65001, 65001); }
};
// The last two bytes are one character in page 936; the second of them equals a backslash.
constexpr char kTrail[] = "C:\\a\x95\x5C";

TEST(PathHelpers, NamesAndFolders) {
  // A folder loses its closing backslash except at the root of a drive, where "C:" alone would
  // mean something else. A path that ends in a backslash has an empty name.
  const struct {
    const char16_t* path;
    const char *folder, *name;
  } rows[] = {
      {u"C:\\a\\b.jpg", "C:\\a", "b.jpg"}, {u"C:\\a.jpg", "C:\\", "a.jpg"}, {u"/a/b.jpg", "/a", "b.jpg"},
      {u"C:\\a\\", "C:\\a", ""},           {u"a.jpg", "", "a.jpg"},         {u"", "", ""}};
  for (auto& r : rows) {
    EXPECT_EQ(Utf8(FolderOf(r.path)), r.folder) << Utf8(r.path);
    EXPECT_EQ(Utf8(FileNameOf(r.path)), r.name) << Utf8(r.path);
  }
}

TEST(PathHelpers, Extensions) {
  // A dot in a folder's name starts no extension, and a final dot isn't doubled. An empty
  // extension makes ReplaceExtensionW strip the old one, while AppendExtensionW leaves its output
  // untouched.
  const struct {
    const char16_t *path, *extension;
    const char *replaced, *appended;
    BOOL has;
  } rows[] = {
      {u"C:\\a.b\\file", u"txt", "C:\\a.b\\file.txt", "C:\\a.b\\file.txt", 0},
      {u"file.jpg", u"", "file", "#", 0},
      {u"photo.JPG", u"jpg", "photo.jpg", "photo.JPG.jpg", 1},
      {u"name.", u"jpg", "name.jpg", "name.jpg", 0},
      {u"README", u"", "README", "#", 1},
  };
  for (auto& r : rows) {
    Buffer replaced, appended;
    ReplaceExtensionW(r.path, r.extension, replaced);
    AppendExtensionW(r.path, r.extension, appended, MAX_PATH);
    EXPECT_EQ(replaced.Text(), r.replaced);
    EXPECT_EQ(appended.Text(), r.appended);
    EXPECT_EQ(HasExtension(r.path, r.extension), r.has) << Utf8(r.path);
  }
  // Case doesn't matter, nor whether the extension is given with its dot.
  EXPECT_TRUE(HasExtension(u"photo.JPG", u".jpg"));
  Buffer small;
  // "name.jpg" takes nine characters with its terminator. With room for eight the buffer keeps its
  // old content.
  AppendExtensionW(u"name", u".jpg", small, 8);
  EXPECT_EQ(small.Text(), "#");
  AppendExtensionW(u"name", u".jpg", small, 9);
  EXPECT_EQ(small.Text(), "name.jpg");
}

TEST(PathHelpers, RootsAndParents) {
  // A share without a closing backslash is not reported as a root, yet its parent is the share
  // itself with the backslash added. Stripping removes "C:" or the server's name and ends the rest
  // in a backslash. A plain name has no root, which gives an empty text but no failure.
  const struct {
    const char16_t* path;
    BOOL isRoot;
    const char *root, *parent, *stripped;
  } rows[] = {
      {u"C:\\", 1, "C:\\", "C:\\", "\\"},
      {u"C:\\a", 0, "C:\\", "C:\\", "\\a\\"},
      {u"C:\\a\\b", 0, "C:\\", "C:\\a", "\\a\\b\\"},
      {u"\\\\server\\share", 0, "\\\\server\\share\\", "\\\\server\\share\\", "share\\"},
      {u"\\\\server\\share\\", 1, "\\\\server\\share\\", "\\\\server\\share\\", "share\\"},
      {u"\\\\server\\share\\dir", 0, "\\\\server\\share\\", "\\\\server\\share\\", "share\\dir\\"},
      {u"a", 0, "", "", ""},
  };
  for (auto& r : rows) {
    // The root and the parent replace the path in place, so each function needs its own copy.
    Buffer root(r.path), parent(r.path), stripped(r.path), out;
    EXPECT_EQ(IsRootFolderPath(r.path), r.isRoot) << Utf8(r.path);
    EXPECT_TRUE(GetRootWithBackslashW(root));
    EXPECT_EQ(root.Text(), r.root) << Utf8(r.path);
    // Fails exactly for the paths reported as roots, and leaves those as they are.
    EXPECT_EQ(GetParentFolderPath(parent), !r.isRoot) << Utf8(r.path);
    EXPECT_EQ(parent.Text(), r.parent) << Utf8(r.path);
    EXPECT_EQ(StripDriveOrServer(stripped, out), *r.stripped != 0) << Utf8(r.path);
    EXPECT_EQ(out.Text(), r.stripped) << Utf8(r.path);
  }
  char narrow[MAX_PATH] = "C:\\a\\b";
  EXPECT_TRUE(GetRootWithBackslashA(narrow));
  EXPECT_STREQ(narrow, "C:\\");
}

TEST(PathHelpers, Splitting) {
  // Mode 0 splits at the last backslash, -1 at the first one after any leading pair. Without a
  // backslash the whole text is the name in mode 0 and the folder in mode -1.
  const struct {
    const char16_t* path;
    int mode;
    const char *folder, *name;
  } rows[] = {
      {u"C:\\a\\b", 0, "C:\\a", "b"},
      {u"C:\\a\\b", -1, "C:", "a\\b"},
      {u"file.txt", 0, "", "file.txt"},
      {u"file.txt", -1, "file.txt", ""},
      {u"\\\\server\\share\\x", -1, "\\\\server", "share\\x"},
  };
  for (auto& r : rows) {
    Buffer folder, name;
    SplitPathW(r.path, folder, name, r.mode);
    EXPECT_EQ(folder.Text(), r.folder);
    EXPECT_EQ(name.Text(), r.name);
  }
}

TEST(PathHelpers, TrailingBytesAreNoBackslashes) {
  // Adding returns 92, the code of the backslash it wrote, 0 if a slash of either kind was there,
  // and 1 for an empty path. Removing returns 0 if it took one away; otherwise the last letter, or
  // 2 when a two-byte character ends the path.
  const struct {
    const char* path;
    BOOL add;
    int result;
    const char* changed;
  } rows[] = {
      {"", 1, 1, ""},         {"C:\\a", 1, 92, "C:\\a\\"}, {"a/", 1, 0, "a/"},
      {"a\\", 0, 0, "a"},     {"C:\\a", 0, 'a', "C:\\a"},  {kTrail, 1, 92, "C:\\a\x95\x5C\\"},
      {kTrail, 0, 2, kTrail},
  };
  ChinesePage page;
  for (auto& r : rows) {
    char path[MAX_PATH];
    std::copy_n(r.path, strlen(r.path) + 1, path);
    EXPECT_EQ(AdjustTrailingBackslashA(path, r.add), r.result) << r.path;
    EXPECT_STREQ(path, r.changed);
  }
  char folder[MAX_PATH], name[MAX_PATH];
  // The split belongs before the "a", not inside the last character.
  SplitPathA(kTrail, folder, name, 0);
  EXPECT_STREQ(name, "a\x95\x5C");
}

TEST(PathHelpers, WhatDoesNotFitIsNotCut) {
  const std::u16string text = u"C:\\" + std::u16string(MAX_PATH - 4, u'a');  // fills the buffer
  Buffer path(text), other, name;
  // Source and target are the same buffer here, so a call that fails must leave the path whole. A
  // separate target is emptied instead.
  ReplaceExtensionW(path, u"b", path);
  CopyPathAppend(path, path, u"b");
  EXPECT_FALSE(StripDriveOrServer(path, other));
  EXPECT_EQ(path.Text(), Utf8(text));
  EXPECT_EQ(other.Text(), "");

  const std::u16string longer = text + u"aaaa";
  CopyPathAppend(other, text.c_str(), u"b");
  EXPECT_EQ(other.Text(), "");
  // The folder alone would be short enough, but a source longer than a buffer is refused as a
  // whole.
  CopyPathRemoveFileSpec(longer.c_str(), other);
  EXPECT_EQ(other.Text(), "");
  ReplaceExtensionW(text.c_str(), u"b", other);
  EXPECT_EQ(other.Text(), "");
  SplitPathW(longer.c_str(), other, name, 0);
  // The folder fits and is kept. The name has MAX_PATH letters, which leaves no room for a
  // terminator, so it is empty.
  EXPECT_EQ(other.Text() + name.Text(), "C:");
}

TEST(PathHelpers, UnquotedText) {
  Buffer out;
  // Only what stands between the quotes is copied; the rest of the line is dropped.
  EXPECT_TRUE(CopyUnquoted(u"\"C:\\a b\" /x", out, MAX_PATH));
  EXPECT_EQ(out.Text(), "C:\\a b");
  // Here the text is cut to three characters and a terminator, and the result reports it.
  EXPECT_FALSE(CopyUnquoted(u"abcd", out, 4));
  EXPECT_EQ(out.Text(), "abc");
}

TEST(PathHelpers, LongNamesComeFromTheDisk) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/Report~1.txt", "");
  const std::u16string start = folder.Drive();
  const struct {
    // The first row takes its upper and lower case from the file on the disk. A name with a
    // wildcard is passed through unchanged although it would match that file, and a path that
    // doesn't exist fails with an empty text.
    const char16_t *path, *found;
  } rows[] = {
      {u"\\report~1.TXT", u"\\Report~1.txt"}, {u"\\*~1.txt", u"\\*~1.txt"}, {u"\\none~1\\x", nullptr}};
  for (auto& r : rows) {
    Buffer out;
    EXPECT_EQ(ExpandToLongPath((start + r.path).c_str(), out), r.found != nullptr);
    EXPECT_EQ(out.Text(), r.found ? Utf8(start + r.found) : "");
  }
}

}  // namespace
