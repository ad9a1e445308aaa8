#include "platform/files/SettledFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <optional>
#include <string>
#include <thread>

#include "platform/files/Paths.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using std::chrono::nanoseconds;

constexpr int kMostReadings = 10;

struct Look {
  bool isFree;         // nobody can write into it at this moment
  nanoseconds change;  // when somebody has last done so; also who saves a file may set its other time back
};

// The system gives a lease only where no program has the file open for writing. Who opens it meanwhile waits
// until we close it, and the signal that tells us so is one that nobody minds.
std::optional<Look> LookAt(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (file < 0) return {};
  Look look = {fcntl(file, F_SETSIG, SIGURG) == 0 && fcntl(file, F_SETLEASE, F_RDLCK) == 0, {}};
  struct stat info;
  const bool isKnown = fstat(file, &info) == 0;
  close(file);
  if (!isKnown) return {};
  look.change = std::chrono::seconds(info.st_ctim.tv_sec) + nanoseconds(info.st_ctim.tv_nsec);
  return look;
}

// The time of the last change, once it is over. Folders on other machines and other people's files give no
// leases: there it is when nothing has happened for a while.
std::optional<nanoseconds> AwaitWriters(const std::string& path, const std::function<bool()>& goOn) {
  // Two changes within one tick of the system's clock have the same time.
  constexpr nanoseconds kTick = 10ms, kQuiet = 3s, kPatience = 10s, kStep = 20ms;
  const auto start = Clock::now();
  auto since = start;
  nanoseconds seen = {};
  for (; Clock::now() - start < kPatience; std::this_thread::sleep_for(kStep)) {
    const auto look = LookAt(path);
    if (!look) return {};
    if (look->change != seen) since = Clock::now();
    seen = look->change;
    // A server's clock may be ahead of ours.
    const nanoseconds age = std::max<nanoseconds>(std::chrono::system_clock::now().time_since_epoch() - seen,
                                                  Clock::now() - since);
    if (age >= (look->isFree ? kTick : kQuiet)) return seen;
    if (!goOn()) return {};
  }
  return {};
}

}  // namespace

bool ReadSettled(const char16_t* path, const std::function<bool()>& read, const std::function<bool()>& goOn) {
  const std::string file = LocalPath(path);
  auto before = AwaitWriters(file, goOn);
  for (int i = 0; before && i < kMostReadings; ++i) {
    const bool isRead = read();
    const auto after = AwaitWriters(file, goOn);
    if (after == before) return isRead;
    before = after;
  }
  return false;
}

}  // namespace platform
