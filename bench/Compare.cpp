#include "bench/Compare.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace bench {
namespace {

using Seconds = std::chrono::duration<double>;

double Time(const std::function<void()>& run) {
  run();  // so that what the other one left in the heap and the caches doesn't count
  auto start = std::chrono::steady_clock::now();
  run();
  return Seconds(std::chrono::steady_clock::now() - start).count();
}

double Median(std::vector<double>& times) {
  auto middle = times.begin() + times.size() / 2;
  std::nth_element(times.begin(), middle, times.end());
  return *middle;
}

bool IsWorthMore(double spentSeconds, size_t rounds) {
  return spentSeconds < 2 || (rounds < 9 && spentSeconds < 10);
}

}  // namespace

void Compare(const Work& work) {
  std::vector<double> ours, theirs;
  for (double spent = 0; IsWorthMore(spent, ours.size());) {
    spent += ours.emplace_back(Time(work.ours));
    if (work.theirs) spent += theirs.emplace_back(Time(work.theirs));
  }

  double ourSpeed = work.amount / Median(ours);
  if (work.theirs) {
    double theirSpeed = (work.theirAmount ? work.theirAmount : work.amount) / Median(theirs);
    std::printf("ratio %.2f  %s  ours %.0f %s  %s %.0f %s", ourSpeed / theirSpeed, work.name.c_str(),
                ourSpeed, work.unit, work.peer.c_str(), theirSpeed, work.unit);
  } else {
    std::printf("%s  ours %.0f %s", work.name.c_str(), ourSpeed, work.unit);
  }
  std::printf("%s%s\n", work.difference.empty() ? "" : "  ", work.difference.c_str());
  std::fflush(stdout);
}

void TellTime(const std::string& name, const std::function<void()>& run) {
  std::vector<double> times;
  for (double spent = 0; IsWorthMore(spent, times.size());) spent += times.emplace_back(Time(run));
  std::printf("%s  %.1f ms\n", name.c_str(), 1000 * Median(times));
  std::fflush(stdout);
}

}  // namespace bench
