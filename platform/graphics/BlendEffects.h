// The built-in effects that lay one picture over another, and the one that prepares colours for it.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribePremultiply();
EffectClass DescribeComposite();
EffectClass DescribeBlend();

}  // namespace platform
