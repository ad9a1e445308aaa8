#include "develop/light/TuningFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "tests/TempFolder.h"

namespace {

TEST(TuningFile, CountsOnlyWhenItIsAPlainFileOfTheUsersOwn) {
  tests::TempFolder folder;
  const std::string path = folder.path + "/tuning.ini";
  const auto value = [&] {
    return ReadTuningValue(u"LCE", u"MOGNumCurves", 15, platform::DrivePath(path).c_str());
  };
  EXPECT_EQ(value(), 15u) << "no file";
  tests::WriteText(path, "[LCE]\nMOGNumCurves=3\n");
  EXPECT_EQ(value(), 3u);
  const bool isGiven = chown(path.c_str(), 65534, 65534) == 0;  // only root can
  EXPECT_EQ(value(), isGiven ? 15u : 3u) << "somebody else's";

  std::filesystem::rename(path, folder.path + "/other.ini");
  std::filesystem::create_symlink("other.ini", path);
  EXPECT_EQ(value(), 15u) << "a link";
  std::filesystem::remove(path);
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  EXPECT_EQ(value(), 15u) << "a pipe that nobody writes into";
}

}  // namespace
