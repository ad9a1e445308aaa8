/*
 * Replaces files' contents through ReplaceFileContent and looks at what is left in the folder, in
 * success and in failure. Each test works in a temporary folder of its own and passes its paths
 * through DrivePath first. Besides the content, the tests watch modes, symbolic links and the
 * names in the folder, since a replacement by way of a second file could spoil any of these.
 */
#include "platform/files/AtomicFile.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "tests/TempFolder.h"

namespace {

using platform::ReplaceFileContent;

// Uses lstat, so a link is seen as itself and not as its target. A path that isn't there gives 0.
mode_t ModeOf(const std::string& path) {
  struct stat info = {};
  lstat(path.c_str(), &info);
  return info.st_mode;
}

TEST(AtomicFile, KeepsModeAndLinks) {
  tests::TempFolder folder;
  std::string file = folder.path + "/real", link = folder.path + "/link",
              dangling = folder.path + "/dangling";
  tests::WriteText(file, "old");
  chmod(file.c_str(), 0640);
  // Both targets are relative, so they have to be resolved from the link's folder and not from the
  // current one.
  std::filesystem::create_symlink("real", link);
  std::filesystem::create_symlink("later", dangling);

  ASSERT_TRUE(ReplaceFileContent(platform::DrivePath(link).c_str(), "new"));
  EXPECT_EQ(tests::ReadText(file), "new");
  EXPECT_EQ(ModeOf(file), S_IFREG | 0640u);
  EXPECT_TRUE(S_ISLNK(ModeOf(link)));

  ASSERT_TRUE(ReplaceFileContent(platform::DrivePath(dangling).c_str(), "new"));
  EXPECT_EQ(tests::ReadText(folder.path + "/later"), "new");
  // The file, the two links and the new target "later" make four; a temporary file left behind
  // would be a fifth.
  EXPECT_EQ(folder.Names().size(), 4u);
}

TEST(AtomicFile, WriteProtectedFilesStay) {
  tests::TempFolder folder;
  std::string file = folder.path + "/a";
  tests::WriteText(file, "old");
  // Renaming over a file asks only for rights on its folder, so the file's own mode has to be
  // looked at for this to fail.
  chmod(file.c_str(), 0444);
  EXPECT_FALSE(ReplaceFileContent(platform::DrivePath(file).c_str(), "new"));
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  EXPECT_EQ(tests::ReadText(file), "old");
}

TEST(AtomicFile, AWriteThatDoesNotFitKeepsTheOldFile) {
  tests::TempFolder folder;
  std::string file = folder.path + "/a";
  tests::WriteText(file, "old");
  pid_t child = fork();
  if (child == 0) {  // the limit holds for a whole process, so it gets one of its own
    // Going over the limit raises this signal, which ends the process by default. Ignored, it lets
    // the write fail with an error that the function can handle.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit = {1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    // Exit code 0 stands for the expected failure. _exit skips the exit handlers and the stream
    // buffers copied from the parent.
    _exit(ReplaceFileContent(platform::DrivePath(file).c_str(), std::string(2000, 'x')) ? 1 : 0);
  }
  // Starts as -1 so that a failing waitpid can't pass for success. A child ended by a signal
  // doesn't give 0 either.
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(tests::ReadText(file), "old");
  EXPECT_EQ(folder.Names(), std::vector<std::string>{"a"});
}

}  // namespace
