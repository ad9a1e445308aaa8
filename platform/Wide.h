// Functions for wider registers than every processor has. Only for definitions in .cpp files, or linking
// would depend on the order of files.
#pragma once

// Compiles a free function once more for them; the machine picks at run time.
#if defined(__SANITIZE_THREAD__) || defined(__clang__)
#define WIDE
#else
#define WIDE __attribute__((target_clones("avx2", "default")))
#endif

#ifdef __x86_64__
// For functions that are written for 256 bits, and called only where HasAvx2() is true.
#define AVX2 __attribute__((target("avx2")))
#define AVX2_INLINE __attribute__((target("avx2"), always_inline)) inline
inline bool HasAvx2() { return __builtin_cpu_supports("avx2"); }
#endif
