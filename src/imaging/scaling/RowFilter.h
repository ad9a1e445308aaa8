// The arithmetic of the resampler. Source rows are filtered across, to the output's columns, four at a time;
// then such groups of rows are filtered down into the rows of the output.
#pragma once

#include <memory>

#include "imaging/core/PixelFormat.h"
#include "imaging/scaling/Contributions.h"

class RowFilter {
 public:
  static constexpr int kGroup = 4;     // rows
  static constexpr int kReadsOn = 16;  // bytes that may be read behind a source row

  virtual ~RowFilter() = default;

  // The memory for one group.
  virtual size_t GetGroupBytes() const = 0;
  // How many groups it filters across in one go.
  virtual int GetGroupsAtOnce() const { return 1; }
  virtual void Across(const uint8_t* const* rows, uint8_t* const* groups) = 0;
  // Makes row y of the output, from the group with the first row that contributes to it onwards.
  virtual void Down(int y, const uint8_t* const* groups, uint8_t* target) const = 0;
};

struct RowFilterChoice {
  DIBPixelFormat format;  // 8-bit, 16-bit grey, 24, 32 or 64 bits
  bool singlePrecision;   // sums for 64 bits
  // For all columns and rows that the filter is to make. They outlive it.
  const ContributionTable &across, &down;
};

// The fastest one for this machine.
std::unique_ptr<RowFilter> MakeRowFilter(const RowFilterChoice& choice);
// The plain loops.
std::unique_ptr<RowFilter> MakePlainRowFilter(const RowFilterChoice& choice);
// With 256-bit registers; null where the machine or the format has none.
std::unique_ptr<RowFilter> MakeWideRowFilter(const RowFilterChoice& choice);
// With 512-bit registers, for 24 and 32 bits.
std::unique_ptr<RowFilter> MakeRowFilter512(const RowFilterChoice& choice);
// The part of the 256-bit form for 64 bits in single precision.
std::unique_ptr<RowFilter> MakeWideRowFilter64(const RowFilterChoice& choice);
