// The host's own modules that open photos, for their captions.
#pragma once

#include "plugin/host/HostContract.h"

void StartPlugIns(const HostStartRecord& start, HMODULE resources);
