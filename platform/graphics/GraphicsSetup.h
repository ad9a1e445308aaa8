// What the host program or a test has set for graphics devices.
#pragma once

#include "platform/Setup.h"

namespace platform {

const GraphicsSetup& GetGraphicsSetup();

}  // namespace platform
