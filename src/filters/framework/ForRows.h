// The row loop of a filter.
#pragma once

#include <algorithm>
#include <type_traits>

#include "filters/framework/FilterParams.h"
#include "imaging/core/DIB.h"
#include "imaging/core/ParallelRows.h"

// Calls body(y) or body(y, thread) for every row of the output, in a preset output for the band that the
// parameters name. `report(y, finished)` is heard after the rows of the caller's thread, when somebody
// listens:
//   Progress progress = params;
//   ForRows(params, output, body, [&](int, int finished) { return progress.ReportShare(finished, height); });
// False when the work was stopped. Rows come in no order; what carries from one to the next needs a loop of
// its own.
template <class Body, class Report>
bool ForRows(const FilterSettings& params, const CDIB& output, const Body& body, const Report& report) {
  RowLoop loop = LoopOver(output);
  int first = 0;
  if (params.m_dibOutput == &output && (params.m_nFirstRow != 0 || params.m_nEndRow != 0)) {
    first = std::clamp(params.m_nFirstRow, 0, loop.count);
    loop.count = std::clamp(params.m_nEndRow, first, loop.count) - first;
  }
  if (params.m_pfnProgress)
    loop.report = [&report, first](int row, int finished) { return report(first + row, finished); };
  return ParallelRows(loop, [&body, first](int row, [[maybe_unused]] int thread) {
    if constexpr (std::is_invocable_v<Body, int, int>)
      body(first + row, thread);
    else
      body(first + row);
  });
}

// Reports the row and the output's height.
template <class Body>
bool ForRows(const FilterSettings& params, const CDIB& output, const Body& body) {
  Progress progress = params;
  return ForRows(params, output, body, [&](int y, int) { return progress.Report(y, output.GetHeight()); });
}
