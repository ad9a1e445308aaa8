// photo_service FOLDER [PORT]: runs the photo service until it is interrupted, and tells what it is asked.
#include <signal.h>

#include <cstdio>
#include <cstdlib>
#include <exception>

#include "host/service/PhotoService.h"

int main(int count, char** arguments) try {
  if (count < 2 || count > 3) {
    std::fprintf(stderr, "Usage: photo_service FOLDER [PORT]\n");
    return 2;
  }
  // Blocked before the service starts its threads, so that only the loop below gets them.
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  sigprocmask(SIG_BLOCK, &ends, nullptr);

  PhotoService service(arguments[1]);
  service.Start(count > 2 ? std::atoi(arguments[2]) : 0);
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  std::printf("%s\n", service.GetHost().c_str());

  constexpr timespec pause = {.tv_nsec = 200'000'000};
  while (sigtimedwait(&ends, nullptr, &pause) < 0)
    // Without the query: the token stands there.
    for (auto& request : service.TakeRequests())
      std::printf("%d %s %s, %llu bytes\n", request.status, request.method.c_str(), request.path.c_str(),
                  static_cast<unsigned long long>(request.received));
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "photo_service: %s\n", error.what());
  return 1;
}
