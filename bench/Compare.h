// Times a piece of our work beside a peer's and prints one line for the two:
//   ratio 1.23  reduce to 2048, Lanczos 3, 8 threads  ours 950 MP/s  libvips 770 MP/s
#pragma once

#include <functional>
#include <string>

namespace bench {

struct Work {
  std::string name;
  double amount;     // how much one run gets done
  const char* unit;  // of the amount, in a second: "MB/s"
  std::function<void()> ours;
  std::string peer;              // without one only our speed is told
  std::function<void()> theirs;  // the same work
  std::string difference;        // how far the results differ, where that means something
  double theirAmount = 0;        // where one run of theirs gets another amount done
};

// Both run in turn, so that a busy machine slows both alike. The ratio is that of the medians; above 1 we are
// ahead.
void Compare(const Work& work);

// Work that no peer does: one line with its median time, "crop anew  12.3 ms".
void TellTime(const std::string& name, const std::function<void()>& run);

// "1 thread", "8 threads": how names of work end.
inline std::string NameThreads(int threads) {
  return std::to_string(threads) + (threads == 1 ? " thread" : " threads");
}

}  // namespace bench
