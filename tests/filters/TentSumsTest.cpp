#include "filters/blur/TentSums.h"

#include <gtest/gtest.h>

namespace {

// Lines side by side, each pixel's samples behind those of the pixel before.
template <class Sample>
std::vector<Sample> Blur(const std::vector<Sample>& samples, int lanes, const Tent<float>& tent,
                         Rounding rounding, int firstLine, int lines) {
  int length = static_cast<int>(samples.size()) / lanes;
  std::vector<Sample> result(samples.size());
  TentSums<float, Sample>(tent, lines, rounding, true)
      .Blur(
          length, [&](int i) { return &samples[i * lanes + firstLine]; },
          [&](int i) { return &result[i * lanes + firstLine]; });
  return result;
}

// Registers hold many lines at once; one by itself goes through the plain loops.
template <class Sample>
void ExpectLinesAsAlone() {
  constexpr int kLines = 77;
  for (int length : {1, 9, 60}) {
    std::vector<Sample> samples(kLines * length);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<Sample>(i * i * 7919 / 13);
    for (Rounding rounding : {Rounding::kNearest, Rounding::kDown, Rounding::kDivided}) {
      for (const Tent<float>& tent : {Tent<float>{.reach = 4, .share = 0.3f, .weight = 18.7f},
                                      Tent<float>{.reach = 750, .share = 0.7f, .weight = 563550.7f}}) {
        SCOPED_TRACE(std::to_string(length) + " pixels, rounding " + std::to_string(int(rounding)) +
                     ", reach " + std::to_string(tent.reach));
        std::vector<Sample> together = Blur(samples, kLines, tent, rounding, 0, kLines),
                            alone(samples.size());
        for (int line = 0; line < kLines; ++line) {
          std::vector<Sample> one = Blur(samples, kLines, tent, rounding, line, 1);
          for (int i = line; i < std::ssize(samples); i += kLines) alone[i] = one[i];
        }
        EXPECT_EQ(together, alone);
      }
    }
  }
}

TEST(TentSums, ManyLinesAtOnceAreAsEachAlone) {
  ExpectLinesAsAlone<uint8_t>();
  ExpectLinesAsAlone<uint16_t>();
}

}  // namespace
