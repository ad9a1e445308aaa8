// The version of this module's own file.
#pragma once

struct ModuleVersion {
  unsigned major = 0, minor = 0;  // both 0 when it can't be read
};
ModuleVersion GetModuleVersion();
