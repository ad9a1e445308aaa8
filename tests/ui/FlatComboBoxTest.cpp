#include "ui/FlatComboBox.h"

#include <gtest/gtest.h>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/SystemSettings.h"

namespace {

class Parent : public CWnd {
 public:
  Parent() { CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, nullptr, 0); }

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_CTLCOLOREDIT) {
      SetTextColor(reinterpret_cast<HDC>(wParam), 0);
      return reinterpret_cast<LRESULT>(GetSysColorBrush(COLOR_WINDOW));
    }
    return CWnd::WindowProc(message, wParam, lParam);
  }
};

struct Combo : CFlatComboBox {
  using CFlatComboBox::m_strDisplayText;
};

class FlatComboBoxTest : public testing::Test {
 protected:
  void SetUp() override {
    m_combo.Create(u"ComboBox", u"", WS_VISIBLE | CBS_DROPDOWNLIST, {10, 10, 210, 40}, &m_parent, 5);
    m_desktop.RunUntilIdle();
  }
  CRect Button() const {
    COMBOBOXINFO info = {};
    info.cbSize = sizeof(info);
    GetComboBoxInfo(m_combo, &info);
    return info.rcButton;
  }

  platform::MemoryDesktop m_desktop;
  Parent m_parent;
  Combo m_combo;
};

TEST_F(FlatComboBoxTest, PaintsInItsOwnColors) {
  auto at = [&](int x, int y) { return m_desktop.GetPixel(m_combo, x, y); };
  CRect button = Button();
  int x = (button.left + button.right) / 2, y = (button.top + button.bottom) / 2;
  EXPECT_EQ(at(0, 0), 0x6E6E6Eu);
  EXPECT_EQ(at(5, 3), 0xFFFFFFu);  // from the parent
  EXPECT_EQ(at(button.left, y), 0x808080u);
  EXPECT_EQ(at(button.left + 2, y), 0xACACACu);
  EXPECT_EQ(at(x, y), 0xFFFFFFu);
  EXPECT_EQ(at(x - 3, y), 0xACACACu);

  FlatComboColors colors = {0x252525, 0xFFFFFF, 0x646464, 0x545454, 0x000000, 0xFF0000, 0x474747, 0xFFFFFF};
  m_combo.SetColors(&colors);
  m_combo.Invalidate();
  m_desktop.RunUntilIdle();
  EXPECT_EQ(at(0, 0), 0x545454u);
  EXPECT_EQ(at(5, 3), 0x252525u);
  // From black at the lower edge to blue.
  EXPECT_LT(at(button.left + 2, button.bottom - 1), 0x30u);
  EXPECT_GT(at(button.left + 2, button.top + 1), 0xD0u);
}

TEST_F(FlatComboBoxTest, ShowsCueThenChoiceThenTextOfItsOwn) {
  auto hasText = [&] {
    m_combo.Invalidate();
    m_desktop.RunUntilIdle();
    int count = 0;
    for (int x = 3; x < 100; ++x)
      for (int y = 3; y < 20; ++y) count += m_desktop.GetPixel(m_combo, x, y) != 0xFFFFFF;
    return count > 0;
  };
  EXPECT_FALSE(hasText());
  m_combo.SetCueBanner(u"选择一个专辑...");
  EXPECT_TRUE(hasText());
  m_combo.InsertString(0, u"");
  m_combo.SetCurSel(0);
  EXPECT_FALSE(hasText());
  m_combo.m_strDisplayText = u"夏天";
  EXPECT_TRUE(hasText());
  m_combo.SetCurSel(0);
  EXPECT_FALSE(hasText());
  EXPECT_EQ(m_combo.SetCurSel(7), CB_ERR);
}

TEST_F(FlatComboBoxTest, OpensAListWideEnoughForItsEntries) {
  m_combo.InsertString(0, u"一个名字很长的专辑，比这个控件本身要宽得多，所以列表也要更宽一些才行");
  m_combo.SetCurSel(0);
  m_desktop.Click(m_combo);
  m_desktop.RunUntilIdle();
  ASSERT_EQ(m_desktop.GetWindows().size(), 2u);
  RECT place = m_desktop.GetLook(m_desktop.GetWindows()[1])->place;
  EXPECT_GT(place.right - place.left, 400);
  m_desktop.PressKey(VK_ESCAPE);
  m_desktop.RunUntilIdle();
}

}  // namespace
