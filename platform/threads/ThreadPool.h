// The threads of parallel loops. All modules of the process share them; they sleep between loops, and nobody
// counts on them: where the system grants fewer or none, the work is done by those who are there.
#pragma once

#include <functional>

namespace platform {

// Calls work(0) at once, and work(1), work(2) and so on on other threads as they wake, `threads` in all at
// the most. Returns when all that have begun are done; who hasn't begun when work(0) returns never does. So
// each call takes its work from what is left, until nothing is. No exception may leave it. Inside `work`
// another call stays on its thread.
void ShareWork(int threads, const std::function<void(int thread)>& work);

// The number that the calling thread has inside ShareWork; 0 outside.
int GetWorkerNumber();

// A number that the thread keeps from call to call, so that it can go on where its caches are warm; 0 for all
// that only call.
int GetWorkerHome();

// How many threads ShareWork can use: one for each processor that the process may use, and one inside `work`.
int GetMaxWorkers();

// Fewer or more from now on, to compare speeds; 0 for as many as there are processors.
void SetMaxWorkers(int threads);

}  // namespace platform
