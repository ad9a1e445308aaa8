// The idle threads of a parallel loop outlive the module that ran it, so the OpenMP library must stay when
// the module goes; and they must sleep between loops. Both are settled before the first module loads.
#include <dlfcn.h>

#include <cstdlib>

__attribute__((constructor)) static void KeepOpenMp() {
  setenv("OMP_WAIT_POLICY", "passive", 0);
  dlopen("libgomp.so.1", RTLD_NOW | RTLD_NODELETE);
}
