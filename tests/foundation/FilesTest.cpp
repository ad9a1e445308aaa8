/*
 * Runs the helpers for whole files in a temporary folder: free names, safe replacement, resources,
 * times, narrow paths and disk space. The fixture gives a file two names, a local one with which
 * the test prepares and inspects it, and a drive path that goes to the code under test. Failing
 * calls are followed by a look at the files where these must stay unchanged.
 */
#include "foundation/files/Files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <memory>

#include "foundation/files/Volumes.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using tests::ReadText;
using tests::WriteText;

class WholeFiles : public testing::Test {
 protected:
  std::string Local(const std::string& name) { return folder.path + "/" + name; }
  std::u16string Path(const std::string& name) { return platform::DrivePath(Local(name)); }
  tests::TempFolder folder;
};

TEST_F(WholeFiles, UniqueNamesCountOn) {
  std::filesystem::create_directory(Local("x.y"));
  for (const char* name :
       {"photo.jpg", "a_9.jpg", "x.y/photo", "IMG_20240101123456789012.jpg", "5.jpg", "b-2", "c_7"})
    WriteText(Local(name), "");
  // A free name comes back as it is. Otherwise a number behind the separator is raised, and where
  // there is none _2 is added: 5.jpg has no separator before its number, and the 20 digits of IMG_
  // are too many to count with. With prefix set, a name is taken as soon as another begins with
  // it, so c is taken because of c_7.
  const struct {
    const char* name;
    char16_t separator;
    BOOL prefix;
    const char* unique;
  } rows[] = {
      {"new.jpg", 0, 0, "new.jpg"},
      {"photo.jpg", 0, 0, "photo_2.jpg"},
      {"PHOTO.jpg", 0, 0, "PHOTO_2.jpg"},
      {"a_9.jpg", 0, 0, "a_10.jpg"},
      {"x.y/photo", 0, 0, "x.y/photo_2"},
      {"IMG_20240101123456789012.jpg", 0, 0, "IMG_20240101123456789012_2.jpg"},
      {"5.jpg", 0, 0, "5_2.jpg"},
      {"b-2", '-', 0, "b-3"},
      {"photo", 0, 1, "photo_2"},
      {"c", 0, 1, "c_2"},
  };
  for (auto& r : rows) {
    char16_t out[MAX_PATH];
    ASSERT_TRUE(MakeUniqueFileName(Path(r.name).c_str(), out, r.separator, r.prefix)) << r.name;
    EXPECT_EQ(platform::Utf8(out), platform::Utf8(Path(r.unique))) << r.name;
  }
  char16_t out[MAX_PATH];
  // The result must fit into MAX_PATH characters.
  EXPECT_FALSE(MakeUniqueFileName(Path(std::string(240, 'a') + "/b").c_str(), out, 0, 0)) << "no room";
  // It takes 85 characters of three bytes each, so the buffer has room and only the file name's
  // own limit is in the way.
  std::string longest;  // 255 bytes, where a number has no place any more
  while (longest.size() < 255) longest += "照";
  WriteText(Local(longest), "");
  EXPECT_FALSE(MakeUniqueFileName(Path(longest).c_str(), out, 0, 0));
}

TEST_F(WholeFiles, ReplacingKeepsOtherBackups) {
  WriteText(Local("photo"), "old");
  WriteText(Local("photo.bak"), "mine");
  WriteText(Local("new"), "new");
  EXPECT_TRUE(SafeReplaceFile(Path("photo").c_str(), Path("new").c_str()));
  EXPECT_EQ(ReadText(Local("photo")), "new");
  EXPECT_EQ(ReadText(Local("photo.bak")), "mine");
  // Neither the new file nor a temporary backup of the old one is left over.
  EXPECT_EQ(folder.Names(), (std::vector<std::string>{"photo", "photo.bak"}));

  EXPECT_FALSE(SafeReplaceFile(Path("photo").c_str(), Path("none").c_str())) << "nothing to move";
  EXPECT_EQ(ReadText(Local("photo")), "new");
  EXPECT_TRUE(SafeReplaceFile(Path("later").c_str(), Path("photo").c_str())) << "no old file";
  EXPECT_EQ(ReadText(Local("later")), "new");
}

TEST_F(WholeFiles, AMissingResourceLeavesTheFile) {
  EXPECT_TRUE(WriteResourceToFile(nullptr, 7, Path("a").c_str()));
  const std::string text = ReadText(Local("a"));
  EXPECT_TRUE(text.starts_with("STRINGTABLE")) << text;
  // The resource is looked for before the target is touched, or the text of the first call would
  // be lost.
  EXPECT_FALSE(WriteResourceToFile(nullptr, 8, Path("a").c_str()));
  EXPECT_EQ(ReadText(Local("a")), text);
}

TEST_F(WholeFiles, TimeAndSize) {
  WriteText(Local("a"), "12345");
  FILETIME time = {};
  int64_t size = 0;
  EXPECT_TRUE(GetFileTimeAndSize(Path("a").c_str(), &time, &size));
  EXPECT_EQ(size, 5);
  EXPECT_NE(time.dwHighDateTime, 0u);
  // Either result may be left out; the call then only tells whether the file exists.
  EXPECT_TRUE(GetFileTimeAndSize(Path("a").c_str(), nullptr, nullptr));
  EXPECT_FALSE(GetFileTimeAndSize(Path("none").c_str(), &time, &size));
}

TEST_F(WholeFiles, NarrowPaths) {
  WriteText(Local("é"), "");
  std::unique_ptr<char[]> there(GetAnsiShortPath(Path("é").c_str())),
      missing(GetAnsiShortPath(u"C:\\none\\é"));
  EXPECT_EQ(there.get(), platform::Utf8(Path("é")));
  // A missing file has no short form to look up, and its path is converted just the same.
  EXPECT_STREQ(missing.get(), "C:\\none\\é");
}

TEST_F(WholeFiles, SpaceIsThatOfThePathsOwnDisk) {
  uint64_t free = 0, total = 0;
  // None of these folders exists, so the disk is found from the part of the path that does.
  std::u16string later = Path("not/yet/there");
  ASSERT_TRUE(GetDiskSpaceOfPath(later.c_str(), &free, &total));
  EXPECT_EQ(total, std::filesystem::space(folder.path).capacity);
  EXPECT_LE(free, total);
  // An empty or relative path is measured on the current disk.
  for (const char16_t* current : {u"", u"not\\yet"})
    EXPECT_TRUE(GetDiskSpaceOfPath(current, nullptr, nullptr));
  EXPECT_FALSE(GetDiskSpaceOfPath(u"D:\\a", &free, &total));
  EXPECT_FALSE(GetDiskSpaceOfPath(u"\\\\server\\share\\a", &free, &total));

  DWORD serial = 0;
  // Drives count from 0 for A, which makes 2 the C drive.
  EXPECT_TRUE(GetVolumeSerialOfDrive(2, &serial));
  EXPECT_FALSE(GetVolumeSerialOfDrive(0, &serial));
  EXPECT_FALSE(IsCDRomDrive(2));
}

}  // namespace
