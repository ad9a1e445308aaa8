// Fills long tables on all threads.
#pragma once

#include <algorithm>
#include <iterator>

#include "imaging/core/ParallelRows.h"

// Each entry becomes what `getEntry` makes of its place.
template <class Table, class GetEntry>
void FillTable(Table&& table, const GetEntry& getEntry) {
  constexpr int kBlock = 1024;  // entries that are worth a thread's while
  const int count = static_cast<int>(std::size(table));
  ParallelRows((count + kBlock - 1) / kBlock, [&](int block, int) {
    const int end = std::min((block + 1) * kBlock, count);
    for (int i = block * kBlock; i < end; ++i) table[i] = getEntry(i);
  });
}
