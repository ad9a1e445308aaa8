/*
 * Reads and changes descript.ion, a list with a file name and its description on each line. Two
 * ways lead to it: the free functions take the path of the described file and handle one entry per
 * call, while a DescriptionFile holds the whole list and writes it back when it is destroyed. That
 * is why such objects stand in inner blocks or as temporaries before the content is checked. The
 * Folder fixture gives the same list a local path for filling and checking and a drive path for
 * the code under test.
 */
#include "foundation/files/DescriptionFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <memory>

#include "platform/Setup.h"
#include "platform/files/Files.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

struct Folder : tests::TempFolder {
  std::string list = path + "/descript.ion";
  std::u16string listPath = Drive() + u"\\descript.ion";

  void Fill(const std::string& text) const { tests::WriteText(list, text); }
  std::string Content() const { return std::filesystem::exists(list) ? tests::ReadText(list) : "none"; }
  std::string Read(const std::u16string& name, BOOL oem = FALSE) const {
    // The returned text is a new array that belongs to the caller. Null is shown as a word to keep
    // it apart from an empty description.
    std::unique_ptr<char[]> text(ReadFileDescription((Drive() + u"\\" + name).c_str(), oem));
    return text ? text.get() : "null";
  }
  BOOL Write(const std::u16string& name, const char* text, BOOL hidden = FALSE, BOOL oem = FALSE) const {
    return WriteFileDescription((Drive() + u"\\" + name).c_str(), text, hidden, oem);
  }
};

TEST(DescriptionFile, FindsTheLineOfAFile) {
  Folder folder;
  EXPECT_EQ(folder.Read(u"a.jpg"), "null");
  // The awkward lines are a name without text, a quote that never closes, text that ends at a byte
  // 4 with data behind it, and a last line that is very long and has no line end.
  folder.Fill("empty.jpg\r\n\"open\r\n\"My cat.jpg\"  Asleep\r\nDOG.jpg Awake \4\xC2 data\r\nlast " +
              std::string(9000, 'x'));
  struct {
    const char16_t* name;
    std::string text;
  } rows[] = {{u"my cat.JPG", "Asleep"},
              {u"dog.jpg", "Awake "},
              {u"empty.jpg", "null"},
              {u"last", std::string(9000, 'x')},
              {u"other", "null"}};
  for (auto& row : rows) EXPECT_EQ(folder.Read(row.name), row.text) << platform::Utf8(row.name);
}

TEST(DescriptionFile, ChangesOneLineAndKeepsTheOthers) {
  Folder folder;
  // None of these lines may change by a byte, not even the malformed ones, whatever happens to
  // a.jpg.
  std::string others = "\"open\r\n\"\" no name\r\n\"my cat.jpg\"  Asleep \4\xC2 data\r\nlong " +
                       std::string(9000, 'x') + "\r\n";
  folder.Fill(others + "a.jpg Old\r\n");

  // Names match in either case, and the line keeps the spelling it had.
  EXPECT_TRUE(folder.Write(u"A.JPG", "New"));
  EXPECT_EQ(folder.Content(), others + "a.jpg New\r\n");
  EXPECT_TRUE(folder.Write(u"a.jpg", ""));
  EXPECT_EQ(folder.Content(), others);
  EXPECT_TRUE(folder.Write(u"never listed.jpg", nullptr));
  EXPECT_EQ(folder.Content(), others);
  // A name with a space gets quotes. A line break, be it one character or two, becomes a single
  // space, since an entry must stay on one line.
  EXPECT_TRUE(folder.Write(u"b c.jpg", "Two\r\nlines\nmore"));
  EXPECT_EQ(folder.Content(), others + "\"b c.jpg\" Two lines more\r\n");
}

TEST(DescriptionFile, TheLastLineTakesTheFileWithIt) {
  Folder folder;
  EXPECT_TRUE(folder.Write(u"a.jpg", nullptr));
  EXPECT_EQ(folder.Content(), "none");
  EXPECT_TRUE(folder.Write(u"a.jpg", "One"));
  EXPECT_EQ(folder.Content(), "a.jpg One\r\n");
  // Removing the only entry deletes the list itself and leaves no empty file behind.
  EXPECT_TRUE(folder.Write(u"a.jpg", nullptr));
  EXPECT_EQ(folder.Content(), "none");
}

