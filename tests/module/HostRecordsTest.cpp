// What a host finds in the module, byte for byte: it was built without our headers.
#include <cstring>

#include "platform/Setup.h"
#include "tests/TempFolder.h"
#include "tests/module/LoadedModule.h"

namespace {

// Copies the bytes out instead of casting the pointer, so the offset needn't suit T's alignment. T
// must be trivially copyable.
template <class T>
T At(const void* record, size_t offset) {
  T value;
  std::memcpy(&value, static_cast<const char*>(record) + offset, sizeof(value));
  return value;
}

TEST(Module, HasWhatHostsLookFor) {
  std::string names;
  // ReadSymbols returns a map, so the names come sorted, whatever their order in the module. One
  // more exported name fails the test as surely as one too few.
  for (const auto& [name, place] : LoadedModule::ReadSymbols(SHT_DYNSYM)) names += name + " ";
  EXPECT_EQ(names, "CXP_Free CXP_GetPlugInInfo CXP_Help CXP_Init CXP_InvokeCommand CXP_ShowPlugInDialog ");

  tests::TempFolder folder;
  // Set before the module is loaded, so that what it does with the registry from its start on goes
  // to the temporary folder.
  platform::SetRegistryFile(folder.path + "/registry.db");
  {
    // The block ends the module's life before the check that it is no longer loaded.
    LoadedModule module;
    auto* getInfo = module.Find<int(const char**)>("CXP_GetPlugInInfo");
    // Comparing these as const char* compares addresses, not texts, so the check below shows that
    // a failed call leaves the caller's pointer alone.
    const char *untouched = "", *info = untouched;
    EXPECT_EQ(getInfo(&info), -1);
    EXPECT_EQ(module.Find<int(const void*)>("CXP_InvokeCommand")(nullptr), -1);
    EXPECT_EQ(module.Find<int(void*)>("CXP_ShowPlugInDialog")(nullptr), -1);
    EXPECT_EQ(info, untouched);

    // Four zero bytes, then the name; the rest of the 100 bytes is zero too.
    constexpr char kStart[100] = "\0\0\0\0Host";
    ASSERT_EQ(module.Find<int(const void*)>("CXP_Init")(kStart), 0);
    ASSERT_EQ(getInfo(&info), 0);
    // Two fields of 32 bits read at once: on a little-endian machine the upper half lies at offset
    // 4. So this is 0 at offset 0 and 100 at offset 4, and the checks at 48 and in the command
    // work alike.
    EXPECT_EQ(At<uint64_t>(info, 0), uint64_t{100} << 32);
    EXPECT_STREQ(info + 8, "Facebook");
    EXPECT_EQ(At<uint64_t>(info, 48), uint64_t{1} << 32) << "no icon, one command";
    auto* command = At<const char*>(info, 56);
    EXPECT_EQ(At<uint64_t>(command, 0), 5 | uint64_t{48} << 32);
    EXPECT_STREQ(command + 72, "上载到 Facebook");
    EXPECT_STREQ(command + 112, "上载到 Facebook...");
    EXPECT_STREQ(command + 152, "Facebook");
    EXPECT_STREQ(command + 236, "Facebook");
    EXPECT_EQ(At<uint32_t>(command, 272), 64u);
    EXPECT_EQ(module.Find<int()>("CXP_Free")(), 0);
  }
  EXPECT_FALSE(LoadedModule::IsLoaded());
  platform::SetRegistryFile("");
}

}  // namespace
