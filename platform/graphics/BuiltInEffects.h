// Effects that every factory knows.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribeDirectionalBlur();
EffectClass DescribeGaussianBlur();

}  // namespace platform
