// What the tuning stage does to neighbouring pixels, one channel after the other, the same for every depth.
// `full` is the largest sample, 255 or 65535. Greys may lie beyond it between the steps.
#pragma once

#include <array>
#include <vector>

#include "imaging/core/Pixels.h"

// The most pixels that are worked on at a time.
inline constexpr int kTuningBlock = 512;

// Pixels as red, green and blue apart, or as greys. Samples beyond the range end at its limits.
template <class Pixel>
using TuningSamples = std::array<int[kTuningBlock], sizeof(Pixel) == sizeof(typename Pixel::Channel) ? 1 : 3>;
void LoadSamples(const Grey8* pixels, TuningSamples<Grey8>& samples, int count);
void LoadSamples(const Grey16* pixels, TuningSamples<Grey16>& samples, int count);
void LoadSamples(const Bgr24* pixels, TuningSamples<Bgr24>& samples, int count);
void LoadSamples(const Rgba64* pixels, TuningSamples<Rgba64>& samples, int count);
void StoreSamples(const TuningSamples<Grey8>& samples, Grey8* pixels, int count);
void StoreSamples(const TuningSamples<Grey16>& samples, Grey16* pixels, int count);
void StoreSamples(const TuningSamples<Bgr24>& samples, Bgr24* pixels, int count);
void StoreSamples(const TuningSamples<Rgba64>& samples, Rgba64* pixels, int count);  // without alpha

struct TuningRange {
  int least, most;
};

// The brightness of colours, in the scale of their samples.
void GetTuningLuma(const int* red, const int* green, const int* blue, double* luma, int count);

// Makes the difference from the blurred picture stronger: by its size, from the table, times the weight.
void AddClarity(int* samples, const int* blurred, const double* weights, const double* details,
                TuningRange range, int count);

// The same for bytes that all have one amount: first every change that there can be, by the brightness and by
// the difference, then those of the pixels.
std::vector<int16_t> MakeClarityChanges(double amount, const double* midtones, const double* details);
void ClarifyPixels(Bgr24* pixels, const Bgr24* blurred, const int16_t* changes, int count);

// Mixes the samples with the blurred ones, lightens them by these and deepens their contrast.
struct SoftFocusAmounts {
  double mix, screen, hardLight;  // times the weight of each pixel
};
void SoftenFocus(int* samples, const int* blurred, const double* weights, const SoftFocusAmounts& amounts,
                 int full, int count);

// A matrix over linear light, between two curves that have an entry for every sample.
struct TuningColors {
  std::vector<int> decoding, encoding;
  double rows[3][3];
};
void ConvertColors(int* red, int* green, int* blue, const TuningColors& colors, int count);

// Draws the samples towards a target by a share from 0 to 1.
void DrawTowards(int target, int* samples, const double* shares, int full, int count);
