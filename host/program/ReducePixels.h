// Makes pictures smaller.
#pragma once

#include "host/program/Pixels.h"

// Each new pixel is the mean of what lies under it. Neither side may grow.
Pixels ReducePixels(Pixels source, int width, int height);
