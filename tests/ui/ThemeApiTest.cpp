#include "ui/theme/ThemeApi.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/window/Windows.h"

// Without the library first: that it isn't there stays so for the process. So the other half runs in a
// process of its own.
TEST(ThemeApiTest, AnswersAsASystemWithoutStyles) {
  // The current folder is no place for it: it may be any folder of photos.
  std::filesystem::current_path(SYSTEM_FOLDER);
  EXPECT_FALSE(CThemeApi::IsThemeLibraryAvailable());
  CThemeApi theme(nullptr, u"Button");
  EXPECT_TRUE(theme.IsNull());
  EXPECT_EQ(theme.GetThemeSysColor(3), 0xFFFFFFu);
  EXPECT_EQ(theme.GetThemeSysColorBrush(3), nullptr);
  EXPECT_EQ(theme.DrawThemeBackground(nullptr, 1, 1, nullptr, nullptr), E_FAIL);
  EXPECT_FALSE(CThemeApi::IsAppThemed());
  CThemeApi::SetThemeAppProperties(1);
  EXPECT_EQ(CThemeApi::SetWindowTheme(nullptr, u"", u""), E_FAIL);
}

TEST(ThemeApiDeathTest, CallsTheLibraryWhereThereIsOne) {
  auto useLibrary = [] {
    if (!LoadLibraryW(u"" SYSTEM_FOLDER "/UxTheme.dll") || !CThemeApi::IsThemeLibraryAvailable()) _exit(2);
    CThemeApi theme(nullptr, u"Button");
    bool isRight = theme.GetThemeSysColor(3) == 0x20003;
    isRight &= !theme.OpenThemeData(nullptr, u"") && theme.IsNull();
    auto countClosed = reinterpret_cast<int (*)()>(CThemeApi::GetThemeProc("CountClosed", nullptr));
    isRight &= countClosed && countClosed() == 1;
    isRight &= !CThemeApi::IsThemeActive() && !CThemeApi::GetThemeProc("IsThemeActive", FARPROC(1));
    CThemeApi::UnloadThemeLibrary();
    isRight &= CThemeApi::IsThemeLibraryAvailable();
    _exit(isRight ? 0 : 1);
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(useLibrary(), testing::ExitedWithCode(0), "");
}
