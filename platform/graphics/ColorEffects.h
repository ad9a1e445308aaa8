// The built-in effects that change each colour by itself.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribeSaturation();
EffectClass DescribeDiscreteTransfer();
EffectClass DescribeTableTransfer();

}  // namespace platform
