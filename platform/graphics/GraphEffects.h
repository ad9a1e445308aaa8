// The built-in effects that others put into their graphs: to work on a smaller copy, to reach beyond a
// picture's edges, and to add and multiply pictures.
#pragma once

#include "platform/graphics/Effects.h"

namespace platform {

EffectClass DescribeScale();
EffectClass DescribeBorder();
EffectClass DescribeArithmeticComposite();

}  // namespace platform
