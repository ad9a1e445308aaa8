/*
 * Compares dialog templates changed in memory with those the resource compiler made from the same
 * dialog and another font. A CDlgTemplateBlock takes a copy of a template, changes its font and
 * gives the memory away through Release, after which the bytes can be matched against a resource.
 * Both template layouts go through most tests by way of kForms: a form's number plus a small
 * offset picks the variant. Sizes in pixels depend on the screen resolution, which is set for the
 * whole process.
 */
#include "foundation/windows/DialogTemplate.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/GlobalMemory.h"
#include "platform/Setup.h"
#include "platform/modules/Modules.h"
#include "platform/modules/Resources.h"
#include "platform/text/Unicode.h"

namespace {

// Classic and extended; the dialogs stand in dialogs.rc.
constexpr int kForms[] = {100, 200};
// Its 63 characters make a template grow before a shorter name makes it shrink again.
constexpr char16_t kLongFace[] = u"A face whose name is far longer than any other that stands here";

struct Dialog {
  explicit Dialog(int number)
      : resource(FindResourceW(nullptr, MAKEINTRESOURCEW(number), RT_DIALOG)),
        data(static_cast<const DLGTEMPLATE*>(LockResource(LoadResource(nullptr, resource)))),
        size(SizeofResource(nullptr, resource)) {}
  std::string Bytes() const { return {reinterpret_cast<const char*>(data), size}; }

  // Has to be declared first, because data and size are initialised from it.
  HRSRC resource;
  const DLGTEMPLATE* data;
  DWORD size;
};

std::string TakeBytes(CDlgTemplateBlock& block) {
  // Release passes ownership on, hence the GlobalFree. Using the handle as a pointer works for
  // fixed memory only.
  HGLOBAL memory = block.Release();
  auto* dialog = static_cast<const DLGTEMPLATE*>(memory);
  // The block does not hand over a length, so it is measured. This relies on
  // MeasureDialogTemplate, which the first test checks against the resource sizes.
  std::string bytes(static_cast<const char*>(memory), MeasureDialogTemplate(dialog));
  GlobalFree(memory);
  return bytes;
}

TEST(DialogTemplate, MeasuresToItsResource) {
  for (int form : kForms) {
    for (int number : {0, 1, 2, 3, 10, 11, 12}) {
      Dialog dialog(form + number);
      EXPECT_EQ(MeasureDialogTemplate(dialog.data), dialog.size) << form + number;
    }
  }
}

TEST(DialogTemplate, AnotherFontGivesWhatTheCompilerMakesWithIt) {
  struct {
    int from, to;
    const char16_t* face;
    WORD size;
  } rows[] = {{0, 1, u"MS Shell Dlg", 8},  {1, 2, u"Arial", 9}, {2, 1, u"MS Shell Dlg", 8},
              {0, 3, kLongFace, 11},       {3, 2, u"Arial", 9}, {10, 12, u"Arial", 9},
              {12, 11, u"MS Shell Dlg", 8}};
  for (int form : kForms) {
    for (auto& row : rows) {
      CDlgTemplateBlock block;
      ASSERT_EQ(block.LoadFromResource(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(form + row.from)), 1);
      // Going through the long face first moves what follows the font twice; padding or bytes left
      // over from that would show in the comparison.
      EXPECT_EQ(block.ReplaceFont(kLongFace, 20), 1);
      EXPECT_EQ(block.ReplaceFont(row.face, row.size), 1);
      // Compared as a truth value, so that a failure prints the two dialog numbers and no binary
      // data.
      EXPECT_EQ(TakeBytes(block) == Dialog(form + row.to).Bytes(), true)
          << form + row.from << " to " << row.to;
    }
  }
}

TEST(DialogTemplate, TellsFontAndSize) {
  for (int form : kForms) {
    std::u16string face;
    WORD pointSize = 0;
    EXPECT_FALSE(CDlgTemplateBlock(Dialog(form).data).ReadFont(face, pointSize));

    CDlgTemplateBlock block(Dialog(form + 12).data);
    EXPECT_TRUE(block.ReadFont(face, pointSize));
    EXPECT_EQ(platform::Utf8(face), "Arial");
    EXPECT_EQ(pointSize, 9);
    SIZE size;
    block.GetDialogUnitSize(&size);
    EXPECT_EQ(size.cx, 457);
    // The template stores its size in signed 16-bit fields; -2 must not come out as 65534.
    EXPECT_EQ(size.cy, -2);
  }
}

TEST(DialogTemplate, TakesNoneThatIsCutShort) {
  for (int form : kForms) {
    Dialog dialog(form + 1);
    // The pointer always leads to the whole dialog, so the size alone must stop the copy. One byte
    // too few is already refused.
    for (DWORD size = 0; size < dialog.size; ++size)
      EXPECT_FALSE(CDlgTemplateBlock().CopyFrom(dialog.data, size)) << size;
  }
  CDlgTemplateBlock empty;
  // A failed load leaves the block empty, and an empty block refuses a font and has nothing to
  // release.
  EXPECT_FALSE(empty.LoadFromResource(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(99)));
  EXPECT_FALSE(empty.ReplaceFont(u"Arial", 9));
  EXPECT_FALSE(empty.Release());
}

TEST(DialogTemplate, TakesTheSystemsFont) {
  struct {
    // Zero asks for the system font's own size, here 9; another value is taken as it is.
    WORD asked, size;
  } rows[] = {{0, 9}, {11, 11}};
  for (int form : kForms) {
    for (auto& row : rows) {
      CDlgTemplateBlock block(Dialog(form).data);
      EXPECT_EQ(block.UseSystemFont(row.asked), 1);
      std::u16string face;
      WORD size = 0;
      EXPECT_EQ(block.ReadFont(face, size), 1);
      EXPECT_EQ(platform::Utf8(face), "WenQuanYi Micro Hei");
      EXPECT_EQ(size, row.size);
    }
  }
  EXPECT_EQ(CDlgTemplateBlock().UseSystemFont(0), 0);
}

TEST(DialogTemplate, TellsItsSizeInPixels) {
  struct {
    const char* name;
    int dialog, dpi;
    SIZE size;
  } rows[] = {{"no font of its own", 100, 96, {183 * 6 / 4, 45 * 13 / 8}},
              {"the same, larger", 100, 144, {183 * 9 / 4, 45 * 20 / 8}},
              {"8 points", 101, 96, {275, 73}},
              {"no screen", 101, 0, {275, 73}}};
  for (auto& row : rows) {
    platform::SetScreenDpi(row.dpi);
    SIZE size;
    CDlgTemplateBlock(Dialog(row.dialog).data).GetPixelSize(&size);
    EXPECT_EQ(size.cx, row.size.cx) << row.name;
    EXPECT_EQ(size.cy, row.size.cy) << row.name;
  }
  platform::SetScreenDpi(96);
}

}  // namespace
