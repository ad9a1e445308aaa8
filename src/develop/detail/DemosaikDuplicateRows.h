// For mosaics whose rows are stored several times over: each sensor row is worked on once. Two bands of rows
// are worked on at a time, and what lies around their seam comes from a strip of its own.
#pragma once

#include "develop/detail/BayerPasses.h"
#include "imaging/core/DIBHandle.h"

class CDemosaikDuplicateRows {
 public:
  // False when it fails or is stopped. The image then holds its samples, unless its rows come once.
  bool Run(const CDIBHandle& image, const CDemosaikParams& params);

 private:
  static bool DemosaicBayer(const CDIB& image, const CDemosaikParams& params);
  static bool DemosaicBands(const CDIBHandle& image, const CDemosaikParams& params);
  static CDIBHandle DemosaicStrip(const CDIBHandle& image, const CDemosaikParams& params, int firstRow,
                                  int endRow);
  template <int size>
  static bool MedianFilter(BayerPasses& passes, int base);
  static bool RebuildFromDifferences(BayerPasses& passes, int base);
  static void DecimateRows(const CDIB& source, const CDIB& target, int factor);
  static void DuplicateRows(const CDIB& source, const CDIB& target, int factor);
};
