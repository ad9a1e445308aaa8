// Calls into code that may crash: plug-in modules above all.
#pragma once

#include <type_traits>

namespace platform {

enum class Outcome { Returned, Threw, Faulted };

// Runs function(context) and survives an exception, a bad memory access, a division by zero and an illegal
// instruction on this thread.
//
// What a fault leaves behind can't be mended: frames between the fault and here are skipped, so their locks
// stay held and their memory is lost. The code that crashed must not be called again, nor be unloaded. A
// fault inside malloc leaves its lock held, and the next allocation waits for ever; one in a module's static
// initialiser does the same to the loader. Calls to abort, a failed check of the heap, an initialiser that
// throws, and faults on threads that the module started itself still end the process.
Outcome CallGuarded(void (*function)(void*), void* context);

// The same for anything that can be called. It may hold no lock and no owning local while it runs.
template <class Function>
Outcome RunGuarded(Function&& function) {
  return CallGuarded([](void* f) { (*static_cast<std::remove_reference_t<Function>*>(f))(); }, &function);
}

}  // namespace platform
