// Lens profiles for the module, from the database that Debian packages.
#pragma once

#include "filters/framework/params/LensFunModWrapper.h"

// A new object, or null when the camera or the lens isn't known.
extern "C" __attribute__((visibility("default"))) CLensFunModWrapper* CreateLensFunModWrapper(
    AutoLensCorrectionParams params);
