// What the user sees of a module that is being loaded or that crashed.
#pragma once

#include "platform/Types.h"

class PlugIn;

// The module's icon, or one for all that have none.
HICON GetPlugInIcon(const PlugIn& plugIn, bool isLarge);

// Offers to disable it. May be called from any thread that holds no lock. False when nobody was asked: the
// host is silent or alone, there is no screen, or it is the host's own standard module.
bool ShowCrashDialog(PlugIn& plugIn);
