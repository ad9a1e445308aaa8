// What is said to rows of buttons.
#pragma once

#include "platform/Types.h"

inline constexpr UINT TB_GETRECT = 0x0433;  // of the button with the command in wParam
