#include "platform/classlib/Dialog.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/window/Input.h"
#include "tests/TestWindows.h"
#include "ui/buttons/ButtonST.h"

namespace {

constexpr UINT kTold = WM_APP;

class Page : public CWnd {
 public:
  Page() { CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 300, 200}, nullptr, 0); }
  std::vector<int> m_commands;
  std::function<void()> m_told;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_COMMAND && !lParam) m_commands.push_back(LOWORD(wParam));
    if (message == kTold) m_told();
    return CWnd::WindowProc(message, wParam, lParam);
  }
};

class ButtonSTMenuTest : public tests::TestWindows {
 protected:
  void SetUp() override {
    TestWindows::SetUp();
    Make(*m_button);
  }
  void TearDown() override {
    BCMenu::s_nClassicDrawMode = 0;
    BCMenu::s_nThemedDrawMode = 1;
  }
  void Make(CButtonST& button) {
    button.CreateEx(0, u"Button", u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP, {10, 10, 100, 40}, m_page.get(),
                    7);
    EXPECT_EQ(button.LoadDropDownMenu(100, *m_page, 1, 101, {16, 16}, RGB(192, 192, 192)), CButtonST::kOk);
  }
  void Click(std::initializer_list<std::function<void()>> actions) {
    m_desktop.Click(*m_button);
    for (auto& action : actions) m_desktop.WhenIdle(action);
    m_desktop.RunUntilIdle();
  }
  std::unique_ptr<Page> m_page = std::make_unique<Page>();
  std::unique_ptr<CButtonST> m_button = std::make_unique<CButtonST>();
};

TEST_F(ButtonSTMenuTest, SendsTheCommandToItsOwner) {
  auto type = [this](const char16_t* text) { return [this, text] { m_desktop.Type(text); }; };
  Click({type(u"o")});
  Click({type(u"m"), type(u"p")});
  Click({[this] {
    RECT button = {}, menu = {};
    HWND window = m_desktop.GetWindows().back();
    GetWindowRect(*m_button, &button);
    GetWindowRect(window, &menu);
    EXPECT_EQ(menu.left, button.left);
    EXPECT_EQ(menu.top, button.bottom);
    m_desktop.Click(window, {30, 35});
  }});
  Click({[this] { m_desktop.PressKey(VK_ESCAPE); }});
  EXPECT_EQ(m_page->m_commands, (std::vector{201, 201, 202}));
  EXPECT_EQ(m_button->LoadDropDownMenu(999, nullptr, 0, 0, {}, 0), CButtonST::kNoImage);
  EXPECT_EQ(m_button->LoadDropDownMenu(100, nullptr, 0, 999, {16, 16}, 0), CButtonST::kNoImage);
}

// Whoever is told before the menu shows may load another one, or none.
TEST_F(ButtonSTMenuTest, ShowsWhatIsLoadedInTheLastMoment) {
  m_button->SetMenuNotify(*m_page, kTold, 0);
  int toLoad = 100;
  m_page->m_told = [&] { m_button->LoadDropDownMenu(toLoad, *m_page, 0, 0, {}, 0); };
  Click({[this] { m_desktop.Type(u"o"); }});
  EXPECT_EQ(m_page->m_commands, std::vector{201});
  toLoad = 0;
  Click({});
  EXPECT_EQ(m_desktop.GetWindows().size(), 1u);
}

TEST_F(ButtonSTMenuTest, SurvivesTheEndOfAllAroundIt) {
  Click({[this] { m_button.reset(); }});
  EXPECT_EQ(m_desktop.GetWindows().size(), 1u);
  m_button = std::make_unique<CButtonST>();
  Make(*m_button);
  Click({[this] {
    m_button.reset();
    m_page.reset();
  }});
  EXPECT_TRUE(m_desktop.GetWindows().empty());
}

class Dialog : public CDialog {
 public:
  Dialog() : CDialog(300) {}
  CButtonST m_button;

 protected:
  BOOL OnInitDialog() override {
    m_button.SubclassDlgItem(7, this);
    m_button.LoadDropDownMenu(100, m_hWnd, 0, 0, {}, 0);
    return CDialog::OnInitDialog();
  }
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message == WM_COMMAND && wParam == 201) EndDialog(201);
    return CDialog::WindowProc(message, wParam, lParam);
  }
};

TEST_F(ButtonSTMenuTest, LeavesTheDialogBelowItOpen) {
  Dialog dialog;
  m_desktop.WhenIdle([&] { m_desktop.Click(dialog.m_button); });
  for (int key : {VK_ESCAPE, VK_RETURN, VK_DOWN, VK_RETURN})
    m_desktop.WhenIdle([this, key] { m_desktop.PressKey(key); });
  EXPECT_EQ(dialog.DoModal(), 201) << "Escape closed only the menu, and Enter opened it again";
}

}  // namespace
