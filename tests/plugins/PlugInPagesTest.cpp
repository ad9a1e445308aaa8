// The plug-in manager's dialogs, as a host shows them that isn't silent.
#include <thread>

#include "PlugInsTest.h"
#include "platform/controls/Button.h"
#include "platform/controls/ListView.h"
#include "platform/controls/Static.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInManager.h"
#include "resources/PlugInNumbers.h"

namespace {

constexpr char16_t kSettings[] = u"Software\\QEL Systems\\PlugIns\\V2";

using Step = std::function<void()>;

class PlugInPages : public PlugInsTest {
 protected:
  PlugInPages() { Start(0); }
  ~PlugInPages() override {
    m_manager.Shutdown();
    for (HWND window : m_desktop.GetWindows()) DestroyWindow(window);
    g_plugInSettings.resources = nullptr;
    g_plugInSettings.silent = false;
  }

  void Start(DWORD silent) {
    m_manager.Shutdown();
    m_manager.Init({.resources = GetModuleHandleW(nullptr), .hostText2 = u"相片", .silent = silent}, false);
    m_manager.AddFolder(folder.Drive());
  }
  int CountLoads(const Step& work) {
    int loads = 0;
    platform::SetDebugSink([&](const std::u16string& text) { loads += text.starts_with(u"PIM: Loading"); });
    work();
    platform::SetDebugSink({});
    return loads;
  }

  // Opens the pages and takes the steps, each once everything before it has come to rest.
  INT_PTR Show(std::initializer_list<Step> steps, DWORD kinds = kDecoderPlugIns) {
    for (const Step& step : steps) m_desktop.WhenIdle(step);
    return m_manager.ShowManagerDialog(GetModuleHandleW(nullptr), nullptr, m_help, kinds);
  }
  HWND Item(int id) const {
    HWND page = GetWindow(GetActiveWindow(), GW_CHILD), item = GetDlgItem(page, id);
    return item ? item : GetDlgItem(GetActiveWindow(), id);
  }
  Step Click(int id) {
    return [=, this] { m_desktop.Click(Item(id)); };
  }
  Step ClickRow(int row, int x) {
    return [=, this] {
      RECT place = {LVIR_BOUNDS, 0, 0, 0};
      SendMessageW(Item(IDC_PLUG_INS), LVM_GETITEMRECT, static_cast<WPARAM>(row),
                   reinterpret_cast<LPARAM>(&place));
      m_desktop.Click(Item(IDC_PLUG_INS), {x, (place.top + place.bottom) / 2});
    };
  }
  std::string Opener() const {
    ID_PlugIn* decoder = m_manager.FindDecoderByExtension(u"tst");
    return decoder ? platform::Utf8(decoder->GetFileName()) : "";
  }
  std::string Text(HWND dialog, int id) const {
    return platform::Utf8(platform::TextOf(GetDlgItem(dialog, id)));
  }

