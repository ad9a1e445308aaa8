// Compiles a row function once more for wider registers; the machine picks at run time. Only for definitions
// of free functions in .cpp files, or linking would depend on the order of files.
#pragma once

#if defined(__SANITIZE_THREAD__) || defined(__clang__)
#define WIDE
#else
#define WIDE __attribute__((target_clones("avx2", "default")))
#endif
