/*
 * Checks where the folder for common application data is taken from: the registry value with both
 * names appended, or the folder of the running program when the value is missing, too long or
 * can't be made into a folder.
 */
#include "foundation/files/AppDataFolder.h"

#include <gtest/gtest.h>

#include "foundation/registry/RegistryKey.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

TEST(AppDataFolder, FallsBackToTheModulesFolder) {
  tests::TempFolder folder;
  platform::SetRegistryFile(folder.path + "/registry.db");
  const std::string own = platform::Utf8(
      platform::DrivePath(std::filesystem::read_symlink("/proc/self/exe").parent_path().native()));
  auto ask = [](BOOL create) {
    char16_t out[MAX_PATH];
    EXPECT_TRUE(GetCommonAppDataFolder(nullptr, u"a", u"b", out, create));
    return platform::Utf8(out);
  };
  EXPECT_EQ(ask(false), own) << "no value";

  CRegistryKey key(HKEY_LOCAL_MACHINE,
                   u"Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders");
  key.SetString(u"Common AppData", (folder.Drive() + u"\\data").c_str());
  EXPECT_EQ(ask(false), platform::Utf8(folder.Drive() + u"\\data\\a\\b"));
  EXPECT_FALSE(std::filesystem::exists(folder.path + "/data"));
  ask(true);
  EXPECT_TRUE(std::filesystem::is_directory(folder.path + "/data/a/b"));

  // No folder can be made below an ordinary file, so asking with create has to fall back.
  key.SetString(u"Common AppData", (folder.Drive() + u"\\registry.db").c_str());
  EXPECT_EQ(ask(true), own) << "a file in the way";
  // MAX_PATH characters leave no room for the closing zero, let alone the two names.
  key.SetString(u"Common AppData", std::u16string(MAX_PATH, u'a').c_str());
  EXPECT_EQ(ask(false), own) << "no room";
  platform::SetRegistryFile("");
}

}  // namespace
