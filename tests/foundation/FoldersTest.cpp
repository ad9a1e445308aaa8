/*
 * Makes and deletes folder trees and probes whether a folder can be written to. The calls get
 * drive paths, while the outcome is checked through the local path of the same temporary folder.
 * Within a test the order matters, since later steps meet what earlier ones made or deleted.
 */
#include "foundation/files/Folders.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/Errors.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

TEST(Folders, MissingFoldersAreMade) {
  tests::TempFolder folder;
  tests::WriteText(folder.path + "/file", "");
  // The second row repeats the first, because a folder that is there already counts as success. A
  // file in the way is an error both as the last part of the path and in the middle.
  const struct {
    const char16_t* path;
    BOOL made;
    DWORD error;
  } rows[] = {
      {u"\\a\\b\\c", 1, 0},
      {u"\\a\\b\\c", 1, 0},
      {u"\\a\\é\\", 1, 0},
      {u"\\file", 0, ERROR_ALREADY_EXISTS},
      {u"\\file\\x", 0, ERROR_ALREADY_EXISTS},
  };
  for (auto& r : rows) {
    SetLastError(0);
    EXPECT_EQ(CreateFolderPath((folder.Drive() + r.path).c_str()), r.made) << platform::Utf8(r.path);
    // The last error says something only after a failure, so success compares as 0.
    EXPECT_EQ(r.made ? 0 : GetLastError(), r.error) << platform::Utf8(r.path);
  }
  EXPECT_TRUE(CreateFolderPathA((folder.path + "/è/x").c_str()));
  EXPECT_TRUE(std::filesystem::is_directory(folder.path + "/a/b/c"));
  EXPECT_TRUE(std::filesystem::is_directory(folder.path + "/a/é"));
  EXPECT_TRUE(std::filesystem::is_directory(folder.path + "/è/x"));
  EXPECT_FALSE(CreateFolderPath(u"\\\\server\\share\\new"));
  EXPECT_EQ(GetLastError(), ERROR_BAD_NETPATH);

  const std::u16string deep = folder.Drive() + u"\\x\\y\\";
  EXPECT_TRUE(CreateDirectoryPath(deep.c_str(), nullptr));
  // Unlike CreateFolderPath, this one returns true only if it made a folder.
  EXPECT_FALSE(CreateDirectoryPath(deep.c_str(), nullptr)) << "nothing new";
}

TEST(Folders, LongPathsAreNotCut) {
  tests::TempFolder folder;
  std::string local = folder.path;
  // Four parts of 101 characters make 404, well beyond the 260 of MAX_PATH.
  for (int i = 0; i < 4; ++i) local += "/" + std::string(100, 'a');
  EXPECT_TRUE(CreateFolderPath(platform::DrivePath(local).c_str()));
  EXPECT_TRUE(std::filesystem::is_directory(local));
  EXPECT_TRUE(DeleteFolderTree((folder.Drive() + u"\\" + std::u16string(100, 'a')).c_str()));
  EXPECT_TRUE(folder.Names().empty());
}

TEST(Folders, DeletingATreeKeepsWhatLinksLeadTo) {
  tests::TempFolder folder;
  std::filesystem::create_directories(folder.path + "/tree/sub/deep");
  std::filesystem::create_directory(folder.path + "/kept");
  tests::WriteText(folder.path + "/tree/sub/a", "");
  tests::WriteText(folder.path + "/kept/photo", "");
  std::filesystem::create_directory_symlink("../kept", folder.path + "/tree/link");
  // A link that leads nowhere does not exist for checks that follow it, but it still has to be
  // removed or its folder is not empty.
  std::filesystem::create_symlink("nowhere", folder.path + "/tree/dangling");

  // Links are removed as links; following this one would delete the photo in kept.
  EXPECT_TRUE(DeleteFolderTree((folder.Drive() + u"\\tree").c_str()));
  EXPECT_TRUE(DeleteFolderTree((folder.Drive() + u"\\tree").c_str())) << "it is gone";
  EXPECT_EQ(folder.Names(), std::vector<std::string>{"kept"});
  EXPECT_TRUE(std::filesystem::exists(folder.path + "/kept/photo"));

  chmod((folder.path + "/kept/photo").c_str(), 0444);
  EXPECT_FALSE(DeleteFolderTree((folder.Drive() + u"\\kept").c_str())) << "read-only files stay";
  EXPECT_TRUE(std::filesystem::exists(folder.path + "/kept/photo"));
  // The path only turns out to be the root of D once its dots are resolved, so a test of its
  // ending is not enough.
  EXPECT_FALSE(DeleteFolderTree(u"D:\\a\\..")) << "a root";
}

TEST(Folders, WritableFoldersStayEmpty) {
  tests::TempFolder folder;
  EXPECT_TRUE(IsFolderWritable(folder.Drive().c_str()));
  // Whatever the probe does to find out, no file of it may remain.
  EXPECT_TRUE(folder.Names().empty());
  EXPECT_FALSE(IsFolderWritable((folder.Drive() + u"\\none").c_str()));
}

}  // namespace
