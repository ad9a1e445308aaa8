// The library of lens profiles, which lies beside the host program or not at all.
#pragma once

#include <memory>

#include "filters/framework/params/LensFunModWrapper.h"
#include "platform/modules/Modules.h"

class LensFunWrapperLibrary {
 public:
  LensFunWrapperLibrary();
  ~LensFunWrapperLibrary();
  LensFunWrapperLibrary(const LensFunWrapperLibrary&) = delete;

  // Null where the library knows nothing of this camera and lens, and where there is none.
  std::unique_ptr<CLensFunModWrapper> CreateModWrapper(const AutoLensCorrectionParams& params) const;

 private:
  using CreateFunction = CLensFunModWrapper*(AutoLensCorrectionParams params);

  HMODULE m_module;
  CreateFunction* m_create = nullptr;
};

// Looks for the library on the first call.
const LensFunWrapperLibrary& GetLensFunWrapperLibrary();
// Lets it go, and the next call looks again. Nothing that it made may be left.
void FreeLensFunWrapperLibrary();
