#include "foundation/DialogTemplate.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/GlobalMemory.h"
#include "platform/Modules.h"
#include "platform/Resources.h"
#include "platform/Unicode.h"

namespace {

// Classic and extended; the dialogs stand in dialogs.rc.
constexpr int kForms[] = {100, 200};
constexpr char16_t kLongFace[] = u"A face whose name is far longer than any other that stands here";

struct Dialog {
  explicit Dialog(int number)
      : resource(FindResourceW(nullptr, MAKEINTRESOURCEW(number), RT_DIALOG)),
        data(static_cast<const DLGTEMPLATE*>(LockResource(LoadResource(nullptr, resource)))),
        size(SizeofResource(nullptr, resource)) {}
  std::string Bytes() const { return {reinterpret_cast<const char*>(data), size}; }

  HRSRC resource;
  const DLGTEMPLATE* data;
  DWORD size;
};

std::string TakeBytes(CDlgTemplateBlock& block) {
  HGLOBAL memory = block.Release();
  auto* dialog = static_cast<const DLGTEMPLATE*>(memory);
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
      EXPECT_EQ(block.ReplaceFont(kLongFace, 20), 1);
      EXPECT_EQ(block.ReplaceFont(row.face, row.size), 1);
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
    EXPECT_EQ(size.cy, -2);
  }
}

TEST(DialogTemplate, TakesNoneThatIsCutShort) {
  for (int form : kForms) {
    Dialog dialog(form + 1);
    for (DWORD size = 0; size < dialog.size; ++size)
      EXPECT_FALSE(CDlgTemplateBlock().CopyFrom(dialog.data, size)) << size;
  }
  CDlgTemplateBlock empty;
  EXPECT_FALSE(empty.LoadFromResource(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(99)));
  EXPECT_FALSE(empty.ReplaceFont(u"Arial", 9));
  EXPECT_FALSE(empty.Release());
}

}  // namespace
