// Content for local adjustments, to try them out.
#pragma once

#include "develop/settings/DevelopParams.h"

// Switches groups and entries on by chance, and gives each one that is on a noisy mask of the size and
// amounts by chance. Every call makes others. 0 when a mask can't be made; what has been changed by then
// stays.
int RandomizeLocalAdjustments(CDevelopParams* settings, SIZE maskSize);
