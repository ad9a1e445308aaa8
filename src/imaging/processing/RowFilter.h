// The arithmetic of the resampler: rows are first filtered across, to the output's columns, and then down,
// several of them into one row of the output.
#pragma once

#include <memory>

#include "imaging/core/PixelFormat.h"
#include "imaging/processing/Contributions.h"

struct Columns {
  int first, end;
  int GetCount() const { return end - first; }
};

class RowFilter {
 public:
  static constexpr int kMaxRows = 4;

  virtual ~RowFilter() = default;

  // What a pixel takes between the two steps.
  virtual int GetFilteredBytes() const = 0;
  // Filters `count` source rows, at most kMaxRows, to some columns of the output. Room for 8 pixels more lies
  // behind each filtered row.
  virtual void Across(const uint8_t* const* rows, int count, Columns columns,
                      uint8_t* const* filtered) const = 0;
  // rows[k] is the filtered row of the k-th contribution; the target starts at the first column.
  virtual void Down(ContributionList list, const uint8_t* const* rows, int width, uint8_t* target) const = 0;
};

struct RowFilterChoice {
  DIBPixelFormat format;        // 8-bit, 16-bit grey, 24, 32 or 64 bits
  bool singlePrecision = true;  // sums for 64 bits
};

// The plain loops. The table outlives the filter.
std::unique_ptr<RowFilter> MakePlainRowFilter(const RowFilterChoice& choice, const ContributionTable& across);
