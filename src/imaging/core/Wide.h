// WIDE, for row functions that gain from wider registers.
#pragma once

#include "platform/Wide.h"
