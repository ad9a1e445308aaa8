#include "ui/QELEdit.h"

#include <gtest/gtest.h>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"

namespace {

class QELEditTest : public testing::Test {
 protected:
  void SetUp() override {
    m_parent.CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, nullptr, 0);
  }
  void Make(DWORD exStyle, int height = 24) {
    m_edit.CreateEx(exStyle, u"Edit", u"text", WS_CHILD | WS_VISIBLE, {10, 10, 110, 10 + height}, &m_parent,
                    5);
    m_desktop.RunUntilIdle();
  }
  // Counted from the window's own corner.
  uint32_t At(int x, int y) { return m_desktop.GetPixel(m_parent, 10 + x, 10 + y); }

  platform::MemoryDesktop m_desktop;
  CWnd m_parent;
  CQELEdit m_edit;
};

TEST_F(QELEditTest, HasAThinFrameInsteadOfAnEdge) {
  Make(WS_EX_CLIENTEDGE);
  EXPECT_EQ(At(0, 0), 0x3F3F3Fu);
  EXPECT_EQ(At(1, 1), 0xFFFFFFu);
  EXPECT_EQ(At(99, 23), 0x3F3F3Fu);
  m_edit.SetFrameColor(0x0000FF);
  SetFocus(m_edit);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(0, 0), 0xFF0000u);
}

TEST_F(QELEditTest, SelectsAllWithTheKeyboard) {
  Make(0);
  SetFocus(m_edit);
  m_desktop.HoldKey(VK_CONTROL, true);
  m_desktop.PressKey('A');
  m_desktop.HoldKey(VK_CONTROL, false);
  m_desktop.Type(u"new");
  m_desktop.RunUntilIdle();
  EXPECT_EQ(platform::Utf8(m_edit.GetWindowText()), "new");
}

TEST_F(QELEditTest, KeepsOneLineInTheMiddle) {
  Make(WS_EX_CLIENTEDGE, 60);
  int before = m_edit.GetClientRect().Height();
  m_edit.SetVCenter(TRUE);
  m_edit.SendMessage(WM_GETDLGCODE);
  m_desktop.RunUntilIdle();
  CRect client = m_edit.GetClientRect();
  POINT corner = {0, 0};
  ClientToScreen(m_edit, &corner);
  EXPECT_LT(client.Height(), before);
  EXPECT_NEAR(corner.y - 10, 60 - client.Height() - (corner.y - 10), 1);
  EXPECT_EQ(At(50, 5), 0xFFFFFFu);

  m_edit.MoveWindow({20, 30, 120, 90});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(m_edit.GetClientRect().Height(), client.Height());
  POINT moved = {0, 0};
  ClientToScreen(m_edit, &moved);
  EXPECT_EQ(moved.y - corner.y, 20);
  m_edit.MoveWindow({20, 30, 120, 110});
  m_edit.ResetBands();
  m_edit.SendMessage(WM_GETDLGCODE);
  EXPECT_EQ(m_edit.GetClientRect().Height(), client.Height());
}

}  // namespace
