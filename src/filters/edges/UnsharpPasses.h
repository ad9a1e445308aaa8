// The arithmetic of the unsharp mask: what is added to each sample, and the loops over the picture.
#pragma once

#include <type_traits>
#include <vector>

#include "filters/edges/LocalRegion.h"
#include "filters/edges/UnsharpMask.h"

// What is added to a sample that differs from its blurred surroundings. Small differences, which may be
// noise, count less up to the threshold, and large ones, which are edges, less and less behind it.
class UnsharpCurve {
 public:
  UnsharpCurve(const UnsharpMaskFields& params, int full);  // the largest sample: 255 or 65535

  struct Divisors {
    double ramp, band;  // up to the threshold and behind it
  };
  Divisors GetDivisors(int amount) const;  // from 1
  // How much a sample moves away from its surroundings that differs from them by so much.
  int GetCorrection(int size, const Divisors& divisors) const;

  // For all sizes; nothing is corrected below an amount of 1.
  template <class Correction>
  std::vector<Correction> MakeTable(int amount) const {
    std::vector<Correction> table(m_full + 1);
    if (amount < 1) return table;
    Divisors divisors = GetDivisors(amount);
    for (int i = 1; i <= m_full; ++i) table[i] = static_cast<Correction>(GetCorrection(i, divisors));
    return table;
  }

 private:
  const int m_full, m_threshold8, m_threshold, m_band;
};

// Each kind of samples has the table that serves it fastest.
template <class Sample>
using CorrectionOf = std::conditional_t<sizeof(Sample) == 1, uint8_t, int32_t>;

void CorrectRow(const uint8_t* luma, const uint8_t* blurred, const uint8_t* table, uint8_t* to, int count);
void CorrectRow(const WORD* luma, const WORD* blurred, const int32_t* table, WORD* to, int count);
// In groups from the left; answers how many samples that were, which is 0 without the registers for it.
int CorrectRowWide(const uint8_t* luma, const uint8_t* blurred, const uint8_t* table, uint8_t* to, int count);

struct SharpenJob {
  const CDIB& source;
  const CDIB& output;  // may be the source
  const LumaPlanes& planes;
  const CDIB& blurred;
  const UnsharpMaskFields& params;
  const LocalSharpness& local;
  const LocalRegion& region;
  int threads;
};
// False when it is stopped.
bool Sharpen(const SharpenJob& job, const Progress& progress);

// For 64 bits and radii from 1 to 16: blurs and sharpens in one go, without a picture in between.
bool SharpenFused16(const CDIB& source, const CDIB& output, const UnsharpMaskFields& params, int threads,
                    const Progress& progress);

// The steepness of a picture of greys. False when it fails or is stopped.
bool MakeSlopeMap(const CDIB& greys, CDIBHandle& map, const Progress& progress);

// Takes back what was sharpened where the map is dark, or shows how much stays. A map of another size than
// the source's or the output's changes nothing. False when it is stopped.
bool KeepEdges(const CDIB& source, const CDIB& output, const CDIB& map, const LocalRegion& region,
               const UnsharpMaskFields& params, const Progress& progress);
