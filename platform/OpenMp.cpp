// A module that ran a parallel loop can only be unloaded while the OpenMP library stays, since its idle
// threads still run there; and they must sleep between loops. Both have to be settled before the first module
// loads.
#include <dlfcn.h>

#include <cstdlib>

__attribute__((constructor)) static void KeepOpenMp() {
  setenv("OMP_WAIT_POLICY", "passive", 0);
  dlopen("libgomp.so.1", RTLD_NOW | RTLD_NODELETE);
}
