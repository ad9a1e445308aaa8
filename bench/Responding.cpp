// How long the uploader's window keeps its user waiting while it uploads, and how long ten small photos take.
#include <atomic>
#include <cstdio>
#include <fstream>
#include <thread>

#include "host/program/HostFunctions.h"
#include "host/program/MemoryUser.h"
#include "host/program/OwnService.h"
#include "host/program/Settings.h"
#include "host/program/UploaderModule.h"
#include "host/program/WriteJpeg.h"
#include "host/service/PhotoService.h"
#include "platform/Setup.h"
#include "platform/window/Messages.h"
#include "resources/UploaderNumbers.h"
#include "tests/TempFolder.h"

namespace {

using Clock = std::chrono::steady_clock;

double Milliseconds(Clock::duration time) { return std::chrono::duration<double, std::milli>(time).count(); }

// Asks the window again and again for a sign of life.
class Prober {
 public:
  explicit Prober(HWND window)
      : m_thread([this, window] {
          while (!m_isOver) {
            auto start = Clock::now();
            SendMessageW(window, WM_NULL, 0, 0);
            m_longest = std::max(m_longest, Clock::now() - start);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
          }
        }) {}
  double Stop() {
    m_isOver = true;
    m_thread.join();
    return Milliseconds(m_longest);
  }

 private:
  std::atomic<bool> m_isOver = false;
  Clock::duration m_longest{};
  std::thread m_thread;
};

}  // namespace

int main() {
  tests::TempFolder folder;
  platform::SetRegistryFile(folder.path + "/registry.db");
  PhotoService service(folder.path + "/albums");
  service.Start();
  service.SetSignIn(SignIn::Grant);
  StoreSettings(SettingsFor(service));

  const struct { int photos, megabytes; } kRuns[] = {{1, 200}, {10, 0}};
  for (const auto& run : kRuns) {
    std::vector<std::string> photos;
    for (int i = 0; i < run.photos; ++i) {
      photos.push_back(folder.path + "/" + std::to_string(i) + ".jpg");
      WriteJpeg(Pixels(160, 120), photos.back());
      std::ofstream(photos.back(), std::ios::app) << std::string(size_t(run.megabytes) << 20, 'x');
    }
    platform::MemoryDesktop desktop;
    CMemoryUser user(desktop);
    std::unique_ptr<Prober> prober;
    Clock::time_point start;
    user.Click(IDC_NEW_ALBUM).Type(IDC_ALBUM_NAME, "bench").Do("upload", [&] {
      prober = std::make_unique<Prober>(user.GetFront());
      start = Clock::now();
      desktop.Click(user.Find(IDC_UPLOAD));
      return true;
    });
    user.Do("wait for the end", [&] {
      if (!user.Find(IDC_SUMMARY)) return false;
      std::printf("%d photos, %d MB: %.0f ms; the window answered within %.1f ms\n", run.photos,
                  run.megabytes, Milliseconds(Clock::now() - start), prober->Stop());
      return true;
    });
    user.Click(IDC_STOP);
    CSelection selection(photos);
    CUploaderModule(MODULE_FILE).Upload(nullptr, selection.GetItems(), GetHostFunctions());
  }
}
