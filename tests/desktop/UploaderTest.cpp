// The uploader on a real screen: the host's window, the sign-in page in its browser, and the dialogs.
#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "host/program/PhotoWindow.h"
#include "host/program/ScriptedUser.h"
#include "platform/dialog/MessageBox.h"
#include "platform/modules/Modules.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "resources/UploaderNumbers.h"
#include "tests/desktop/TestScreen.h"
#include "tests/scenarios/ScenarioTest.h"
#include "uploader/signin/TokenStore.h"

namespace {

// Sits at the mouse and the keyboard of the test's screen.
class ScreenUser : public CScriptedUser {
 public:
  ScreenUser() {
    m_clock = CreateWindowExW(0, u"Static", u"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    SetWindowLongPtrW(m_clock, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(OnTime));
    SetWindowLongPtrW(m_clock, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    SetTimer(m_clock, 1, 50, nullptr);
  }
  ~ScreenUser() override { DestroyWindow(m_clock); }

  HWND GetFront() const override { return GetActiveWindow(); }
  void ClickOn(HWND window) override {
    RECT place;
    GetWindowRect(window, &place);
    ClickOn({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
  }
  void ClickOn(POINT place) {
    tests::UseAtOnce({"mousemove", std::to_string(place.x), std::to_string(place.y), "click", "1"});
  }

 private:
  void TypeText(const std::string& text) override { tests::UseAtOnce({"type", text}); }
  void Later(std::function<void()> action) override { m_action = std::move(action); }

  static LRESULT OnTime(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_TIMER) return DefWindowProcW(window, message, wParam, lParam);
    auto* user = reinterpret_cast<ScreenUser*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (auto action = std::exchange(user->m_action, nullptr)) action();
    return 0;
  }

  HWND m_clock;
  std::function<void()> m_action;
};

class OnScreenUploaderTest : public ScenarioTest {
 protected:
  // On one of the sign-in page's buttons. The right one is blue, the left one has its size.
  void Answer(bool grant) {
    m_user.Do("answer the sign-in page", [=, this] {
      constexpr uint32_t kBlue = 0x3B82F6;
      RECT page;
      GetWindowRect(m_user.GetFront(), &page);
      int half = (page.right - page.left) / 2;
      // From below, where the buttons are.
      for (LONG y = page.bottom - 2; y > (page.top + page.bottom) / 2; y -= 4) {
        std::vector<uint32_t> row = tests::ScreenRow({page.left + half, y}, half);
        auto blue = std::ranges::search_n(row, 80, kBlue);
        if (blue.empty()) continue;
        int left = page.left + half + static_cast<int>(blue.begin() - row.begin());
        m_user.ClickOn({grant ? left + 12 : left - 40, y - 8});
        return true;
      }
      return false;
    });
  }
  // With the host's window, until the user has closed it.
  void Run() {
    CUploaderModule uploader(MODULE_FILE);
    CPhotoWindow window(uploader, m_photos);
    window.Run();
    EXPECT_TRUE(m_user.IsDone());
  }
  void ClickUpload() {
    m_user.Do("open the uploader", [this] {
      HWND button = m_user.FindText("上载到 Facebook...");
      // The screen shows a window later than we do, and clicks before that are lost.
      RECT place = {};
      if (!GetWindowRect(button, &place) || !tests::ScreenPixel({place.left + 8, place.top + 8}))
        return false;
      m_user.ClickOn(button);
      return true;
    });
  }

  ScreenUser m_user;
};

TEST_F(OnScreenUploaderTest, SignsInAndUploads) {
  AddPhoto("a.jpg", {800, 600});
  AddPhoto("large.jpg", {3000, 2000});
  ClickUpload();
  Answer(true);
  m_user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, "Summer").Click(IDC_UPLOAD);
  m_user.Do("see the end", [this] { return m_user.Says("所有图像上传成功。"); }).Click(IDC_STOP);
  m_user.Do("be back", [this] { return m_user.FindText("上载到 Facebook...") != nullptr; }).Close();
  Run();
  EXPECT_EQ(TakeCalls(), "sign-in sign-in signed-in user albums new-album album photo photo");
  EXPECT_EQ(m_service.GetAlbums().back().name, "Summer");
  EXPECT_EQ(m_service.GetAlbums().back().photos.size(), 2u);
}

TEST_F(OnScreenUploaderTest, StopsWhenTheUserDeclines) {
  AddPhoto("a.jpg");
  ClickUpload();
  Answer(false);
  // The keyboard is where it was, and goes from there to the photos.
  for (std::vector<std::string> keys :
       {std::vector<std::string>{"key", "space"}, {"key", "shift+Tab", "Return"}}) {
    m_user.Do("press " + keys.back(), [=, this] {
      if (!m_user.FindText("上载到 Facebook...")) return false;
      tests::UseAtOnce(keys);
      return true;
    });
    Answer(false);
  }
  m_user.Do("be back", [this] { return m_user.FindText("上载到 Facebook...") != nullptr; }).Close();
  Run();
  EXPECT_EQ(TakeCalls(), "sign-in sign-in signed-in sign-in sign-in signed-in sign-in sign-in signed-in");
  EXPECT_TRUE(LoadToken().empty());
}

// The host is busy with a photo for longer than anybody waits. It comes back when the uploader is gone.
TEST_F(OnScreenUploaderTest, GoesWithoutAHostThatDoesNotReturn) {
  static std::atomic<int> s_calls = 0;
  static std::atomic<bool> s_mayReturn = false;
  AddPhoto("large.jpg", {2100, 100});
  AddPhoto("next.jpg", {2100, 100});
  StoreToken(5184000);
  HostCallbacks host = GetHostFunctions();
  host.ConvertToJpeg = [](const char* path, const DWORD* limits, int zero, char* written, HostProgress,
                          void*) {
    ++s_calls;
    while (!s_mayReturn) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return GetHostFunctions().ConvertToJpeg(path, limits, zero, written, nullptr, nullptr);
  };
  m_user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, "Summer").Click(IDC_UPLOAD);
  m_user.Do("see the host at work", [] { return s_calls > 0; }).Click(IDC_STOP).Click(IDOK);
  {
    CSelection selection(m_photos);
    EXPECT_EQ(CUploaderModule(MODULE_FILE).Upload(nullptr, selection.GetItems(), host), 0);
  }
  s_mayReturn = true;
  auto isLoaded = [] {
    FreeLibrary(nullptr);  // with the next call of its kind goes what threads have left
    void* module = dlopen(MODULE_FILE, RTLD_LAZY | RTLD_NOLOAD);
    if (module) dlclose(module);
    return module != nullptr;
  };
  EXPECT_TRUE(tests::WaitUntil([&] { return !isLoaded(); }));
  EXPECT_EQ(s_calls, 1);
  EXPECT_TRUE(std::filesystem::is_empty(m_folder.path + "/temporary")) << "the copy that came too late";
}

}  // namespace
