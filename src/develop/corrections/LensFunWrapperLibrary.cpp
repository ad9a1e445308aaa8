/*
 * Loads LensFunWrapper.dll from the program's folder and makes lens wrappers through the one
 * function looked up in it. One shared instance is made under a lock on first use, and later
 * callers find it through an atomic pointer without locking.
 */
#include "develop/corrections/LensFunWrapperLibrary.h"

#include <atomic>
#include <mutex>

#include "foundation/StartOrder.h"
#include "foundation/files/ProgramFolder.h"

namespace {

struct Slot {
  std::mutex lock;
  std::unique_ptr<LensFunWrapperLibrary> library;
  std::atomic<const LensFunWrapperLibrary*> found;  // the same, for those who come later
};
START_ORDER(kStartLensLibraryLock) Slot g_slot;

}  // namespace

LensFunWrapperLibrary::LensFunWrapperLibrary()
    : m_module(LoadLibraryExW((GetProgramFolder() + u"LensFunWrapper.dll").c_str(), nullptr, 0)) {
  if (m_module)
    m_create = reinterpret_cast<CreateFunction*>(GetProcAddress(m_module, "CreateLensFunModWrapper"));
}

LensFunWrapperLibrary::~LensFunWrapperLibrary() {
  if (m_module) FreeLibrary(m_module);
}

std::unique_ptr<CLensFunModWrapper> LensFunWrapperLibrary::CreateModWrapper(
    const AutoLensCorrectionParams& params) const {
  // Without the module or its export m_create stays null, and so does the result.
  return std::unique_ptr<CLensFunModWrapper>(m_create ? m_create(params) : nullptr);
}

const LensFunWrapperLibrary& GetLensFunWrapperLibrary() {
  if (const LensFunWrapperLibrary* found = g_slot.found) return *found;
  std::lock_guard guard(g_slot.lock);
  if (!g_slot.library) g_slot.library = std::make_unique<LensFunWrapperLibrary>();
  // Published only once construction is done, so whoever skips the lock finds a finished object.
  g_slot.found = g_slot.library.get();
  return *g_slot.library;
}

void FreeLensFunWrapperLibrary() {
  std::lock_guard guard(g_slot.lock);
  g_slot.found = nullptr;
  g_slot.library.reset();
}
