// A module that asks for itself while it loads.
#include "platform/modules/Modules.h"
#include "platform/modules/Resources.h"

namespace {

struct Self {
  Self() : module(platform::ModuleFromAddress(this)) { LoadStringW(module, 1, text, 20); }

  HMODULE module;
  char16_t text[20];
} s_self;

}  // namespace

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT HMODULE OwnModule() { return s_self.module; }
EXPORT const char16_t* OwnText() { return s_self.text; }
