#include "ui/buttons/ButtonST.h"

#include <gtest/gtest.h>

#include "platform/Setup.h"
#include "platform/controls/DialogCodes.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/InputEvents.h"
#include "platform/window/SystemSettings.h"
#include "ui/buttons/QELButtonST.h"

namespace {

class Page : public CWnd {
 public:
  Page() { CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, nullptr, 0); }
  int m_clicks = 0;
  int m_hovers = 0;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    m_hovers += message == 4982;
    if (message != WM_ERASEBKGND) return CWnd::WindowProc(message, wParam, lParam);
    FillSolidRect(reinterpret_cast<HDC>(wParam), {0, 0, 150, 200}, RGB(0, 0, 255));
    FillSolidRect(reinterpret_cast<HDC>(wParam), {150, 0, 300, 200}, RGB(0, 255, 0));
    return TRUE;
  }
  BOOL OnCommand(WPARAM wParam, LPARAM lParam) override {
    CWnd::OnCommand(wParam, lParam);
    m_clicks += HIWORD(wParam) == BN_CLICKED;
    return TRUE;
  }
};

class ButtonSTTest : public testing::Test {
 protected:
  void Make(CWnd& button, DWORD kind, const char16_t* text = u"") {
    HWND window = CreateWindowExW(0, u"Button", text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | kind, 100, 20, 100,
                                  30, m_page, reinterpret_cast<HMENU>(uintptr_t{7}), nullptr, nullptr);
    ASSERT_TRUE(button.SubclassWindow(window));
    m_desktop.RunUntilIdle();
  }
  uint32_t At(const CWnd& button, int x, int y) { return m_desktop.GetPixel(button, x, y); }

  platform::MemoryDesktop m_desktop;
  Page m_page;
};

TEST_F(ButtonSTTest, LightsUpBelowTheMouse) {
  CButtonST button;
  Make(button, BS_PUSHBUTTON);
  button.SetColor(CButtonST::kHotFace, RGB(1, 2, 3));
  button.SetColor(CButtonST::kNormalFace, RGB(4, 5, 6));
  std::string sounds;
  platform::SetSoundSink([&](const char16_t* sound, DWORD) { sounds += platform::Utf8(sound); });
  button.SetSound(u"in.wav", nullptr, FALSE, TRUE);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(button, 50, 15), 0x040506u);
  m_desktop.MoveMouse(button);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(button, 50, 15), 0x010203u);
  EXPECT_EQ(sounds, "in.wav");
  m_desktop.MoveMouse(m_page, {5, 5});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(button, 50, 15), 0x040506u);
  platform::SetSoundSink(nullptr);
}

TEST_F(ButtonSTTest, ActsAsPushButtonDefaultOrCheckBox) {
  CButtonST push;
  Make(push, BS_DEFPUSHBUTTON, u"OK");
  auto cornerOf = [&](const CButtonST& button) {
    m_desktop.RunUntilIdle();
    return At(button, 0, 0);
  };
  push.SetFlat(FALSE);
  EXPECT_TRUE(push.SendMessage(WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON);
  EXPECT_EQ(cornerOf(push), 0u);
  push.SendMessage(BM_SETSTYLE, BS_PUSHBUTTON, TRUE);
  EXPECT_TRUE(push.SendMessage(WM_GETDLGCODE) & DLGC_UNDEFPUSHBUTTON);
  EXPECT_EQ(cornerOf(push), 0xFFFFFFu);
  // A double click is two presses.
  m_desktop.Click(push);
  m_desktop.Click(push);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(m_page.m_clicks, 2);
  EXPECT_EQ(push.IsChecked(), 0);
  push.DestroyWindow();

  CButtonST check;
  Make(check, BS_AUTOCHECKBOX);
  m_desktop.Click(check);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(check.GetCheck(), 1);
  check.SetCheck(BST_UNCHECKED);
  EXPECT_EQ(check.IsChecked(), 0);
  check.DestroyWindow();

  CButtonST drawn;
  Make(drawn, BS_OWNERDRAW);
  m_desktop.Click(drawn);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(drawn.GetCheck(), 0);
}

TEST_F(ButtonSTTest, LetsTheParentShowThrough) {
  CButtonST button;
  Make(button, BS_PUSHBUTTON);
  button.EnableTransparency();
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(button, 20, 15), 0x0000FFu);
  EXPECT_EQ(At(button, 80, 15), 0x00FF00u);
  button.MoveWindow({0, 0, 140, 30});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(At(button, 120, 15), 0x0000FFu);
}