  platform::MemoryDesktop m_desktop;
  PlugInManager& m_manager = PlugInManager::Get();
  PlugInHelpCallback m_help = nullptr;
};

TEST_F(PlugInPages, OrderAndSwitchesDecideAtOnceAndAfterARestart) {
  std::vector<std::u16string> files = {Install("good", "a.qpx"), Install("good", "b.qpx"),
                                       Install("good", "c.qpx")};
  auto registerAll = [&] {
    for (auto& file : files) m_manager.RegisterPlugIn(kDecoderPlugIns, file);
  };
  registerAll();
  constexpr int kBox = 12, kText = 100;
  EXPECT_EQ(Show({[&] { EXPECT_FALSE(IsWindowEnabled(Item(IDC_PLUG_IN_UP))) << "from the first row"; },
                  ClickRow(2, kText), Click(IDC_PLUG_IN_UP), [&] { EXPECT_EQ(Opener(), "a.qpx"); },
                  Click(IDC_PLUG_IN_UP),
                  [&] {
                    EXPECT_EQ(Opener(), "c.qpx");
                    EXPECT_FALSE(IsWindowEnabled(Item(IDC_PLUG_IN_UP)));
                    EXPECT_EQ(GetFocus(), Item(IDC_PLUG_INS)) << "the button can't keep the keyboard";
                  },
                  ClickRow(0, kBox), [&] { EXPECT_EQ(Opener(), "a.qpx"); }, ClickRow(1, kText),
                  Click(IDC_PLUG_IN_DOWN), [&] { EXPECT_EQ(Opener(), "b.qpx"); }, Click(IDOK)}),
            1);
  Start(0);
  EXPECT_EQ(CountLoads(registerAll), 0);
  EXPECT_EQ(Opener(), "b.qpx");
  std::string order;
  for (PlugIn* plugIn : m_manager.GetPlugIns()) order += platform::Utf8(plugIn->GetFileName()) + " ";
  EXPECT_EQ(order, "c.qpx b.qpx a.qpx ");
}

TEST_F(PlugInPages, SettingsAndHelpAreThoseOfTheRow) {
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("good", "a.qpx"));
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("has_dialog", "b.qpx"));
  static std::string s_help;
  s_help.clear();
  m_help = [](HWND window, DWORD command, DWORD_PTR data) {
    s_help += std::to_string(command) + ": ";
    if (command != 12) {
      s_help += std::to_string(data) + " ";
      return;
    }
    for (auto* pair = reinterpret_cast<const DWORD*>(data); pair[0]; pair += 2)
      if (static_cast<int>(pair[0]) == GetDlgCtrlID(window)) s_help += std::to_string(pair[1]) + " ";
  };
  auto click = ClickRow(1, 100);
  Show({[&] { EXPECT_FALSE(IsWindowEnabled(Item(IDC_PLUG_IN_SETTINGS))); }, click, click,
        [&] {
          EXPECT_TRUE(IsWindowEnabled(Item(IDC_PLUG_IN_SETTINGS)) && IsWindowEnabled(Item(IDC_PLUG_IN_HELP)));
          char16_t name[40];
          LVITEMW item = {LVIF_TEXT, 1, 2, 0, 0, name, 40, 0, 0};
          SendMessageW(Item(IDC_PLUG_INS), LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item));
          EXPECT_EQ(platform::Utf8(name), "Set up") << "a double click shows the settings";
          m_desktop.PressKey(VK_F1);
        },
        Click(9), Click(IDCANCEL)});
  EXPECT_EQ(s_help, "12: 711 1: 700 ");
}

TEST_F(PlugInPages, KeepTheSwitchForUnknownExtensionsWithOk) {
  auto isStored = [] {
    BYTE value = 0;
    DWORD size = 1;
    return CRegistryKey(HKEY_CURRENT_USER, kSettings).QueryBinary(u"IgnoreFileExtension", &value, &size) ==
               0 &&
           value == 1;
  };
  EXPECT_EQ(Show({Click(IDC_IGNORE_EXTENSION), Click(IDCANCEL)}), 0);
  EXPECT_TRUE(m_manager.GetIgnoreFileExtension()) << "until the next start";
  EXPECT_FALSE(isStored());
  m_manager.SetIgnoreFileExtension(false);
  EXPECT_EQ(Show({Click(IDC_IGNORE_EXTENSION), Click(IDOK)}), 1);
  EXPECT_TRUE(isStored());
  EXPECT_EQ(Show({}, 0), -1) << "no kind, no page";
  Start(1);
  EXPECT_EQ(Show({}), -1) << "nothing is shown in a silent host";
}

