/*
 * Runs a three-page property sheet on an in-memory desktop and checks which pages are made,
 * applied or asked for help. A test queues its input steps, then makes the modal call, and
 * afterwards compares the return value and the text that the pages' common dialog procedure
 * gathered in g_told. The steps have to be queued first, because the call returns only after one
 * of them has closed the sheet.
 */
#include "platform/dialog/PropertySheet.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/modules/Resources.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

namespace {

std::string g_told;

INT_PTR Procedure(HWND page, UINT message, WPARAM, LPARAM lParam) {
  if (message == WM_INITDIALOG) {
    auto& source = *reinterpret_cast<const PROPSHEETPAGEW*>(lParam);
    // The letter must be stored before name is read below, so that the first message already gives
    // "A made, ". Later messages carry no PROPSHEETPAGEW and rely on what is stored here.
    SetWindowLongPtrW(page, GWLP_USERDATA, source.lParam);
  }
  std::string name(1, static_cast<char>(GetWindowLongPtrW(page, GWLP_USERDATA)));
  if (message == WM_INITDIALOG) g_told += name + " made, ";
  if (message == WM_HELP)
    g_told +=
        name + " asked about " + std::to_string(reinterpret_cast<const HELPINFO*>(lParam)->iCtrlId) + ", ";
  if (message == WM_NOTIFY) {
    UINT code = reinterpret_cast<const NMHDR*>(lParam)->code;
    // Any other notification leaves a "?" in the text, which makes the comparison in the test
    // fail.
    g_told += name + (code == PSN_APPLY ? " applied, " : code == PSN_HELP ? " helps, " : "?");
  }
  return message == WM_INITDIALOG || message == WM_HELP || message == WM_NOTIFY;
}

class PropertySheetTest : public testing::Test {
 protected:
  // Each step runs once the one before has come to rest.
  INT_PTR Show(std::initializer_list<std::function<void()>> steps) {
    g_told.clear();
    for (const auto& step : steps) m_desktop.WhenIdle(step);
    PROPSHEETPAGEW pages[3] = {};
    for (int i = 0; i < 3; ++i) {
      HRSRC resource = FindResourceW(nullptr, MAKEINTRESOURCEW(301 + i), RT_DIALOG);
      pages[i] = {sizeof(PROPSHEETPAGEW),
                  PSP_DLGINDIRECT | PSP_HASHELP,
                  nullptr,
                  static_cast<const DLGTEMPLATE*>(LockResource(LoadResource(nullptr, resource))),
                  Procedure,
                  'A' + i};
    }
    PROPSHEETHEADERW sheet = {sizeof(sheet), PSH_PROPSHEETPAGE | PSH_HASHELP, nullptr, nullptr, u"设置", 3, 0,
                              pages};
    return PropertySheetW(&sheet);
  }
  std::function<void()> Key(int key, bool withControl = false) {
    // Copies key and withControl, since the step runs long after Key has returned.
    return [=, this] {
      if (withControl) m_desktop.HoldKey(VK_CONTROL, true);
      m_desktop.PressKey(key);
      if (withControl) m_desktop.HoldKey(VK_CONTROL, false);
    };
  }
  std::function<void()> ClickTab(int number) {
    // The tab is looked up when the step runs: while the list of steps is built there is no sheet
    // yet.
    return [=, this] { m_desktop.Click(GetDlgItem(GetActiveWindow(), 100 + number)); };
  }

  platform::MemoryDesktop m_desktop;
};

TEST_F(PropertySheetTest, MakesAndAppliesThePagesThatAreShown) {
  // B is shown twice but made once, and the third page, which is never shown, is neither made nor
  // applied.
  EXPECT_EQ(Show({ClickTab(1), ClickTab(0), ClickTab(1), Key(VK_RETURN)}), 1);
  EXPECT_EQ(g_told, "A made, B made, A applied, B applied, ");
  EXPECT_EQ(Show({Key(VK_ESCAPE)}), 0);
  EXPECT_EQ(g_told, "A made, ");
  PROPSHEETHEADERW empty = {};
  EXPECT_EQ(PropertySheetW(&empty), -1);
}

TEST_F(PropertySheetTest, IsUsedWithoutAMouse) {
  HWND field = nullptr;
  auto look = [&] {
    // On the first call field is still null; on the second it is the field of page A, which must
    // be hidden by then.
    EXPECT_FALSE(field && IsWindowVisible(field)) << "a page that is left";
    field = GetFocus();
    EXPECT_EQ(GetDlgCtrlID(field), 10) << "the first field of the page";
  };
  EXPECT_EQ(Show({look, Key(VK_F1), Key(VK_TAB, true), look, Key(VK_F1), Key(VK_ESCAPE)}), 0);
  EXPECT_EQ(g_told, "A made, A asked about 10, B made, B asked about 10, ");
  // From the current tab, to which Tab comes last, the arrows go on.
  EXPECT_EQ(Show({[&] { SetFocus(GetDlgItem(GetActiveWindow(), 100)); }, Key(VK_RIGHT), Key(VK_ESCAPE)}), 0);
  EXPECT_EQ(g_told, "A made, B made, ");
}

}  // namespace
