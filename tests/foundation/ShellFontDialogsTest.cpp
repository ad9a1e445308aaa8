/*
 * Checks loading a dialog template whose font may give way to the system's, and running such a
 * dialog to its end. Whether the font changes depends on the dialog and on the process-wide code
 * page, so the first test sets the code page before each load. The second runs its dialogs on an
 * in-memory desktop.
 */
#include "foundation/windows/ShellFontDialogs.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/windows/DialogTemplate.h"
#include "platform/GlobalMemory.h"
#include "platform/Setup.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/window/Messages.h"

namespace {

const char16_t* const kMissing = MAKEINTRESOURCEW(99);

// The loaded template belongs to the caller; face and size are copied out before the block is
// freed.
std::string LoadFont(int dialog) {
  HGLOBAL loaded = LoadDialogTemplateWithShellFont(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(dialog));
  std::u16string face;
  WORD size = 0;
  CDlgTemplateBlock(loaded).ReadFont(face, size);
  GlobalFree(loaded);
  return platform::Utf8(face) + " " + std::to_string(size);
}

TEST(ShellFontDialogs, TakeTheSystemsFontWhereItIsTheirs) {
  constexpr UINT kChinese = 936, kUtf8 = 65001;
  struct {
    int dialog;  // in dialogs.rc
    UINT codePage;
    const char* font;
  } rows[] = {{100, kUtf8, "WenQuanYi Micro Hei 9"},
              {101, kUtf8, "MS Shell Dlg 8"},
              {101, kChinese, "WenQuanYi Micro Hei 9"},
              {104, kChinese, "WenQuanYi Micro Hei 9"},
              {105, kChinese, "Arial 8"},
              {200, kChinese, "WenQuanYi Micro Hei 9"}};
  // Dialog 101 shows the choice: it keeps MS Shell Dlg 8 under UTF-8 and changes under 936, while
  // 105 keeps Arial 8 even there.
  for (auto& row : rows) {
    platform::SetCodePages(row.codePage, row.codePage);
    EXPECT_EQ(LoadFont(row.dialog), row.font) << row.dialog;
  }
  // The code page outlives the test, so UTF-8 is put back.
  platform::SetCodePages(kUtf8, kUtf8);
  EXPECT_EQ(LoadDialogTemplateWithShellFont(GetModuleHandleW(nullptr), kMissing), nullptr);
}

TEST(ShellFontDialogs, RunUntilTheirEnd) {
  platform::MemoryDesktop desktop;
  // Ending with the start parameter lets the 7 passed in come back as the result, distinct from
  // the -1 for a missing template.
  auto endAtOnce = [](HWND dialog, UINT message, WPARAM, LPARAM parameter) -> INT_PTR {
    return message == WM_INITDIALOG && EndDialog(dialog, parameter);
  };
  HMODULE module = GetModuleHandleW(nullptr);
  EXPECT_EQ(RunDialogWithShellFont(module, MAKEINTRESOURCEW(105), nullptr, endAtOnce, 7), 7);
  EXPECT_EQ(RunDialogWithShellFont(module, kMissing, nullptr, endAtOnce), -1);
}

}  // namespace
