// The one parallel loop of the imaging library. Each thread has a share of neighbouring rows, so that it
// walks through memory of its own, and helps the others once that is done.
#pragma once

#include <functional>

#include "imaging/core/Progress.h"

class CDIB;

// The number of the calling thread inside a parallel loop; 0 outside one.
int GetOmpThreadNum();

// How many threads the next loop may use: one inside another loop.
int GetOmpMaxThreads();

// How many threads work on so many pixels pays for; thumbnails need no more than one.
int ThreadsForPixels(int64_t pixels);

struct RowLoop {
  int count = 0;
  int threads = 0;  // 0: as many as there are
  // Called on thread 0 after each of its rows, with the rows that all threads have finished; false stops the
  // loop at everybody's next row.
  std::function<bool(int row, int finished)> report = {};
};

// The rows of the image, with as many threads as its pixels pay for.
RowLoop LoopOver(const CDIB& image);
// The same for work that tells its whole per cents. With somebody listening the rows come one after the
// other, so that a stop leaves exactly those before it.
RowLoop LoopOver(const CDIB& image, const Progress& progress);

// Whatever its report tells: with somebody listening the rows come one after the other.
RowLoop ReportInOrder(RowLoop loop, const Progress& progress,
                      std::function<bool(int row, int finished)> report);

// Runs the body for every row; `thread` picks scratch memory that belongs to one thread, from 0 to
// GetOmpMaxThreads() - 1. False when the loop was stopped or an exception left the body.
// Row 0 is always the caller's. A loop inside the body stays on its thread. `report` is heard on the caller's
// thread only, but a callback that the body itself calls is called from every thread.
bool ParallelRows(const RowLoop& loop, const std::function<void(int row, int thread)>& body);

inline bool ParallelRows(int count, const std::function<void(int row, int thread)>& body) {
  return ParallelRows(RowLoop{.count = count}, body);
}
