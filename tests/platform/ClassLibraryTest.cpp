/*
 * Runs a modal dialog on a desktop in memory and plays its user from an idle callback. Messages
 * pass through the page's map and the subclassed button, whose handlers append words to one shared
 * log, so their order can be checked as a single string. The exchange between members and controls
 * is checked by the name, which goes into its field at the start and is read back once the dialog
 * has ended.
 */
#include <gtest/gtest.h>

#include "platform/classlib/Controls.h"
#include "platform/classlib/Dialog.h"
#include "platform/classlib/GdiObjects.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"

namespace {

constexpr int kName = 10, kHelp = 9, kFirst = 12;

std::string g_log;

// Clicked, it keeps the news to itself when it is told to.
class QuietButton : public CButton {
 public:
  void DrawItem(DRAWITEMSTRUCT* item) override {
    HBRUSH brush = CreateSolidBrush(RGB(1, 2, 3));
    FillRect(item->hDC, &item->rcItem, brush);
    DeleteObject(brush);
  }

 protected:
  void PreSubclassWindow() override { g_log += "subclassed "; }
  BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) override {
    if (message != WM_COMMAND) return CButton::OnChildNotify(message, wParam, lParam, result);
    g_log += "own ";
    // TRUE ends the command here. It does not reach OnHelp, which is why the log has "own" and no
    // "help".
    return TRUE;
  }
};

class Page : public CDialog {
 public:
  Page() : CDialog(300) {}
  CString m_name = u"夏天";
  QuietButton m_help;

 protected:
  void DoDataExchange(CDataExchange* exchange) override {
    DDX_Control(exchange, kHelp, m_help);
    DDX_Text(exchange, kName, m_name);
    // This must directly follow the DDX_Text of the same field, whose control it limits. Of the
    // six characters typed below, four get in.
    DDV_MaxChars(exchange, m_name, 4);
  }
  const MessageMap* GetMessageMap() const override {
    static constexpr MessageEntry kEntries[] = {
        OnCommandId<&Page::OnFirst>(kFirst),
        OnCommandId<&Page::OnHelp>(kHelp),
        OnMessage<&Page::OnPrivate>(WM_APP + 1),
    };
    static constexpr MessageMap kMap = {&CDialog::messageMap, kEntries};
    return &kMap;
  }
  BOOL PreTranslateMessage(MSG* message) override {
    bool isSwallowed = message->message == WM_KEYDOWN && message->wParam == VK_F5;
    if (isSwallowed) g_log += "F5 ";
    return isSwallowed;
  }
  void OnFirst() { g_log += "first "; }
  void OnHelp() { g_log += "help "; }
  LRESULT OnPrivate(WPARAM wParam, LPARAM lParam) { return static_cast<LRESULT>(wParam) + lParam; }
};

TEST(ClassLibraryTest, RunsADialogWithItsMapAndItsMembers) {
  platform::MemoryDesktop desktop;
  g_log.clear();
  Page page;
  // The script has to be handed over before DoModal, which returns only when the dialog is closed.
  // Its last key, Enter, does that.
  desktop.WhenIdle([&] {
    EXPECT_EQ(platform::Utf8(page.GetDlgItem(kName)->GetWindowText()), "夏天");
    EXPECT_EQ(page.SendMessage(WM_APP + 1, 3, 4), 7);
    desktop.Click(*page.GetDlgItem(kFirst));
    page.m_help.SendMessage(BM_SETSTYLE, BS_OWNERDRAW, TRUE);
    desktop.Click(page.m_help);
    desktop.PressKey(VK_F5);
    desktop.RunUntilIdle();
    // The button is painted while the queue runs, so the pixel is read after that. Here red is the
    // high byte; as a COLORREF, RGB(1, 2, 3) would be 0x030201.
    EXPECT_EQ(desktop.GetPixel(page.m_help, 5, 5), 0x010203u);
    SetFocus(*page.GetDlgItem(kName));
    page.GetDlgItem(kName)->SendMessage(EM_SETSEL, 0, -1);
    desktop.Type(u"冬天冬天冬天");
    desktop.PressKey(VK_RETURN);
  });
  EXPECT_EQ(page.DoModal(), IDOK);
  EXPECT_EQ(g_log, "subclassed first own F5 ");
  EXPECT_EQ(platform::Utf8(page.m_name), "冬天冬天");
  EXPECT_EQ(page.m_hWnd, nullptr);
  EXPECT_EQ(page.m_help.m_hWnd, nullptr);
}

}  // namespace
