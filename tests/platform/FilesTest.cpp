/*
 * Checks the Win32 file calls on real files in a temporary folder that each test gets anew.
 * Local() names a file for POSIX and the standard library and Path() names the same file as a
 * drive path, so that one side prepares what the other side checks. Where a call fails,
 * GetLastError has to be read before another call can change it.
 */
#include "platform/files/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <thread>

#include "platform/Errors.h"
#include "platform/files/FileOperation.h"
#include "platform/files/Paths.h"
#include "platform/files/SettledFile.h"
#include "platform/files/Volumes.h"
#include "tests/TempFolder.h"

namespace {

using tests::ReadText;
using tests::WriteText;

class Files : public testing::Test {
 protected:
  std::string Local(const char* name) { return folder.path + "/" + name; }
  std::u16string Path(const char* name) { return platform::DrivePath(Local(name)); }
  HANDLE Open(const char* name, DWORD access, DWORD disposition) {
    return CreateFileW(Path(name).c_str(), access, 0, nullptr, disposition, 0, nullptr);
  }
  tests::TempFolder folder;
};

TEST_F(Files, WhatIsWrittenIsReadBack) {
  HANDLE file = Open("a", GENERIC_WRITE, CREATE_NEW);
  DWORD count = 0;
  ASSERT_TRUE(WriteFile(file, "hello", 5, &count, nullptr));
  EXPECT_EQ(count, 5u);
  EXPECT_TRUE(CloseHandle(file));

  file = Open("a", GENERIC_READ, OPEN_EXISTING);
  LARGE_INTEGER size = {};
  EXPECT_TRUE(GetFileSizeEx(file, &size));
  EXPECT_EQ(size.QuadPart, 5);
  char buffer[10] = {};
  // Asks for ten bytes of a file of five: that succeeds, and `count` tells how many came.
  EXPECT_TRUE(ReadFile(file, buffer, sizeof buffer, &count, nullptr));
  EXPECT_EQ(std::string(buffer, count), "hello");
  EXPECT_FALSE(WriteFile(file, "x", 1, &count, nullptr));
  CloseHandle(file);
}

TEST_F(Files, NobodyGetsHalfOfWhatIsJustSaved) {
  const std::string whole(200'000, 'x');
  std::atomic<int> saves = 0;
  WriteText(Local("a"), whole);
  // Opening empties the file, and four parts of 50,000 bytes follow with pauses. A plain read in
  // between would get anything from 0 to 150,000 bytes.
  std::jthread other([&](std::stop_token isOver) {
    while (!isOver.stop_requested()) {
      std::ofstream file(Local("a"), std::ios::binary);
      for (int part = 0; part < 4; ++part) {
        file << whole.substr(0, whole.size() / 4) << std::flush;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
      file.close();
      ++saves;
      // The file is closed and whole for this long, which gives ReadSettled a chance to read it.
      std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
  });
  std::string text;
  auto read = [&] { return text = ReadText(Local("a")), true; };
  while (saves < 10) {
    ASSERT_TRUE(platform::ReadSettled(Path("a").c_str(), read, [] { return true; }));
    EXPECT_EQ(text.size(), whole.size());
  }
  // Assigning an empty thread asks the old one to stop and joins it, so nobody else writes from
  // here on.
  other = {};
  // Somebody has it open and doesn't let go.
  WriteText(Local("a"), whole);
  std::ofstream writer(Local("a"), std::ios::app);
  // The last argument now answers false, so the call gives up on the open file. For the missing
  // file it answers true, and the call still has to return.
  EXPECT_FALSE(platform::ReadSettled(Path("a").c_str(), read, [] { return false; }));
  EXPECT_FALSE(platform::ReadSettled(Path("none").c_str(), read, [] { return true; }));
}

TEST_F(Files, OpeningSaysWhyItFailed) {
  WriteText(Local("there"), "old");
  WriteText(Local("protected"), "old");
  chmod(Local("protected").c_str(), 0444);
  // A missing file and a missing folder have different errors. The empty name is the folder
  // itself, which can't be opened as a file, and "loop" is a link to itself that never leads to
  // one.
  struct {
    const char* name;
    DWORD access, disposition, error;
  } rows[] = {
      {"none", GENERIC_READ, OPEN_EXISTING, ERROR_FILE_NOT_FOUND},
      {"none/x", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
      {"none/x", GENERIC_WRITE, CREATE_ALWAYS, ERROR_PATH_NOT_FOUND},
      {"there", GENERIC_WRITE, CREATE_NEW, ERROR_FILE_EXISTS},
      {"protected", GENERIC_WRITE, CREATE_ALWAYS, ERROR_ACCESS_DENIED},
      {"", GENERIC_READ, OPEN_EXISTING, ERROR_ACCESS_DENIED},
      {"loop", GENERIC_READ, OPEN_EXISTING, ERROR_FILE_NOT_FOUND},
  };
  std::filesystem::create_symlink("loop", Local("loop"));
  for (auto& r : rows) {
    EXPECT_EQ(Open(r.name, r.access, r.disposition), INVALID_HANDLE_VALUE) << r.name;
    EXPECT_EQ(GetLastError(), r.error) << r.name;
  }
  // CREATE_ALWAYS empties a file it opens. The refusal has to come before that.
  EXPECT_EQ(ReadText(Local("protected")), "old");
}

TEST_F(Files, APipeWithoutAWriterIsEmpty) {
  ASSERT_EQ(mkfifo(Local("pipe").c_str(), 0600), 0);
  // A plain POSIX open of a pipe for reading waits for a writer. This one must return, and reading
  // then succeeds with no bytes. `read` starts at 1 to show that it is set.
  HANDLE pipe = Open("pipe", GENERIC_READ, OPEN_EXISTING);
  char byte;
  DWORD read = 1;
  EXPECT_TRUE(ReadFile(pipe, &byte, 1, &read, nullptr));
  EXPECT_EQ(read, 0u);
  CloseHandle(pipe);
}

TEST_F(Files, TimesCountFrom1601) {
  WriteText(Local("a"), "");
  // The first is the access time, the second the time of writing. 1601 is 11,644,473,600 seconds
  // before 1970, so this is 12,644,473,600 seconds in units of 100 ns, plus 123,456,700 / 100 =
  // 1,234,567.
  const timespec times[] = {{0, 0}, {1'000'000'000, 123'456'700}};
  utimensat(AT_FDCWD, Local("a").c_str(), times, 0);
  HANDLE file = Open("a", GENERIC_READ, OPEN_EXISTING);
  FILETIME write = {};
  ASSERT_TRUE(GetFileTime(file, nullptr, nullptr, &write));
  CloseHandle(file);
  EXPECT_EQ(uint64_t{write.dwHighDateTime} << 32 | write.dwLowDateTime, 126'444'736'001'234'567u);
}

TEST_F(Files, ReadOnlyFilesAreNotDeleted) {
  WriteText(Local("a"), "");
  ASSERT_TRUE(SetFileAttributesW(Path("a").c_str(), FILE_ATTRIBUTE_READONLY));
  EXPECT_EQ(GetFileAttributesW(Path("a").c_str()), FILE_ATTRIBUTE_READONLY);
  // POSIX asks for the rights of the folder, not of the file, and would delete it. The attribute
  // has to be checked first.
  EXPECT_FALSE(DeleteFileW(Path("a").c_str()));
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  ASSERT_TRUE(SetFileAttributesW(Path("a").c_str(), FILE_ATTRIBUTE_NORMAL));
  EXPECT_TRUE(DeleteFileW(Path("a").c_str()));
  EXPECT_EQ(GetFileAttributesW(Path("a").c_str()), INVALID_FILE_ATTRIBUTES);
}

// A POSIX rename replaces its target silently, so an existing one has to be refused. A name that
// differs only in case is another file here and is free.
TEST_F(Files, MovingNeverReplaces) {
  WriteText(Local("a"), "a");
  WriteText(Local("b"), "b");
  EXPECT_FALSE(MoveFileW(Path("a").c_str(), Path("b").c_str()));
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  EXPECT_TRUE(MoveFileW(Path("a").c_str(), Path("A").c_str())) << "only the case changes";
  EXPECT_EQ(folder.Names(), (std::vector<std::string>{"A", "b"}));

  // The shell takes lists of names that end with an empty one, so each needs a second null behind
  // it: one is added here, c_str() gives the other.
  std::u16string from = Path("A") + u'\0', to = Path("c") + u'\0', taken = Path("b") + u'\0';
  SHFILEOPSTRUCTW rename = {.wFunc = FO_RENAME, .pFrom = from.c_str(), .pTo = taken.c_str()};
  EXPECT_NE(SHFileOperationW(&rename), 0);
  rename.pTo = to.c_str();
  EXPECT_EQ(SHFileOperationW(&rename), 0);
  EXPECT_EQ(ReadText(Local("c")), "a");
}

TEST_F(Files, FilesMoveToAnotherDisk) {
  std::string other = "/dev/shm/test-XXXXXX";
  struct stat here, there;
  if (!mkdtemp(other.data())) GTEST_SKIP() << "no second disk";
  stat(other.c_str(), &there);
  stat(folder.path.c_str(), &here);
  // A move across disks can't be a rename: the content is copied and the source removed. On a
  // single disk the checks still run, but the test ends as skipped, since they prove less there.
  bool second = here.st_dev != there.st_dev;
  WriteText(other + "/a", "text");
  WriteText(Local("taken"), "old");
  std::u16string source = platform::DrivePath(other + "/a");
  EXPECT_FALSE(MoveFileW(source.c_str(), Path("taken").c_str()));
  EXPECT_TRUE(MoveFileW(source.c_str(), Path("b").c_str()));
  EXPECT_EQ(ReadText(Local("b")), "text");
  // Neither the refused move nor the other leaves a further file behind.
  EXPECT_EQ(folder.Names(), (std::vector<std::string>{"b", "taken"}));
  EXPECT_TRUE(std::filesystem::is_empty(other));
  std::filesystem::remove_all(other);
  if (!second) GTEST_SKIP() << "no second disk";
}

TEST_F(Files, RemovingALinkKeepsItsFolder) {
  ASSERT_TRUE(CreateDirectoryW(Path("real").c_str(), nullptr));
  EXPECT_FALSE(CreateDirectoryW(Path("real").c_str(), nullptr));
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  WriteText(Local("real/a"), "");
  std::filesystem::create_symlink("real", Local("link"));
  EXPECT_EQ(GetFileAttributesW(Path("link").c_str()),
            FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT);

  EXPECT_FALSE(RemoveDirectoryW(Path("real").c_str()));
  EXPECT_EQ(GetLastError(), ERROR_DIR_NOT_EMPTY);
  // With a slash at its end POSIX would follow the link to "real". Only the link may go, though
  // its folder isn't empty.
  EXPECT_TRUE(RemoveDirectoryW((Path("link") + u"\\").c_str()));
  EXPECT_EQ(folder.Names(), std::vector<std::string>{"real"});
}

}  // namespace