TEST_F(ButtonSTTest, PassesTheFocusOnWhenItIsDisabled) {
  CButtonST button;
  Make(button, BS_PUSHBUTTON);
  SetFocus(button);
  button.EnableWindow(FALSE);
  EXPECT_EQ(GetFocus(), m_page.m_hWnd);

  // The user is in another program, and stays there.
  button.EnableWindow(TRUE);
  platform::PostActivation(m_page, false);
  m_desktop.RunUntilIdle();
  button.EnableWindow(FALSE);
  EXPECT_EQ(GetActiveWindow(), nullptr);
}

TEST_F(ButtonSTTest, RefusesWhatItDoesNotHave) {
  CButtonST button;
  COLORREF color = 0;
  EXPECT_EQ(button.SetColor(6, 0, FALSE), CButtonST::kWrongColor);
  EXPECT_EQ(button.SetImageAlignment(4, FALSE), CButtonST::kWrongAlignment);
  EXPECT_EQ(button.SetPressedShift(2, FALSE), CButtonST::kWrongPressedStyle);
  EXPECT_EQ(button.ShiftColor(0, 256, FALSE), CButtonST::kWrongArgument);
  struct Case {
    short shift;
    COLORREF result;
  };
  for (auto [shift, result] : {Case{100, RGB(255, 155, 105)}, Case{-60, RGB(150, 50, 0)}}) {
    button.SetColor(0, RGB(200, 100, 50), FALSE);
    button.ShiftColor(0, shift, FALSE);
    button.GetColor(0, &color);
    EXPECT_EQ(color, result);
  }
}

TEST_F(ButtonSTTest, ShowsItsPictures) {
  CButtonST button;
  Make(button, BS_PUSHBUTTON);
  button.SetColor(CButtonST::kNormalFace, RGB(9, 9, 9));
  auto make = [] {
    CClientDC screen(nullptr);
    HBITMAP bitmap = CreateCompatibleBitmap(screen, 10, 10);
    CMemoryDC context;
    SelectedObject used(context, bitmap);
    FillSolidRect(context, {0, 0, 10, 10}, RGB(255, 0, 255));
    FillSolidRect(context, {0, 0, 10, 5}, RGB(200, 0, 0));
    return bitmap;
  };
  struct Case {
    HBITMAP second;
    uint32_t atRest;
  };
  for (auto [second, atRest] : {Case{nullptr, 0xC80000}, Case{CButtonST::kGreyBitmap, 0x3B3B3B},
                                Case{CButtonST::kDarkerBitmap, 0x960000}}) {
    EXPECT_EQ(button.SetBitmaps(make(), RGB(255, 0, 255), second), CButtonST::kOk);
    m_desktop.MoveMouse(m_page, {5, 5});
    m_desktop.RunUntilIdle();
    EXPECT_EQ(At(button, 50, 12), atRest);
    EXPECT_EQ(At(button, 50, 18), 0x090909u);  // transparent
    m_desktop.MoveMouse(button);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(At(button, 50, 12), 0xC80000u);
  }
}

TEST_F(ButtonSTTest, HasTheUploadersLook) {
  CQELButtonST button;
  Make(button, BS_PUSHBUTTON);
  button.SetDrawBorder(TRUE);
  button.SetGradient(TRUE);
  button.SetColors(0x2D2D2D, 0xC8C8C8, 0x0A0A0A, 0x2A2A2A);
  button.m_pHoverNotifyWnd = &m_page;
  CQELButtonST::Shades shades;
  button.GetShades(&shades);
  EXPECT_EQ(shades, (CQELButtonST::Shades{0xFF6A6A6A, 0xFF4A4A4A, 0xFF0A0A0A, 0xFF0A0A0A, 0xFF4A4A4A,
                                          0xFF6D6D6D, 0xFF4D4D4D, 0xFF0D0D0D, 0xFF0D0D0D, 0xFF4D4D4D}));
  m_desktop.RunUntilIdle();
  auto isNear = [](uint32_t color, uint32_t wanted) {
    return std::abs(static_cast<int>(color & 0xFF) - static_cast<int>(wanted)) <= 2;
  };
  EXPECT_EQ(At(button, 0, 0), 0x0A0A0Au);
  EXPECT_TRUE(isNear(At(button, 50, 1), 0x4C));
  EXPECT_TRUE(isNear(At(button, 50, 28), 0x0E));
  m_desktop.MoveMouse(button);
  m_desktop.Press();
  m_desktop.RunUntilIdle();
  EXPECT_TRUE(isNear(At(button, 50, 1), 0x0E));
  m_desktop.Release();
  m_desktop.RunUntilIdle();
  EXPECT_GT(At(button, 1, 15) & 0xFF, 0x58u);  // the glow at the edge
  EXPECT_GT(m_page.m_hovers, 0);
}

}  // namespace