TEST(DescriptionFile, StoresInTheOemPage) {
  platform::SetCodePages(65001, 936);
  Folder folder;
  EXPECT_TRUE(folder.Write(u"a.jpg", "照片", FALSE, TRUE));
  EXPECT_EQ(folder.Content(), "a.jpg \xD5\xD5\xC6\xAC\r\n");
  EXPECT_EQ(folder.Read(u"a.jpg", TRUE), "照片");
  {
    DescriptionFile list(folder.listPath.c_str(), FALSE, TRUE, TRUE);
    list.SetDescription("b.jpg", "照片");
    // The class hands out the stored bytes of the OEM page, whereas ReadFileDescription above
    // turned them back.
    EXPECT_STREQ(list.GetDescription("B.jpg"), "\xD5\xD5\xC6\xAC");
  }
  EXPECT_EQ(folder.Content(), "b.jpg \xD5\xD5\xC6\xAC\r\na.jpg \xD5\xD5\xC6\xAC\r\n");
  // The code pages apply to the whole process, so later tests need them reset.
  platform::SetCodePages(65001, 65001);
}

TEST(DescriptionFile, AListIsWrittenFromZToA) {
  Folder folder;
  const std::string others = "nothing\r\n\"open\r\n\"\" no name\r\n";
  folder.Fill("a One\r\n" + others + "\"C d\" Three\4data\r\n");
  {
    DescriptionFile list(folder.listPath.c_str(), FALSE, FALSE, TRUE);
    EXPECT_STREQ(list.GetDescription("c D"), "Three\4data");
    EXPECT_EQ(list.GetDescription("nothing"), nullptr);
    list.SetDescription("b", "Two\nlines");
    list.SetDescription("A", "1");
  }
  // Names are sorted downwards without regard to case, and lines that hold no entry follow in
  // their old order. Setting A replaces a together with its spelling.
  EXPECT_EQ(folder.Content(), "\"C d\" Three\4data\r\nb Two lines\r\nA 1\r\n" + others);
  {
    DescriptionFile list(folder.listPath.c_str(), FALSE, FALSE, TRUE);
    for (auto* name : {"a", "b", "C d", "none"}) list.RemoveDescription(name);
  }
  EXPECT_EQ(folder.Content(), others);
}

TEST(DescriptionFile, AnUnchangedListIsNotWritten) {
  Folder folder;
  // Rising order and bare line feeds would both be altered by a rewrite, so the same bytes mean
  // that none took place.
  folder.Fill("b Two\na One\n");
  DescriptionFile(folder.listPath.c_str(), FALSE, FALSE, TRUE).RemoveDescription("c");
  EXPECT_EQ(folder.Content(), "b Two\na One\n");
}

TEST(DescriptionFile, WhatCannotBeReadOrWrittenStays) {
  Folder folder;
  folder.Fill("a One\r\n");
  chmod(folder.list.c_str(), 0444);
  EXPECT_FALSE(folder.Write(u"a", "Two"));
  EXPECT_FALSE(folder.Write(u"a", nullptr));
  // The object cannot report a failed write from its destructor; only the content tells.
  DescriptionFile(folder.listPath.c_str(), FALSE, FALSE, TRUE).SetDescription("a", "Two");
  EXPECT_EQ(folder.Content(), "a One\r\n");

  // Nobody can read a folder as a file.
  std::filesystem::remove(folder.list);
  std::filesystem::create_directory(folder.list);
  EXPECT_FALSE(folder.Write(u"a", "Two"));
  DescriptionFile(folder.listPath.c_str(), FALSE, FALSE, TRUE).SetDescription("a", "Two");
  EXPECT_TRUE(std::filesystem::is_directory(folder.list));
}

TEST(DescriptionFile, IsHiddenOnRequest) {
  Folder folder;
  folder.Fill("");
  SetFileAttributesW(folder.listPath.c_str(), FILE_ATTRIBUTE_HIDDEN);
  if (!(GetFileAttributesW(folder.listPath.c_str()) & FILE_ATTRIBUTE_HIDDEN))
    GTEST_SKIP() << "this file system keeps no hidden mark";
  // The list starts out hidden, so the second round shows that the mark is taken off as well.
  for (BOOL hidden : {TRUE, FALSE}) {
    EXPECT_TRUE(folder.Write(u"a", "One", hidden));
    // The negations reduce the attribute bit and the BOOL to comparable truth values.
    EXPECT_EQ(!(GetFileAttributesW(folder.listPath.c_str()) & FILE_ATTRIBUTE_HIDDEN), !hidden);
  }
}

}  // namespace
