// Effects that every factory knows.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribeGaussianBlur();

}  // namespace platform
