// The built-in effects that blur a picture.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribeDirectionalBlur();
EffectClass DescribeGaussianBlur();

}  // namespace platform
