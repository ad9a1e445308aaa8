// Quarter turns of a picture of 24 megapixels: into memory that stands ready, then into a new picture.
#include <cstring>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/FlipRotate.h"

namespace {

void CompareTurns(int bits, int angle, int threads) {
  CDIBHandle source = bench::MakeNoise(6000, 4000, bits), ours = bench::MakeNoise(4000, 6000, bits);
  CDIBHandle theirs = bench::MakeNoise(4000, 6000, bits);
  cv::Mat from = bench::MatOver(source), to = bench::MatOver(theirs);
  auto direction = angle == 90 ? cv::ROTATE_90_COUNTERCLOCKWISE : cv::ROTATE_90_CLOCKWISE;

  IP_RotateRightAngle(source, ours, angle);
  cv::rotate(from, to, direction);
  bool same = std::memcmp(ours->GetBits(), theirs->GetBits(), ours->GetImageSize()) == 0;

  bench::UseThreads(threads);
  std::string name =
      std::to_string(bits) + " bits, " + std::to_string(angle) + " degrees, " + bench::NameThreads(threads);
  bench::Work work = {.name = "turn " + name,
                      .amount = 24,
                      .unit = "MP/s",
                      .ours = [&] { IP_RotateRightAngle(source, ours, angle); },
                      .peer = "OpenCV",
                      .theirs = [&] { cv::rotate(from, to, direction); },
                      .difference = same ? "equal" : "DIFFERENT"};
  bench::Compare(work);
  if (bits != 24) return;
  work.name = "turn into a new picture, " + name;
  work.ours = [&] { RotateDIBRightAngle(source, angle); };
  work.theirs = [&] {
    cv::Mat fresh;
    cv::rotate(from, fresh, direction);
  };
  bench::Compare(work);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  int all = GetOmpMaxThreads();
  for (int threads : {1, all}) {
    for (int bits : {8, 24, 32, 64})
      for (int angle : {90, 270}) CompareTurns(bits, angle, threads);
  }
  CDIBFactory::Shutdown();
}
