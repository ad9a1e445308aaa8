#include <gtest/gtest.h>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/window/Input.h"
#include "uploader/controls/GGButton.h"
#include "uploader/controls/QELProgress.h"

namespace {

class Page : public CWnd {
 public:
  Page() { CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 400, 200}, nullptr, 0); }
  int clicks = 0;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message != WM_ERASEBKGND) return CWnd::WindowProc(message, wParam, lParam);
    FillSolidRect(reinterpret_cast<HDC>(wParam), {0, 0, 400, 200}, 0x252525);
    return TRUE;
  }
  BOOL OnCommand(WPARAM wParam, LPARAM lParam) override {
    CWnd::OnCommand(wParam, lParam);
    clicks += HIWORD(wParam) == BN_CLICKED;
    return TRUE;
  }
};

class UploaderControlsTest : public testing::Test {
 protected:
  platform::MemoryDesktop m_desktop;
  Page m_page;
};

class ProgressTest : public UploaderControlsTest {
 protected:
  static constexpr uint32_t kBar = 0xFF6600, kTrack = 0x474747, kPage = 0xF0F0F0;

  ProgressTest() {
    m_bar.Create({20, 20, 320, 40}, &m_page, 1);
    m_bar.ShowWindow(SW_SHOW);
    m_bar.SetTrackColor(kTrack);
    m_bar.SetRange(0, 101);
    m_desktop.RunUntilIdle();
  }
  // No messages run between the ticks, so that the timers' own don't come in between.
  void Tick(WPARAM timer, int count = 1) {
    while (count--) m_bar.SendMessage(WM_TIMER, timer);
    UpdateWindow(m_bar);
  }
  uint32_t At(int x, int y = 10) { return m_desktop.GetPixel(m_bar, x, y); }
  // Where the bar's colour begins and ends on its middle line; both are its right end when there is none.
  std::pair<int, int> GetBar() {
    UpdateWindow(m_bar);
    int from = 0, to = 300;
    while (from < 300 && At(from) != kBar) ++from;
    while (to > from && At(to - 1) != kBar) --to;
    return {from, to};
  }

  CQELProgress m_bar;
};

TEST_F(ProgressTest, GlidesUpAndJumpsBack) {
  m_bar.SetPos(50);
  for (int shown : {20, 40, 50, 50}) {
    Tick(1);
    EXPECT_EQ(GetBar(), std::pair(0, shown * 300 / 101));
  }
  m_bar.SetPos(10);
  EXPECT_EQ(GetBar(), std::pair(0, 10 * 300 / 101));
  m_bar.SetPos(500);
  Tick(1, 6);
  EXPECT_EQ(GetBar(), std::pair(0, 300));
  EXPECT_EQ(At(0, 0), kPage) << "round ends";
  EXPECT_EQ(At(299, 19), kPage);
  m_bar.SetRange(0, 30);
  EXPECT_EQ(GetBar(), std::pair(0, 300));
  m_bar.SetRange(0, 0);
  Tick(1);
  EXPECT_EQ(At(5), kTrack);
}

TEST_F(ProgressTest, RunsWhileNobodyKnowsHowLong) {
  const std::pair nothing(300, 300);
  m_bar.StartAnimation();
  Tick(0, 15);
  EXPECT_EQ(GetBar(), std::pair(100, 200));
  m_bar.SetPos(101);
  m_bar.SetRange(0, 7);
  Tick(1);
  EXPECT_EQ(GetBar(), std::pair(100, 200)) << "it has no place to go to";
  m_bar.StartAnimation();
  EXPECT_EQ(GetBar(), nothing);
  Tick(0, 31);
  EXPECT_EQ(GetBar(), nothing) << "from the left again";
  Tick(0, 3);
  m_bar.StopAnimation();
  EXPECT_EQ(GetBar(), nothing);
}

class ImageButtonTest : public UploaderControlsTest {
 protected:
  // One solid colour, 16 pixels wide and high.
  static HICON MakeIcon(COLORREF color) {
    CClientDC screen(nullptr);
    CBitmap picture(CreateCompatibleBitmap(screen, 16, 16));
    BYTE opaque[32] = {};
    CBitmap mask(CreateBitmap(16, 16, 1, 1, opaque));
    CMemoryDC context;
    {
      SelectedObject used(context, picture);
      FillSolidRect(context, {0, 0, 16, 16}, color);
    }
    ICONINFO info = {TRUE, 0, 0, mask, picture};
    return CreateIconIndirect(&info);
  }

  void Make(DWORD kind, const char16_t* text) {
    HWND window = CreateWindowExW(0, u"Button", text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | kind, 100, 20, 200,
                                  30, m_page, reinterpret_cast<HMENU>(uintptr_t{7}), nullptr, nullptr);
    ASSERT_TRUE(m_button.SubclassWindow(window));
    EXPECT_EQ(
        m_button.SetIcons(MakeIcon(0x000001), MakeIcon(0x000002), MakeIcon(0x000003), MakeIcon(0x000004)), 0);
    m_desktop.RunUntilIdle();
  }
  uint32_t GetIcon() {
    m_desktop.RunUntilIdle();
    return m_desktop.GetPixel(m_button, 8, 15) >> 16;
  }
  // The strongest colour behind the icon.
  uint32_t GetText() {
    uint32_t strongest = 0;
    for (int x = 20; x < 200; ++x) strongest = std::max(strongest, m_desktop.GetPixel(m_button, x, 15));
    return strongest;
  }

  CGGButton m_button;
};

TEST_F(ImageButtonTest, ShowsItsState) {
  Make(BS_AUTORADIOBUTTON, u"■■■■");
  m_button.SetDrawTransparent(TRUE);
  for (BYTE color : {1, 3, 5}) m_button.SetColor(color, RGB(255, 255, 200 + color));
  m_button.SetColor(6, 0x646464);
  EXPECT_EQ(m_button.SetColor(7, 0), 3);
  struct {
    int check;
    BOOL isEnabled;
    uint32_t icon, text;
  } rows[] = {
      {1, TRUE, 1, 0xFFFFC9}, {0, TRUE, 2, 0xFFFFCB}, {1, FALSE, 3, 0x646464}, {0, FALSE, 4, 0x646464}};
  for (const auto& row : rows) {
    m_button.EnableWindow(row.isEnabled);
    m_button.SetCheck(row.check);
    EXPECT_EQ(GetIcon(), row.icon);
    EXPECT_EQ(GetText(), row.text) << row.icon;
    EXPECT_EQ(m_desktop.GetPixel(m_button, 190, 5), 0x252525u) << "the page shows through";
  }
}

TEST_F(ImageButtonTest, TogglesBeforeThePageHearsOfIt) {
  Make(BS_AUTORADIOBUTTON, u"");
  m_button.SendMessage(BM_SETCHECK, 2);
  EXPECT_EQ(m_button.SendMessage(BM_GETCHECK), 1);
  m_desktop.Click(m_button);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(m_button.GetCheck(), 0);
  EXPECT_EQ(m_page.clicks, 1);
  EXPECT_EQ(GetFocus(), m_button.m_hWnd);
}

}  // namespace
