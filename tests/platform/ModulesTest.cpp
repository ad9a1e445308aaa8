/*
 * Loads a small probe library and checks handles, load counts, exports, error codes and resources.
 * While the probe is loading, a static object in it looks up its own module and reads a string
 * from it, and its two exports hand out what was found. Other tests use the null handle, which
 * stands for the test program itself, or read resources from a file that is not loaded.
 */
#include "platform/modules/Modules.h"

#include <gtest/gtest.h>

#include "platform/files/Paths.h"
#include "platform/modules/ResourceFile.h"
#include "platform/modules/Resources.h"
#include "platform/text/Unicode.h"

namespace {

using platform::Utf8;

const std::u16string kProbe = platform::DrivePath(PROBE_MODULE);

// The export has to exist, take no arguments and return Result, since the cast checks none of this
// and the address is called at once.
template <class Result>
Result Call(HMODULE module, const char* name) {
  return reinterpret_cast<Result (*)()>(GetProcAddress(module, name))();
}

TEST(Modules, KnowThemselvesWhileTheyLoad) {
  HMODULE probe = LoadLibraryExW(kProbe.c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH);
  ASSERT_TRUE(probe);
  // The probe found this handle before LoadLibraryExW had returned, so the module must be known
  // under its final handle while its constructors run.
  EXPECT_EQ(Call<HMODULE>(probe, "OwnModule"), probe);
  EXPECT_EQ(Utf8(Call<const char16_t*>(probe, "OwnText")), "from the probe");
  EXPECT_TRUE(FreeLibrary(probe));
}

TEST(Modules, GoWithTheLastLoadAndTheHandleWithThem) {
  HMODULE probe = LoadLibraryW(kProbe.c_str());
  // A second load gives the same handle and counts up, so the first FreeLibrary leaves the exports
  // within reach and the second ends them.
  EXPECT_EQ(LoadLibraryW(kProbe.c_str()), probe);
  EXPECT_TRUE(FreeLibrary(probe));
  EXPECT_TRUE(GetProcAddress(probe, "OwnModule"));
  EXPECT_TRUE(FreeLibrary(probe));

  char16_t text[20];
  EXPECT_FALSE(GetProcAddress(probe, "OwnModule"));
  EXPECT_EQ(LoadStringW(probe, 1, text, 20), 0);
  EXPECT_FALSE(FreeLibrary(probe));
  EXPECT_FALSE(FreeLibrary(nullptr));

  HMODULE again = LoadLibraryW(kProbe.c_str());
  // A new load gets a new handle, so the stale one can't lead to it by chance.
  EXPECT_NE(again, probe);
  EXPECT_EQ(Call<HMODULE>(again, "OwnModule"), again);
  FreeLibrary(again);
}

TEST(Modules, ExportsOfLibrariesBehindAreNotTheirs) {
  HMODULE probe = LoadLibraryW(kProbe.c_str());
  // The C library behind the probe does export malloc, and a plain dlsym would search the
  // dependencies too.
  EXPECT_FALSE(GetProcAddress(probe, "malloc"));
  EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);
  FreeLibrary(probe);
}

TEST(Modules, FailedLoadsSayWhy) {
  struct {
    std::u16string path;
    DWORD error;
  } rows[] = {{u"", ERROR_INVALID_PARAMETER},
              {kProbe + u".missing", ERROR_MOD_NOT_FOUND},
              {platform::DrivePath(TEST_SOURCE_FOLDER "/probe.rc"), ERROR_BAD_EXE_FORMAT}};
  for (auto& row : rows) {
    EXPECT_FALSE(LoadLibraryExW(row.path.c_str(), nullptr, 0)) << Utf8(row.path);
    EXPECT_EQ(GetLastError(), row.error) << Utf8(row.path);
  }
}

TEST(Modules, NullIsTheHostProgram) {
  char16_t path[MAX_PATH];
  DWORD length = GetModuleFileNameW(nullptr, path, MAX_PATH);
  EXPECT_TRUE(Utf8(path).ends_with("\\platform_tests")) << Utf8(path);
  EXPECT_EQ(length, std::u16string(path).size());
  EXPECT_EQ(platform::ModuleFromAddress(&kProbe), GetModuleHandleW(nullptr));

  // Three places hold "C:" and the null. A cut path returns the buffer's size, not the number of
  // characters copied.
  EXPECT_EQ(GetModuleFileNameW(nullptr, path, 3), 3u);
  EXPECT_EQ(Utf8(path), "C:");
  EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
}

TEST(Modules, ResourcesAreReadWithoutLoading) {
  auto file = platform::ResourceFile::Read(PROBE_MODULE);
  // String tables are stored in blocks of 16, and block 1 holds the strings 0 to 15, including the
  // probe's text 1.
  EXPECT_TRUE(file.Find(RT_STRING, MAKEINTRESOURCEW(1)));
  EXPECT_FALSE(platform::ResourceFile::Read(TEST_SOURCE_FOLDER).Find(RT_STRING, MAKEINTRESOURCEW(1)));
}

}  // namespace
