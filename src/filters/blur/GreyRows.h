// What the operations on grey levels share: their row loop and how results are mixed with what was there.
#pragma once

#include <algorithm>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

// So many neighbouring samples are worked on at a time, so that what is made of them stays near.
inline constexpr int kGreyBlock = 1024;

// The rows of the image, which report the share of the finished ones.
inline RowLoop LoopWithShare(const CDIB& image, const Progress& progress, PerCents round = PerCents::kDown) {
  RowLoop loop = LoopOver(image);
  if (progress.callback) {
    int height = image.GetHeight();
    loop.report = [=](int, int finished) { return progress.ReportShare(finished, height, round); };
  }
  return loop;
}

// Calls body(y, first, count) for every block of every row.
template <class Body>
bool ForGreyBlocks(const CDIB& image, const Progress& progress, const Body& body) {
  return ParallelRows(LoopWithShare(image, progress), [&](int y, int) {
    for (int first = 0, width = image.GetWidth(); first < width; first += kGreyBlock)
      body(y, first, std::min(kGreyBlock, width - first));
  });
}

// The samples of a row; the outermost rows go on beyond the image.
template <class Pixel>
typename Pixel::Channel* GreyRow(const CDIB& image, int y) {
  return &PixelRow<Pixel>(image, std::clamp(y, 0, image.GetHeight() - 1))->grey;
}

// A share from 0 to 1 as MixRow takes it; what lies beyond counts as the nearest, what is no number as 0.
inline uint32_t GetMixingWeight(double share) {
  return share > 0 ? static_cast<uint32_t>(std::min(share, 1.0) * 65536 + 0.5) : 0;
}

// What stands in `to` keeps the weight, of 65536, and `from` gets the rest.
void MixRow(const uint8_t* from, uint8_t* to, int count, uint32_t weight);
void MixRow(const WORD* from, WORD* to, int count, uint32_t weight);