TEST_F(PlugInPages, TheFolderIsTakenWhenItFits) {
  const std::u16string own = m_manager.GetPlugInFolder(), deep = u"C:\\" + std::u16string(255, u'x');
  const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  EXPECT_EQ(platform::Utf8(own), platform::Utf8(platform::DrivePath(program.native() + "/")));
  const std::pair<std::u16string, std::u16string> rows[] = {
      {u"C:\\my", u"C:\\my\\"}, {u"C:\\my\\", u"C:\\my\\"}, {deep, deep + u"\\"}, {deep + u"x", own}};
  for (auto& [stored, folder] : rows) {
    m_manager.SetPlugInFolder(stored);
    EXPECT_EQ(m_manager.GetPlugInFolder() == folder, folder != own) << "at once";
    Start(0);
    EXPECT_EQ(platform::Utf8(m_manager.GetPlugInFolder()), platform::Utf8(folder));
  }
}

TEST_F(PlugInPages, ModulesAreNamedWhileTheyLoad) {
  HWND owner = CreateWindowExW(0, u"Static", u"", WS_POPUP | WS_VISIBLE, 0, 0, 80, 60, nullptr, nullptr,
                               nullptr, nullptr);
  m_manager.SetLoadingDialogParent(owner);
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("good", "a.qpx"));
  ASSERT_EQ(m_desktop.GetWindows().size(), 2u);
  HWND dialog = m_desktop.GetWindows().back();
  EXPECT_EQ(Text(dialog, IDC_LOADING_TEXT), "相片 正在加载：");
  EXPECT_EQ(Text(dialog, IDC_LOADING_FILE), "a.qpx");
  EXPECT_EQ(GetActiveWindow(), owner) << "the keyboard stays where it was";
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("good", "b.qpx"));
  EXPECT_EQ(Text(dialog, IDC_LOADING_FILE), "b.qpx");

  DestroyWindow(owner);
  EXPECT_FALSE(IsWindow(dialog));
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("good", "c.qpx"));
  ASSERT_EQ(m_desktop.GetWindows().size(), 1u) << "it comes back";
  m_manager.CloseLoadingDialog();
  EXPECT_TRUE(m_desktop.GetWindows().empty());
  Start(1);
  m_manager.RegisterPlugIn(kDecoderPlugIns, Install("good", "d.qpx"));
  EXPECT_TRUE(m_desktop.GetWindows().empty());
}

// The module crashes on another thread while it is loaded. The answer unloads it on this one.
TEST_F(PlugInPages, ACrashOnAnyThreadIsReportedAndCanBeTheLast) {
  std::u16string path = Install("info_crashes");
  HWND host = CreateWindowExW(0, u"Static", u"", WS_POPUP | WS_VISIBLE, 0, 0, 80, 60, nullptr, nullptr,
                              nullptr, nullptr);
  std::string told;
  for (bool isForGood : {false, true}) {
    std::thread worker([&] {
      m_manager.RegisterPlugIn(kDecoderPlugIns, path);
      PostMessageW(host, WM_NULL, 0, 0);
    });
    bool isAnswered = false;
    Step answer = [&] {
      HWND dialog = GetActiveWindow();
      if (GetDlgItem(dialog, IDC_CRASH_TEXT)) {
        told = Text(dialog, IDC_CRASH_TEXT);
        EXPECT_EQ(Text(dialog, IDC_CRASHED_PATH), platform::Utf8(path));
        if (isForGood) CheckDlgButton(dialog, IDC_DISABLE_FOR_GOOD, BST_CHECKED);
        m_desktop.PressKey(VK_RETURN);
        isAnswered = true;
      } else {
        m_desktop.WhenIdle(answer);
      }
    };
    m_desktop.WhenIdle(answer);
    while (!isAnswered) m_desktop.RunUntilIdle();
    m_desktop.RunUntilIdle();
    worker.join();
  }
  EXPECT_NE(told.find("相片 可以停用它"), told.npos) << told;
  EXPECT_EQ(CountLoads([&] { m_manager.RegisterPlugIn(kDecoderPlugIns, path); }), 0)
      << "nor at any later start";
}

}  // namespace
