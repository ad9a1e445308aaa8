// A long stroke of a wide brush on a picture of 24 megapixels at 24 bits is healed with what lies 900 rows
// away. Both take the texture from there and the colours from around the stroke, each in a way of its own, so
// that pixels differ. The peer knows one thread: all of ours have a time in place of a ratio.
#include <cmath>
#include <opencv2/photo.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "tests/develop/Strokes.h"

namespace {

HealingStroke MakeCurve() {
  HealingStroke stroke = {.diameter = 200, .feather = 20, .offset = {0, 900}};
  for (int x = 0; x < 2300; ++x)
    stroke.points.push_back({2000 + x, 1500 + static_cast<int>(300 * std::sin(x * 0.002))});
  return stroke;
}

void Compare() {
  const int all = platform::GetMaxWorkers();
  const CDIBHandle picture = bench::MakeNoise(6000, 4000, 24);
  CRepairBrushParams params = MakeHealing(*picture, MakeCurve());
  params.m_bInPlace = true;

  // Theirs knows nothing of the stroke's box, and gets a picture that ends there. Its rows count from the
  // top.
  const RECT& box = params.m_rcTarget;
  const cv::Rect part(box.left, 4000 - box.bottom, box.right - box.left, box.bottom - box.top);
  const cv::Mat whole = bench::MatOver(picture), to = whole(part), from = whole(part - cv::Point(0, 900)),
                mask = bench::MatOver(params.m_dibSource)(part);
  const cv::Rect used = cv::boundingRect(mask);
  const cv::Point middle(used.x + used.width / 2, used.y + used.height / 2);
  cv::Mat healed;
  auto ours = [&] { CRepairBrush().Run(picture, &params); };
  auto theirs = [&] { cv::seamlessClone(from, to, mask, middle, healed, cv::NORMAL_CLONE); };
  const std::string name =
      "heal a stroke of " + std::to_string(params.m_vecStroke.size()) + " points, brush 200, ";
  bench::UseThreads(1);
  theirs(), ours();
  bench::Compare({.name = name + bench::NameThreads(1),
                  .amount = static_cast<double>(params.m_vecStroke.size()),
                  .unit = "points/s",
                  .ours = ours,
                  .peer = "OpenCV seamlessClone",
                  .theirs = theirs,
                  .difference = bench::TellDifference(to, healed)});
  bench::UseThreads(all);
  bench::TellTime(name + bench::NameThreads(all), ours);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  Compare();
  CDIBFactory::Shutdown();
}
