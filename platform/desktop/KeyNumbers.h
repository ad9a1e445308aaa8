// The keyboard of the screen, in the numbers that windows know.
#pragma once

#include <gdk/gdk.h>

namespace platform {

// One of the VK_ numbers, or 0 for a key that has none: what it types comes as text.
int ToKeyNumber(const GdkEventKey& event);

}  // namespace platform
