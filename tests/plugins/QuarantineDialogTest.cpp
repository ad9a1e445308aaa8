/*
 * Operates the quarantine dialog on a desktop in memory and checks what it leaves in the list. A
 * test passes its steps to Show, which queues them before it opens the dialog, so the last step
 * has to close it. The member m_quarantine shows what holds in the running process, while a fresh
 * Quarantine reads what was stored for later ones.
 */
#include "PlugInsTest.h"
#include "foundation/registry/RegistryKey.h"
#include "platform/controls/Button.h"
#include "platform/controls/ListView.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "plugins/Quarantine.h"
#include "resources/PlugInNumbers.h"

namespace {

using Names = std::vector<std::string>;

class QuarantineDialogTest : public PlugInsTest {
 protected:
  QuarantineDialogTest() {
    // The dialog's resources are linked into the test program itself, so its own module serves as
    // their source.
    g_plugInSettings.resources = GetModuleHandleW(nullptr);
    for (const char16_t* file : {u"C:\\照片\\夏天\\海.jpg", u"C:\\照片\\b.tif", u"C:\\c.png"})
      m_quarantine.OfferFile(file, true);
  }
  ~QuarantineDialogTest() override { g_plugInSettings.resources = nullptr; }

  // Opens the dialog and runs the steps, each once everything before it has come to rest.
  void Show(std::initializer_list<std::function<void()>> steps) {
    for (const auto& step : steps) {
      m_desktop.WhenIdle([=, this] {
        // Looked up in each step, because the dialog doesn't exist yet when the steps are queued.
        m_dialog = GetActiveWindow();
        SavePicture();
        step();
      });
    }
    // Returns when the dialog is closed. The queued steps run inside this call.
    m_quarantine.ShowDialog(nullptr);
  }
  void SavePicture() {
    static int s_number = 0;
    if (const char* pictures = std::getenv("PICTURES"))
      m_desktop.SavePicture(m_dialog, pictures + ("/quarantine" + std::to_string(++s_number)) + ".png");
  }

  HWND Item(int id) const { return GetDlgItem(m_dialog, id); }
  std::function<void()> Click(int id) {
    return [=, this] { m_desktop.Click(Item(id)); };
  }
  std::function<void()> Select(std::initializer_list<WPARAM> rows) {
    return [this, rows = std::vector(rows)] {
      // Without a selection there is nothing to remove, so the button must be disabled. This also
      // means that Select has to start with no row selected.
      EXPECT_FALSE(IsWindowEnabled(Item(IDC_REMOVE_FILE)));
      LVITEMW item = {};
      item.state = item.stateMask = LVIS_SELECTED;
      for (WPARAM row : rows)
        SendMessageW(Item(IDC_QUARANTINED_FILES), LVM_SETITEMSTATE, row, reinterpret_cast<LPARAM>(&item));
    };
  }
  Names Rows() const {
    HWND list = Item(IDC_QUARANTINED_FILES);
    Names rows;
    for (int i = 0; i < SendMessageW(list, LVM_GETITEMCOUNT, 0, 0); ++i) {
      std::string row;
      // Column 0 holds the file name and column 1 its folder, so C:\c.png reads "c.png in C:\".
      for (int column : {0, 1}) {
        char16_t text[80];
        LVITEMW item = {LVIF_TEXT, i, column, 0, 0, text, 80, 0, 0};
        SendMessageW(list, LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item));
        row += (column ? " in " : "") + platform::Utf8(text);
      }
      rows.push_back(row);
    }
    return rows;
  }
  bool IsRefused(const char16_t* file) { return m_quarantine.Contains(Request(file)); }

  platform::MemoryDesktop m_desktop;
  Quarantine m_quarantine;
  HWND m_dialog = nullptr;
};

TEST_F(QuarantineDialogTest, TakesFilesOut) {
  Show({[&] {
          EXPECT_EQ(Rows(), (Names{"海.jpg in C:\\照片\\夏天", "b.tif in C:\\照片", "c.png in C:\\"}));
        },
        Select({0, 2}), Click(IDC_REMOVE_FILE), [&] { EXPECT_EQ(Rows(), Names{"b.tif in C:\\照片"}); },
        Click(IDCANCEL)});
  // Cancel stored nothing, yet the object in memory has already let the file go.
  EXPECT_FALSE(IsRefused(u"C:\\c.png")) << "in this process, until the list is read again";

  // Row 1 is b.tif again, since the reopened dialog lists all three files. The file offered while
  // the dialog is open has to survive OK, so OK must not simply write back the rows it showed.
  Show({Select({1}), Click(IDC_REMOVE_FILE),
        [&] { m_quarantine.OfferFile(u"C:\\crashed meanwhile.gif", true); }, Click(IDOK)});
  EXPECT_EQ(Quarantine().ReadFiles(),
            (Names{"C:\\照片\\夏天\\海.jpg", "C:\\c.png", "C:\\crashed meanwhile.gif"}));
  EXPECT_FALSE(IsRefused(u"C:\\照片\\b.tif"));
  EXPECT_TRUE(IsRefused(u"C:\\c.png"));
}

// Switching the quarantine off lets the files through but keeps the list, so all three are still
// there when it is switched on again.
TEST_F(QuarantineDialogTest, TurnsItOff) {
  Show({[&] { EXPECT_TRUE(IsDlgButtonChecked(m_dialog, IDC_QUARANTINE_ON)); }, Click(IDC_QUARANTINE_ON),
        Click(IDOK)});
  EXPECT_FALSE(IsRefused(u"C:\\c.png"));
  EXPECT_FALSE(Quarantine().IsEnabled()) << "in later processes";
  EXPECT_EQ(Quarantine().ReadFiles().size(), 3u);
}

}  // namespace
