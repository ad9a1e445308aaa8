// How long work reports, and how it is told to stop. There are two forms: a row of the height, and whole per
// cents of a larger job, of which this work is a share.
#pragma once

#include <cmath>

#include "platform/Types.h"

// Receives its context, the work done and the total; 0 asks the work to stop.
using FilterProgressCallback = int32_t (*)(void* context, int32_t done, int32_t total);

enum class PerCents {
  kDown,      // the part after the point is cut off
  kWhole,     // the same in integers, for work that is the whole job: 29 of 100 are 29
  kNearest,   // halves go away from zero
  kWholeEnds  // the share runs from one whole per cent to another, halves between them go to the even one
};

// Every report is false when the work is to stop.
struct Progress {
  FilterProgressCallback callback = nullptr;
  void* context = nullptr;
  double start = 0, end = 1;  // this work's share of the larger job

  // The share of one step of this work, which itself runs from 0 to 1.
  Progress Step(double from, double to) const {
    return {callback, context, start + from * (end - start), start + to * (end - start)};
  }

  bool Report(int32_t done, int32_t total) const { return !callback || callback(context, done, total) != 0; }

  // So many of `total` are done: the larger job's per cents, of 100.
  bool ReportShare(int done, int total, PerCents round = PerCents::kDown) const {
    return !callback || Report(GetPerCent(done, total, round), 100);
  }
  // After a row of `count`; speaks up only when the per cents have risen with it.
  bool ReportRise(int row, int count, PerCents round = PerCents::kNearest) const {
    return !callback || GetPerCent(row + 1, count, round) <= GetPerCent(row, count, round) ||
           ReportShare(row + 1, count, round);
  }

 private:
  int GetPerCent(int done, int total, PerCents round) const {
    if (round == PerCents::kWhole) return static_cast<int>(int64_t{100} * done / total);
    double part = static_cast<double>(done) / total;
    if (round == PerCents::kWholeEnds) {
      int first = static_cast<int>(start * 100), last = static_cast<int>(end * 100);
      return first + static_cast<int>(std::lrint(part * (last - first)));
    }
    double perCent = (part * (end - start) + start) * 100;
    return static_cast<int>(round == PerCents::kNearest ? std::round(perCent) : perCent);
  }
};
