/*
 * Checks that blurring many lines in one go gives the same samples as blurring them one by one,
 * and that sums kept in floats match those kept in doubles for bytes under whole weights. Both
 * tests send interleaved lines through one helper, which runs TentSums over a chosen range of
 * them, and compare whole results for exact equality.
 */
#include "filters/blur/TentSums.h"

#include <gtest/gtest.h>

namespace {

// Lines side by side, each pixel's samples behind those of the pixel before.
template <class Sample, class Sum>
std::vector<Sample> Blur(const std::vector<Sample>& samples, int lanes, const Tent<Sum>& tent,
                         TentRounding rounding, int firstLine, int lines) {
  // The size must be a multiple of lanes. Sample i * lanes + line belongs to pixel i of that line,
  // so 77 lanes of 9 pixels make 693 samples.
  int length = static_cast<int>(samples.size()) / lanes;
  std::vector<Sample> result(samples.size());
  TentSums<Sum, Sample>(tent, lines, rounding, true)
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
    for (TentRounding rounding : {TentRounding::kNearest, TentRounding::kDown, TentRounding::kDivided}) {
      for (const Tent<float>& tent : {Tent<float>{.reach = 4, .share = 0.3f, .weight = 18.7f},
                                      Tent<float>{.reach = 750, .share = 0.7f, .weight = 563550.7f}}) {
        SCOPED_TRACE(std::to_string(length) + " pixels, rounding " + std::to_string(int(rounding)) +
                     ", reach " + std::to_string(tent.reach));
        std::vector<Sample> together = Blur(samples, kLines, tent, rounding, 0, kLines),
                            alone(samples.size());
        for (int line = 0; line < kLines; ++line) {
          std::vector<Sample> one = Blur(samples, kLines, tent, rounding, line, 1);
          // A run of one line leaves zeros in the places of the others, so only its own samples
          // are taken over.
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

// Bytes under whole weights: the sums of floats are as exact as those of doubles.
TEST(TentSums, FloatsHoldTheSumsOfBytes) {
  constexpr int kLines = 64, kLength = 700;
  std::vector<uint8_t> samples(kLines * kLength);
  for (size_t i = 0; i < samples.size(); ++i)
    samples[i] = static_cast<uint8_t>(i % kLines < 8 ? 255 : i * i * 7919 / 13);
  for (int reach : {1, 2, 39, 255, 256}) {
    // At reach 256 white comes to 65536 * 255 = 16711680, with the bias of 32768 to 16744448. That
    // is still below 2^24 = 16777216, up to which a float holds each whole number.
    const double weight = reach * reach, bias = reach * reach / 2;
    const Tent<double> exact = {.reach = reach, .weight = weight, .bias = bias};
    const Tent<float> quick = {
        .reach = reach, .weight = static_cast<float>(weight), .bias = static_cast<float>(bias)};
    EXPECT_EQ(Blur(samples, kLines, quick, TentRounding::kDivided, 0, kLines),
              Blur(samples, kLines, exact, TentRounding::kDivided, 0, kLines))
        << reach;
  }
}

}  // namespace
